import { Refusal } from '../../../common/refusal'
import { askWorker } from '../../data/reports/dbWorker'
import type { Portion, Stretch } from '../../data/reports/worker/readPortions'
import { saveFile } from '../../documents/files'
import { storeOfTable } from '../../storage/database/records'
import { OFFLINE_STORES, type StoreName } from '../../storage/database/schema'
import { EVERYTHING, type StoredChanges, type StoredKind } from '../../storage/live/changes'
import { onStored } from '../../storage/live/onStored'
import { type BackupSteps, backupBlob, countRows, offlineBackupFileName } from './backupFile'

const STORES = Object.values(OFFLINE_STORES)
const ROWS_AT_ONCE = 500
/** So many are read in a moment, for which sales wait. */
const MOST_AT_ONCE = 40
const MOST_TRIES = 8
/** Another window tells of a commit as it happens, and is heard a moment later. */
const HEARD_AFTER_MS = 50

interface Read extends Stretch {
  portion: Portion
  isOld: boolean
}

const storeOf = (kind: StoredKind): StoreName =>
  kind === 'outbox' || kind === 'stock_layers' ? kind : storeOfTable(kind)

/** These are small, and nothing tells of every change of theirs. */
const isAlwaysOld = ({ store }: Stretch) =>
  !['tables', 'products', 'stock_movements', 'stock_layers'].includes(store)

function markOld(all: readonly Read[], changes: StoredChanges): void {
  for (const [kind, keys] of Object.entries(changes) as [StoredKind, string[] | 'all'][]) // its own entries
    for (const read of all) {
      const { store, after = '', last } = read
      const lies = (key: string) => key > String(after) && (last === undefined || key <= String(last))
      if (store === storeOf(kind) && (keys === 'all' || keys.some(lies))) read.isOld = true
    }
}

/**
 * The whole offline database, read in portions beside the page, so that sales go on. What they change meanwhile is read
 * once more at the end, all in one transaction: the file is of one moment, and has a sale wholly or not at all.
 */
export async function createOfflineBackup({ signal, onProgress }: BackupSteps = {}) {
  const reads: Read[] = []
  // The stretch that is being read now belongs to no list yet.
  const missed: StoredChanges[] = []
  const stop = onStored(Object.keys(EVERYTHING) as StoredKind[], changes => void missed.push(changes))
  const mark = () => {
    for (const changes of missed.splice(0)) markOld(reads, changes)
    return reads.filter(read => read.isOld || isAlwaysOld(read))
  }
  const read = async (stretches: readonly Stretch[], limit?: number) => {
    signal?.throwIfAborted()
    return askWorker('readPortions', { stretches, limit })
  }
  async function readAgain(old: readonly Read[]) {
    for (const one of old) one.isOld = false
    const portions = await read(old.map(({ store, after, last }) => ({ store, after, last })))
    for (const [index, portion] of portions.entries()) Object.assign(old[index] ?? {}, { portion })
  }

  try {
    const total = (await Promise.all(STORES.map(storeName => askWorker('count', { storeName })))).reduce(
      (sum, count) => sum + count,
      1,
    )
    let done = 0
    for (const store of STORES) {
      let after: IDBValidKey | undefined
      do {
        const [portion] = await read([{ store, after }], ROWS_AT_ONCE)
        if (!portion) break
        reads.push({ store, after, last: portion.last, portion, isOld: false })
        after = portion.last
        done += portion.rows
        onProgress?.(Math.min(1, done / total))
      } while (after !== undefined)
    }

    for (let tries = 0; ; tries++) {
      if (tries === MOST_TRIES)
        throw new Refusal('Too much changes on this device at the moment. Please try again in a few minutes.')
      const old = mark()
      if (old.filter(one => !isAlwaysOld(one)).length > MOST_AT_ONCE) {
        for (const one of old) await readAgain([one])
        continue
      }
      await readAgain(old)
      await new Promise(resolve => setTimeout(resolve, HEARD_AFTER_MS))
      mark()
      if (!reads.some(({ isOld }) => isOld)) break
    }
  } finally {
    stop()
  }
  const portionsOf = (name: string) =>
    reads.filter(({ store }) => store === name).map(({ portion }) => portion)
  const stores = Object.fromEntries(STORES.map(name => [name, portionsOf(name)]))
  const count = (status: string) =>
    portionsOf('outbox').reduce((sum, { statuses }) => sum + (statuses[status] ?? 0), 0)
  return {
    file: await backupBlob(stores),
    counts: countRows(stores),
    pending: count('pending'),
    failed: count('error'),
  }
}

export async function downloadOfflineBackup(options: BackupSteps) {
  const backup = await createOfflineBackup(options)
  await saveFile(backup.file, offlineBackupFileName())
  return backup
}
