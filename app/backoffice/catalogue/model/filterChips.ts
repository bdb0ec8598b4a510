/*
 * Puts the chosen filters, orders and groupings into short words and into counts. describeFilters
 * gathers one list with false in place of whatever is not set, takes the order from sortChips and
 * strips the false entries at the end. The two counters and summaryFilterLabel read the same
 * record on their own and need no names.
 */
import { hasBound, NO_BILL_FILTER_ID, type ProductsViewFilters } from './filters'
import type { Names } from './names'

/**
 * describeFilters looks these up by groupBy, so a grouping added to GROUPINGS needs a name here.
 */
export const GROUP_NAMES = { name: 'Item Name', category: 'Category', supplier: 'Supplier', brand: 'Brand' }

/**
 * An id without a known name is left out, so the result can be shorter than the choice.
 */
const named = (ids: readonly string[], names: ReadonlyMap<string, string>) =>
  ids.flatMap(id => names.get(id) ?? [])

function sortChips({ sortBy, sortDirection, sortByPrice, sortByCost }: ProductsViewFilters) {
  // For the newest, 'asc' is the default direction and gets no chip, while 'desc' gives "Sort:
  // Newest ↓".
  const isUsual = sortBy === 'newest' && sortDirection === 'asc' && !sortByPrice && !sortByCost
  if (sortBy === 'none' || isUsual) return [sortByPrice && 'Sort by price', sortByCost && 'Sort by cost']
  return [`Sort: ${sortBy === 'newest' ? 'Newest' : 'Item code'} ${sortDirection === 'desc' ? '↓' : '↑'}`]
}

/** Every filter, order and grouping that is not the usual one, each in a few words. */
export function describeFilters(filters: ProductsViewFilters, names: Names): string[] {
  const { selectedCategories, selectedSuppliers, selectedBrands, selectedBills, itemCodeRange } = filters
  // While no names are known, two chosen categories still give "Categories: 2". The preview in
  // followCatalogue.ts relies on this: it passes NO_NAMES and takes an empty result to mean that
  // nothing is filtered.
  const categories = named(selectedCategories, names.categoryById)
  const suppliers = named(selectedSuppliers, names.supplierById)
  return [
    filters.filterType === 'favorite' && 'Favorites',
    filters.filterType === 'purchased' && 'Purchased type',
    filters.sortLowStock && `Low Stock ≤ ${filters.lowStockThreshold}`,
    filters.filterNeedToPurchase && 'Need to Buy',
    filters.filterPurchased && 'Purchased',
    filters.filterWithoutPrice && 'Without price',
    filters.showPurchasedOnly && 'Purchased only',
    !filters.showZeroStock && 'Hide zero stock',
    categories.length === 1
      ? `Category: ${categories[0]}`
      : selectedCategories.length > 0 && `Categories: ${categories.join(', ') || selectedCategories.length}`,
    suppliers.length === 1
      ? `Supplier: ${suppliers[0]}`
      : selectedSuppliers.length > 0 && `Suppliers: ${suppliers.length || selectedSuppliers.length}`,
    selectedBrands.length === 1 && `Brand: ${selectedBrands[0]}`,
    selectedBrands.length > 1 && `Brands: ${selectedBrands.length}`,
    selectedBills.length === 1 && (selectedBills[0] === NO_BILL_FILTER_ID ? 'No Bill' : 'Bill filter'),
    selectedBills.length > 1 && `Bills: ${selectedBills.length}`,
    hasBound(filters.createdRange) && 'Created range',
    hasBound(filters.stockRange) && 'Stock range',
    hasBound(filters.priceRange) && 'Price range',
    hasBound(filters.costRange) && 'Cost range',
    hasBound(itemCodeRange) && `Item code: ${itemCodeRange.min ?? 'Any'}–${itemCodeRange.max ?? 'Any'}`,
    ...sortChips(filters),
    filters.groupBy !== 'none' && `Group: ${GROUP_NAMES[filters.groupBy]}`,
  ].filter(chip => chip !== false)
}

export function countFilters(filters: ProductsViewFilters): number {
  const { selectedCategories, selectedSuppliers, selectedBrands, selectedBills } = filters
  const { createdRange, stockRange, priceRange, costRange, itemCodeRange } = filters
  // A list counts once however many ids it holds: three categories and one brand make 2.
  // showZeroStock is inverted because it is on by default.
  return [
    filters.filterType !== 'all',
    ...[selectedCategories, selectedSuppliers, selectedBrands, selectedBills].map(chosen => chosen.length),
    ...[createdRange, stockRange, priceRange, costRange, itemCodeRange].map(hasBound),
    !filters.showZeroStock,
    filters.showPurchasedOnly,
    filters.filterWithoutPrice,
    filters.sortLowStock,
  ].filter(Boolean).length
}

/**
 * sortLowStock counts here and in countFilters, so adding the two numbers up would count it twice.
 */
export const countSorts = ({ sortBy, sortByPrice, sortByCost, sortLowStock }: ProductsViewFilters) =>
  [sortBy !== 'none', sortByPrice, sortByCost, sortLowStock].filter(Boolean).length

/** What the totals are of, when they are not of the whole branch. */
export function summaryFilterLabel(filters: ProductsViewFilters): string | null {
  const kinds = [
    filters.selectedCategories.length > 0 && 'category',
    filters.selectedSuppliers.length > 0 && 'supplier',
    filters.selectedBrands.length > 0 && 'brand',
  ].filter(Boolean)
  // On null, followCatalogue sums all products. With a label it sums those that pass the whole
  // filter, not just these three kinds.
  if (kinds.length === 0) return null
  return kinds.length === 1 ? `Selected ${kinds[0]}` : 'Selected filters'
}
