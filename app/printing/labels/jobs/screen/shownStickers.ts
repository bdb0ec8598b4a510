/*
 * Narrows and orders the pending rows by a view, and lists the supplier and category names to
 * filter by. The functions are pure: the caller keeps the view and passes it in with the rows.
 */
import type { PendingStickerItem } from '../../../../data/stickers/pendingStickers'

type Row = PendingStickerItem

export const SORTS = [
  { value: 'default', label: 'Default' },
  { value: 'name', label: 'Name A→Z' },
  { value: 'price', label: 'Price ↓' },
  { value: 'count', label: 'Count ↓' },
] as const

/**
 * Sorting is stable, so a comparator of 0 keeps the stored order, and equal prices or counts keep
 * it among themselves.
 */
const ORDERS = {
  default: () => 0,
  name: (a: Row, b: Row) => a.product_name.localeCompare(b.product_name),
  price: (a: Row, b: Row) => b.selling_price - a.selling_price,
  count: (a: Row, b: Row) => b.sticker_count - a.sticker_count,
}

export const GROUPS = [
  { field: 'supplier_name', title: 'Supplier' },
  { field: 'category_name', title: 'Category' },
] as const

export type GroupField = (typeof GROUPS)[number]['field']

/** An empty name filters nothing. */
export type View = Record<GroupField, string> & { search: string; sort: keyof typeof ORDERS }

export const WHOLE_LIST: View = { search: '', sort: 'default', supplier_name: '', category_name: '' }

export function shownRows(rows: readonly Row[], view: View): Row[] {
  // An empty search is contained in every text, so it lets all rows through.
  const search = view.search.trim().toLowerCase()
  // filter makes a new array, so the sort in place leaves the caller's rows in their order.
  return rows
    .filter(row => [row.product_name, row.item_code].some(text => text.toLowerCase().includes(search)))
    .filter(row => GROUPS.every(({ field }) => !view[field] || row[field] === view[field]))
    .sort(ORDERS[view.sort])
}

/** The names that the rows have in this field, each with its number of rows. One name alone is no choice. */
export function groupsOf(rows: readonly Row[], field: GroupField): [name: string, count: number][] {
  const counts = new Map<string, number>()
  // Rows with the names A, B, A and one without a name give A 2 and B 1. With A alone the result
  // is empty.
  for (const { [field]: name } of rows) if (name) counts.set(name, (counts.get(name) ?? 0) + 1)
  return counts.size > 1 ? [...counts].sort(([a], [b]) => a.localeCompare(b)) : []
}
