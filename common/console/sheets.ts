export const MOST_SHEET_BYTES = 40 * 1024 * 1024
export const SHEET_TOO_LARGE = 'Maximum file size is 40 MB.'
export const NO_SHEET = 'Choose a CSV, TSV or XLSX file.'

export const isSheetName = (fileName: string) => /\.(csv|tsv|xlsx)$/i.test(fileName)

export interface SheetImportColumn {
  id: string
  label: string
}

/** Cells by the id of their column. `__sourceRow` is the row's number in the sheet. */
export type ImportRow = Record<string, unknown>

export interface SheetReadResult {
  sheets: string[]
  sheet: string
  columns: SheetImportColumn[]
  rows: ImportRow[]
}

/** For each field the id of the column that fills it; empty when it is not imported. */
export type Mapping = Record<string, string>

export interface ImportField {
  id: string
  label: string
  required?: boolean
  /** Headings that mean this field, in lower case and with letters and digits only. */
  synonyms: readonly string[]
}

export function autoMapColumns(fields: readonly ImportField[], columns: SheetImportColumn[]): Mapping {
  const plain = (label: string) => label.toLowerCase().replace(/[^a-z0-9]/g, '')
  return Object.fromEntries(
    fields.map(({ id, synonyms }) => [
      id,
      columns.find(one => synonyms.includes(plain(one.label)))?.id ?? '',
    ]),
  )
}

export const cellText = (row: ImportRow | undefined, column: string | undefined) =>
  row && column && Object.hasOwn(row, column) ? String(row[column] ?? '').trim() : ''

/** Commas only group thousands: "1,23" may be meant as 1.23, so it is no number. */
export const readSheetNumber = (text: string) =>
  /^-?(\d{1,3}(,\d{3})+|\d+)(\.\d+)?$/.test(text) ? Number(text.replaceAll(',', '')) : Number.NaN
