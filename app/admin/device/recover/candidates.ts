/*
 * Decides whether a device row and the server's row under the same id are the same record, and
 * shapes those that differ into candidates for the screen and the push. compareRowWithServer
 * yields a Difference or null, and toCandidate joins that with the row, its labels and redacted
 * copies. The reason set in the comparison then steers the rest: whether the row is ticked
 * beforehand, how a row without a date is filtered and what the dialog explains. Nothing here
 * reads or writes storage.
 */
import { normBool } from '../../../../common/records/fingerprints'
import type { Kind } from '../../../../common/records/kinds'
import { firstText, isBlank } from '../../../../common/text/cleanText'
import { redact } from '../../../../common/text/redact'
import { serverIdOf } from '../../../storage/database/records'
import type { TableRow } from '../../../storage/database/schema'
import type { Row } from '../browse/viewerCells'

/**
 * The keys double as the type of Difference.reason, so a new reason needs its wording here.
 * compareRowWithServer returns the last three; 'no_server_id' has to be set by the caller.
 */
const REASON_LABELS = {
  no_server_id: 'no server ID',
  missing_on_server: 'server ID not found on server',
  wrong_server_id: 'server ID points to different data',
  data_mismatch: 'local ≠ server data',
}

export interface Difference {
  reason: keyof typeof REASON_LABELS
  /**
   * Holds the values as stored, not their normalised forms. It can be empty for 'wrong_server_id'
   * and is empty for 'missing_on_server'.
   */
  diffs: { field: string; local: unknown; server: unknown }[]
  server_row: Row | null
}

/** A row of this device that the server lacks or has differently. */
export interface RecoverCandidate extends Difference {
  pk: string
  entityKey: Kind
  /** Its name in the outbox. */
  entity: string
  label: string
  reason_label: string
  local_id: string | null
  server_id: number | null
  sale_number: string | null
  name: string | null
  total_amount: string | null
  created_at: string | null
  /** The keys of the rows that it refers to and that the server lacks too. */
  needs: string[]
  /** For the screen and for support: without PINs, also as their hashes. */
  row: TableRow
}

const LABELS: Partial<Record<Kind, string>> = {
  products: 'Products',
  stock_movements: 'Stock movements',
  sales: 'Sales',
  customers: 'Customers',
  suppliers: 'Suppliers',
  expenses: 'Expenses',
  held_bills: 'Held bills',
  supplier_bills: 'Supplier bills',
  exchange_tokens: 'Exchange tokens',
  categories: 'Categories',
  customer_payments: 'Customer payments',
  transactions: 'Transactions',
  accounts: 'Accounts',
  refunds: 'Refunds',
  refund_items: 'Refunded items',
  employees: 'Employees',
  employee_loans: 'Loans',
  salary_payments: 'Salary payments',
}
/**
 * A kind that isn't listed goes by its own key.
 */
const ENTITIES: Partial<Record<Kind, string>> = {
  products: 'product',
  stock_movements: 'stock_movement',
  suppliers: 'supplier',
}

export const labelOf = (kind: Kind) => LABELS[kind] ?? kind

const textIn = (row: Row, ...fields: string[]) => firstText(...fields.map(field => row[field])) || null

const NAME_FIELDS = [
  ...['name', 'customer_name', 'product_name', 'item_name', 'supplier_name', 'employee_name'],
  ...['account_name', 'category_name', 'refund_number', 'bill_number', 'notes'],
]
/** What staff know it by. */
export const nameOf = (row: Row) => textIn(row, 'sale_number', ...NAME_FIELDS)

/**
 * The difference is spread before server_row is set, so the redacted copy replaces the raw one;
 * the other way round, the raw row would reach the screen and the export. The list needs starts
 * empty and is filled by withoutCompanions.
 */
export function toCandidate(kind: Kind, row: TableRow, difference: Difference): RecoverCandidate {
  return {
    pk: row.pk,
    entityKey: kind,
    entity: ENTITIES[kind] ?? kind,
    label: labelOf(kind),
    ...difference,
    server_row: redact(difference.server_row),
    reason_label: REASON_LABELS[difference.reason],
    local_id: row.local_id ?? null,
    server_id: serverIdOf(row) || null,
    sale_number: textIn(row, 'sale_number'),
    name: textIn(row, ...NAME_FIELDS),
    total_amount: textIn(row, 'total_amount', 'amount'),
    created_at: textIn(row, 'created_at', '_local_updated_at'),
    needs: [],
    row: redact(row),
  }
}

/** What would write over the server's values is ticked by hand. */
export const isPreselected = ({ reason }: RecoverCandidate) => reason !== 'data_mismatch'

/**
 * A kind without an entry has no fields compared, so an existing server row can then only be found
 * to differ by its local_id.
 */
