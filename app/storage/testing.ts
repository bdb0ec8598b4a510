import { abandonConnection } from './database/connection'
import type { StoreName } from './database/schema'
import { restoreSettings } from './database/settingsCopy'
import { writeTogether } from './database/writeTogether'
import { deleteAndRecreateDB } from './upkeep/clearing'

/** For tests: the next operation creates the offline database anew. */
export async function withoutOfflineDB(): Promise<void> {
  // What an earlier test left running may open the database once more, and would hold up its deletion.
  const timer = setInterval(abandonConnection, 100, new Error('The test is over'))
  try {
    await deleteAndRecreateDB({ acceptLoss: true })
  } finally {
    clearInterval(timer)
  }
}

export const clearStore = (store: StoreName) => writeTogether([store], tx => tx.clear(store))

/** For tests: `work` is the last before a power cut, which the settings store has not written to disk yet. */
export async function cutPowerAfter(work: () => unknown): Promise<void> {
  await restoreSettings()
  const onDisk = Object.entries<string>(localStorage)
  await work()
  localStorage.clear()
  for (const [key, text] of onDisk) localStorage.setItem(key, text)
}
