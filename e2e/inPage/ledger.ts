import { listLocalAccounts } from '../../app/data/ledger/accounts'
import { createLocalTransactions, type TransactionFields } from '../../app/data/ledger/transactions'
import { linkTo } from '../../app/data/records/links'
import { addDays, formatBusinessDateYmd } from '../../common/time/time'
import { listAccountsWithBalances } from './accountBalances'

type Booking = TransactionFields & { from?: string; to?: string; inDays?: number }

/** What journeys do in the ledger without its screens. Accounts are named as staff know them. */
const services = {
  async book(bookings: Booking[]) {
    const accounts = await listLocalAccounts()
    const named = (name?: string) => accounts.find(({ account_name }) => account_name === name)
    const transactions = bookings.map(({ from, to, inDays = 0, ...fields }) => ({
      status: 'Completed',
      payment_method: 'Cash',
      date: addDays(formatBusinessDateYmd(), inDays),
      ...linkTo('from_account_id', named(from)),
      ...linkTo('to_account_id', named(to)),
      ...fields,
    }))
    await createLocalTransactions(transactions)
  },

  /** By name: the balance that the account's records give, and the stored one. */
  async balances() {
    const accounts = await listAccountsWithBalances()
    return Object.fromEntries(accounts.map(one => [one.account_name, [one.balance, one.current_balance]]))
  },
}

Reflect.set(window, 'ledgerServices', services)
