import {
  clearChequePrintFieldsForCustomerIncome,
  isChequeReadyToPrint,
} from '../../../common/ledger/customerIncome'
import { transactionFault } from '../../../common/ledger/transactionFault'
import { readCents, toRupees } from '../../../common/money'
import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { commitLedgerChanges, writeLedgerChanges } from '../../storage/commits/ledger'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import { makePk, type TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import type { RecordOf } from '../records/listRecords'
import { readShopRowsByIds } from '../records/shopRows'
import { type FieldRules, tidyFields } from '../records/tidyFields'
import { statusOnOtherDay } from './statusForDate'

const OF_ANOTHER_BRANCH = 'Transaction belongs to another branch'

/** Money that moved between accounts, suppliers and customers. */
export type LedgerTransaction = RecordOf<'transactions'>
export type TransactionFields = Partial<LedgerTransaction>

// Storage keeps rows without types; these went in as transactions.
const asTransactions = (rows: TableRow[]) => rows as LedgerTransaction[]

/**
 * Records money that moved. Transactions of one call belong together: all are stored, or none. With the id of the form
 * that they were entered in, they are booked once, however often it is sent.
 */
export async function createLocalTransactions(
  given: readonly TransactionFields[],
  formId = newLocalId(),
): Promise<LedgerTransaction[]> {
  const context = await getCurrentUserContext()
  const rows = given.map((fields, index) => ({ ...fields, local_id: index ? `${formId}-${index}` : formId }))
  return writeTogether(['tables', 'outbox'], tx => bookTransactions(tx, rows, context), {
    durability: 'strict',
    failure: 'Transaction save aborted',
  })
}

/**
 * The same inside a commit over `tables` and `outbox` that stores something else too. What two devices may both book
 * brings its own `local_id`: the server keeps one of them, and one that is here already, also deleted, is left out.
 */
export async function bookTransactions(
  tx: WriteTransaction,
  given: readonly TransactionFields[],
  context: UserContext,
): Promise<LedgerTransaction[]> {
  const creates: TableRow[] = []
  for (const row of given.map(fields => newTransaction(fields, context))) {
    const booked = await tx.getAllByIndex('tables', 'table_local_id', ['transactions', String(row.local_id)])
    if (booked.length === 0) creates.push(row)
  }
  return asTransactions(await writeLedgerChanges(tx, { creates, batchId: newLocalId() }))
}

function newTransaction(fields: TransactionFields, context: UserContext): TableRow {
  const { business_id, branch_id, user_id } = context
  if (!isOfShop(fields, context)) {
    throw new Refusal('Business or branch changed; reopen the transaction form')
  }
  const own = { business_id, branch_id, created_by: fields.created_by || user_id }
  const checked = clearChequePrintFieldsForCustomerIncome({ ...fields, ...tidied(fields, fields), ...own })
  validateLedgerTransaction(checked)
  const local_id = fields.local_id || newLocalId()
  const now = nowIsoUtc()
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

function validateLedgerTransaction(transaction: TransactionFields): void {
  const fault = transactionFault(transaction)
  if (fault) throw new Refusal(fault)
}

/** Whole cents, one word for "completed", and of a cheque or bank transfer whether the bank has paid. */
function tidied({ amount, status }: TransactionFields, { payment_method }: TransactionFields) {
  const isCompleted = /^(completed|paid)$/i.test(status?.trim() ?? '')
  const isThroughBank = /^(check|cheque|bank transfer)$/i.test(payment_method ?? '')
  return {
    ...(amount !== undefined && { amount: toRupees(readCents(amount)) }),
    ...(isCompleted && { status: 'Completed' }),
    ...(status && isThroughBank && { cheq_status: isCompleted ? 'Cleared' : 'Pending' }),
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
] as const

/** Changes or deletes a stored transaction, with the balances that it moved. */
export async function editLocalTransaction(
  row: LedgerTransaction,
  changes: TransactionFields,
  action: 'update' | 'delete' = 'update',
): Promise<LedgerTransaction> {
  const context = await getCurrentUserContext()
  if (!isOfShop(row, context)) throw new Refusal(OF_ANOTHER_BRANCH)
  const patch: TransactionFields = {
    // Says to the server that this device has heard of no print.
    ...(isChequeReadyToPrint(row) && { cheque_print_batch: null }),
    ...withoutMissing(changes),
    ...((row.customer_id || row.customer_local_id) && {
      customer_id: row.customer_id || null,
      customer_local_id: row.customer_local_id || null,
      customer_name: row.customer_name || null,
      edited_by: context.user_id,
      last_edited_date: nowIsoUtc(),
    }),
  }
  Object.assign(patch, tidied(patch, { ...row, ...patch }))
  // A cheque that turns out to be cash waits for no bank.
  if (patch.payment_method === 'Cash' && row.cheq_status) patch.cheq_status = null
  const merged = clearChequePrintFieldsForCustomerIncome({ ...row, ...patch })
  for (const field of CHEQUE_FIELDS) if (merged[field] === null) patch[field] = null
  if (action === 'delete') patch.deleted_at = nowIsoUtc()
  else validateLedgerTransaction(merged)

  const [edited = row] = asTransactions(await commitLedgerChanges({ edits: [{ row, patch, action }] }))
  return edited
}

function withoutMissing(changes: TransactionFields): TransactionFields {
  const given = Object.entries(changes).flatMap(([field, value]) => {
    if (value !== undefined) return [[field, value]]
    return EMPTIED.includes(field) ? [[field, null]] : []
  })
  return Object.fromEntries(given)
}

export type Reference = Pick<TransactionFields, 'local_id' | 'server_id' | 'id'>
type Correction = Pick<TransactionFields, 'date' | 'notes' | 'status' | 'pictures'> & {
  amount?: number | string
}

function requireText(given: unknown, message: string): string {
  const text = String(given ?? '').trim()
  if (!text) throw new Refusal(message)
  return text
}

const CORRECTION_RULES: FieldRules<Correction, TransactionFields> = {
  amount(typed) {
    const amount = readNumber(typed) ?? 0
    if (!(amount > 0)) throw new Refusal('Amount must be greater than 0')
    return amount
  },
  date: typed => requireText(typed, 'Date is required'),
  notes: typed => typed?.trim() || null,
  status: typed => requireText(typed, 'Status is required'),
  pictures: typed => typed ?? [],
}

/** Corrects a payment. Only what is given changes, and with its day whether it is paid or planned. */
export async function updateLocalTransaction(
  reference: Reference,
  changes: Correction,
): Promise<TransactionFields> {
  const row = await findLocalTransaction(reference)
  const fields = tidyFields(changes, CORRECTION_RULES)
  if (fields.date && !fields.status && row.status)
    fields.status = statusOnOtherDay(row.status, row.date?.slice(0, 10) ?? '', fields.date)
  return stripStoreFields(await editLocalTransaction(row, fields))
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
  // What a customer paid in another branch is listed here too.
  const anywhere = { ...context, branch_id: null }
  const rows = await readShopRowsByIds('transactions', ids, anywhere)
  const row =
    rows.find(({ local_id }) => local_id && local_id === reference.local_id) ??
    rows.find(row => id > 0 && serverIdOf(row) === id)
  if (!row) throw new Refusal('Payment not found')
  if (!isOfShop(row, context)) throw new Refusal(OF_ANOTHER_BRANCH)
  return row
}
