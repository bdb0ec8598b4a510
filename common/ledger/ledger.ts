import { readCents } from '../money'

/** The fields of a ledger transaction that decide which balances it moves. */
export interface LedgerEntry {
  type?: unknown
  status?: unknown
  amount?: unknown
  deleted_at?: unknown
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
  const { customer_id, customer_local_id } = transaction
  return {
    type,
    status,
    amount,
    deleted_at,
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
 * What a change of one transaction does to the balances. Only money received from a customer counts: it raises
 * the account and lowers what the customer owes. An edit takes the old state back and adds the new one.
 */
export function balanceMoves(before: LedgerEntry | null, after: LedgerEntry | null): BalanceMove[] {
  return [...movesOf(before, -1), ...movesOf(after, 1)]
}

function movesOf(entry: LedgerEntry | null, sign: 1 | -1): BalanceMove[] {
  if (!entry || !isReceivedFromCustomer(entry)) return []
  const cents = sign * readCents(entry.amount)
  const shop = { businessId: entry.business_id, branchId: entry.branch_id }
  return [
    { table: 'accounts', id: entry.to_account_id, localId: entry.to_account_local_id, ...shop, cents },
    { table: 'customers', id: entry.customer_id, localId: entry.customer_local_id, ...shop, cents: -cents },
  ]
}

function isReceivedFromCustomer(entry: LedgerEntry): boolean {
  return (
    entry.type === 'Income' &&
    entry.status === 'Completed' &&
    !entry.deleted_at &&
    Boolean(entry.customer_id || entry.customer_local_id)
  )
}
