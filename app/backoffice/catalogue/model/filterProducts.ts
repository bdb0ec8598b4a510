/*
 * Turns the filter record into a single test for a product. The helpers build small tests, and
 * within and among give false when their part is not set; buildProductFilter drops those and lets
 * a product pass only if all the remaining tests agree. dependsOnStock tells the caller when a
 * stock change can make an earlier result outdated.
 */
import { stockOf } from '../../../../common/products/summary'
import { readNumber } from '../../../../common/text/numbers'
import { getApiDateTimeMs } from '../../../../common/time/time'
import { type Product, productIds } from '../../../data/products/product'
import { isFavoriteProduct } from '../productMarks'
import { hasBound, NO_BILL_FILTER_ID, type ProductsViewFilters, type Range } from './filters'

type ProductTest = (product: Product) => boolean

/** The ids, as text, of the products that came on one of the chosen bills, and of those that came on any. */
export interface BillFacts {
  onChosen: ReadonlySet<string>
  onAny: ReadonlySet<string>
}

/**
 * A _newestMs of 0 is kept, since ?? passes over only null and undefined. Without a usable time
 * the result is 0.
 */
export const createdAtMs = (product: Product) =>
  product._newestMs ?? (getApiDateTimeMs(product.created_at || product.updated_at) || 0)

/** Nothing counts as 0; what is no number lies in no range. */
const figure = (value: unknown) => (value == null || value === '' ? 0 : readNumber(value))

function within(range: Range, read: (product: Product) => number | null): ProductTest | false {
  const { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY } = range
  // A range without bounds must give no test at all, as its test would still turn away products
  // whose value is null.
  if (!hasBound(range)) return false
  return product => {
    const value = read(product)
    // Both ends belong to the range. Null needs its own check because JavaScript takes null >= 0
    // as true.
    return value !== null && value >= min && value <= max
  }
}

function among(chosen: readonly string[], ...fields: (keyof Product)[]): ProductTest | false {
  const wanted = new Set(chosen.map(value => value.trim()).filter(Boolean))
  // One matching field is enough, so a category is found by its id or its local id. Both sides are
  // compared as trimmed text: the number 7 matches '7'.
  return wanted.size > 0 && (product => fields.some(field => wanted.has(String(product[field] ?? '').trim())))
}

function onBills(chosen: readonly string[], { onChosen, onAny }: BillFacts): ProductTest {
  const takesUnbilled = chosen.includes(NO_BILL_FILTER_ID)
  return product => {
    const ids = productIds(product)
    // With bill A and the entry for no bill chosen, a product passes if it came on A or on none;
    // one that came only on bill B fails.
    return ids.some(id => onChosen.has(id)) || (takesUnbilled && !ids.some(id => onAny.has(id)))
  }
}

/**
 * An empty or unreadable time becomes undefined and leaves that end open, where NaN would let
 * nothing pass.
 */
const toMs = (time: string | undefined) => (time && new Date(time).getTime()) || undefined

/** Null when every product passes. Low stock is not tested here: it is a matter of all rows of an item together. */
export function buildProductFilter(filters: ProductsViewFilters, bills?: BillFacts): ProductTest | null {
  // The bill facts have to be read before this call: without them the choice of bills adds no
  // test.
  const { filterType, createdRange, selectedBills } = filters
  // A creation time of 0 is turned into null, so a product of unknown age lies in no range, not
  // even one with only an upper end. Hiding zero stock gives way to sortLowStock, which would
  // otherwise lose the items that have run out.
  const tests = [
    filterType === 'favorite' && isFavoriteProduct,
    (filterType === 'purchased' || filters.showPurchasedOnly) &&
      ((product: Product) => Number(product.purchased_quantity) > 0),
    filters.filterNeedToPurchase && among(['need'], 'need_to_purchase'),
    filters.filterPurchased && among(['purchased'], 'need_to_purchase'),
    filters.filterWithoutPrice && ((product: Product) => !(Number(product.selling_price) > 0)),
    among(filters.selectedCategories, 'category_id', 'category_local_id'),
    among(filters.selectedSuppliers, 'supplier_id', 'supplier_local_id'),
    among(filters.selectedBrands, 'brand'),
    selectedBills.length > 0 && bills && onBills(selectedBills, bills),
    within(filters.itemCodeRange, product => readNumber(product.item_code)),
    within(
      { min: toMs(createdRange.from), max: toMs(createdRange.to) },
      product => createdAtMs(product) || null,
    ),
    within(filters.stockRange, product => figure(product.stock)),
    within(filters.priceRange, product => figure(product.selling_price || product.display_price)),
    within(filters.costRange, product => figure(product.average_cost)),
    !filters.showZeroStock && !filters.sortLowStock && ((product: Product) => stockOf(product) > 0),
  ].filter(test => !!test)
  return tests.length > 0 ? product => tests.every(test => test(product)) : null
}

/** Whether a sale can change which products pass. */
export const dependsOnStock = (filters: ProductsViewFilters) =>
  filters.sortLowStock || !filters.showZeroStock || hasBound(filters.stockRange)
