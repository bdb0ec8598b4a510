/*
 * Turns ledger transactions and customer payments into one uniform list of rows, seen from a
 * single account. buildAccountRows keeps what touches the account, works out direction, texts,
 * cents and business day, and sorts the latest day first, an order that the grouping by period
 * relies on. The raw record stays on the row under a source tag, so filters, texts and actions can
 * go back to fields the row does not carry. payeeOf and statusTone are exported for that later
 * reading.
 */
import { accountFinder } from '../../../../common/ledger/accountBalance'
import { customerIncomeLabel, isCustomerIncome } from '../../../../common/ledger/customerIncome'
import { readCents } from '../../../../common/money'
import { plainText } from '../../../../common/text/cleanText'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import type { LedgerAccount, Money } from '../../../data/ledger/accounts'
import type { LedgerTransaction } from '../../../data/ledger/transactions'
import { keyOf } from '../../../data/records/links'

type Payment = Money['payments'][number]
export type Direction = 'incoming' | 'outgoing' | 'neutral'

/** A ledger transaction or a customer's payment, as one account sees it. */
export type AccountTransactionRow = {
  key: string
  direction: Direction
  label: string
  description: string
  cents: number
  /** As stored: a day, or an instant. */
  date: string
  /** The business day of `date`; empty when that cannot be read. */
  day: string
  /** Who or what stands on the other side. */
  reference: string
  status: string
  isPending: boolean
} & ({ source: 'transfer'; raw: LedgerTransaction } | { source: 'customer_payment'; raw: Payment })

/** The rows of one account: the latest day first, and within a day what was entered last. */
export function buildAccountRows(
  account: LedgerAccount,
  { transactions, payments }: Money,
  accounts: readonly LedgerAccount[],
): AccountTransactionRow[] {
  // Rows are matched with ===, so find has to hand back this very account object and not an equal
  // copy. Adding it also covers a list that lacks it.
  const find = accountFinder([...accounts, account])
  const dayOf = rememberingDays()
  const rows: AccountTransactionRow[] = []
  for (const raw of transactions) {
    const from = find(raw.from_account_id, raw.from_account_local_id)
    const to = find(raw.to_account_id, raw.to_account_local_id)
    // Past this check at least one side is the account, so from === to below means that both sides
    // are it, not that both are unknown.
    if (from !== account && to !== account) continue
    const date = raw.date || raw.created_at || raw.updated_at
    // The key prefix keeps a transfer and a payment with the same id apart. For a transfer from
    // Cash to Bank, Cash sees an outgoing row that refers to Bank, and Bank an incoming one that
    // refers to Cash.
    rows.push({
      key: `transfer-${keyOf(raw)}`,
      source: 'transfer',
      raw,
      direction: from === to ? 'neutral' : from === account ? 'outgoing' : 'incoming',
      label: isCustomerIncome(raw) ? customerIncomeLabel(raw) : raw.type || 'Account transaction',
      description: describe(raw),
      cents: readCents(raw.amount),
      date,
      day: dayOf(date),
      reference: referenceOf(raw, from === account ? to : from),
      status: raw.status?.trim() || '—',
      isPending: plainText(raw.status) === 'pending',
    })
  }
  for (const raw of payments) {
    if (find(raw.account_id, raw.account_local_id) !== account) continue
    const date = raw.payment_date || raw.created_at || raw.updated_at
    // A payment is pending only through its cheque status. Without any status, a known payment
    // method gives 'Recorded', which statusTone counts as completed.
    rows.push({
      key: `payment-${keyOf(raw)}`,
      source: 'customer_payment',
      raw,
      direction: 'incoming',
      label: 'Customer payment',
      description: raw.customer_name || raw.notes || 'Payment received',
      cents: readCents(raw.amount),
      date,
      day: dayOf(date),
      reference: raw.reference_number || raw.sale_number || '',
      status: raw.cheq_status || raw.status || (raw.payment_method ? 'Recorded' : '—'),
      isPending: plainText(raw.cheq_status) === 'pending',
    })
  }
  // Days compare as text, and an empty day sorts after the real ones. Rows alike in day and
  // creation time fall back to the key.
  return rows.sort(
    (a, b) =>
      laterFirst(a.day, b.day) || laterFirst(a.raw.created_at, b.raw.created_at) || laterFirst(a.key, b.key),
  )
}

const laterFirst = (a: string, b: string) => (a === b ? 0 : a < b ? 1 : -1)

/** The rows of years have only some hundred different dates. */
function rememberingDays() {
  const days = new Map<string, string>()
  return (date: string) => {
    // An empty result is remembered as well, because ?? passes over only null and undefined.
    const day = days.get(date) ?? formatBusinessDateYmd(date ?? '')
    days.set(date, day)
    return day
  }
}

function describe(transaction: LedgerTransaction): string {
  const { notes, customer_name, supplier_name, employee_name, payment_method } = transaction
  return notes || customer_name || supplier_name || employee_name || payment_method || 'Transfer entry'
}

/** The supplier of a payment, the employee of a salary. */
export function payeeOf({ type, supplier_name, employee_name, reference }: LedgerTransaction): string {
  const kind = plainText(type)
  if (kind !== 'payment' && kind !== 'salary') return ''
  // The reference stands in when the name is empty. An empty result lets referenceOf go on to the
  // customer, the reference and the other account's name.
  return ((kind === 'payment' ? supplier_name : employee_name) || reference || '').trim()
}

function referenceOf(transaction: LedgerTransaction, other: LedgerAccount | undefined): string {
  const { customer_name, reference } = transaction
  return payeeOf(transaction) || customer_name || reference?.trim() || other?.account_name || ''
}

export function statusTone(status: string): 'pending' | 'completed' | 'cancelled' | 'default' {
  // The tests run in order and match anywhere in the text, whatever its case. 'Cleared' and
  // 'Recorded' get as far as the last one and count as completed; 'BOUNCED' matches none and gives
  // the default.
  if (/pending/i.test(status)) return 'pending'
  if (/complete/i.test(status)) return 'completed'
  if (/cancel/i.test(status)) return 'cancelled'
  return /record|cleared|paid/i.test(status) ? 'completed' : 'default'
}
