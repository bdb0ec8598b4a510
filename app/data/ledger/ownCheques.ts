import { isUnheard, printMarksOf, unheardMark } from '../../../common/cheques/printMarks'
import { isChequeReadyToPrint } from '../../../common/ledger/customerIncome'
import { getCurrentUserContext } from '../../auth/scope'
import { commitLedgerChanges } from '../../storage/commits/ledger'
import { getAllByIndex } from '../../storage/reads/queries'
import { keyOf } from '../records/links'
import { findShopRow, keepShopRows } from '../records/shopRows'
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
  const shop = await getCurrentUserContext()
  const find = (key: string) =>
    findShopRow('transactions', { id: key, local_id: key }, shop, { getAllByIndex })
  return (await Promise.all(keys.map(find))).flatMap(row => row ?? [])
}

/** Those of these that still wait, as they are stored now. */
export const findReadyCheques = async (keys: readonly string[]) =>
  (await readTransactions(keys)).filter(isChequeReadyToPrint)

/**
 * All in one commit, and nothing but the mark: an edit made since the list was read stands. It is set beside the marks of
 * other devices, which may still take theirs back.
 */
export async function markChequesPrinted(keys: readonly string[], batch: string): Promise<void> {
  const patch = { cheque_print_status: 'printed', cheque_print_batch: unheardMark(batch) }
  await commitLedgerChanges({ edits: (await readTransactions(keys)).map(row => ({ row, patch })) })
}

/** Takes this mark back. Gives those that wait again, since no other device has marked them. */
export async function markChequesUnprinted(keys: readonly string[], batch: string): Promise<string[]> {
  const patch = { cheque_print_status: 'ready_to_print', cheque_print_batch: batch }
  const edits = (await readTransactions(keys)).flatMap(row => {
    const marks = printMarksOf(row)
    return marks.includes(batch) ? { row, patch, sendOnly: marks.length > 1 } : []
  })
  await commitLedgerChanges({ edits })
  return edits.filter(({ sendOnly }) => !sendOnly).map(({ row }) => keyOf(row))
}

/** Somebody stands at the printer, and browsers print only soon after a press. */
const ANSWERED_WITHIN_MS = 2_000

/**
 * What the ledger says of these, with the marks of all devices; null while the server has not taken this device's own.
 * What needs no cheque any more is left out.
 */
export async function readMarkedCheques(keys: readonly string[]): Promise<LedgerTransaction[] | null> {
  for (const end = performance.now() + ANSWERED_WITHIN_MS; performance.now() < end; ) {
    const rows = await readTransactions(keys)
    if (!rows.some(row => isUnheard(row.cheque_print_batch)))
      return rows.filter(row => isChequeReadyToPrint({ ...row, cheque_print_status: 'ready_to_print' }))
    await new Promise(resolve => setTimeout(resolve, 50))
  }
  return null
}
