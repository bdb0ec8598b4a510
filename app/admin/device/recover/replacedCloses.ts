/*
 * Deletes local transactions that the server no longer has, provided a register close that it
 * still has books them anew. Suspects are first picked from local rows alone, then the server is
 * asked about the registers, and last about the transactions that remain. Each failed request
 * throws before the single write at the end, so nothing is deleted on half an answer.
 */
import { Refusal } from '../../../../common/refusal'
import { getCurrentUserContext, matchesScope } from '../../../auth/scope'
import { serverIdOf } from '../../../storage/database/records'
import type { TableRow } from '../../../storage/database/schema'
import { writeTogether } from '../../../storage/database/writeTogether'
import { getAllFromTablesByTable } from '../../../storage/reads/rows'
import type { Place } from '../../../sync/integrity/localLines'
import { watchScope } from '../../../sync/service/watchScope'
import { closeBookedAnew } from './companions'
import { fetchServerRowsById, IDS_PER_REQUEST } from './scan'

/** Removes what a close had booked that the server has lost, where another close books it anew. Gives how many. */
export async function dropReplacedCloses(): Promise<number> {
  const isCurrent = watchScope()
  const place = await getCurrentUserContext()
  const read = async (kind: 'cash_registers' | 'transactions') =>
    (await getAllFromTablesByTable(kind)).filter(
      row => serverIdOf(row) && matchesScope(row, place.business_id, place.branch_id),
    )
  const [registers, transactions] = await Promise.all([read('cash_registers'), read('transactions')])
  const suspects = transactions.filter(closeBookedAnew(registers))
  const numbers = new Set(suspects.map(({ register_number }) => register_number))
  const named = registers.filter(({ register_number }) => numbers.has(register_number))
  // A register that is lost itself still has to be recovered, with all that it has booked.
  const lost = new Set(await findLost('cash_registers', named, place))
  // The test runs again with only the registers that the server still has, so a suspect that only
  // a lost register vouched for drops out and stays on the device.
  const isReplaced = closeBookedAnew(named.filter(register => !lost.has(register)))
  const replaced = await findLost('transactions', suspects.filter(isReplaced), place)
  if (!isCurrent()) throw new Refusal('The branch was changed during the pull. Please pull again.')
  await writeTogether(['tables'], async tx => {
    for (const { pk } of replaced) tx.delete('tables', pk)
  })
  return replaced.length
}

/**
 * Gives the rows whose server id is not in the answer. An unanswered batch throws instead of
 * counting as lost, because the caller deletes the transactions it gets from here.
 */
async function findLost(kind: 'cash_registers' | 'transactions', rows: TableRow[], place: Place) {
  const lost: TableRow[] = []
  for (let start = 0; start < rows.length; start += IDS_PER_REQUEST) {
    const batch = rows.slice(start, start + IDS_PER_REQUEST)
    const theirs = await fetchServerRowsById(kind, batch.map(serverIdOf), place)
    if (!theirs) throw new Refusal('The server could not be asked. Please pull again.')
    lost.push(...batch.filter(row => !theirs.has(serverIdOf(row))))
  }
  return lost
}
