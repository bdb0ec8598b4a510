import { getCurrentUserContext } from '../../app/auth/scope'
import { createAccount } from '../../app/data/ledger/accounts'
import { listRecords } from '../../app/data/records/listRecords'
import { getRegisterHistory } from '../../app/data/registers/currentSession'
import { setScopeSource } from '../../app/storage/database/scope'
import { saveHistoricalRegisterCount } from '../../app/sync/service/registerCounts'

/** The ledger of a window, for the journeys that close registers. */
const services = {
  async addAccount(account_name: string): Promise<void> {
    await createAccount({ account_name, account_type: 'Asset', opening_balance: 0 })
  },

  async recall(cashCount: number): Promise<void> {
    const [register] = await getRegisterHistory()
    if (register) await saveHistoricalRegisterCount(register, { mode: 'recall', cashCount, note: '' })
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
