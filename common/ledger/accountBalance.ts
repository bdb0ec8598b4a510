import { readCents, toRupees } from '../money'
import { isServerId } from '../records/ids'
import { plainText } from '../text/cleanText'
import { isChequePaymentMethod } from './vocabulary'

type Fields<Name extends string> = Partial<Record<Name, unknown>>

type AccountTransaction = Fields<
  | 'status'
  | 'amount'
  | 'deleted_at'
  | 'from_account_id'
  | 'from_account_local_id'
  | 'to_account_id'
  | 'to_account_local_id'
>
export type AccountPayment = Fields<
  'cheq_status' | 'payment_method' | 'amount' | 'deleted_at' | 'account_id' | 'account_local_id'
>
type Account = Fields<'id' | 'server_id' | 'local_id' | 'opening_balance' | 'current_balance'>

/** What one record does to one account, which it names by either id or both. */
export interface AccountSide {
  id: unknown
  localId: unknown
  /** 0 for a record that does not count (yet). */
  cents: number
}

/** A completed transaction leaves its paying account and enters its receiving one. */
export function sidesOfTransaction(transaction: AccountTransaction): [from: AccountSide, to: AccountSide] {
  const counts = !transaction.deleted_at && plainText(transaction.status) === 'completed'
  const cents = counts ? readCents(transaction.amount) : 0
  return [
    { id: transaction.from_account_id, localId: transaction.from_account_local_id, cents: -cents },
    { id: transaction.to_account_id, localId: transaction.to_account_local_id, cents },
  ]
}

/** A customer's cheque counts once it has cleared, any other payment at once. */
export function sideOfPayment(payment: AccountPayment): AccountSide {
  const clearing = plainText(payment.cheq_status)
  const waits =
    ['pending', 'bounced', 'cancelled'].includes(clearing) || isChequePaymentMethod(payment.payment_method)
  const counts = !payment.deleted_at && (clearing === 'cleared' || !waits)
  const cents = counts ? readCents(payment.amount) : 0
  return { id: payment.account_id, localId: payment.account_local_id, cents }
}

/**
 * Finds the account that a record names. Either of the two may have got the server's id first. As a local id, the server takes
 * that of no account: here, too, it means none.
 */
export function accountFinder<One extends Account>(accounts: readonly One[]) {
  const [byId, byLocalId] = [new Map<unknown, One>(), new Map<unknown, One>()]
  for (const account of accounts) {
    const id = account.server_id ?? account.id
    if (isServerId(id)) byId.set(Number(id), account).set(String(id), account)
    if (account.local_id) byLocalId.set(account.local_id, account)
  }
  return (id: unknown, localId: unknown) => byId.get(id) ?? byLocalId.get(id) ?? byLocalId.get(localId)
}

/**
 * Each account's opening balance with what has come in and gone out. One that no record here names has its stored
 * balance: its records may be another branch's, or still on their way.
 */
export function accountBalances<One extends Account>(
  accounts: readonly One[],
  transactions: readonly AccountTransaction[],
  payments: readonly AccountPayment[],
): Map<One, number> {
  const find = accountFinder(accounts)
  const moved = new Map<One, number>()
  const add = ({ id, localId, cents }: AccountSide) => {
    const account = find(id, localId)
    if (account) moved.set(account, (moved.get(account) ?? 0) + cents)
  }
  for (const transaction of transactions) sidesOfTransaction(transaction).forEach(add)
  for (const payment of payments) add(sideOfPayment(payment))
  const centsOf = (account: One) =>
    moved.has(account)
      ? readCents(account.opening_balance) + (moved.get(account) ?? 0)
      : readCents(account.current_balance)
  return new Map(accounts.map(account => [account, toRupees(centsOf(account))]))
}
