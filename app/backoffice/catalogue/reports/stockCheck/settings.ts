/*
 * Turns whatever was stored for the stock check print-out into a complete set of choices, and
 * defines which columns and sort orders exist. The table of columns is the root: the type of the
 * ids, the offered columns and the stored switches follow from it. Stored data goes through
 * normalizeStockCheckPdfSettings, which repairs one field at a time, so that a bad field does not
 * cost the user the others. Who may see costs is not decided there but in offeredColumns.
 */
import { deviceSetting } from '../../../../foundation/deviceSetting'
import { lsColon } from '../../../../foundation/slot'

/**
 * Written into each normalized result, and compared again before one of the VALUES columns may
 * count as on.
 */
const COLUMNS_VERSION = 2

/** In the order of the page. `widths` are millimetres upright and across; the name takes what is left. */
const STOCK_CHECK_COLUMNS = [
  { id: 'code', text: 'Item code', label: 'Code', align: 'left', widths: [14, 18] },
  { id: 'name', text: 'Product name + variant', label: 'Product', align: 'left', widths: [0, 0] },
  { id: 'barcode', text: 'Barcode', label: 'Barcode', align: 'left', widths: [20, 26] },
  { id: 'supplier', text: 'Supplier', label: 'Supplier', align: 'left', widths: [18, 24] },
  { id: 'stock', text: 'Stock (have)', label: 'Stock', align: 'right', widths: [12, 14] },
  { id: 'counted', text: 'Counted (blank)', label: 'Count', align: 'center', widths: [12, 14] },
  { id: 'cost', text: 'Cost price', label: 'Cost', align: 'right', widths: [13, 15] },
  { id: 'price', text: 'Sale price', label: 'Sale', align: 'right', widths: [13, 15] },
  { id: 'stockValue', text: 'Stock value', label: 'Stk val', align: 'right', widths: [15, 18] },
  { id: 'saleValue', text: 'Sale value', label: 'Sale val', align: 'right', widths: [15, 18] },
  { id: 'profit', text: 'Profit value', label: 'Profit', align: 'right', widths: [14, 16] },
] as const

export type ColumnId = (typeof STOCK_CHECK_COLUMNS)[number]['id']

const VALUES: readonly ColumnId[] = ['stockValue', 'saleValue', 'profit']
const MONEY: readonly ColumnId[] = ['cost', 'price', ...VALUES]

/** Who may not see costs is offered no amount at all. */
export const offeredColumns = (includeCostSale: boolean) =>
  STOCK_CHECK_COLUMNS.filter(({ id }) => includeCostSale || !MONEY.includes(id))

export const STOCK_CHECK_SORT_OPTIONS = [
  { value: 'item_code', label: 'Item code' },
  { value: 'name', label: 'Product name' },
  { value: 'stock', label: 'Stock (have)' },
  { value: 'price', label: 'Sale price' },
  { value: 'cost', label: 'Cost' },
  { value: 'supplier', label: 'Supplier' },
  { value: 'stock_value', label: 'Stock value' },
] as const

export interface StockCheckPdfSettings {
  title: string
  extraLines: string
  showBusinessHeader: boolean
  showPrinterMarks: boolean
  sortBy: (typeof STOCK_CHECK_SORT_OPTIONS)[number]['value']
  sortDir: 'asc' | 'desc'
  orientation: 'portrait' | 'landscape'
  columnsVersion: number
  columns: Partial<Record<ColumnId, boolean>>
}

/**
 * The type of null is 'object' too; spreading it gives {}, so a field read afterwards is undefined
 * instead of an error.
 */
const fieldsOf = (value: unknown): Record<string, unknown> => (typeof value === 'object' ? { ...value } : {})

export function normalizeStockCheckPdfSettings(stored: unknown): StockCheckPdfSettings {
  const given = fieldsOf(stored)
  // The result can be normalized again without change: by then each column has a plain true or
  // false, and the version is the current one.
  return {
    title: String(given.title ?? '').trim() || 'Stock check',
    extraLines: String(given.extraLines ?? '').slice(0, 400),
    showBusinessHeader: given.showBusinessHeader !== false,
    showPrinterMarks: given.showPrinterMarks !== false,
    sortBy: STOCK_CHECK_SORT_OPTIONS.find(({ value }) => value === given.sortBy)?.value ?? 'item_code',
    sortDir: given.sortDir === 'desc' ? 'desc' : 'asc',
    orientation: given.orientation === 'landscape' ? 'landscape' : 'portrait',
    columnsVersion: COLUMNS_VERSION,
    columns: Object.fromEntries(STOCK_CHECK_COLUMNS.map(({ id }) => [id, isColumnOn(id, given)])),
  }
}

function isColumnOn(id: ColumnId, given: Record<string, unknown>): boolean {
  const chosen = fieldsOf(given.columns)[id]
  // These are off unless asked for under the current version: { columns: { stockValue: true } }
  // alone gives false, and the same with columnsVersion 2 gives true.
  if (VALUES.includes(id)) return chosen === true && given.columnsVersion === COLUMNS_VERSION
  // Here anything but false means on, so a column that the stored choice does not mention is
  // printed. Once there are columns, even an empty object, the switches below are not read.
  if (given.columns) return chosen !== false
  // Before columns could be chosen one by one, there were two switches.
  if (id === 'counted') return given.showCountedColumn !== false
  return !MONEY.includes(id) || given.showCostSale !== false
}

export const stockCheckSettings = deviceSetting(lsColon('stockCheckPdf'), normalizeStockCheckPdfSettings)
