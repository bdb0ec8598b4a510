import { isChequeReadyToPrint } from '../../../common/ledger/customerIncome'
import { getCurrentUserContext } from '../../auth/scope'
import { commitLedgerChanges } from '../../storage/commits/ledger'
import { keyOf } from '../records/links'
import { keepShopRows, readShopRowsByIds } from '../records/shopRows'
import type { LedgerTransaction } from './transactions'

/** For a screen: the branch's cheques that wait for the printer, the earliest first. */
export function keepReadyCheques(until: AbortSignal): () => Promise<LedgerTransaction[]> {
  const read = keepShopRows('transactions', until)
  return async () => {
    const [rows, { branch_id }] = await Promise.all([read(), getCurrentUserContext()])
    const ready = rows.filter(row => isChequeReadyToPrint(row) && Number(row.branch_id) === Number(branch_id))
    const placeOf = (row: LedgerTransaction) => `${row.date ?? ''} ${row.created_at} ${keyOf(row)}`
    return [...new Map(ready.map(row => [keyOf(row), row])).values()].sort((a, b) =>
      placeOf(a).localeCompare(placeOf(b)),
    )
  }
}

async function readTransactions(keys: readonly string[]): Promise<LedgerTransaction[]> {
  const rows = await readShopRowsByIds('transactions', keys, await getCurrentUserContext())
  return rows.filter(row => keys.includes(keyOf(row)))
}

/** Those of these that still wait, as they are stored now. */
export const findReadyCheques = async (keys: readonly string[]) =>
  (await readTransactions(keys)).filter(isChequeReadyToPrint)

/** All in one commit, and nothing but the status: an edit made since the list was read stands. */
export async function markChequesPrinted(keys: readonly string[]): Promise<void> {
  const patch = { cheque_print_status: 'printed' }
  await commitLedgerChanges({ edits: (await findReadyCheques(keys)).map(row => ({ row, patch })) })
}

/** Back into the list of every device. */
export async function markChequesUnprinted(keys: readonly string[]): Promise<void> {
  const printed = (await readTransactions(keys)).filter(row => row.cheque_print_status === 'printed')
  const patch = { cheque_print_status: 'ready_to_print' }
  await commitLedgerChanges({ edits: printed.map(row => ({ row, patch })) })
}
