/*
 * Reads the branch's stored sales for lists: all of them, those of a period, or those that match a
 * search. Rows are gathered from the sale tables, by an index range where days are given, then cut
 * down to what the current user's scope may see. Results leave through one last step that orders
 * them and strips the store's own fields; a direct hit by number is only stripped.
 */
import type { StoredSale } from '../../../common/sale/records'
import { getApiDateTimeMs, type TimeValue } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { stripStoreFields } from '../../storage/database/records'
import { getByIndexRange } from '../../storage/reads/queries'
import { getAllFromTablesByTableMulti } from '../../storage/reads/rows'
import { daysRange, isVisible, type Shop } from '../records/storedRows'
import { findSaleRowByNumber } from './findSale'
import { newestSales } from './newestSales'
import { SALE_TABLES } from './storedSales'

const show = (rows: readonly StoredSale[]) => newestSales(rows).map(stripStoreFields)

/** All sales of the branch, newest first. */
export async function getLocalSales(): Promise<StoredSale[]> {
  return show(await readAll(await getCurrentUserContext()))
}

async function readAll(scope: Shop): Promise<StoredSale[]> {
  const rows = await getAllFromTablesByTableMulti<StoredSale>(SALE_TABLES, scope.branch_id)
  return rows.filter(row => isVisible(row, scope))
}

/**
 * An empty text is passed over like a missing value.
 */
export const rangeTimeMs = (row: StoredSale) =>
  getApiDateTimeMs(row.created_at || row.sale_date || row.updated_at)

/** Those from `start` to `end`, both included. */
export async function getLocalSalesByDateRange(start: TimeValue, end: TimeValue): Promise<StoredSale[]> {
  const scope = await getCurrentUserContext()
  const [from, to] = [getApiDateTimeMs(start), getApiDateTimeMs(end)]
  return show(
    (await readDays(scope, start, end)).filter(row => {
      // The rows may reach beyond the period, even over the whole branch, so the exact times are
      // tested here.
      const at = rangeTimeMs(row)
      return isVisible(row, scope) && at >= from && at <= to
    }),
  )
}

async function readDays(scope: Shop, start: TimeValue, end: TimeValue): Promise<StoredSale[]> {
  const { branch_id } = scope
  const ranges = branch_id ? SALE_TABLES.map(table => daysRange(table, branch_id, start, end)) : []
  // If one table has no range, everything is read, or that table's sales would be missing.
  if (ranges.length === 0 || ranges.includes(null)) return readAll(scope)
  const lists = await Promise.all(
    ranges.map(range => getByIndexRange<StoredSale>('tables', 'table_branch_created', range)),
  )
  return lists.flat()
}

/** By number, or by what number, customer's name or notes contain. */
export async function searchLocalSales(query: string): Promise<StoredSale[]> {
  const scope = await getCurrentUserContext()
  const text = query.trim().toLowerCase()
  // A name such as "nimal" also looks like a number, so a miss goes on to the text search. An
  // empty query matches every visible sale.
  if (text.startsWith('#') || /^[a-z0-9]{4,12}$/.test(text)) {
    const sale = await findSaleRowByNumber(text, scope)
    if (sale) return [stripStoreFields(sale)]
  }
  const fields = ['sale_number', 'customer_name', 'notes'] as const
  const rows = await readAll(scope)
  return show(
    rows.filter(row =>
      fields.some(field =>
        String(row[field] ?? '')
          .toLowerCase()
          .includes(text),
      ),
    ),
  )
}
