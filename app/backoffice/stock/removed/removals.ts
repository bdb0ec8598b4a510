/*
 * Turns stored stock movements into removals ready for display, and filters, sums and groups them.
 * `toRemoval` settles the fallbacks for name, cost, supplier and category once, so the other
 * functions work on its results without looking at the raw fields again, except for the product
 * id. Categories are compared without regard to case throughout.
 */
import { sumOf } from '../../../../common/money'
import { plainText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import type { Product } from '../../../data/products/product'
import {
  canonicalStockRemoveCategory,
  DEFAULT_STOCK_REMOVE_CATEGORY,
  getStockRemoveReturnStatus,
  isDamageCategory,
  listStockRemoveCategories,
  STOCK_REMOVE_RETURN_NEED_RETURN,
  STOCK_REMOVE_RETURN_RETURNED,
} from '../../../data/stock/removalCategories'
import { plainNotes } from '../../../data/stock/saleMovements'
import type { StockMovement } from '../../../data/stock/stockMovement'

/**
 * Both the label on screen and the mark by which `groupRemovals` finds the group that goes last.
 */
const NO_SUPPLIER = 'No supplier'

export const RETURN_STATES = [
  { value: STOCK_REMOVE_RETURN_NEED_RETURN, label: 'Need return' },
  { value: STOCK_REMOVE_RETURN_RETURNED, label: 'Returned' },
] as const

export type Removal = ReturnType<typeof toRemoval> & { by?: string }
export type Grouping = 'category' | 'supplier'

export function toRemoval(movement: StockMovement, product: Product | null | undefined) {
  const quantity = readNumber(movement.quantity) ?? 0
  // `??` lets a recorded cost of 0 stand. Only a cost that can't be read falls back to the
  // product's average, and then to 0.
  const cost = readNumber(movement.cost) ?? readNumber(product?.average_cost) ?? 0
  // Here `||` is used, so an empty name is passed over as well. The product's present name comes
  // before the one kept on the movement.
  const name = product?.product_name || product?.name || movement.product_name || movement.name
  return {
    movement,
    product,
    name: String(name || 'Unnamed product'),
    code: product?.item_code || movement.item_code || '—',
    category: canonicalStockRemoveCategory(movement.stock_remove_category),
    supplier:
      movement.supplier_name || (movement.supplier_id ? `Supplier #${movement.supplier_id}` : NO_SUPPLIER),
    notes: plainNotes(movement.notes),
    status: getStockRemoveReturnStatus(movement),
    quantity,
    cost,
  }
}

/** The two usual ones, and those that somebody has used. */
export function categoriesOf(removals: readonly Removal[], businessId: number | string | null | undefined) {
  const used = [...new Set(removals.map(({ category }) => category))]
  // The list may hold more names than are wanted here. A name stays if it is the default, counts
  // as damage, or matches a used one in any case.
  return listStockRemoveCategories({ businessId, extraNames: used }).filter(
    name => name === DEFAULT_STOCK_REMOVE_CATEGORY || isDamageCategory(name) || used.some(isSameAs(name)),
  )
}

/** Each device keeps its own categories: "expired" on one is "Expired" on another. */
const isSameAs = (name: string) => (other: string) => other.toLowerCase() === name.toLowerCase()

/** `filter` is "all", a return status or a category. */
export function findRemovals(removals: readonly Removal[], filter: string, search: string): Removal[] {
  // Search and fields go through the same `plainText`, so they are compared in one form. An empty
  // search is contained in every text and leaves the choice to the filter.
  const wanted = plainText(search)
  // Statuses are looked up first, so a category spelled exactly like a status value would be read
  // as that status.
  const isStatus = RETURN_STATES.some(({ value }) => value === filter)
  return removals.filter(
    ({ name, code, category, supplier, product, notes, status }) =>
      (filter === 'all' || (isStatus ? status === filter : isSameAs(filter)(category))) &&
      [name, code, category, supplier, product?.barcode, notes].some(text =>
        plainText(text).includes(wanted),
      ),
  )
}

/**
 * Suppliers are counted by their label, so all removals without one count together as a single
 * supplier. Items are counted by product id as a string, which makes 7 and "7" one item.
 */
export function totalsOf(removals: readonly Removal[]) {
  const quantityWith = (wanted: string) => sumOf(removals, one => (one.status === wanted ? one.quantity : 0))
  return {
    records: removals.length,
    quantity: sumOf(removals, one => one.quantity),
    suppliers: new Set(removals.map(one => one.supplier)).size,
    items: new Set(removals.map(one => String(one.product?.id ?? one.movement.product_id))).size,
    value: sumOf(removals, one => one.quantity * one.cost),
    needReturn: quantityWith(STOCK_REMOVE_RETURN_NEED_RETURN),
    returned: quantityWith(STOCK_REMOVE_RETURN_RETURNED),
  }
}

/**
 * Groups are keyed by the name in lower case and shown in the spelling met first: "Expired"
 * followed by "expired" gives one group called "Expired". Within a group the removals keep the
 * order they came in.
 */
export function groupRemovals(removals: readonly Removal[], by: Grouping) {
  const groups = new Map<string, { name: string; removals: Removal[] }>()
  for (const removal of removals) {
    const key = removal[by].toLowerCase()
    if (!groups.has(key)) groups.set(key, { name: removal[by], removals: [] })
    groups.get(key)?.removals.push(removal)
  }
  // The subtraction gives 1 or -1 when just one side is the group without a supplier, which sends
  // it to the end. Otherwise it gives 0 and the names decide.
  return [...groups.values()].sort(
    (a, b) => Number(a.name === NO_SUPPLIER) - Number(b.name === NO_SUPPLIER) || a.name.localeCompare(b.name),
  )
}
