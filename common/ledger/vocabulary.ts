/*
 * Holds the words that ledger records are stored with, beside their labels, and the tests that
 * sort types and payment methods. The tests compare through `plainText`, so ' income ' and
 * 'Income' count alike.
 */
import { plainText } from '../text/cleanText'

export const TRANSACTION_TYPES = [
  { value: 'Payment', label: 'Payment', sub: 'Supplier pay' },
  { value: 'Transfer', label: 'Transfer', sub: 'Between accounts' },
  { value: 'Expense', label: 'Expense', sub: 'Outgoing' },
  { value: 'Salary', label: 'Salary', sub: 'Payroll' },
  { value: 'Income', label: 'Income', sub: 'Money in' },
] as const

/**
 * Only a completed transaction moves account balances. In a supplier's debt a pending payment
 * counts as well, a cancelled one in neither.
 */
export const TRANSACTION_STATUSES = [
  { value: 'Pending', label: 'Pending' },
  { value: 'Completed', label: 'Completed' },
  { value: 'Cancelled', label: 'Cancelled' },
] as const

export const CHEQUE_PRINT_STATUSES = [
  { value: 'not_printed', label: 'Not printed' },
  { value: 'ready_to_print', label: 'Ready to print' },
  { value: 'printed', label: 'Printed' },
] as const

/** Records say "Check", screens "Cheque". */
export const PAYMENT_METHODS = [
  { value: 'Cash', label: 'Cash', sub: 'Physical cash' },
  { value: 'Bank Transfer', label: 'Bank transfer', sub: 'Online / transfer' },
  { value: 'Check', label: 'Cheque', sub: 'Cheque payment' },
] as const

/**
 * Follows the list above, so a method added there widens this type.
 */
export type LedgerMethod = (typeof PAYMENT_METHODS)[number]['value']

/** In rupees. From here on a new entry becomes a pending cheque by itself. */
export const CHEQUE_AMOUNT_THRESHOLD = 100_000
export const MAX_TRANSACTION_ATTACHMENTS = 12
export const MAX_CHEQUE_SCAN_PHOTOS = 6

/**
 * A transfer is in both this list and the next, as it leaves one account and enters another.
 */
export const needsFromAccount = (type: string) =>
  ['payment', 'expense', 'salary', 'transfer'].includes(plainText(type))
export const needsToAccount = (type: string) => ['transfer', 'income'].includes(plainText(type))

export const isChequePaymentMethod = (method: unknown) => ['check', 'cheque'].includes(plainText(method))

/** The ledger knows three methods: whatever is neither cash nor a cheque comes through the bank. */
export function toLedgerPaymentMethod(code: unknown): LedgerMethod {
  if (isChequePaymentMethod(code)) return 'Check'
  // An empty or unknown code ends here too: 'card' gives 'Bank Transfer'.
  return plainText(code) === 'cash' ? 'Cash' : 'Bank Transfer'
}

export function formatPaymentMethodLabel(method: string | null | undefined): string {
  // Methods other than cheques are shown as stored; null and empty text give the dash.
  return isChequePaymentMethod(method) ? 'Cheque' : method || '—'
}
