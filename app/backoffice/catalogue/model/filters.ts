import { readNumber } from '../../../../common/text/numbers'

/** Chosen among the bills, it stands for the products that came in on none. */
export const NO_BILL_FILTER_ID = '__no_bills__'

export interface Range {
  min?: number
  max?: number
}

export type GroupBy = (typeof GROUPINGS)[number]
export const GROUPINGS = ['none', 'name', 'category', 'supplier', 'brand'] as const

/** Which products are listed, in which order and in which groups. */
export type ProductsViewFilters = ReturnType<typeof cleanFilters>

const toNonNegativeNumber = (value: unknown) => Math.max(readNumber(value) ?? 0, 0)

const fieldsOf = (value: unknown): Record<string, unknown> => (typeof value === 'object' ? { ...value } : {})
const oneOf = <const Value>(value: unknown, known: readonly Value[], usual: Value) =>
  known.find(one => one === value) ?? usual
const idsOf = (value: unknown) => (Array.isArray(value) ? value.map(String) : [])
const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

function rangeOf(value: unknown): Range {
  const { min, max } = fieldsOf(value)
  return { min: readNumber(min) ?? undefined, max: readNumber(max) ?? undefined }
}

/** Whatever is stored becomes a whole record; nothing gives the defaults. A weak device begins without photos. */
export function cleanFilters(stored?: unknown, isLowEnd = false) {
  const given = fieldsOf(stored)
  const { from, to } = fieldsOf(given.createdRange)
  const createdRange: { from?: string; to?: string } = { from: textOf(from), to: textOf(to) }
  return {
    groupBy: oneOf(given.groupBy, GROUPINGS, 'none'),
    filterType: oneOf(given.filterType, ['all', 'favorite', 'purchased'], 'all'),
    sortBy: oneOf(given.sortBy, ['none', 'item_code', 'newest'], 'newest'),
    /** For the newest, "asc" has them first. */
    sortDirection: oneOf(given.sortDirection, ['asc', 'desc'], 'asc'),
    /** Only items whose rows together have at most `lowStockThreshold` in stock. */
    sortLowStock: given.sortLowStock === true,
    lowStockThreshold: toNonNegativeNumber(given.lowStockThreshold),
    showImages: Boolean(given.showImages ?? !isLowEnd),
    showZeroStock: given.showZeroStock !== false,
    sortByPrice: given.sortByPrice === true,
    sortByCost: given.sortByCost === true,
    showPurchasedOnly: given.showPurchasedOnly === true,
    filterNeedToPurchase: given.filterNeedToPurchase === true,
    filterPurchased: given.filterPurchased === true,
    filterWithoutPrice: given.filterWithoutPrice === true,
    selectedCategories: idsOf(given.selectedCategories),
    selectedSuppliers: idsOf(given.selectedSuppliers),
    selectedBrands: idsOf(given.selectedBrands),
    selectedBills: idsOf(given.selectedBills),
    stockRange: rangeOf(given.stockRange),
    priceRange: rangeOf(given.priceRange),
    costRange: rangeOf(given.costRange),
    itemCodeRange: rangeOf(given.itemCodeRange),
    /** Times of this device, as a date-and-time input gives them. */
    createdRange,
  }
}

export const hasBound = (range: object) => Object.values(range).some(bound => bound !== undefined)
