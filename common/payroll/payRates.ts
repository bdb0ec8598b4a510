import type { Allowance, EmployeeFields } from '../records/fields/employees'
import { readNumber } from '../text/numbers'
import { readStoredJson } from '../text/storedJson'
import { allowancesOf } from './payTerms'
import { roundToCents } from './rounding'
import {
  type GivenWorkDay,
  hourlyRateFromSalary,
  normalizeWorkDaySettings,
  overtimeRateFromHourly,
  type WorkDaySettings,
} from './workDay'

export interface EmployeePayRates {
  /** Rupees an hour. */
  rate: number
  otRate: number
  regularHours: number
  breakEnabled: boolean
  breakHours: number
  otEnabled: boolean
  otMode: WorkDaySettings['ot_mode']
  calculateOtAfter: number
  epfEtfEnabled: boolean
}

/** A timecard, of which only its own work day matters. */
interface WithOwnWorkDay {
  payroll_settings?: unknown
}

/** A stored 0 is a number; blank text is none. */
const numberOf = (value: unknown) => readNumber(typeof value === 'string' ? value.trim() : value)

function termsOf(day: WorkDaySettings) {
  return {
    regularHours: day.regular_work_hours,
    breakEnabled: day.break_enabled,
    breakHours: day.break_hours,
    otEnabled: day.ot_enabled,
    otMode: day.ot_mode,
    calculateOtAfter: day.calculate_ot_after,
  }
}

export function getEmployeePayRates(employee: EmployeeFields): EmployeePayRates {
  const salary = numberOf(employee.basic_pay) ?? numberOf(employee.salary) ?? 0
  const day = normalizeWorkDaySettings(employee)
  const rate =
    numberOf(employee.rate) ??
    numberOf(employee.hourly_rate) ??
    hourlyRateFromSalary(salary, numberOf(employee.leave_per_month) ?? 0, day.regular_work_hours)
  return {
    ...termsOf(day),
    rate,
    otRate: numberOf(employee.ot_rate) ?? (salary > 0 ? overtimeRateFromHourly(rate) : 0),
    epfEtfEnabled: employee.epf_etf_enabled === true || employee.epf_etf_enabled === 1,
  }
}

/** The employee's work day, with whatever the timecard says otherwise. */
export function resolveTimecardWorkDaySettings(
  card: WithOwnWorkDay,
  employee: GivenWorkDay,
): WorkDaySettings {
  const own = readStoredJson(card.payroll_settings)
  return normalizeWorkDaySettings({ ...employee, ...(typeof own === 'object' && own) })
}

/** A timecard's own settings change its hours, never the rates. */
export function getTimecardPayRates(card: WithOwnWorkDay, employee: EmployeeFields): EmployeePayRates {
  return { ...getEmployeePayRates(employee), ...termsOf(resolveTimecardWorkDaySettings(card, employee)) }
}

/** The rates, and what he gets a month beside them. */
export function getEmployeePaySettings(employee: EmployeeFields) {
  return {
    ...getEmployeePayRates(employee),
    leavePerMonth: numberOf(employee.leave_per_month) ?? 0,
    allowancesList: allowancesOf(employee).filter(({ amount }) => amount > 0),
  }
}

/** Monthly allowances as they fall on one working day. */
export function prorateAllowances(monthly: readonly Allowance[], leavePerMonth: number): Allowance[] {
  return monthly.map(({ name, amount }) => ({
    name: name || 'Allowance',
    amount: roundToCents(amount / Math.max(1, 30 - leavePerMonth)),
  }))
}
