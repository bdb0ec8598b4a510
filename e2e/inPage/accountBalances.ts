import { balancesByKey, keepMoney, listLocalAccounts } from '../../app/data/ledger/accounts'
import { keyOf } from '../../app/data/records/links'

/** The accounts in use, each with the balance that its records give, as the ledger's page shows it. */
export async function listAccountsWithBalances() {
  const kept = keepMoney()
  const [accounts, money] = await Promise.all([listLocalAccounts(), kept.read()])
  kept.drop()
  const balances = balancesByKey(accounts, money)
  return accounts.map(account => ({ ...account, balance: balances.get(keyOf(account)) ?? 0 }))
}