const RECOVER_COMPARE_FIELDS: Partial<Record<Kind, readonly string[]>> = {
  products: ['status'],
  sales: ['sale_number', 'total_amount', 'status', 'paid_amount'],
  sale_items: ['sale_id', 'product_id', 'quantity', 'unit_price', 'line_total'],
  customers: ['name', 'phone', 'is_active'],
  held_bills: ['status', 'user_id'],
  cash_registers: ['status', 'cashier_id', 'closed_at'],
  suppliers: ['supplier_name', 'is_active'],
  stock_movements: ['product_id', 'quantity', 'movement_type', 'stock_before', 'stock_after'],
}
/**
 * These are compared as text even when they look like numbers. Otherwise the sale numbers "007"
 * and "7" would count as equal.
 */
const TEXTS = ['name', 'supplier_name', 'phone', 'sale_number', 'status', 'movement_type']
const NAMES = ['sale_number', 'name', 'phone']

/**
 * Brings both sides to one spelling, so that only real differences remain. Blank values all become
 * an empty string, "1.50" becomes "1.5", and 2.00004 is rounded to four decimals and becomes "2".
 * What doesn't parse as a number is compared as trimmed, lower-case text.
 */
function normaliseCompareValue(field: string, value: unknown): string {
  if (isBlank(value)) return ''
  const text = String(field === 'is_active' ? normBool(value) : value)
    .trim()
    .toLowerCase()
  return TEXTS.includes(field) || !Number.isFinite(Number(text))
    ? text
    : String(Number(Number(text).toFixed(4)))
}

/**
 * A customer's name may stand in either of two fields, so the device's customer_name can be
 * compared with the server's name.
 */
const fieldOf = (row: Row, field: string) =>
  (field === 'name' ? row.name || row.customer_name : row[field]) ?? null

/** Null when the server's row with the same id is the same record and says the same. */
export function compareRowWithServer(kind: Kind, row: Row, server_row: Row | undefined): Difference | null {
  if (!server_row) return { reason: 'missing_on_server', diffs: [], server_row: null }
  const diffs = (RECOVER_COMPARE_FIELDS[kind] ?? [])
    .map(field => ({ field, local: fieldOf(row, field), server: fieldOf(server_row, field) }))
    .filter(
      ({ field, local, server }) =>
        normaliseCompareValue(field, local) !== normaliseCompareValue(field, server),
    )
  // A customer who was renamed at another till is still the same one, and two bills may read alike.
  const isAnother =
    row.local_id && server_row.local_id
      ? row.local_id !== server_row.local_id
      : row.created_at !== server_row.created_at && diffs.some(({ field }) => NAMES.includes(field))
  // This comes before the check for deletion, so a server row that belongs to another record is
  // reported even if it is deleted.
  if (isAnother) return { reason: 'wrong_server_id', diffs, server_row }
  // A server row deleted under the same identity counts as no difference, so the record isn't
  // offered and the deletion stands.
  return diffs.length > 0 && !isDeleted(server_row) ? { reason: 'data_mismatch', diffs, server_row } : null
}

export const isDeleted = (row: Row) =>
  Boolean(row.deleted_at || row._local_deleted) || row.status === 'deleted'

/** A day begins at this device's midnight. NaN for what is no time. */
function parseDateMs(value: unknown): number {
  const text = String(value ?? '').trim()
  // Date.parse takes a bare date as midnight UTC but a date with a time and no zone as local,
  // hence the added T00:00.
  return Date.parse(/^\d{4}-\d\d-\d\d$/.test(text) ? `${text}T00:00` : text)
}

export function isBeforeDay({ row, reason }: Pick<RecoverCandidate, 'row' | 'reason'>, day: string): boolean {
  // Takes the first of the three that parses, so an unreadable created_at falls through to the
  // update times.
  const time = [row.created_at, row._local_updated_at, row.updated_at].map(parseDateMs).find(Number.isFinite)
  // A row without any usable time passes only if it has no server id. The day must be a real date:
  // an empty one parses to NaN, and then no dated row would pass.
  return time === undefined ? reason === 'no_server_id' : time < parseDateMs(day)
}

const FIRST_DETAILS = [
  ...['sale_number', 'customer_name', 'customer_id', 'total_amount', 'subtotal', 'discount_amount'],
  ...['paid_amount', 'payment_method', 'status', 'cashier_id', 'business_id', 'branch_id', 'created_at'],
  ...['updated_at', 'local_id', 'server_id', 'id', 'notes', 'name', 'phone', 'amount'],
]
const MOST_DETAILS = 28

/**
 * Puts the familiar fields first, then whatever else the row has. Blank fields are removed before
 * the cut, so they don't use up any of the 28 places.
 */
export function recoverDetailFields(row: Row): string[] {
  // Leaves out the pk, internal fields with a leading underscore, and objects, which the full JSON
  // still shows.
  const others = Object.keys(row).filter(
    field => field !== 'pk' && !field.startsWith('_') && typeof row[field] !== 'object',
  )
  // The Set drops repeated names and keeps the first place of each, so a field listed in
  // FIRST_DETAILS stays in front.
  return [...new Set([...FIRST_DETAILS, ...others])]
    .filter(field => !isBlank(row[field]))
    .slice(0, MOST_DETAILS)
}
