import { getIndexedDBFactory } from '../../foundation/indexedDb'
import { readJsonSetting } from '../../foundation/settingsStore'
import { abandonConnection } from '../database/connection'
import { answer } from '../database/requests'
import { deleteWhenAlone, refuseUnsent, UnsentWorkError } from './clearing'

const OFFLINE_DATABASE = /^Tavro\w*OfflineDB$/
/** Bills that were paid for, but may not be in the database yet. */
const UNSTORED_BILLS = /^tavro_\w+_pending_sale_commits$/
const BLOCKED_LIMIT_MS = 1_000

/**
 * Deletes all that this site keeps on the device, of every slot. Refuses before anything is gone when one of them
 * holds work that was not sent yet.
 */
export async function deleteSiteData(): Promise<void> {
  const factory = getIndexedDBFactory()
  const names = (await factory.databases()).flatMap(({ name }) => name ?? [])
  const offline = names.filter(name => OFFLINE_DATABASE.test(name))
  refuseUnstoredBills()
  for (const name of offline) await refuseUnsentIn(name)

  abandonConnection(new Error('The offline database is being deleted'))
  // Once more at the very moment of the deletion: another window may have sold something since.
  for (const name of offline) await deleteWhenAlone(name, refuseUnsent)
  for (const name of names) if (!offline.includes(name)) await deleteDatabase(name)

  localStorage.clear()
  sessionStorage.clear()
  // Plain http has none.
  if (globalThis.caches) for (const name of await caches.keys()) await caches.delete(name)
  const agents = (await navigator.serviceWorker?.getRegistrations()) ?? []
  for (const agent of agents) await agent.unregister()
}

function refuseUnstoredBills(): void {
  const isWaiting = Object.keys(localStorage).some(key => {
    const bills = UNSTORED_BILLS.test(key) && readJsonSetting(key)
    return Array.isArray(bills) && bills.length > 0
  })
  if (isWaiting) throw new UnsentWorkError('A bill is still being stored. Open the till and let it finish.')
}

async function refuseUnsentIn(name: string): Promise<void> {
  const database = await answer(getIndexedDBFactory().open(name))
  try {
    if (database.objectStoreNames.contains('outbox'))
      await refuseUnsent(database.transaction([...database.objectStoreNames]))
  } finally {
    database.close()
  }
}

/** A database that another window still holds is deleted when that window closes. */
function deleteDatabase(name: string): Promise<void> {
  return new Promise(resolve => {
    const removal = getIndexedDBFactory().deleteDatabase(name)
    removal.onsuccess = () => resolve()
    removal.onerror = () => resolve()
    removal.onblocked = () => setTimeout(resolve, BLOCKED_LIMIT_MS)
  })
}
