import { sidesOfTransaction } from '../ledger/accountBalance'
import { readCents, toRupees } from '../money'
import { plainText } from '../text/cleanText'
import { formatBusinessDateYmd, getApiDateTimeMs, getSlDayBoundsMs } from '../time/time'
import { creditCentsOf } from './credit'
import { phoneKey } from './mobile'

// What a customer owes: his opening balance, plus what he bought on credit, less what he has paid. Till, back office,
// receipt and server all ask here.

type Row = Readonly<Record<string, unknown>>

export type PaymentStatus = 'Completed' | 'Pending' | 'Cancelled'

export function normalizeCustomerPaymentStatus(payment: {
  status?: unknown
  cheq_status?: unknown
}): PaymentStatus {
  const [status, cheque] = [plainText(payment.status), plainText(payment.cheq_status)]
  if (/^(cancell?ed|reversed|bounced)$/.test(status) || /^(cancelled|bounced)$/.test(cheque))
    return 'Cancelled'
  return (status || cheque) === 'pending' ? 'Pending' : 'Completed'
}

export type AccountKind = 'sales' | 'customer_payments' | 'transactions'

export const ACCOUNT_KINDS = ['sales', 'customer_payments', 'transactions'] as const

/** What one bill or payment does to an account. */
export interface AccountEntry {
  isBill: boolean
  /** Above 0 he owes more. */
  dueCents: number
  /** Of a cheque that has not cleared: what it will take off. */
  pendingCents: number
}

/**
 * Null for what stands on no account: deleted records, and transactions that are no income. What staff buy on credit comes
 * off their pay, whomever else the bill names.
 */
export function accountEntryOf(kind: AccountKind, row: Row): AccountEntry | null {
  if (row.deleted_at || (kind === 'transactions' && plainText(row.type) !== 'income')) return null
  if (kind === 'sales')
    return { isBill: true, dueCents: row.employee_id ? 0 : creditCentsOf(row), pendingCents: 0 }
  const [status, cents] = [normalizeCustomerPaymentStatus(row), readCents(row.amount)]
  // What the ledger gives to no account takes no debt away either.
  const [, { cents: received }] = sidesOfTransaction(row)
  const paid = kind === 'transactions' ? received : status === 'Completed' ? cents : 0
  return {
    isBill: false,
    dueCents: 0 - paid,
    pendingCents: status === 'Pending' ? cents : 0,
  }
}

export interface Balance {
  /** Above 0 he owes it, below 0 he has paid in advance. */
  currentBalance: number
  pendingPayments: number
  /** Once the pending payments have cleared. */
  balanceIfCompleted: number
  billCount: number
  paymentCount: number
}

export function balanceOf(openingBalance: unknown, entries: readonly AccountEntry[]): Balance {
  let [due, pending, billCount] = [readCents(openingBalance), 0, 0]
  for (const { isBill, dueCents, pendingCents } of entries) {
    due += dueCents
    pending += pendingCents
    if (isBill) billCount++
  }
  return {
    currentBalance: toRupees(due),
    pendingPayments: toRupees(pending),
    balanceIfCompleted: toRupees(due - pending),
    billCount,
    paymentCount: entries.length - billCount,
  }
}

/** Also where the number was saved as the name. */
export const customerPhoneKey = (customer: Row) =>
  phoneKey(customer.phone) || phoneKey(customer.customer_name)

/**
 * A bill that names no customer's id is of the oldest customer with its number. One that names somebody stays his,
 * also when he is deleted: the next holder of the number would get his debts without his payments.
 */
export function unlinkedPhoneKey(sale: Row): string {
  const isNamed = sale.employee_id || sale.customer_id || sale.customer_local_id
  return isNamed ? '' : phoneKey(sale.customer_phone)
}

/** When a payment stands among the bills: when it was entered, or at the end of the other day that it is dated. */
export function paymentTimeMs(payment: { payment_date?: unknown; created_at?: unknown }): number {
  const entered = getApiDateTimeMs(payment.created_at)
  const day = formatBusinessDateYmd(String(payment.payment_date ?? ''))
  return !day || day === formatBusinessDateYmd(entered) ? entered : getSlDayBoundsMs(day).endMs
}

/** The balance just before one of the entries. At the same moment bills stand before payments. */
export function balanceBefore<Entry extends AccountEntry & { atMs: number; order: string }>(
  openingBalance: unknown,
  entries: readonly Entry[],
  bill: Entry,
): number {
  const isEarlier = ({ atMs, isBill, order }: Entry) =>
    atMs < bill.atMs || (atMs === bill.atMs && isBill && order < bill.order)
  return balanceOf(openingBalance, entries.filter(isEarlier)).currentBalance
}
