import { IDB_NAMES } from '../../../foundation/slot'
import { answer } from '../../../storage/database/requests'
import { PENDING_SALES, type StoreName } from '../../../storage/database/schema'
import { connect } from './readRows'

/** Rows that lie side by side in a store: those behind `after`, up to and with `last`. Without one, to its end. */
export interface Stretch {
  store: StoreName
  after?: IDBValidKey
  last?: IDBValidKey
}

export interface Portion {
  /** The rows as JSON, one below the other as a backup file has them. */
  text: Blob
  rows: number
  /** By their `status`, which the changes of the outbox have. */
  statuses: Record<string, number>
  /** The key of the last row, when as many were read as were asked for. */
  last?: IDBValidKey
}

/** Paid bills that are about to become sales belong to this device and this moment. */
const isKept = (row: Record<string, unknown>) => row.table !== PENDING_SALES

function rangeOf({ after, last }: Stretch): IDBKeyRange | null {
  if (after === undefined) return last === undefined ? null : IDBKeyRange.upperBound(last)
  return last === undefined ? IDBKeyRange.lowerBound(after, true) : IDBKeyRange.bound(after, last, true)
}

/** Every row begins and ends on lines of its own, as within the list of a store in a backup file. */
export const rowsAsText = (rows: readonly unknown[]) =>
  JSON.stringify(rows, null, 2).slice('['.length, -'\n]'.length).replaceAll('\n', '\n    ')

/** Reads all of them in one transaction, so that they are of one moment. */
export async function readPortions({
  stretches,
  limit,
}: {
  stretches: readonly Stretch[]
  limit?: number
}): Promise<Portion[]> {
  const names = [...new Set(stretches.map(({ store }) => store))]
  const transaction = (await connect(IDB_NAMES.offline)).transaction(names)
  return Promise.all(
    stretches.map(async stretch => {
      const store = transaction.objectStore(stretch.store)
      const read = await answer<Record<string, unknown>[]>(store.getAll(rangeOf(stretch), limit))
      const rows = read.filter(isKept)
      const statuses: Record<string, number> = {}
      if (stretch.store === 'outbox')
        for (const row of rows) statuses[String(row.status)] = (statuses[String(row.status)] ?? 0) + 1
      return {
        text: new Blob([rowsAsText(rows)]),
        rows: rows.length,
        statuses,
        ...(read.length === limit && { last: read.at(-1)?.[String(store.keyPath)] as IDBValidKey }),
      }
    }),
  )
}
