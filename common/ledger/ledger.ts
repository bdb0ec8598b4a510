import { accountEntryOf } from '../customers/balance'
import { type AccountPayment, type AccountSide, sideOfPayment, sidesOfTransaction } from './accountBalance'

/** The fields of a ledger transaction that decide which balances it moves. */
export interface LedgerEntry {
  type?: unknown
  status?: unknown
  amount?: unknown
  deleted_at?: unknown
  from_account_id?: unknown
  from_account_local_id?: unknown
  to_account_id?: unknown
  to_account_local_id?: unknown
  customer_id?: unknown
  customer_local_id?: unknown
  business_id?: unknown
  branch_id?: unknown
}

/** Only these fields of a transaction, which may also hold pictures. */
export function ledgerEntryOf(transaction: Readonly<Record<string, unknown>>) {
  const { type, status, amount, deleted_at, to_account_id, to_account_local_id } = transaction
  const { from_account_id, from_account_local_id, customer_id, customer_local_id } = transaction
  return {
    type,
    status,
    amount,
    deleted_at,
    from_account_id,
    from_account_local_id,
    to_account_id,
    to_account_local_id,
    customer_id,
    customer_local_id,
  }
}

export interface BalanceMove {
  table: 'accounts' | 'customers'
  id: unknown
  localId: unknown
  /** The shop in which the account or customer is looked for. */
  businessId: unknown
  branchId: unknown
  cents: number
}

/**
 * What a change of one transaction does to the balances of its accounts and, for money received from a customer, to
 * what he owes. An edit takes the old state back and adds the new one.
 */
export function balanceMoves(before: LedgerEntry | null, after: LedgerEntry | null): BalanceMove[] {
  return [...movesOf(before, -1), ...movesOf(after, 1)]
}

type Shop = Pick<LedgerEntry, 'business_id' | 'branch_id'>
type CustomerPayment = AccountPayment & Shop & Pick<LedgerEntry, 'customer_id' | 'customer_local_id'>

/** The same of a customer's payment: it lowers what he owes, and may have gone into an account. */
export function paymentMoves(before: CustomerPayment | null, after: CustomerPayment | null): BalanceMove[] {
  return [...movesOfPayment(before, -1), ...movesOfPayment(after, 1)]
}

function movesOfPayment(payment: CustomerPayment | null, sign: 1 | -1): BalanceMove[] {
  if (!payment) return []
  const dueCents = accountEntryOf('customer_payments', payment)?.dueCents ?? 0
  return [...accountMoves([sideOfPayment(payment)], payment, sign), debtMove(payment, sign * dueCents)]
}

const debtMove = (paid: Shop & Pick<LedgerEntry, 'customer_id' | 'customer_local_id'>, cents: number) =>
  ({
    table: 'customers',
    id: paid.customer_id,
    localId: paid.customer_local_id,
    businessId: paid.business_id,
    branchId: paid.branch_id,
    cents,
  }) satisfies BalanceMove

function accountMoves(sides: AccountSide[], shop: Shop, sign: 1 | -1): BalanceMove[] {
  const place = { table: 'accounts', businessId: shop.business_id, branchId: shop.branch_id } as const
  return sides
    .filter(({ id, localId, cents }) => cents !== 0 && (id || localId))
    .map(side => ({ ...side, ...place, cents: sign * side.cents }))
}

function movesOf(entry: LedgerEntry | null, sign: 1 | -1): BalanceMove[] {
  if (!entry) return []
  const ofAccounts = accountMoves(sidesOfTransaction(entry), entry, sign)
  const dueCents = accountEntryOf('transactions', { ...entry })?.dueCents
  const isFromCustomer = Boolean(entry.customer_id || entry.customer_local_id)
  return dueCents && isFromCustomer ? [...ofAccounts, debtMove(entry, sign * dueCents)] : ofAccounts
}
