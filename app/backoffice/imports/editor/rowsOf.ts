import { applyColumnMapping, detectColumnMapping } from '../../../../common/imports/columnMapping'
import { type FileImportSettings, raiseRow } from '../../../../common/imports/fileSettings'
import type { LoadListRow, LoadListWorkbook } from '../../../../common/imports/loadList'
import { type ImportProgress, QUANTITY_TOLERANCE, rowRemaining } from '../../../../common/imports/receipts'

/** The items of all sheets, and the mapping in force for them. */
export function rowsOf(workbook: LoadListWorkbook, { columnMapping, sourceQuantities }: FileImportSettings) {
  const read = workbook.sheets.flatMap(sheet => sheet.rows.map(row => ({ ...row, sheetName: sheet.name })))
  const mapping = { ...detectColumnMapping(read), ...columnMapping }
  const rows = read.map(row => raiseRow(applyColumnMapping(row, mapping), sourceQuantities?.[row.id]))
  return { read, mapping, rows: rows.sort((a, b) => BY_CODE.compare(a.code, b.code) || a.row - b.row) }
}

const BY_CODE = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

export function sortOut(rows: readonly LoadListRow[], progress: ImportProgress) {
  const remaining = (row: LoadListRow) => rowRemaining(row, progress[row.id])
  const items = rows.filter(row => !progress[row.id]?.removed && remaining(row) > QUANTITY_TOLERANCE)
  return {
    items,
    history: rows.filter(row => progress[row.id]?.receipts?.length || row.importSummary.imported > 0),
    removed: rows.filter(row => progress[row.id]?.removed).length,
    isIncomplete: rows.some(row => !row.code || !row.product_name || !(row.quantity > 0)),
    importedUnits: rows.reduce((sum, row) => sum + row.quantity - remaining(row), 0),
    remainingUnits: items.reduce((sum, row) => sum + remaining(row), 0),
  }
}

/** The item codes of the products that a row has become. */
export function productCodesOf(row: LoadListRow, progress: ImportProgress): string {
  const codes = new Set(progress[row.id]?.receipts?.flatMap(receipt => receipt.item_code || []))
  return [...codes].join(', ') || row.importSummary.productCode
}
