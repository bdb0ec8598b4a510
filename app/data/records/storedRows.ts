import { businessDayIndexKeyBoundsForRange, type TimeValue } from '../../../common/time/time'
import { matchesScope, type UserContext } from '../../auth/scope'
import { getAllByIndexBatch } from '../../storage/reads/queries'

export type Shop = Pick<UserContext, 'business_id' | 'branch_id'>

interface StoredRow {
  pk?: string
  business_id?: unknown
  branch_id?: unknown
  deleted_at?: unknown
}

export function isVisible(row: StoredRow, { business_id, branch_id }: Shop): boolean {
  return !row.deleted_at && matchesScope(row, business_id, branch_id)
}

/** The keys of an index [table, field] for these values; absent ones have none. */
export function indexKeys(
  tables: readonly string[],
  values: readonly unknown[],
): [string, string | number][] {
  const present = values.filter((value): value is string | number => value != null && value !== '')
  return tables.flatMap(table => present.map((value): [string, string | number] => [table, value]))
}

/** The visible rows that an index of `tables` holds for any of the values, in the order of tables and values. */
export async function readByIndex<Row extends StoredRow>(
  index: string,
  tables: readonly string[],
  values: readonly unknown[],
  shop: Shop,
): Promise<Row[]> {
  const found = await getAllByIndexBatch<Row>('tables', index, indexKeys(tables, values)).catch(() => [])
  return uniqueRows(found.flat()).filter(row => isVisible(row, shop))
}

export function uniqueRows<Row extends StoredRow>(rows: readonly Row[]): Row[] {
  return [...new Map(rows.map(row => [row.pk, row])).values()]
}

/** The range of `table_branch_created` that covers the business days of both times; null when a day can't be told. */
export function daysRange(
  table: string,
  branchId: number,
  from: TimeValue,
  to: TimeValue,
): IDBKeyRange | null {
  const { lower, upperExclusive } = businessDayIndexKeyBoundsForRange(from, to)
  if (lower === null || upperExclusive === null) return null
  return IDBKeyRange.bound([table, branchId, lower], [table, branchId, upperExclusive], false, true)
}
