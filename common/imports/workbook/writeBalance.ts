/*
 * Puts the import balance into a load list workbook and returns the new file's bytes. Writing and
 * clearing both end in `writeBalance`, which unpacks the workbook, edits each sheet's XML as text
 * and packs it again; they differ only in the function that gives a row's values. The sheets
 * passed in must describe these very bytes, since their path, header row and row numbers say where
 * to write.
 */
import { strFromU8, strToU8 } from 'fflate'
import { Refusal } from '../../refusal'
import { applyColumnMapping } from '../columnMapping'
import { raiseRow, type SharedState } from '../fileSettings'
import { BALANCE_HEADERS, type LoadListRow, type LoadListSheet } from '../loadList'
import type { ColumnMapping } from '../mappingFields'
import {
  type ImportProgress,
  type ImportProgressEntry,
  type ImportReceipt,
  remainingUnits,
} from '../receipts'
import { columnLettersToNumber, LAST_COLUMN, pack, unpack } from './parts'
import { readLoadListWorkbook } from './readLoadList'
import { type CellValue, defineColumns, surveySheet, widenDimension, writeCells } from './sheetText'

const TOO_LARGE_TO_UPDATE = 'Workbook is too large to update on this device.'
/**
 * New balance columns start after this one even on a narrower sheet.
 */
const LAST_USUAL_COLUMN = 19
/** Excel calls a file with a longer cell damaged. */
const MOST_CELL_CHARACTERS = 32_767

/**
 * The order is binding: `writeImportColumns` returns its values in the same order, and they are
 * matched by place.
 */
const BALANCE = [
  { header: BALANCE_HEADERS.imported, attributes: ' width="22" customWidth="1"' },
  { header: BALANCE_HEADERS.remaining, attributes: ' width="22" customWidth="1"' },
  { header: BALANCE_HEADERS.productCode, attributes: ' width="28" customWidth="1"' },
  { header: BALANCE_HEADERS.data, attributes: ' width="22" customWidth="1" hidden="1"' },
]

/**
 * "Load.XLSX" becomes "Load - import balance.xlsx"; a name without that ending just gets the
 * addition.
 */
export const balanceCopyName = (name: string) => `${name.replace(/\.xlsx$/i, '')} - import balance.xlsx`

/** The rows carry the quantities to write. Those without an entry stay as they are. */
export function writeImportColumns(
  bytes: Uint8Array,
  sheets: readonly LoadListSheet[],
  progress: ImportProgress,
) {
  return writeBalance(bytes, sheets, row => {
    const entry = progress[row.id]
    if (!entry) return undefined
    // Both numbers come from this one, so they add up to the row's quantity: 10 with 4 remaining
    // gives 6 imported.
    const remaining = remainingUnits(row, entry)
    return [row.quantity - remaining, remaining, productCodes(entry), importData(entry)]
  })
}

/**
 * Null is a value to write, whereas undefined would skip the row. The headers are written here
 * too.
 */
export const clearImportColumns = (bytes: Uint8Array, sheets: readonly LoadListSheet[]) =>
  writeBalance(bytes, sheets, () => BALANCE.map(() => null))

/** The workbook with the balance that follows from a file's state. */
export function writeFileState(
  bytes: Uint8Array,
  { progress = {}, columnMapping, sourceQuantities }: SharedState,
) {
  // Read from the same bytes that are written, so the row numbers fit. Without progress only the
  // headers are written.
  const { sheets } = readLoadListWorkbook(bytes)
  return writeImportColumns(bytes, mapSheets(sheets, columnMapping, sourceQuantities), progress)
}

/** The rows by today's mapping, raised to what was imported of them where that is more. */
export const mapSheets = (
  sheets: readonly LoadListSheet[],
  mapping: ColumnMapping | undefined,
  raisedTo: SharedState['sourceQuantities'] = {},
) =>
  sheets.map(sheet => ({
    ...sheet,
    rows: sheet.rows.map(row => raiseRow(applyColumnMapping(row, mapping), raisedTo[row.id])),
  }))

function writeBalance(
  bytes: Uint8Array,
  sheets: readonly LoadListSheet[],
  valuesOf: (row: LoadListRow) => CellValue[] | undefined,
) {
  const parts = unpack(bytes, { tooLarge: TOO_LARGE_TO_UPDATE })
  for (const { path, headerRow, balanceColumns, rows } of sheets) {
    const part = parts[path]
    if (!part) throw new Refusal('Source worksheet is missing.')
    const xml = strFromU8(part)
    const survey = surveySheet(xml, headerRow)
    // Grows only when a header is found neither in the sheet nor in `balanceColumns`. With 12 used
    // columns and two headers unplaced, those two get 20 and 21.
    let lastColumn = Math.max(survey.lastColumn, LAST_USUAL_COLUMN)
    // Each under its own header: somebody may have moved or deleted one, and the supplier's column lies beside it.
    const columns = BALANCE.map(({ header, attributes }) => ({
      attributes,
      column:
        survey.headers.get(header) || columnLettersToNumber(balanceColumns[header] ?? '') || ++lastColumn,
    }))
    if (lastColumn > LAST_COLUMN) throw new Refusal(TOO_LARGE_TO_UPDATE)

    const byColumn = (values: CellValue[]) =>
      new Map(columns.map(({ column }, place) => [column, values[place] ?? null]))
    // Keyed by row number, then by column number.
    const cells = new Map([[headerRow, byColumn(BALANCE.map(({ header }) => header))]])
    for (const row of rows) {
      const values = valuesOf(row)
      if (values) cells.set(row.row, byColumn(values))
    }
    // The header row keeps this a real row number when the sheet has no rows.
    const lastRow = Math.max(headerRow, ...rows.map(({ row }) => row))
    parts[path] = strToU8(defineColumns(widenDimension(writeCells(xml, cells), lastColumn, lastRow), columns))
  }
  return pack(parts)
}

function productCodes({ receipts = [] }: ImportProgressEntry): string {
  // Codes A1, A1 and B2 give "A1, B2". A receipt without a code shows its local id, or else its
  // product id.
  const codes = receipts.map(one =>
    String(one.item_code || `Pending code (${one.product_local_id || one.product_id || ''})`),
  )
  return [...new Set(codes)].join(', ').slice(0, MOST_CELL_CHARACTERS)
}

/**
 * From fullest to barest, because the first that fits is taken.
 */
const SHORTER_RECEIPTS: (keyof ImportReceipt)[][] = [
  ['id', 'row_id', 'quantity', 'business_id', 'branch_id', 'product_id', 'product_local_id', 'item_code'],
  ['id', 'row_id', 'quantity'],
]

/** As much of the receipts as one cell holds. Without any, the imported units beside it still keep the row closed. */
function importData(entry: ImportProgressEntry): string {
  const fits = (text: string) => text.length <= MOST_CELL_CHARACTERS
  const whole = JSON.stringify(entry)
  if (fits(whole)) return whole
  const shortened = SHORTER_RECEIPTS.map(fields => {
    const receipts = entry.receipts?.map(receipt =>
      Object.fromEntries(fields.map(name => [name, receipt[name]])),
    )
    return JSON.stringify({ ...entry, receipts })
  })
  // The last resort drops every field of the entry but these.
  return (
    shortened.find(fits) ?? JSON.stringify({ fileId: entry.fileId, removed: entry.removed, receipts: [] })
  )
}
