import { accountBalances } from '../../../common/ledger/accountBalance'
import { readCents, toRupees } from '../../../common/money'
import type { KindFields } from '../../../common/records/fields/kindFields'
import { keyOf } from '../records/links'
import { listRecords, type RecordOf } from '../records/listRecords'
import { type RecordRef, saveRecords } from '../records/saveRecords'
import { keepShopRows } from '../records/shopRows'
import type { LedgerTransaction } from './transactions'

export type LedgerAccount = RecordOf<'accounts'>

/** As a balance sheet orders them. */
export const ACCOUNT_TYPES = ['Asset', 'Liability', 'Equity', 'Revenue', 'Expense']

/** The accounts in use, by type and name. Their `current_balance` is good for a first look and costs no more. */
export async function listLocalAccounts(): Promise<LedgerAccount[]> {
  const rankOf = ({ account_type }: LedgerAccount) => ACCOUNT_TYPES.indexOf(account_type ?? '') + 1 || 99
  return (await listRecords('accounts'))
    .filter(({ status }) => status === 'active')
    .sort((a, b) => rankOf(a) - rankOf(b) || (a.account_name ?? '').localeCompare(b.account_name ?? ''))
}

/** The kinds that move an account. */
export const MONEY_KINDS = ['transactions', 'customer_payments'] as const

export interface Money {
  transactions: LedgerTransaction[]
  payments: RecordOf<'customer_payments'>[]
}

/** Every record that balances and histories are made of. Until it is dropped, only what has changed is read again. */
export function keepMoney() {
  const dropping = new AbortController()
  const readTransactions = keepShopRows('transactions', dropping.signal)
  const readPayments = keepShopRows('customer_payments', dropping.signal)
  return {
    async read(): Promise<Money> {
      const [transactions, payments] = await Promise.all([readTransactions(), readPayments()])
      return { transactions, payments }
    },
    drop: () => dropping.abort(),
  }
}

/** In rupees, by the accounts' `keyOf`. */
export function balancesByKey(accounts: readonly LedgerAccount[], { transactions, payments }: Money) {
  const balances = accountBalances(accounts, transactions, payments)
  return new Map([...balances].map(([account, balance]) => [keyOf(account), balance]))
}

type Account = KindFields['accounts']
export type AccountDetails = Omit<Account, 'current_balance' | 'status'>

export function createAccount(details: AccountDetails): Promise<LedgerAccount> {
  const opening_balance = toRupees(readCents(details.opening_balance))
  const first = { opening_balance, current_balance: opening_balance, status: 'active' }
  return saveRecords(records => records.create('accounts', { account_type: 'Asset', ...details, ...first }))
}

/** Null empties a field. Another opening balance moves the stored one by the difference. */
export function updateAccount(account: RecordRef, changes: Partial<AccountDetails>): Promise<LedgerAccount> {
  return saveRecords(async records => {
    const stored = await records.get('accounts', account)
    const opening = readCents(changes.opening_balance ?? stored?.opening_balance)
    const difference = opening - readCents(stored?.opening_balance)
    const current_balance = toRupees(readCents(stored?.current_balance) + difference)
    return records.update('accounts', account, { ...changes, ...(difference !== 0 && { current_balance }) })
  })
}

export function deleteAccount(account: RecordRef): Promise<void> {
  return saveRecords(records => records.remove('accounts', account, { sendOnly: { status: 'inactive' } }))
}
