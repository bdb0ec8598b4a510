/*
 * Measures the accounts page over a long history of transfers in the browser's own storage. It
 * first times the balances alone and then the whole page, both against a bare read of the same
 * transactions. The page is opened and closed anew in each run, and the moment its list appears is
 * noted separately from the history that follows.
 */
import '../app/ui/ui.css'
import { createElement } from 'react'
import { onTestFinished, test, vi } from 'vitest'
import { authService } from '../app/auth/authService'
import { person } from '../app/auth/testing'
import { AccountsView } from '../app/backoffice/ledger/AccountsView'
import { balancesByKey, keepMoney, listLocalAccounts } from '../app/data/ledger/accounts'
import { fill, row, shop } from '../app/storage/commits/testing'
import { withoutOfflineDB } from '../app/storage/testing'
import { addDays } from '../common/time/time'
import { compare } from './compare'
import { open, readBare, shown } from './screens'

const ACCOUNTS = 10
const TRANSACTIONS = 50_000
const PORTION = 10_000

/** Three years, in which every second transaction touches the first account. */
function transaction(id: number) {
  // With 46 transactions a day, number 50,000 falls 1,086 days after the first date.
  const date = addDays('2023-01-01', Math.floor(id / 46))
  // Even ids take money from account 1 and odd ones from account 2, 25,000 each. The receiver is
  // one of the accounts 3 to 10, so it is never the sender: id 101 goes from 2 to 3 + 5 = 8.
  return row('transactions', id, {
    type: 'Transfer',
    status: id % 100 ? 'Completed' : 'Pending',
    payment_method: 'Cash',
    amount: 100 + (id % 997) / 4,
    from_account_id: id % 2 ? 2 : 1,
    to_account_id: 3 + (id % (ACCOUNTS - 2)),
    date,
    created_at: `${date}T03:04:05.678Z`,
  })
}

async function readBalances() {
  const money = keepMoney()
  const balances = balancesByKey(await listLocalAccounts(), await money.read())
  money.drop()
  return balances
}

test('accounts with 50,000 transactions', async () => {
  await withoutOfflineDB()
  onTestFinished(withoutOfflineDB)
  const user = person({ ...shop, role: 'owner' })
  vi.spyOn(authService, 'getUser').mockResolvedValue(user)
  const account = (id: number) => row('accounts', id, { account_name: `Account ${id}`, status: 'active' })
  await fill({ tables: Array.from({ length: ACCOUNTS }, (_, index) => account(index + 1)) })
  // The portions start at 1, 10,001 and so on to 40,001, so ids run without gaps from 1 to 50,000.
  for (let from = 1; from < TRANSACTIONS; from += PORTION)
    await fill({ tables: Array.from({ length: PORTION }, (_, index) => transaction(from + index)) })
  const bare = () => readBare('tables', 'table', 'transactions')
  const HISTORY = '[aria-label="Transaction history"]'

  await compare(
    'The balances of all accounts, against reading the bare transactions',
    { ours: readBalances, bare },
    5,
  )

  const listMs: number[] = []
  async function openPage() {
    // A narrow window would open the account of the last visit in place of the list.
    localStorage.clear()
    const start = performance.now()
    const close = open(createElement(AccountsView, { user }))
    const first = await shown('[aria-label="Your accounts"] button.ui-row')
    // Noted before the click, so that opening the history is not counted in it.
    listMs.push(performance.now() - start)
    first.click()
    await shown(HISTORY)
    // Closes the page within the run, so the next one does not find this list or history still
    // standing.
    close()
  }
  await compare(
    'The page with balances and a history of 25,000 rows, against the same',
    { ours: openPage, bare },
    5,
  )
  console.log(`Of that, the list of accounts stands after ${listMs.map(Math.round).join(', ')} ms`)
}, 900_000)
