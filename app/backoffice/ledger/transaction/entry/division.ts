/*
 * Keeps what was set by hand for the parts of a divided payment, and works the parts themselves
 * out afresh from it whenever they are asked for. An action goes through reduceDivision, listParts
 * then turns the entry into numbered parts, and weekBalancesAfter sets such parts against a weekly
 * limit. A computed date or amount gets into the division only when its part is locked, which
 * writes the shown values back.
 */
import { readCents, toRupees } from '../../../../../common/money'
import { mondayOf } from '../../../../../common/time/time'
import { statusForDate } from '../../../../data/ledger/statusForDate'
import { type Division, type DivisionChoices, type Entry, isCustomerCheque, isDivided } from './entry'
import {
  type ByPart,
  buildDividedAmounts,
  buildDividedDates,
  daysForGapPreset,
  FEWEST_PARTS,
  MOST_PARTS,
} from './schedule'

export interface Part {
  /** From 1. */
  number: number
  date: string
  amount: number
  status: string
}

export type DivisionAction =
  | { do: 'choose'; choices: Partial<DivisionChoices> }
  | { do: 'setAmount'; part: number; amount: number }
  | { do: 'set'; field: 'dates' | 'banks' | 'chequeNumbers'; part: number; value: string }
  | { do: 'toggleLock'; part: Part; bank: string | undefined }
  | { do: 'forgetBank'; key: string }

function only<Value>(byPart: ByPart<Value>, isKept: (part: number) => unknown): ByPart<Value> {
  return Object.fromEntries(Object.entries(byPart).filter(([part]) => isKept(Number(part))))
}

/** When the schedule changes, what was set by hand goes, unless it is locked. */
export const onlyLocked = <Value>(byPart: ByPart<Value>, { locks }: Pick<Division, 'locks'>) =>
  only(byPart, part => locks[part])

export function reduceDivision(division: Division, action: DivisionAction): Division {
  const { dates, amounts, banks } = division
  switch (action.do) {
    case 'choose': {
      const next = { ...division, ...action.choices }
      const isRespaced = (['count', 'gap', 'customDays'] as const).some(name => next[name] !== division[name])
      // A change of anchorEnd alone clears dates but leaves typed amounts, and switching isOn
      // clears neither.
      if (isRespaced) next.amounts = onlyLocked(amounts, division)
      if (isRespaced || next.anchorEnd !== division.anchorEnd) next.dates = onlyLocked(dates, division)
      return next
    }
    case 'setAmount':
      // An earlier amount that is not locked goes, so that the other parts share what the new one
      // leaves.
      return { ...division, amounts: { ...onlyLocked(amounts, division), [action.part]: action.amount } }
    case 'set':
      return { ...division, [action.field]: { ...division[action.field], [action.part]: action.value } }
    case 'toggleLock': {
      const { number, amount, date } = action.part
      const locks = { ...division.locks, [number]: !division.locks[number] }
      // Filtering by the new locks serves both directions: a part just locked keeps the amount it
      // showed, one just unlocked loses it and is computed again. Its date and bank stay after
      // unlocking.
      const next = { ...division, locks, amounts: onlyLocked({ ...amounts, [number]: amount }, { locks }) }
      if (!locks[number]) return next
      return { ...next, dates: { ...dates, [number]: date }, banks: { ...banks, [number]: action.bank } }
    }
    case 'forgetBank':
      return { ...division, banks: only(banks, part => banks[part] !== action.key) }
  }
}

export const isPartCount = (count: number | null): count is number =>
  count !== null && count >= FEWEST_PARTS && count <= MOST_PARTS

/** The payments that would be stored now; none while something that they need is missing. */
export function listParts(entry: Entry): Part[] {
  const { division, values } = entry
  if (!isDivided(entry) || !isPartCount(division.count)) return []
  const gap = daysForGapPreset(division.gap, division.customDays)
  const dates = buildDividedDates(values.date, division.count, gap, division.dates, division)
  const amounts = buildDividedAmounts(values.amount ?? 0, division.count, division.amounts, division.locks)
  // A part without a date is left out, but numbers come from the index, so the parts after it keep
  // theirs.
  return amounts.flatMap((amount, index) => {
    const date = dates[index]
    const status = isCustomerCheque(entry) ? 'Pending' : statusForDate(date ?? '', entry.today)
    return date ? [{ number: index + 1, date, amount, status }] : []
  })
}

interface Planned {
  date: string
  amount: unknown
}

/** For each part, what its week still allows after it, beside the payments that are planned already. */
export function weekBalancesAfter(
  parts: readonly Part[],
  limit: number,
  planned: readonly Planned[],
): number[] {
  // Keyed by the Monday of the week and counted in cents, so that sums stay exact. With a limit of
  // 100 and 70 planned, two parts of 40 in that week give -10 and then -50: an overspent week goes
  // below zero.
  const usedCents = new Map<string, number>()
  function spend({ date, amount }: Planned) {
    const week = mondayOf(date.slice(0, 10))
    const used = (usedCents.get(week) ?? 0) + readCents(amount)
    usedCents.set(week, used)
    return toRupees(readCents(limit) - used)
  }
  // Planned payments must be spent first, because each balance returned counts whatever was spent
  // before it.
  for (const payment of planned) spend(payment)
  return parts.map(spend)
}
