import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import type { SharedState } from './fileSettings'
import type { LoadListRow, SourceField, WorksheetRow } from './loadList'
import type { ImportProgressEntry } from './receipts'

export const IMPORTS_PATH = '/api/v1/product-imports'

export interface CatalogFile {
  fileId: string
  name: string
  businessId: number
  branchId: number
  businessName: string
  revision: number
  uploaded_at: string
  items: number
  remainingItems: number
  rows_digest: string
}

export interface Catalog {
  files: CatalogFile[]
  businesses: { id: number; business_name: string }[]
  branches: { id: number; business_id: number; branch_name: string }[]
}

/** The row as it was read; `remaining` is worked out with the file's mapping. */
export interface CatalogRow extends LoadListRow {
  sheetName: string
  fileId: string
  sourceBusinessId: number
  settings: Pick<SharedState, 'columnMapping' | 'exchangeRate' | 'calculator'>
  progress: ImportProgressEntry
  remaining: number
  /** Somebody else is importing it. */
  pending: boolean
}

export interface CatalogRows {
  rows: CatalogRow[]
  totals: { items: number; history: number }
  next: number | null
}

export interface StateAnswer {
  state: SharedState
  revision: number
  file?: CatalogFile
}

export interface CatalogWorksheet {
  name: string
  headerRow: number
  columns: [letters: string, label: string][]
  /** `merged` names the top cell for each cell that lies under one. */
  rows: { row: number; imagePath: string; merged: Record<string, string>; values: string[] }[]
}

export interface Worksheet {
  name: string
  headerRow: number
  rows: WorksheetRow[]
}

type Line = CatalogWorksheet['rows'][number]

export const fieldsOf = (
  columns: CatalogWorksheet['columns'],
  { row, merged, values }: Line,
): SourceField[] =>
  columns.map(([column, label], place) => ({
    column,
    ref: merged[column] ?? column + row,
    label,
    value: values[place] ?? '',
  }))

export function toWorksheet({ name, headerRow, columns, rows }: CatalogWorksheet): Worksheet {
  return {
    name,
    headerRow,
    rows: rows.map(line => ({ row: line.row, imagePath: line.imagePath, fields: fieldsOf(columns, line) })),
  }
}

/** Tells a changed list from the one that was shared under the same id. Photos and balances do not count. */
export function digestRows(sheets: readonly { rows: readonly LoadListRow[] }[]): string {
  const items = sheets.flatMap(({ rows }) =>
    rows.map(row => [row.id, row.code, row.originalSheetQuantity ?? row.quantity]),
  )
  return bytesToHex(sha256(utf8ToBytes(JSON.stringify(items))))
}
