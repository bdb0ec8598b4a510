import type { ColumnMapping } from './mappingFields'
import type { ImportProgressEntry } from './receipts'

export const WORKBOOK_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
export const MOST_WORKBOOK_BYTES = 80 * 1024 * 1024
export const WORKBOOK_TOO_LARGE = 'Choose an XLSX file smaller than 80 MB.'
export const MOST_WORKBOOK_MS = 120_000
export const WORKBOOK_TOO_SLOW = 'Excel processing took too long. Try a smaller workbook.'

/** The columns that we add to a supplier's sheet, in their order. */
export const BALANCE_HEADERS = {
  imported: 'Tavro Imported Units',
  remaining: 'Tavro Remaining Units',
  productCode: 'Tavro Product Code',
  data: 'Tavro Import Data',
} as const

export interface SourceField {
  column: string
  /** Under a vertical merge, that of the top cell. */
  ref: string
  label: string
  value: string
}

export interface SourceRow {
  row: number
  fields: SourceField[]
}

export interface WorksheetRow extends SourceRow {
  imagePath: string
}

/** One shipped item. */
export interface LoadListRow {
  id: string
  row: number
  code: string
  product_name: string
  variant_name: string
  order_number: string
  importProgress: ImportProgressEntry | null
  importSummary: { imported: number; productCode: string }
  quantity: number
  costs: { landed: number | null; foreign: number | null; converted: number | null }
  selling_price: string
  selected: boolean
  sourceRows: SourceRow[]
  imagePath: string
  errors: string[]
  notes: string
  sheetName?: string
  fileId?: string
  columnMapping?: ColumnMapping
  /** The item number in column B, whichever column `code` was mapped to. */
  sourceCode?: string
  originalSheetQuantity?: number | null
  /** More was imported than the sheet lists. */
  sourceQuantityOverride?: number
}

export interface LoadListSheet {
  name: string
  path: string
  headerRow: number
  progressColumn: string | null
  /** The letters of each of `BALANCE_HEADERS` that the sheet has. */
  balanceColumns: Record<string, string>
  rows: LoadListRow[]
  warnings: string[]
  originalRows(): WorksheetRow[]
}

export interface LoadListWorkbook {
  sheets: LoadListSheet[]
  imageFile(path: string): File | null
}

export const isBalanceField = ({ label }: { label: string }) => label.startsWith('Tavro ')

export const normalizeHeader = (text: string) => text.toLowerCase().replace(/[^a-z0-9]/g, '')

const DECIMAL = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i

/** Null for what is missing, blank or no decimal number, such as "1,200". */
export function plainNumber(value: unknown): number | null {
  const text = String(value ?? '').trim()
  const number = DECIMAL.test(text) ? Number(text) : Number.NaN
  return Number.isFinite(number) ? number : null
}
