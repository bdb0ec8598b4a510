/*
 * Defines the columns that transaction and supplier bill sheets may fill, the results of checking
 * and importing them, and small tests on mappings, names and amounts. A mapping gives each field
 * the id of a column, and `checkSheetMapping` tells whether it is complete and points to columns
 * that exist. The amount tests take a cell's text as it was written, with its commas.
 */
import type { ImportField } from './sheets'

export const MOST_SHEET_IMPORT_ROWS = 20_000

// biome-ignore format: a table
export const TRANSACTION_IMPORT_FIELDS: readonly ImportField[] = [
  { id: 'source_id', label: 'Source ID', synonyms: ['id', 'sourceid', 'transactionid'] },
  { id: 'type', label: 'Type', required: true, synonyms: ['type', 'transactiontype'] },
  { id: 'date', label: 'Date', required: true, synonyms: ['date', 'transactiondate'] },
  { id: 'supplier_name', label: 'Supplier name', synonyms: ['suppliername', 'supplier'] },
  { id: 'amount', label: 'Amount', required: true, synonyms: ['amount', 'value'] },
  { id: 'status', label: 'Status', required: true, synonyms: ['status', 'paymentstatus'] },
  { id: 'notes', label: 'Notes', synonyms: ['notes', 'note', 'description'] },
  { id: 'bank_name', label: 'Bank name', synonyms: ['bankname', 'bank'] },
  { id: 'pictures', label: 'Pictures', synonyms: ['pictures', 'photos', 'images'] },
  { id: 'from_account', label: 'From account', synonyms: ['frome', 'from', 'fromaccount', 'sourceaccount'] },
  { id: 'to_account', label: 'To account', synonyms: ['to', 'toaccount', 'destinationaccount'] },
  { id: 'cheque_print_status', label: 'Cheque print status', synonyms: ['cheqstatus', 'chequestatus', 'checkstatus', 'chequeprintstatus'] },
  { id: 'customer_name', label: 'Customer name', synonyms: ['customername'] },
  { id: 'employee_name', label: 'Employee name', synonyms: ['employeename'] },
  { id: 'last_edited_date', label: 'Last edited date', synonyms: ['lastediteddate'] },
]

/**
 * Here a bill must bring its own id, whereas for transactions the source id is optional.
 */
export const SUPPLIER_BILL_IMPORT_FIELDS: readonly ImportField[] = [
  { id: 'source_id', label: 'Bill ID', required: true, synonyms: ['billid', 'sourceid', 'id'] },
  { id: 'supplier_name', label: 'Supplier name', required: true, synonyms: ['suppliername', 'supplier'] },
  { id: 'amount', label: 'Bill amount', required: true, synonyms: ['amount', 'billamount'] },
  { id: 'date', label: 'Bill date', required: true, synonyms: ['date', 'billdate'] },
  { id: 'description', label: 'Description', synonyms: ['description', 'notes', 'note'] },
  { id: 'pictures', label: 'Pictures', synonyms: ['pictures', 'photos', 'images'] },
]

export interface SavedName {
  id: number
  name: string
}

export type NameKind = 'accounts' | 'suppliers'
export type SavedNames = Record<NameKind, SavedName[]>

/**
 * Only the saved name is trimmed, so pass `name` trimmed already. Case counts, and all namesakes
 * are returned, so a caller can tell no match, one match and an ambiguous name apart.
 */
export const exactMatches = (saved: SavedName[], name: string) =>
  saved.filter(one => one.name.trim() === name)

export interface SheetImportIssue {
  row: number
  messages: string[]
}

/** The answer to a dry run. */
export interface SheetImportCheck {
  /**
   * The counts that are optional below may be absent, which is not the same as 0.
   */
  valid: boolean
  rows: number
  new: number
  already_imported: number
  skipped_issue_rows: number
  skipped_non_positive: number
  /** The first of the rows that were omitted for their amount. */
  skipped_rows: number[]
  error_count: number
  issues: SheetImportIssue[]
  accounts_to_create: number
  suppliers_to_create: number
  existing_differences?: number
  target_conflicts?: number
  other_targets?: { business_id: number; branch_id: number | null; count: number }[]
}

export interface SheetImportOutcome {
  imported: number
  already_imported: number
  skipped_issue_rows: number
  skipped_non_positive: number
  accounts_created: number
  suppliers_created: number
}

/**
 * "-1,250.00" becomes -1250 and is true, as is "0". Text that is no number gives false, so it is
 * not taken for a zero amount. The test for blank text is needed because `Number('')` is 0.
 */
export function isNonPositive(amount: string): boolean {
  const text = amount.replaceAll(',', '').trim()
  return text !== '' && Number.isFinite(Number(text)) && Number(text) <= 0
}

/**
 * Differs from `isNonPositive` for empty cells and those with only commas or spaces, which count
 * here. "abc" is still false.
 */
export const isBlankOrNonPositive = (amount: string) =>
  !amount.replaceAll(',', '').trim() || isNonPositive(amount)

/**
 * Gives one message for each faulty field, in the order of `fields`; an empty list means that the
 * mapping can be used. Two fields that share a column are not reported.
 */
export function checkSheetMapping(
  fields: readonly ImportField[],
  mapping: Record<string, string>,
  columns: { id: string }[],
): string[] {
  return fields.flatMap(({ id, label, required }) => {
    // The '' that `autoMapColumns` leaves for a field without a column counts as not mapped, which
    // is an error for required fields only.
    if (!mapping[id]) return required ? `Map ${label}.` : []
    // A mapping can outlive its sheet, so a filled id still has to be looked up, for optional
    // fields too.
    return columns.some(column => column.id === mapping[id]) ? [] : `${label} points to a missing column.`
  })
}
