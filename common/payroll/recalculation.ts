/*
 * Works out anew the pay of a finished timecard by the terms its employee has now, and adds up pay
 * figures in one shape for before and after. The employee's normalized work day is checked first
 * and then handed to the shared pay calculation in place of the settings that the card carries.
 * Nothing is saved here; the caller gets the new figures or null.
 */
import type { EmployeeFields } from '../records/fields/employees'
import type { TimecardFields, TimecardFigures } from '../records/fields/payroll'
import { parseApiDateTime, type ZoneArgument } from '../time/time'
import { parseTimecardProductItems } from './productItems'
import { sumToCents } from './rounding'
import { computeTimecardFigures } from './timecardPay'
import { normalizeWorkDaySettings, validateWorkDaySettings } from './workDay'

export const OWNER_ONLY = 'Only the business owner or platform super admin can recalculate attendance pay'
export const NO_EMPLOYEE_CHOSEN = 'Select at least one synced employee'
export const NO_VALID_RANGE = 'Choose a valid start and end date'

export interface AttendanceSelection {
  employee_ids: number[]
  period: 'all' | 'range'
  /** Both days count. Null for "all". */
  start_date: string | null
  end_date: string | null
}

export type PayTotals = Pick<TimecardFigures, 'regular_pay' | 'ot_pay' | 'balance'>

export interface RecalculationTotals {
  record_count: number
  before: PayTotals
  after: PayTotals
}

export interface RecalculationPreview extends RecalculationTotals {
  employee_count: number
  skipped_count: number
  preview_token: string
}

/** What changes on a finished card by the employee's present terms. Null for a card that cannot be paid. */
export function recalculateTimecard(
  card: Partial<TimecardFields>,
  employee: EmployeeFields,
  zone: ZoneArgument,
) {
  const hasTimes = parseApiDateTime(card.clock_in, zone) && parseApiDateTime(card.clock_out, zone)
  const payroll_settings = normalizeWorkDaySettings(employee)
  // A bad work day has to be caught here, because computeTimecardFigures throws a Refusal for it,
  // and one such employee would then stop a whole run instead of giving null for the card.
  if (card.status !== 'clocked_out' || !hasTimes || validateWorkDaySettings(payroll_settings)) return null
  const pieces = parseTimecardProductItems(card.product_items)
  return {
    ...computeTimecardFigures({ ...card, payroll_settings }, employee, pieces, zone),
    payroll_settings,
  }
}

/**
 * Amounts are added first and rounded once; a figure that a card lacks counts 0.
 */
export function payTotalsOf(cards: readonly Partial<PayTotals>[]): PayTotals {
  const sum = (name: keyof PayTotals) => sumToCents(cards, card => card[name])
  return { regular_pay: sum('regular_pay'), ot_pay: sum('ot_pay'), balance: sum('balance') }
}
