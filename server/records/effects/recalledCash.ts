import { readCents, sumOf, toRupees } from '../../../common/money'
import type { CountChange } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import { floatCents } from '../../../common/register/planClose'
import { openingOf } from '../../../common/register/registerCash'
import { storedCashOf } from '../../../common/register/registerReport'
import type { RegisterFigures } from '../../../common/register/registerSummary'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { RecordWriter } from '../write'
import { figuresAt, hasItsBills, heldCentsAt, isClosed, isUncounted, readTaken } from './closeFigures'
import type { Fields } from './effects'

/** What a closed drawer becomes when it is taken up again with what lies in it, where its records expect another sum. */
export function recalledWith(closed: ShopRecord, counted: unknown, expected: unknown) {
  const [countedCents, expectedCents] = [readCents(counted), readCents(expected)]
  // A first close with less than the float has booked nothing.
  const bookedCents = Math.max(readCents(closed.closing_cash), closed.recalled_at ? 0 : floatCents(closed))
  const [due, more] = [expectedCents - bookedCents, countedCents - bookedCents]
  const unbooked = due > 0 ? Math.max(0, Math.min(due, more)) : Math.min(0, Math.max(due, more))
  return {
    // From now on it is expected to hold what was counted, whatever was missing at the close.
    recall_cash_adjustment: toRupees(readCents(closed.recall_cash_adjustment) + countedCents - expectedCents),
    recall_unbooked_cash: toRupees(unbooked),
    recall_excess_cash: toRupees(Math.max(0, Math.min(more, more - due))),
  }
}

/** A recalled drawer as its last close had left it. Older recalls do not tell what had been counted. */
export function beforeRecall(register: ShopRecord): ShopRecord {
  const changes = readStoredList<{ right: string; before: Fields }>(register.count_changes)
  const { before } = changes.findLast(({ right }) => right === 'recall') ?? {}
  return { ...register, closing_cash: null, ...before }
}

/** What its records expected in it when it was recalled, as far as they have come since. */
export function expectedAtRecall(register: ShopRecord): number {
  const { recall_cash_adjustment } = beforeRecall(register)
  const adjustment = readCents(register.recall_cash_adjustment) - readCents(recall_cash_adjustment)
  return toRupees(readCents(register.recall_counted_cash) - adjustment)
}

/** What was paid before a recall lay in its count, also when it arrives after it. */
export async function recallAdjustment(records: RecordWriter, register: ShopRecord): Promise<Fields> {
  const taken = await readTaken(records, register)
  // The close has counted bills that are still on their way.
  if (!hasItsBills(register, taken.sales)) return {}
  const timeMs = getApiDateTimeMs(register.recalled_at)
  const closed = beforeRecall(register)
  const adjustmentTo = ({ expectedBalance }: Pick<RegisterFigures, 'expectedBalance'>) =>
    readCents(recalledWith(closed, register.recall_counted_cash, expectedBalance).recall_cash_adjustment)
  const known = await figuresAt(timeMs, closed, taken)
  const cents = adjustmentTo(known)
  // What the close had found too much may lie in the safe by now.
  const excessCents = readCents(closed.closing_cash) - readCents(known.expectedBalance)
  // What was too much or missing in that count was a sum that had been mistyped, if it was corrected since.
  const corrected = cents - adjustmentTo(await figuresAt(timeMs, closed, taken, { withCorrections: true }))
  const explained = Math.max(Math.min(0, cents), Math.min(Math.max(0, cents, excessCents), corrected))
  return { recall_cash_adjustment: toRupees(cents - explained) }
}

/**
 * What the office's new count of a drawer tells the owner: less than `held` was found before and should have been. A recall
 * leaves to the evening what has come to light since the close, which neither of the two has shown.
 */
export function shownByCount(
  register: ShopRecord,
  cash_count: number,
  { recall_cash_adjustment }: Fields,
): Pick<CountChange, 'former_count' | 'held' | 'missing' | 'counted_by' | 'adjustment'> {
  const { count_changes, recall_counted_cash, closed_no, close_postings } = register
  const last = readStoredList<CountChange>(count_changes).at(-1)
  const nowCents = readCents(cash_count)
  if (!isClosed(register))
    return {
      former_count: readNumber(recall_counted_cash),
      adjustment: toRupees(readCents(last?.adjustment) + nowCents - readCents(recall_counted_cash)),
    }
  const former_count = isUncounted(register) ? null : storedCashOf(register).counted
  const isRecall = recall_cash_adjustment !== undefined
  const corrected = Number(last?.no) > Number(closed_no) ? last : undefined
  if (corrected && !isRecall) return { former_count }
  const [shownCents, heldCents] = [heldCentsAt(register, 0), heldCentsAt(register, Number.POSITIVE_INFINITY)]
  const countedCents = isUncounted(register) ? shownCents : readCents(storedCashOf(register).counted)
  // What the close has booked lies on its account, and only the float is left.
  const bookedCents = sumOf(Object.entries(Object(close_postings)), ([key, rupees]) =>
    isRecall && key.startsWith('cash:') ? Math.max(0, readCents(rupees)) : 0,
  )
  const leftCents = bookedCents
    ? Math.max(readCents(openingOf(register)), countedCents - bookedCents)
    : countedCents
  const untoldCents = heldCents - Math.max(countedCents, nowCents) - Math.max(0, shownCents - countedCents)
  return {
    former_count,
    held: toRupees(Math.min(countedCents, heldCents, leftCents)),
    missing: toRupees(Math.min(shownCents, heldCents) - countedCents),
    counted_by: corrected?.by ?? (Number(register.closed_by) || null),
    ...(isRecall && {
      adjustment: toRupees(readCents(recall_cash_adjustment) + Math.max(0, untoldCents)),
    }),
  }
}
