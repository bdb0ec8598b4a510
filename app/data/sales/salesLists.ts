import type { StoredSale } from '../../../common/sale/records'
import {
  businessDayIndexKeyBoundsForRange,
  getApiDateTimeMs,
  type TimeValue,
} from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { stripStoreFields } from '../../storage/database/records'
import { getByIndexRange } from '../../storage/reads/queries'
import { getAllFromTablesByTableMulti, getRecentTablesByBranch } from '../../storage/reads/rows'
import { getSelectedCashierId } from '../selectedCashier'
import { findSaleRowByNumber } from './findSale'
import { newestSales } from './newestSales'
import { isVisible, SALE_TABLES, type Shop } from './storedSales'

const show = (rows: readonly StoredSale[]) => newestSales(rows).map(stripStoreFields)

/** The branch's sales, newest first; with a limit, only so many of the newest are read. */
export async function getLocalSales({ limit }: { limit?: number | null } = {}): Promise<StoredSale[]> {
  const scope = await getCurrentUserContext()
  return show(await readNewest(scope, limit ?? null))
}

async function readNewest(scope: Shop, limit: number | null): Promise<StoredSale[]> {
  if (!limit || scope.branch_id === null) return readAll(scope)
  const lists = await Promise.all(
    SALE_TABLES.map(table => getRecentTablesByBranch<StoredSale>(table, scope.branch_id, limit)),
  )
  return lists.flat().filter(row => isVisible(row, scope))
}

async function readAll(scope: Shop): Promise<StoredSale[]> {
  const rows = await getAllFromTablesByTableMulti<StoredSale>(SALE_TABLES, scope.branch_id)
  return rows.filter(row => isVisible(row, scope))
}

/** The index range that covers the business days of both times; null when a day can't be told. */
export function saleRange(
  table: string,
  branchId: number,
  from: TimeValue,
  to: TimeValue,
): IDBKeyRange | null {
  const { lower, upperExclusive } = businessDayIndexKeyBoundsForRange(from, to)
  if (lower === null || upperExclusive === null) return null
  return IDBKeyRange.bound([table, branchId, lower], [table, branchId, upperExclusive], false, true)
}

export const rangeTimeMs = (row: StoredSale) =>
  getApiDateTimeMs(row.created_at || row.sale_date || row.updated_at)

/** Sales from `start` to `end`, both included; by default those of the selected cashier or the signed-in user. */
export async function getLocalSalesByDateRange(
  start?: TimeValue | null,
  end?: TimeValue | null,
  filterByCashier = true,
): Promise<StoredSale[]> {
  const scope = await getCurrentUserContext()
  const from = start ? getApiDateTimeMs(start) : 0
  const to = end ? getApiDateTimeMs(end) : Date.now()
  const seller = filterByCashier ? Number(getSelectedCashierId(scope.branch_id) ?? scope.user_id) : 0
  const rows = await readDays(scope, start, end)
  return show(
    rows.filter(row => {
      const at = rangeTimeMs(row)
      const soldBy = row.cashier_id ?? row.created_by ?? row.user_id
      return isVisible(row, scope) && at >= from && at <= to && (!seller || Number(soldBy) === seller)
    }),
  )
}

async function readDays(
  scope: Shop,
  start?: TimeValue | null,
  end?: TimeValue | null,
): Promise<StoredSale[]> {
  const { branch_id } = scope
  const ranges =
    start && branch_id ? SALE_TABLES.map(table => saleRange(table, branch_id, start, end ?? new Date())) : []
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
  if (text.startsWith('#') || /^[a-z0-9]{4,12}$/.test(text)) {
    const sale = await findSaleRowByNumber(text, scope)
    if (sale) return [stripStoreFields(sale)]
  }
  const fields = ['sale_number', 'customer_name', 'notes']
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
