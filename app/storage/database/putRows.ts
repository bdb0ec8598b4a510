import { toEpochMs } from '../../../common/time/time'
import { allOrNothing, answer, type BatchStore } from './requests'

/** A stored record that is newer than the incoming one stays, but counts as seen by the incoming snapshot. */
function mergePreservingNewer<T extends object>(stored: T | null | undefined, incoming: T): T {
  if (!stored || updatedAt(stored) <= updatedAt(incoming)) return incoming
  return { ...stored, snapshot_epoch: 'snapshot_epoch' in incoming ? incoming.snapshot_epoch : undefined }
}

const updatedAt = (record: object) => toEpochMs('updated_at' in record ? record.updated_at : null)

/** One portion of a bulk write, on the page or in the import worker. Resolves when it is committed. */
export function putRows(
  transaction: IDBTransaction,
  storeName: string,
  rows: readonly object[],
  preserveNewer: boolean,
  failure: string,
): Promise<void> {
  const store: BatchStore = transaction.objectStore(storeName)
  const keyOf = (row: object): IDBValidKey => Reflect.get(row, String(store.keyPath))

  const write = async () => {
    const hasStored = preserveNewer && (await answer(store.count())) > 0
    if (!hasStored) {
      if (!store.putMany?.(rows)) for (const row of rows) store.put(row)
      return
    }
    await Promise.all(
      rows.map(async row => {
        const stored = await answer(store.get(keyOf(row)))
        store.put(mergePreservingNewer(stored, row))
      }),
    )
  }
  return allOrNothing(transaction, write, failure)
}
