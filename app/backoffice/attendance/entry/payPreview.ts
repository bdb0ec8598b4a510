/*
 * Works out the pay of a shift that is still being typed and lays it out as labelled lines.
 * `previewPay` gives null for input it cannot compute, and `payFacts` accepts that null, so a
 * caller can hand the one straight to the other.
 */
import { formatHoursMinutes, formatPay } from '../../../../common/payroll/display'
import { clockHoursBetween, computeTimecardFigures } from '../../../../common/payroll/timecardPay'
import { normalizeWorkDaySettings, validateWorkDaySettings } from '../../../../common/payroll/workDay'
import type { ProductItem, TimecardFields, TimecardFigures } from '../../../../common/records/fields/payroll'
import type { Employee } from '../../../data/employees/employees'
import type { Fact } from '../../../ui/lists/Facts'
import type { TypedWorkDay } from '../../staff/WorkDayFieldset'

export const OUT_BEFORE_IN = 'Clock out must be after clock in'

type Shift = Pick<TimecardFields, 'clock_in' | 'clock_out' | 'advance'>

/**
 * Strictly more than 0, so 08:00 to 08:00 fails.
 */
export const endsAfterStart = ({ clock_in, clock_out }: Shift) => clockHoursBetween(clock_in, clock_out) > 0

/** The figures that saving would store; null while the times or the work day make no sense. */
export function previewPay(
  shift: Shift,
  day: TypedWorkDay,
  employee: Employee,
  pieces: readonly ProductItem[],
) {
  // `validateWorkDaySettings` answers with something truthy when there is a fault.
  if (!endsAfterStart(shift) || validateWorkDaySettings(day)) return null
  // The whole shift is spread in, so an `advance` given with it reaches the computation.
  return computeTimecardFigures(
    { ...shift, payroll_settings: normalizeWorkDaySettings(day) },
    employee,
    pieces,
  )
}

/**
 * `advance` only adds a line here; it is not subtracted from the balance, which is shown as
 * computed. Lines that do not apply become `false`, such as the EPF line when its amount is 0 or
 * missing.
 */
export function payFacts(pay: TimecardFigures | null, totalLabel: string, advance = 0): (Fact | false)[] {
  return [
    [totalLabel, formatHoursMinutes(pay?.total_hours)],
    ['Break deducted', formatHoursMinutes(pay?.break_hours_deducted)],
    ['Regular pay', formatPay(pay?.regular_pay)],
    ['OT hours', formatHoursMinutes(pay?.ot_hours)],
    ['OT amount', formatPay(pay?.ot_pay)],
    ['Products', formatPay(pay?.product_earnings)],
    Boolean(pay?.epf_employee) && ['Employee EPF', formatPay(pay?.epf_employee)],
    advance > 0 && ['Record advance', formatPay(advance)],
    ['Pay balance', formatPay(pay?.balance)],
  ]
}
