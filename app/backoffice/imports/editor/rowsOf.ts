/*
 * Turns open workbooks into one sorted list of items with their import state and totals. Rows are
 * first flattened over the sheets, mapped, raised and sorted per workbook; the results of several
 * lists are then joined with their progress entries and split into what is left and what has been
 * done. Nothing is kept between calls.
 */
import { applyColumnMapping, detectColumnMapping } from '../../../../common/imports/columnMapping'
import { type FileImportSettings, raiseRow } from '../../../../common/imports/fileSettings'
import type { LoadListRow, LoadListWorkbook } from '../../../../common/imports/loadList'
import {
  type ImportProgress,
  type ImportProgressEntry,
  QUANTITY_TOLERANCE,
  rowRemaining,
} from '../../../../common/imports/receipts'

/** The items of all sheets, and the mapping in force for them. */
export function rowsOf(
  workbook: Pick<LoadListWorkbook, 'sheets'>,
  { columnMapping, sourceQuantities }: FileImportSettings,
) {
  const read = workbook.sheets.flatMap(sheet => sheet.rows.map(row => ({ ...row, sheetName: sheet.name })))
  // The stored mapping is spread last, so a stored choice beats the detected one for the same key.
  const mapping = { ...detectColumnMapping(read), ...columnMapping }
  const rows = read.map(row => raiseRow(applyColumnMapping(row, mapping), sourceQuantities?.[row.id]))
  // Sorting in place is harmless to `read`: `rows` is an array of its own, so `read` keeps the
  // order of the workbook.
  return { read, mapping, rows: rows.sort(byCode) }
}

/**
 * Numeric comparison puts A2 before A10, and base sensitivity makes a1 equal to A1, which leaves
 * the order to the next criterion.
 */
const BY_TEXT = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })
const byCode = (a: LoadListRow, b: LoadListRow) => BY_TEXT.compare(a.code, b.code) || a.row - b.row

/** An item with the list that it stands in. */
export interface ListedRow<List> {
  list: List
  row: LoadListRow
  entry: ImportProgressEntry | undefined
  remaining: number
}

interface Listed {
  rows: readonly LoadListRow[]
  settings: FileImportSettings
  open: { file: { name: string } }
}

/** What is still to import and what has been, over all given lists. */
export function sortOut<List extends Listed>(lists: readonly List[]) {
  const all = lists.flatMap(list =>
    list.rows.map((row): ListedRow<List> => {
      const entry = list.settings.progress?.[row.id]
      return { list, row, entry, remaining: rowRemaining(row, entry) }
    }),
  )
  const byFile = (a: List, b: List) => BY_TEXT.compare(a.open.file.name, b.open.file.name)
  // Each list is in order by itself.
  if (lists.length > 1)
    all.sort(
      (a, b) => BY_TEXT.compare(a.row.code, b.row.code) || byFile(a.list, b.list) || byCode(a.row, b.row),
    )
  // A partly imported row stands in both `items` and `history`. With quantity 10 and 4 remaining
  // it adds 6 to `importedUnits` and 4 to `remainingUnits`; once removed, it still counts in the
  // former but not in the latter.
  const items = all.filter(({ entry, remaining }) => !entry?.removed && remaining > QUANTITY_TOLERANCE)
  return {
    items,
    history: all.filter(({ row, entry }) => entry?.receipts?.length || row.importSummary.imported > 0),
    removed: all.filter(({ entry }) => entry?.removed).length,
    isIncomplete: all.some(({ row }) => !row.code || !row.product_name || !(row.quantity > 0)),
    importedUnits: all.reduce((sum, { row, remaining }) => sum + row.quantity - remaining, 0),
    remainingUnits: items.reduce((sum, { remaining }) => sum + remaining, 0),
  }
}

/** The item codes of the products that a row has become. */
export function productCodesOf(row: LoadListRow, entry: ImportProgress[string] | undefined): string {
  // An empty code becomes an empty array, which flattening drops, and the set drops repeats: 12,
  // none, 12, 15 gives "12, 15".
  const codes = new Set(entry?.receipts?.flatMap(receipt => receipt.item_code || []))
  return [...codes].join(', ') || row.importSummary.productCode
}
