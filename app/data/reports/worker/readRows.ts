/*
 * Reads rows of the local database for the worker, by index and key range. readRows is the common
 * path: it takes ranges of one index of the tables store and leaves out deleted rows, and readDays
 * builds such ranges from a branch and its business days. getByIndexRange answers a single range
 * of a store that the caller names, in either direction, and returns deleted rows too.
 */
import { singularEntityName } from '../../../../common/records/tableNames'
import type { Days } from '../../../../common/reports/period'
import { businessDayIndexKeyBoundsForRange } from '../../../../common/time/time'
import { IDB_NAMES } from '../../../foundation/slot'
import { answer, walk } from '../../../storage/database/requests'
import type { TableRow } from '../../../storage/database/schema'
import { joinDatabase } from '../../../storage/database/workers/joinDatabase'

export const connect = joinDatabase('Failed to open DB in worker')

export const readStore = async (name: string) =>
  (await connect(IDB_NAMES.offline)).transaction(name).objectStore(name)

/** A key range as plain data, since a real one cannot cross threads. */
export interface KeyRange {
  only?: IDBValidKey
  lower?: IDBValidKey
  upper?: IDBValidKey
  lowerOpen?: boolean
  upperOpen?: boolean
}

/**
 * An only key wins over the bounds; with none of them the result is null, which stands for all
 * keys.
 */
function toRange({ only, lower, upper, lowerOpen, upperOpen }: KeyRange): IDBKeyRange | null {
  if (only !== undefined) return IDBKeyRange.only(only)
  if (lower === undefined) return upper === undefined ? null : IDBKeyRange.upperBound(upper, upperOpen)
  return upper === undefined
    ? IDBKeyRange.lowerBound(lower, lowerOpen)
    : IDBKeyRange.bound(lower, upper, lowerOpen, upperOpen)
}

export interface RangeQuestion {
  storeName: string
  indexName: string
  range: KeyRange | null
  limit?: number | null
  direction?: IDBCursorDirection
}

export async function getByIndexRange({
  storeName,
  indexName,
  range,
  limit,
  direction = 'next',
}: RangeQuestion): Promise<TableRow[]> {
  const index = (await readStore(storeName)).index(indexName)
  const keys = toRange(range ?? {})
  if (direction === 'next') return answer(index.getAll(keys, limit || undefined))
  const rows: TableRow[] = []
  // push returns the new length, so with a limit of 3 the third row ends the walk. A limit of 0 or
  // null is never met and means all rows, as with getAll above.
  await walk<TableRow>(index, keys, direction, row => rows.push(row) !== limit)
  return rows
}

/** What these ranges of an index hold, without deleted rows. */
export async function readRows(indexName: string, ranges: readonly KeyRange[]): Promise<TableRow[]> {
  // The requests start together, because an IndexedDB transaction closes once none is pending.
  const index = (await readStore('tables')).index(indexName)
  const lists = await Promise.all(ranges.map(range => answer<TableRow[]>(index.getAll(toRange(range)))))
  return lists.flatMap(rows => rows.filter(row => !row.deleted_at && !row._local_deleted))
}

/** Rows lie under the name of their table or of their entity. */
export const namesOf = (kind: string) => [kind, singularEntityName(kind)]

export interface Place {
  branchId: number
  zone: string
}

/** A little more than these days: the index knows texts, not instants. */
export function readDays(
  kind: string,
  { branchId, zone }: Place,
  days: Days,
  index = 'table_branch_created',
) {
  // Index keys hold name, branch and time in this order, so each name needs a range of its own.
  const { lower, upperExclusive } = businessDayIndexKeyBoundsForRange(days.start, days.end, zone)
  if (!lower || !upperExclusive) return []
  return readRows(
    index,
    namesOf(kind).map(name => ({
      lower: [name, branchId, lower],
      upper: [name, branchId, upperExclusive],
      upperOpen: true,
    })),
  )
}
