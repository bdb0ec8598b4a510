import { resolveTimecardWorkDaySettings } from '../../../../common/payroll/payRates'
import { roundToCents } from '../../../../common/payroll/rounding'
import { type GivenWorkDay, regularPlusBreakHours } from '../../../../common/payroll/workDay'
import type { TimecardFields } from '../../../../common/records/fields/payroll'
import { readNumber } from '../../../../common/text/numbers'
import { formatApiDateLong, formatApiTimeShort } from '../../../../common/time/dateDisplay'
import { addDays, getApiDateTimeMs, isCalendarDay } from '../../../../common/time/time'

type Card = Partial<TimecardFields>

const firstNumber = (...values: unknown[]) => values.map(readNumber).find(value => value !== null) ?? null

export const statusOf = (card: Card) => String(card.status ?? '').toLowerCase()

/** What is saved on a card; null for what it does not say, and for the pay of a shift that is still open. */
export function getTimecardDisplayFigures(card: Card) {
  const pending = statusOf(card) === 'clocked_in'
  const [from, to] = [getApiDateTimeMs(card.clock_in), getApiDateTimeMs(card.clock_out)]
  const settled = (...values: unknown[]) => (pending ? null : firstNumber(...values))
  return {
    pending,
    totalHours: firstNumber(card.total_hours, from && to >= from ? (to - from) / 3_600_000 : null),
    breakHours: firstNumber(card.break_hours_deducted, card.break_hours),
    otHours: settled(card.ot_hours, card.overtime_hours),
    otAmount: settled(card.ot_pay),
    regularPay: settled(card.regular_pay),
    balance: settled(card.balance),
  }
}

/** With its day where that is not the day on which the shift began: somebody may have forgotten to clock out. */
export function clockOutText({ clock_in, clock_out }: Card): string {
  const time = formatApiTimeShort(clock_out) || '--'
  const [began, ended] = [clock_in, clock_out].map(at => formatApiDateLong(at))
  return began && ended && began !== ended ? `${ended} ${time}` : time
}

const LABELS = {
  complete: 'Completed',
  half: 'Half day',
  partial: 'Partial day',
  pending: 'Clocked In',
  unknown: 'Unavailable',
}

export type AttendanceCompletion = ReturnType<typeof getAttendanceCompletion>

/** How much of the regular hours and the break a card covers. */
export function getAttendanceCompletion(card: Card, employee: GivenWorkDay) {
  const day = resolveTimecardWorkDaySettings(card, employee)
  const targetHours = regularPlusBreakHours(day.regular_work_hours, day.break_hours, day.break_enabled)
  const { pending, totalHours } = getTimecardDisplayFigures(card)
  const as = (state: keyof typeof LABELS, percent: number | null = null) => {
    const text = percent === null ? LABELS[state] : `${LABELS[state]} · ${percent}%`
    return { state, percent, text, targetHours, day }
  }
  if (pending) return as('pending')
  const hasTarget = day.regular_work_hours > 0 && Number.isFinite(targetHours)
  if (!hasTarget || totalHours === null || totalHours < 0) return as('unknown')
  const ratio = totalHours / targetHours
  if (ratio >= 1) return as('complete', 100)
  // A day that lacks some seconds is not rounded up to a whole one.
  return as(ratio > 0 && ratio <= 0.5 ? 'half' : 'partial', Math.min(99.9, Math.round(ratio * 1000) / 10))
}

/** The newest day first, and its earliest shift first. A day up to today without a card is a row without `record`. */
export function mergeAttendanceWithDayOffs<Shift extends Card & { work_date: string }>(
  records: readonly Shift[],
  start: string,
  end: string,
  today: string,
) {
  const rows: { work_date: string; record?: Shift }[] = [...records]
    .sort((a, b) => getApiDateTimeMs(a.clock_in) - getApiDateTimeMs(b.clock_in))
    .map(record => ({ work_date: record.work_date.slice(0, 10), record }))
  const worked = new Set(rows.map(({ work_date }) => work_date))
  if ([start, end, today].every(isCalendarDay))
    for (let day = end < today ? end : today; day >= start; day = addDays(day, -1))
      if (!worked.has(day)) rows.push({ work_date: day })
  return rows.sort((a, b) => b.work_date.localeCompare(a.work_date))
}

/** One employee's period. A card's own advance is in its balance already; `advance` is what was paid out beside. */
export function summarizeAttendance(cards: readonly Card[], advance: number) {
  const figures = cards.map(getTimecardDisplayFigures)
  const sum = (name: 'totalHours' | 'otHours' | 'otAmount' | 'balance') =>
    figures.reduce((total, one) => total + (one[name] ?? 0), 0)
  const sumIfKnown = (name: 'otHours' | 'otAmount') =>
    figures.length > 0 && figures.every(one => one[name] === null) ? null : sum(name)
  return {
    completed: cards.filter(card => statusOf(card) === 'clocked_out').length,
    active: figures.filter(({ pending }) => pending).length,
    totalHours: sum('totalHours'),
    otHours: sumIfKnown('otHours'),
    otAmount: sumIfKnown('otAmount'),
    lacksOvertime: figures.some(one => !one.pending && (one.otHours === null || one.otAmount === null)),
    netAfterAdvance: roundToCents(sum('balance') - advance),
  }
}
