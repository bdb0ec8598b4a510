/*
 * Builds the list of categorized removals for the current branch. Movements come from an index by
 * branch and category, are filtered and sorted, and are then joined with their products, their
 * suppliers and the names of users. The supplier is filled in before `withNames` runs, and
 * `toRemoval` comes last because it reads what those steps added.
 */
import { authService } from '../../../auth/authService'
import { getCurrentUserContext, matchesScope } from '../../../auth/scope'
import { readProductsByIds } from '../../../data/products/productLookups'
import { readUserNames } from '../../../data/records/userNames'
import { isCategorizedStockRemoval } from '../../../data/stock/removalCategories'
import { newestFirst } from '../../../data/stock/saleMovements'
import type { StockMovement } from '../../../data/stock/stockMovement'
import { getAllByIndex } from '../../../storage/reads/queries'
import { LAST_TEXT } from '../../../storage/reads/rows'
import { whoMoved, withNames } from '../history/readHistory'
import { type Removal, toRemoval } from './removals'

/** What `readRemovals` reads. */
export const REMOVAL_KINDS = [
  'stock_movements',
  'products',
  'suppliers',
  'supplier_bills',
  'users',
  'employees',
] as const

/** What somebody has taken out of the branch's stock and said why, newest first. */
export async function readRemovals(): Promise<Removal[]> {
  const shop = await getCurrentUserContext()
  // Without a branch there is no key range to read, so the result is empty.
  if (!shop.branch_id) return []
  // The lower bound is open, so a row whose category equals that bound stays out.
  const withCategory = IDBKeyRange.bound([shop.branch_id, ''], [shop.branch_id, LAST_TEXT], true)
  const stored = await getAllByIndex<StockMovement>('stock_movements', 'branch_remove_category', withCategory)
  const movements = newestFirst(stored).filter(
    row =>
      !row.deleted_at &&
      matchesScope(row, shop.business_id, shop.branch_id) &&
      isCategorizedStockRemoval(row),
  )
  const ids = [...new Set(movements.map(row => row.product_id))]
  // Products are paired with ids by position, so `readProductsByIds` has to answer in the order of
  // `ids`.
  const products = new Map((await readProductsByIds(ids)).map((product, at) => [ids[at], product]))
  const withSupplier = movements.map(row => {
    // A supplier noted on the movement itself wins; the product's supplier only fills the gap.
    if (row.supplier_id || row.supplier_local_id) return row
    const { supplier_id, supplier_local_id } = products.get(row.product_id) ?? {}
    return {
      ...row,
      supplier_id: Number(supplier_id) || null,
      supplier_local_id: String(supplier_local_id ?? ''),
    }
  })
  const names = await readUserNames({ ...authService.user })
  return (await withNames(withSupplier, shop)).map(row => ({
    ...toRemoval(row, products.get(row.product_id)),
    by: whoMoved(row, names),
  }))
}
