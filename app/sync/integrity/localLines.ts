import {
  comparedDays,
  comparedLine,
  type IntegrityTable,
  isPartOfSale,
} from '../../../common/records/fingerprints'
import { matchesScope } from '../../auth/scope'
import { recordKey, serverIdOf, storeOfTable } from '../../storage/database/records'
import { answer } from '../../storage/database/requests'
import type { TableRow } from '../../storage/database/schema'
import { getAllByIndexBatch, getByIndexRange, read } from '../../storage/reads/queries'
import { LAST_TEXT } from '../../storage/reads/rows'

const DAY_MS = 24 * 3600_000
const ROWS_PER_PAGE = 500

export interface Place {
  business_id: number | null
  branch_id: number | null
}

export interface Window {
  /** As many days back; without it as many as usual. */
  windowDays?: number | null
  /** The server's time where it is known: a device's clock may be hours off. */
  now?: number
}

export interface LocalLine {
  id: number
  line: string
}

/** The lines by which the server's copy of a table is compared with this device's, in the order of their ids. */
export async function readLocalLines(
  table: IntegrityTable,
  place: Place,
  { windowDays, now = Date.now() }: Window = {},
): Promise<LocalLine[]> {
  const days = comparedDays(table, windowDays)
  const since = days === null ? null : new Date(now - days * DAY_MS).toISOString()
  const lines: LocalLine[] = []
  for await (const rows of readPages(table, place, since))
    for (const row of rows) {
      const line = lineOf(table, row, place)
      if (line !== null) lines.push({ id: serverIdOf(row), line })
    }
  return lines.sort((a, b) => a.id - b.id)
}

/** Null for a row that takes no part. */
export function lineOf(table: IntegrityTable, row: TableRow, place: Place): string | null {
  const id = serverIdOf(row)
  const isHere = id > 0 && !row._local_deleted && matchesScope(row, place.business_id, place.branch_id)
  return isHere ? comparedLine(table, id, row) : null
}

/** Through an index where there is a time from which on: most of what a shop has is older. */
async function* readPages(
  table: IntegrityTable,
  place: Place,
  since: string | null,
): AsyncGenerator<TableRow[]> {
  if (since === null) return yield* readByKey(table)
  if (table === 'stock_movements') return yield* readRecentMovements(since)
  const sales = await readRecentSales(place, since)
  if (!isPartOfSale(table)) return yield sales

  const ids = sales.filter(sale => lineOf('sales', sale, place) !== null).map(serverIdOf)
  for (let start = 0; start < ids.length; start += ROWS_PER_PAGE) {
    const keys = ids.slice(start, start + ROWS_PER_PAGE).map(id => [table, id])
    yield (await getAllByIndexBatch('tables', 'table_sale_id', keys, { strict: true })).flat()
  }
}

const isFrom = (since: string) => (row: TableRow) => String(row.created_at || row.updated_at) >= since

/** Records that the server knows lie under the table's name and their number. */
async function* readByKey(table: IntegrityTable): AsyncGenerator<TableRow[]> {
  const prefix = recordKey(table, 0).slice(0, -1)
  // The colon comes right after the digits.
  const end = `${prefix}:`
  for (let after = prefix; ; ) {
    const store = await read(storeOfTable(table))
    const page: TableRow[] = await answer(store.getAll(IDBKeyRange.bound(after, end, true), ROWS_PER_PAGE))
    yield page
    const last = page.at(-1)
    if (!last || page.length < ROWS_PER_PAGE) return
    after = last.pk
  }
}

async function readRecentSales({ branch_id }: Place, since: string): Promise<TableRow[]> {
  if (branch_id !== null) {
    const range = IDBKeyRange.bound(['sales', branch_id, since], ['sales', branch_id, LAST_TEXT])
    return getByIndexRange('tables', 'table_branch_created', range)
  }
  const sales: TableRow[] = []
  for await (const page of readByKey('sales')) sales.push(...page.filter(isFrom(since)))
  return sales
}

/**
 * No record is changed long before it was made, whatever clock said when that was. They come day by day: a busy week at
 * once would hold up the till.
 */
async function* readRecentMovements(since: string): AsyncGenerator<TableRow[]> {
  const now = Date.now()
  for (let from = Date.parse(since) - DAY_MS; ; from += DAY_MS) {
    const start = new Date(from).toISOString()
    const end = new Date(from + DAY_MS).toISOString()
    const isLast = from + DAY_MS > now
    const range = isLast ? IDBKeyRange.lowerBound(start) : IDBKeyRange.bound(start, end, false, true)
    yield (await getByIndexRange('stock_movements', 'updated_at', range)).filter(isFrom(since))
    if (isLast) return
  }
}
