/*
 * Turns the clock times, advance and pieces of a timecard into all the figures stored on it. The
 * work day is validated first, then the rates are resolved from card and employee, the hours are
 * split into regular time, break and overtime, and the fund shares are taken from the time pay.
 * The employee's share leaves the balance last, because it depends on the rounded pay.
 */
import type { EmployeeFields } from '../records/fields/employees'
import type { TimecardFields, TimecardFigures } from '../records/fields/payroll'
import { Refusal } from '../refusal'
import { getApiDateTimeMs, type ZoneArgument } from '../time/time'
import { type EmployeePayRates, getTimecardPayRates, resolveTimecardWorkDaySettings } from './payRates'
import { roundTo, roundToCents, sumToCents } from './rounding'
import { regularPlusBreakHours, validateWorkDaySettings } from './workDay'

const HOUR_MS = 3_600_000

type Pieces = readonly { quantity?: unknown; rate?: unknown }[]

interface PayInput extends Partial<EmployeePayRates> {
  clockIn?: string | null
  clockOut?: string | null
  advance?: number
  productItems?: Pieces
  /** Of times that name none. Devices know their business's; the server must say it. */
  zone?: ZoneArgument
}

/** Not below 0, and 0 when a time is missing or unreadable. */
export function clockHoursBetween(start: unknown, end: unknown, zone?: ZoneArgument): number {
  const [from, to] = [getApiDateTimeMs(start, zone), getApiDateTimeMs(end, zone)]
  // A clock-out before the clock-in gives 0 rather than negative hours.
  return from && to ? Math.max(0, to - from) / HOUR_MS : 0
}

/**
 * Quantities and rates may be stored as text; what is no number counts 0.
 */
export const productEarningsOf = (items: Pieces) =>
  sumToCents(items, item => (Number(item.quantity) || 0) * (Number(item.rate) || 0))

/** Hours are stored with four decimals and paid unrounded. Without both times everything is 0. */
function calculateTimecardPay(input: PayInput) {
  const { rate = 0, otRate = 0, regularHours = 8, breakEnabled = true, otEnabled = true } = input
  // Without both times the advance is dropped too, otherwise the balance would be negative instead
  // of 0.
  const { advance = 0, productItems = [] } = input.clockIn && input.clockOut ? input : {}
  const span = clockHoursBetween(input.clockIn, input.clockOut, input.zone)
  // With 8 regular hours and a break of 1, a span of 4.5 hours loses 4.5 × 1 / 9 = 0.5. From 9
  // hours on the whole break is deducted and no more.
  const pause = breakEnabled ? (input.breakHours ?? 0) : 0
  // Half a day on the clock costs half the break.
  const deducted = pause > 0 ? Math.min(pause, (span * pause) / (regularHours + pause)) : 0
  const fullDay = regularPlusBreakHours(regularHours, pause)
  // A custom start can delay overtime but not bring it before the full day. With 9.5 chosen, 10
  // hours hold 0.5 of overtime.
  const otStart = input.otMode === 'custom' ? Math.max(fullDay, input.calculateOtAfter ?? 8) : fullDay
  const overtime = otEnabled ? Math.max(0, span - otStart) : 0
  const worked = Math.min(regularHours, Math.max(0, span - deducted))

  // Uses the unrounded hours: one hour on the clock at 1000 pays 888.89, while the stored 0.8889
  // would give 888.90.
  const regular_pay = roundToCents(worked * rate)
  const ot_pay = roundToCents(overtime * otRate)
  const product_earnings = productEarningsOf(productItems)
  // Adds the rounded parts, so that the total matches the amounts shown beside it.
  const total_earnings = roundToCents(regular_pay + ot_pay + product_earnings)
  return {
    total_hours: roundTo(span, 4),
    break_hours_deducted: roundTo(deducted, 4),
    working_hours: roundTo(worked, 4),
    ot_hours: roundTo(overtime, 4),
    regular_pay,
    ot_pay,
    product_earnings,
    total_earnings,
    balance: roundToCents(total_earnings - advance),
  }
}

function calculateEpfEtf(pay: number, isEnabled: boolean) {
  // Each share is rounded by itself; without pay or with the funds switched off it is 0.
  const share = (part: number) => (isEnabled && pay > 0 ? roundToCents(pay * part) : 0)
  return { epf_employee: share(0.08), epf_company: share(0.12), etf_company: share(0.03) }
}

/** All that is stored on a timecard. Refuses a work day that cannot be. */
export function computeTimecardFigures(
  card: Pick<TimecardFields, 'clock_in' | 'clock_out' | 'advance' | 'payroll_settings'>,
  employee: EmployeeFields,
  productItems: Pieces = [],
  zone?: ZoneArgument,
): TimecardFigures {
  // Checked before any calculation, so a refused work day yields no figures at all.
  const fault = validateWorkDaySettings(resolveTimecardWorkDaySettings(card, employee))
  if (fault) throw new Refusal(fault)
  const rates = getTimecardPayRates(card, employee)
  const times = { clockIn: card.clock_in, clockOut: card.clock_out, zone }
  const pay = calculateTimecardPay({ ...rates, ...times, advance: Number(card.advance) || 0, productItems })
  // Piece work pays into neither fund.
  const funds = calculateEpfEtf(pay.regular_pay + pay.ot_pay, rates.epfEtfEnabled)
  // `balance` must stand after the spread of `pay`, as it replaces the one from before EPF. The
  // company's shares do not touch it. Three figures are repeated under a second name and must stay
  // equal to the first.
  return {
    ...pay,
    ...funds,
    break_hours: pay.break_hours_deducted,
    regular_hours: pay.working_hours,
    overtime_hours: pay.ot_hours,
    balance: roundToCents(pay.balance - funds.epf_employee),
  }
}
