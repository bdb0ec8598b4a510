/*
 * Recognises the product lines of a stock report, either in plain text or in text pieces placed on
 * a PDF page, and gives both the same row shape. That shared shape is what lets one fixed mapping
 * serve them. Lines that do not fit, such as headings and totals, are dropped silently.
 */
import {
  type ImportRow,
  type Mapping,
  readSheetNumber,
  type SheetImportColumn,
} from '../../../../common/console/sheets'

const STOCK_REPORT_COLUMNS = new Map([
  ['item_number', 'Item Number'],
  ['description', 'Description'],
  ['qty', 'QTY'],
  ['cost', 'Cost'],
  ['cost_value', 'Cost Value (total)'],
  ['unit_price', 'Unit Price'],
  ['sale_value', 'Sale Value (total)'],
])

export const DEFAULT_STOCK_REPORT_MAPPING: Mapping = {
  item_code: 'item_number',
  product_name: 'description',
  barcode: 'item_number',
  selling_price: 'unit_price',
  average_cost: 'cost',
  initial_stock: 'qty',
}

export function columnsFromRows(rows: ImportRow[]): SheetImportColumn[] {
  const keys = new Set<string>()
  for (const row of rows) for (const key in row) keys.add(key)
  // Collected from all rows, as a later one may have keys that the first lacks. Keys starting with
  // `__` and `page` tell where a row came from, so they are not offered for mapping.
  return [...keys]
    .filter(key => !key.startsWith('__') && key !== 'page')
    .map(id => ({ id, label: STOCK_REPORT_COLUMNS.get(id) ?? id }))
}

function stockLine(item_number: string, description: string, numbers: number[]): ImportRow {
  const [qty, cost, cost_value, unit_price, sale_value] = numbers
  return { item_number, description: description.trim(), qty, cost, cost_value, unit_price, sale_value }
}

export function parseStockReportText(text: string): ImportRow[] {
  return text.split('\n').flatMap<ImportRow>(written => {
    const line = written.trim()
    if (/^(Item Number|Printed|LOCATION|Grand Total|Page Number)/.test(line)) return []
    // The five figures are anchored to the end of the line, so the description may itself hold
    // numbers. "A10 Mug 12 oz 1,200.00 2.50 3,000.00 4.00 4,800.00" gives item "A10", description
    // "Mug 12 oz" and a quantity of 1200.
    const [, item, description, figures] =
      /^(\S+)\s+(\S.*?)\s+([\d,]+\.\d{2,3}(?:\s+[\d,]+\.\d\d){4})$/.exec(line) ?? []
    if (!item || !description || !figures) return []
    return stockLine(item, description, figures.replaceAll(',', '').split(/\s+/).map(Number))
  })
}

/** `y` grows upwards. */
export interface PlacedText {
  text: string
  x: number
  y: number
}

const NO_STOCK_LINE =
  /^(Item Number|Grand Total|Printed (Date|Time)|Page Number|LOCATION WISE STOCK|Develop By)/i

export function groupPdfStockLines(items: PlacedText[], page: number): ImportRow[] {
  const lines: { y: number; cells: PlacedText[] }[] = []
  for (const item of items.filter(({ text }) => text.trim())) {
    // Compared with the first piece of the line, not the latest: after 700, a piece at 698.5
    // joins, but one at 697 starts a new line.
    const line = lines.find(({ y }) => Math.abs(y - item.y) <= 2)
    if (line) line.cells.push(item)
    else lines.push({ y: item.y, cells: [item] })
  }
  return lines
    .sort((a, b) => b.y - a.y)
    .flatMap(({ cells }) => {
      const texts = cells.sort((a, b) => a.x - b.x).map(({ text }) => text.trim())
      const numbers = texts.slice(-5).map(readSheetNumber)
      // What stands before the last five pieces is item and description. With five pieces or fewer
      // it is empty, and the line is dropped.
      const label = texts.slice(0, -5).join(' ')
      const [, item, description] = /^(\S+)\s+(.+)$/.exec(label) ?? []
      if (!item || !description || numbers.some(Number.isNaN) || NO_STOCK_LINE.test(label)) return []
      return { ...stockLine(item, description, numbers), page }
    })
}
