import type { TimecardFields } from '../records/fields/payroll'
import { getApiDateTimeMs } from '../time/time'

type Shift = Partial<Pick<TimecardFields, 'clock_in' | 'clock_out'>>

/** How long two shifts run side by side. An open one has no end yet. */
export function sharedMs(one: Shift, other: Shift): number {
  const starts = [one, other].map(card => getApiDateTimeMs(card.clock_in))
  const ends = [one, other].map(card => getApiDateTimeMs(card.clock_out) || Infinity)
  return starts.every(Boolean) ? Math.max(0, Math.min(...ends) - Math.max(...starts)) : 0
}

/** The days on which hours of one employee are paid twice: two devices that did not know of each other took them. */
export function findDoubledDays(cards: readonly (Shift & { work_date: string })[]): string[] {
  const inOrder = [...cards].sort((a, b) => getApiDateTimeMs(a.clock_in) - getApiDateTimeMs(b.clock_in))
  const doubled = inOrder.filter((card, place) =>
    inOrder.slice(0, place).some(earlier => sharedMs(earlier, card) > 0),
  )
  return [...new Set(doubled.map(card => card.work_date))].sort()
}
