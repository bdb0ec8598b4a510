import { getCurrentUserContext } from '../../app/auth/scope'
import { listRecords } from '../../app/data/records/listRecords'
import { saveRecords } from '../../app/data/records/saveRecords'
import { setScopeSource } from '../../app/storage/database/scope'

/** The ledger of a window, for the journeys that close registers. */
const services = {
  async addAccount(account_name: string): Promise<void> {
    await saveRecords(records =>
      records.create('accounts', { account_name, account_type: 'Asset', status: 'active', opening_balance: 0 }),
    )
  },

  /** The balances of the accounts that the server knows, and the amounts of all transactions. */
  async ledger() {
    const accounts = (await listRecords('accounts')).filter(account => account.server_id)
    return {
      balances: Object.fromEntries(accounts.map(one => [one.account_name, one.current_balance])),
      amounts: (await listRecords('transactions')).map(row => row.amount).sort((a, b) => a - b),
    }
  },
}

setScopeSource(getCurrentUserContext)
Reflect.set(window, 'closeServices', services)
