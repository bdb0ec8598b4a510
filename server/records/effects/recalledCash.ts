import { readCents, toRupees } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { floatCents } from '../../../common/register/planClose'
import type { RegisterFigures } from '../../../common/register/registerSummary'
import { readStoredList } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { RecordWriter } from '../write'
import { figuresAt, hasItsBills, readTaken } from './closeFigures'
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
  const cents = adjustmentTo(figuresAt(timeMs, closed, taken))
  // What was too much or missing in that count was a sum that had been mistyped, if it was corrected since.
  const corrected = cents - adjustmentTo(figuresAt(timeMs, closed, taken, { withCorrections: true }))
  const explained = Math.max(Math.min(0, cents), Math.min(Math.max(0, cents), corrected))
  return { recall_cash_adjustment: toRupees(cents - explained) }
}
