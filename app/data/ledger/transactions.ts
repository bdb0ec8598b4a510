import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { commitLedgerChanges } from '../../storage/commits/ledger'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import { makePk, type TableRow } from '../../storage/database/schema'
import { listShopRows, readShopRowsByIds } from '../records/shopRows'
import {
  clearChequePrintFieldsForCustomerIncome,
  clearingOf,
  hasCustomer,
  type LedgerTransaction,
  type TransactionFields,
  validateLedgerTransaction,
} from './checkTransaction'

/** Records money that moved. Transactions of one call belong together: all are stored, or none. */
export async function createLocalTransactions(
  given: readonly TransactionFields[],
): Promise<LedgerTransaction[]> {
  const context = await getCurrentUserContext()
  const now = nowIsoUtc()
  const rows = given.map(fields => newTransaction(fields, context, now))
  if (rows.length === 0) return []
  return commitLedgerChanges({ creates: rows, batchId: newLocalId() })
}

function newTransaction(fields: TransactionFields, context: UserContext, now: string): LedgerTransaction {
  const { business_id, branch_id, user_id } = context
  if (!isOfShop(fields, context)) {
    throw new Refusal('Business or branch changed; reopen the transaction form')
  }
  const created_by = fields.created_by || user_id
  const checked = clearChequePrintFieldsForCustomerIncome({ ...fields, business_id, branch_id, created_by })
  validateLedgerTransaction(checked)
  const local_id = newLocalId()
  return {
    ...checked,
    pk: makePk('transactions', null, local_id),
    table: 'transactions',
    entity: 'transactions',
    id: null,
    server_id: null,
    local_id,
    created_at: now,
    updated_at: now,
    _local_updated_at: now,
  }
}

function isOfShop(row: TransactionFields, context: UserContext): boolean {
  const fields = ['business_id', 'branch_id'] as const
  return fields.every(field => row[field] == null || Number(row[field]) === Number(context[field]))
}

/** A form that hands these in without a value means that they are gone. Other missing fields stay as they are. */
const EMPTIED = [
  'from_account_id',
  'to_account_id',
  'supplier_id',
  'from_account_local_id',
  'to_account_local_id',
  'supplier_local_id',
  'supplier_name',
  'bank_name',
  'paying_account_holder',
  'cheque_account_number',
  'cheque_branch',
]
const CHEQUE_FIELDS = [
  'bank_name',
  'paying_account_holder',
  'cheque_account_number',
  'cheque_branch',
  'cheque_print_status',
  'cheque_print_batch',
]

/** Changes or deletes a stored transaction, with the balances that it moved. */
export async function editLocalTransaction(
  row: LedgerTransaction,
  changes: TransactionFields,
  action: 'update' | 'delete' = 'update',
): Promise<LedgerTransaction> {
  const context = await getCurrentUserContext()
  if (!isOfShop(row, context)) throw new Refusal('Transaction belongs to another branch')
  const patch: TransactionFields = {
    ...withoutMissing(changes),
    ...(hasCustomer(row) && {
      customer_id: row.customer_id || null,
      customer_local_id: row.customer_local_id || null,
      customer_name: row.customer_name || null,
      edited_by: context.user_id,
      last_edited_date: nowIsoUtc(),
    }),
  }
  if (patch.status) Object.assign(patch, clearingOf(patch.payment_method ?? row.payment_method, patch.status))
  const merged = clearChequePrintFieldsForCustomerIncome({ ...row, ...patch })
  for (const field of CHEQUE_FIELDS) if (merged[field] === null) patch[field] = null
  if (action === 'delete') patch.deleted_at = nowIsoUtc()
  else validateLedgerTransaction(merged)

  const [edited = row] = await commitLedgerChanges({ edits: [{ row, patch, action }] })
  return edited
}

function withoutMissing(changes: TransactionFields): TransactionFields {
  const given = Object.entries(changes).flatMap(([field, value]) => {
    if (value !== undefined) return [[field, value]]
    return EMPTIED.includes(field) ? [[field, null]] : []
  })
  return Object.fromEntries(given)
}

type Reference = Pick<TransactionFields, 'local_id' | 'server_id' | 'id'>
type Correction = Pick<TransactionFields, 'amount' | 'date' | 'notes' | 'status' | 'pictures'>

/** Corrects a payment. Only what is given changes. */
export async function updateLocalTransaction(
  reference: Reference,
  changes: Correction,
): Promise<TransactionFields> {
  const row = await findLocalTransaction(reference)
  const patch: TransactionFields = {}
  if (changes.amount !== undefined) {
    patch.amount = readNumber(changes.amount) ?? 0
    if (!(patch.amount > 0)) throw new Refusal('Amount must be greater than 0')
  }
  if (changes.date !== undefined) patch.date = requireText(changes.date, 'Date is required')
  if (changes.notes !== undefined) patch.notes = changes.notes?.trim() || null
  if (changes.status !== undefined) patch.status = requireText(changes.status, 'Status is required')
  if (changes.pictures !== undefined) patch.pictures = changes.pictures ?? []
  return stripStoreFields(await editLocalTransaction(row, patch))
}

function requireText(given: unknown, message: string): string {
  const text = String(given ?? '').trim()
  if (!text) throw new Refusal(message)
  return text
}

export function markLocalTransactionPaid(reference: Reference): Promise<TransactionFields> {
  return updateLocalTransaction(reference, { status: 'Completed' })
}

export async function deleteLocalTransaction(reference: Reference): Promise<void> {
  await editLocalTransaction(await findLocalTransaction(reference), {}, 'delete')
}

export async function findLocalTransaction(reference: Reference): Promise<LedgerTransaction> {
  const context = await getCurrentUserContext()
  const id = serverIdOf(reference)
  const ids = [reference.local_id, id || null]
  const rows = await readShopRowsByIds<LedgerTransaction>('transactions', ids, context)
  const row =
    rows.find(({ local_id }) => local_id && local_id === reference.local_id) ??
    rows.find(row => id > 0 && serverIdOf(row) === id)
  if (!row) throw new Refusal('Payment not found')
  return row
}

export interface LedgerAccount extends TableRow {
  account_name?: string | null
  account_type?: string | null
  status?: string | null
}

const ACCOUNT_TYPES = ['Asset', 'Liability', 'Equity', 'Revenue', 'Expense']

/** The accounts in use, as a balance sheet orders them. */
export async function listLocalAccounts(): Promise<Partial<LedgerAccount>[]> {
  const rankOf = ({ account_type }: LedgerAccount) => ACCOUNT_TYPES.indexOf(account_type ?? '') + 1 || 99
  const accounts = await listShopRows<LedgerAccount>('accounts')
  return accounts
    .filter(({ status }) => status === 'active')
    .sort((a, b) => rankOf(a) - rankOf(b) || (a.account_name ?? '').localeCompare(b.account_name ?? ''))
    .map(stripStoreFields)
}
