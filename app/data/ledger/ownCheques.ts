import { isChequeReadyToPrint } from '../../../common/ledger/customerIncome'
import { getCurrentUserContext } from '../../auth/scope'
import { commitLedgerChanges } from '../../storage/commits/ledger'
import { listOutbox } from '../../storage/outbox/outbox'
import { keyOf } from '../records/links'
import { keepShopRows, readShopRowsByIds } from '../records/shopRows'
import { awaitServerRecords } from '../registers/arrival'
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

/** All in one commit, and nothing but the mark: an edit made since the list was read stands. */
export async function markChequesPrinted(
  keys: readonly string[],
  batch: string | null = null,
): Promise<void> {
  const patch = { cheque_print_status: 'printed', cheque_print_batch: batch }
  await commitLedgerChanges({ edits: (await findReadyCheques(keys)).map(row => ({ row, patch })) })
}

/** Back into the list of every device, unless another one has marked them since. Gives those that wait again. */
export async function markChequesUnprinted(keys: readonly string[], batch: string): Promise<string[]> {
  const own = (await readTransactions(keys)).filter(
    row => row.cheque_print_status === 'printed' && row.cheque_print_batch === batch,
  )
  // The batch tells the server which mark is taken back: another device may have set its own meanwhile.
  const patch = { cheque_print_status: 'ready_to_print', cheque_print_batch: batch }
  await commitLedgerChanges({ edits: own.map(row => ({ row, patch })) })
  return own.map(keyOf)
}

/** Somebody stands at the printer, and browsers print only soon after a press. */
const ANSWERED_WITHIN_MS = 2_000

/**
 * How many of these another device, or somebody by hand, has marked first. The server keeps the first mark, and answers with it; null while it
 * has not got this one.
 */
export async function countTakenCheques(keys: readonly string[], batch: string): Promise<number | null> {
  const end = performance.now() + ANSWERED_WITHIN_MS
  const isWaiting = async () => (await listOutbox()).some(({ entity }) => entity.startsWith('transaction'))
  while (performance.now() < end && (await isWaiting())) await new Promise(resolve => setTimeout(resolve, 50))
  if (await isWaiting()) return null
  await awaitServerRecords()
  const rows = await readTransactions(keys)
  return rows.filter(
    ({ cheque_print_status, cheque_print_batch }) =>
      cheque_print_status === 'printed' && cheque_print_batch !== batch,
  ).length
}
