import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

const isLinux = process.platform === 'linux'

/**
 * Makes this process the only one on the machine that works with the folder, or gives null. The claim is a socket
 * name without a file: it ends with the process, however that ends.
 */
export async function claimFolder(folder: string): Promise<{ release(): void } | null> {
  if (!isLinux) return { release() {} }
  const { dev, ino } = statSync(folder)
  const claim = createServer().unref()
  return new Promise(resolve => {
    claim.once('error', () => resolve(null))
    claim.listen(`\0tavro-data-${dev}-${ino}`, () => resolve({ release: () => claim.close() }))
  })
}

/**
 * After `kill -9` of the server its database lives on, and after one of the database its busy workers do. Both block
 * the next start, as do lock files whose process number now belongs to another program. Call it only when no server
 * works with the folder. `isAnswering`: a database was reached there.
 */
export async function clearRemains(folder: string, isAnswering: boolean): Promise<void> {
  const main = Number(readLockFile(folder))
  if (main && (isLinux ? isPostgresIn(folder, main) : isAnswering)) {
    process.kill(main, 'SIGINT')
    await gone(() => (isLinux ? isPostgresIn(folder, main) : isAlive(main)))
  }
  if (!isLinux) return

  const workers = () => processNumbers().filter(id => isPostgresIn(folder, id))
  for (const worker of workers()) process.kill(worker, 'SIGKILL')
  await gone(() => workers().length > 0)
  for (const file of ['postmaster.pid', '.s.PGSQL.5432', '.s.PGSQL.5432.lock'])
    rmSync(join(folder, file), { force: true })
}

function readLockFile(folder: string): string {
  try {
    return readFileSync(join(folder, 'postmaster.pid'), 'utf8').split('\n')[0] ?? ''
  } catch {
    return ''
  }
}

function processNumbers(): number[] {
  return readdirSync('/proc').map(Number).filter(Number.isInteger)
}

/** Every process of a database has the data folder as its working folder. */
function isPostgresIn(folder: string, id: number): boolean {
  try {
    const [here, there] = [statSync(folder), statSync(`/proc/${id}/cwd`)]
    return (
      here.ino === there.ino &&
      here.dev === there.dev &&
      readFileSync(`/proc/${id}/comm`, 'utf8').startsWith('postgres')
    )
  } catch {
    return false
  }
}

function isAlive(id: number): boolean {
  try {
    return process.kill(id, 0)
  } catch {
    return false
  }
}

/** Waits for the end of something that was told to end, at most half a minute. */
async function gone(isThere: () => boolean): Promise<void> {
  for (let tries = 0; tries < 600 && isThere(); tries++) await sleep(50)
}
