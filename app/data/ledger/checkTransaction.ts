/*
 * Judges a transaction by its fields alone: whether it may be booked, what its cheque status is
 * and which cheque fields it keeps. Nothing here reads or writes storage. The check throws a
 * `Refusal` at a fault and otherwise returns nothing, while the other functions return a value and
 * leave their argument unchanged.
 */
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import type { TableRow } from '../../storage/database/schema'

/** Money that moved between accounts, suppliers and customers. */
export interface LedgerTransaction extends TableRow {
  type?: string
  amount?: number | string
  date?: string
  status?: string
  payment_method?: string | null
  cheq_status?: string | null
  from_account_id?: number | string | null
  from_account_local_id?: string | null
  to_account_id?: number | string | null
  to_account_local_id?: string | null
  supplier_id?: number | string | null
  supplier_local_id?: string | null
  supplier_name?: string | null
  customer_id?: number | string | null
  customer_local_id?: string | null
  customer_name?: string | null
  notes?: string | null
  pictures?: unknown[] | null
}

export type TransactionFields = Partial<LedgerTransaction>

/**
 * A link by id, from the server or local. Null, 0 and an empty text count as no customer, and so
 * does a name without an id.
 */
export const hasCustomer = (transaction: TransactionFields) =>
  Boolean(transaction.customer_id || transaction.customer_local_id)

/** Refuses with the first thing that the form has to ask for. */
export function validateLedgerTransaction(transaction: TransactionFields): void {
  // A missing type becomes an empty text, which is in neither list below, so it is refused as
  // missing and not for an account.
  const { type = '', business_id, branch_id, date, status } = transaction
  const hasFrom = Boolean(transaction.from_account_id || transaction.from_account_local_id)
  const hasTo = Boolean(transaction.to_account_id || transaction.to_account_local_id)
  const hasSupplier = Boolean(transaction.supplier_id || transaction.supplier_local_id)
  // A transfer is in both lists and therefore needs both accounts.
  const isOutgoing = ['Payment', 'Expense', 'Salary', 'Transfer'].includes(type)
  const isIncoming = ['Income', 'Transfer'].includes(type)
  // The order decides which message is shown when several things are wrong. An amount that can't
  // be read counts as 0 and is refused.
  const checks: [isFaulty: boolean, message: string][] = [
    [!business_id || !branch_id, 'Select a business and branch'],
    [!((readNumber(transaction.amount) ?? 0) > 0), 'Amount must be greater than zero'],
    [!type || !date || !status, 'Transaction type, date and status are required'],
    [isOutgoing && !hasFrom, 'From account is required'],
    [isIncoming && !hasTo, 'To account is required'],
    [type === 'Payment' && !hasSupplier, 'Supplier is required'],
    [
      hasCustomer(transaction) && (type !== 'Income' || hasFrom),
      'Customer payments must be incoming to the receiving account',
    ],
  ]
  const fault = checks.find(([isFaulty]) => isFaulty)
  if (fault) throw new Refusal(fault[1])
}

const isBankPaper = (method: unknown) => /^(check|cheque|bank transfer)$/i.test(String(method ?? ''))

/** Whether the bank has paid, which follows from the status of a cheque or transfer; nothing for other payments. */
export function clearingOf(method: unknown, status: string): { cheq_status?: string } {
  // An empty object, so that spreading the result leaves a stored `cheq_status` alone.
  if (!isBankPaper(method)) return {}
  return { cheq_status: /^(completed|paid)$/i.test(status) ? 'Cleared' : 'Pending' }
}

/** A cheque that a customer gives is not ours to print. */
const OWN_CHEQUE_FIELDS = [
  'paying_account_holder',
  'cheque_account_number',
  'cheque_branch',
  'cheque_print_status',
  'cheque_print_batch',
]

/**
 * Here a customer's name is enough without an id, and a bank transfer doesn't count as a cheque.
 * The fields are set to null, not left out, so that they overwrite stored values when the result
 * is merged.
 */
export function clearChequePrintFieldsForCustomerIncome(transaction: TransactionFields): TransactionFields {
  const isGiven =
    transaction.type?.toLowerCase() === 'income' &&
    (hasCustomer(transaction) || Boolean(transaction.customer_name)) &&
    /^(check|cheque)$/i.test(transaction.payment_method ?? '')
  return isGiven
    ? { ...transaction, ...Object.fromEntries(OWN_CHEQUE_FIELDS.map(field => [field, null])) }
    : transaction
}
