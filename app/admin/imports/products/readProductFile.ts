/*
 * Turns one chosen file into rows, the columns found in them and a first mapping onto the product
 * fields. The ending of the file name picks the path: spreadsheets are posted to the server for
 * parsing, JSON and report text are parsed here, and PDF pages go through the line extractor.
 * Progress is passed to `tell` along the way. The sheet, heading row and abort signal matter to
 * the spreadsheet path alone.
 */
import { MOST_IMPORTED_PRODUCTS, PRODUCT_IMPORT_FIELDS } from '../../../../common/console/productImport'
import {
  autoMapColumns,
  type ImportRow,
  isSheetName,
  type Mapping,
  type SheetImportColumn,
  type SheetReadResult,
} from '../../../../common/console/sheets'
import { Refusal } from '../../../../common/refusal'
import { askPatiently, dataOf } from '../../tenants/askPatiently'
import { formOf } from '../formOf'
import { extractPdfStockLines } from './pdfStockLines'
import { columnsFromRows, DEFAULT_STOCK_REPORT_MAPPING, parseStockReportText } from './stockReport'

interface Source {
  rows: ImportRow[]
  columns: SheetImportColumn[]
  mapping: Mapping
}

interface Reading {
  sheet: string
  headerRow: number
  signal: AbortSignal
  /** What the screen may show before the rows are there, also when they never come. */
  tell: (news: { status: string } | Pick<SheetReadResult, 'sheets' | 'sheet'>) => void
}

export async function readProductFile(file: File, reading: Reading): Promise<Source> {
  if (isSheetName(file.name)) return readSheet(file, reading)
  if (/\.json$/i.test(file.name)) return readProductJson(await file.text())
  // Whatever is not a sheet, JSON or PDF is tried as a plain text stock report, so an unknown
  // ending is refused only when none of its lines parse.
  if (!/\.pdf$/i.test(file.name))
    return stockReport(
      parseStockReportText(await file.text()),
      'Unsupported file type or no valid stock rows detected.',
    )
  reading.tell({ status: 'Reading PDF pages...' })
  return stockReport(
    await extractPdfStockLines(file, (page, count) =>
      reading.tell({ status: `Extracting page ${page} of ${count}...` }),
    ),
    'No product stock lines could be extracted from this PDF. Please verify the document format.',
  )
}

function stockReport(rows: ImportRow[], whenEmpty: string): Source {
  if (rows.length === 0) throw new Refusal(whenEmpty)
  return { rows, columns: columnsFromRows(rows), mapping: DEFAULT_STOCK_REPORT_MAPPING }
}

async function readSheet(file: File, { sheet, headerRow, signal, tell }: Reading): Promise<Source> {
  tell({ status: 'Reading spreadsheet rows (up to 100,000 products)...' })
  const body = formOf({ file, header_row: headerRow, sheet: sheet || undefined })
  const answer = await askPatiently<SheetReadResult>('/api/v1/backoffice/products/parse-inventory', {
    body,
    signal,
  })
  // `Object` turns a null or absent `data` into an empty object, so the sheet names can be told
  // before `dataOf` deals with the answer.
  const named: Partial<SheetReadResult> = Object(answer.data)
  tell({ sheets: named.sheets ?? [], sheet: named.sheet ?? '' })
  const { rows, columns } = dataOf(answer, 'Could not read spreadsheet.')
  return { rows, columns, mapping: autoMapColumns(PRODUCT_IMPORT_FIELDS, columns) }
}

const isRecord = (value: unknown): value is ImportRow =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function readProductJson(text: string): Source {
  const value: unknown = JSON.parse(text)
  // A bare array and an object holding it under `items` give the same rows. An object without
  // `items` yields undefined, which the next check refuses.
  const rows = isRecord(value) ? value.items : value
  if (!Array.isArray(rows) || rows.length === 0 || !rows.every(isRecord))
    throw new Refusal('JSON must contain an array of product objects.')
  if (rows.length > MOST_IMPORTED_PRODUCTS) throw new Refusal('Maximum 100,000 products per import.')
  const columns = columnsFromRows(rows)
  // The first row alone decides: with an `item_number` key the fixed report mapping applies,
  // otherwise the columns are matched to the fields automatically.
  const isStockReport = Object.hasOwn(rows[0] ?? {}, 'item_number')
  return {
    rows,
    columns,
    mapping: isStockReport ? DEFAULT_STOCK_REPORT_MAPPING : autoMapColumns(PRODUCT_IMPORT_FIELDS, columns),
  }
}
