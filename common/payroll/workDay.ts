import { roundTo, roundToCents } from './rounding'

export interface WorkDaySettings {
  regular_work_hours: number
  break_enabled: boolean
  break_hours: number
  ot_enabled: boolean
  /** Automatic: overtime begins after the regular hours and the break. */
  ot_mode: 'automatic' | 'custom'
  /** Hours after the clock-in. */
  calculate_ot_after: number
}

/** An employee, a form or a timecard's own settings. What is absent takes its default; blank text does not. */
export type GivenWorkDay = { readonly [Name in keyof WorkDaySettings]?: unknown }

const isBlank = (value: unknown) => typeof value === 'string' && !value.trim()
const isUnreadable = (value: unknown) => isBlank(value) || !Number.isFinite(Number(value ?? 0))
const isOn = (flag: unknown, whenAbsent: boolean) => (flag == null ? whenAbsent : flag === true || flag === 1)

export function regularPlusBreakHours(regularHours: number, breakHours: number, hasBreak = true): number {
  return roundTo(regularHours + (hasBreak ? breakHours : 0), 8)
}

export function normalizeWorkDaySettings(given: GivenWorkDay): WorkDaySettings {
  const break_hours = Math.max(0, Number(given.break_hours) || 0)
  const regular_work_hours = Number(given.regular_work_hours ?? 8)
  const break_enabled = isOn(given.break_enabled, break_hours > 0)
  const automatic = regularPlusBreakHours(regular_work_hours, break_hours, break_enabled)
  const start = isUnreadable(given.calculate_ot_after)
    ? automatic
    : Number(given.calculate_ot_after ?? automatic)
  // Records without a mode hold the regular hours as the start that nobody chose.
  const wasChosen = start !== regular_work_hours && Math.abs(start - automatic) > 0.0001
  const isCustom = given.ot_mode === 'custom' || (given.ot_mode !== 'automatic' && wasChosen)
  return {
    regular_work_hours,
    break_enabled,
    break_hours,
    ot_enabled: isOn(given.ot_enabled, true),
    ot_mode: isCustom ? 'custom' : 'automatic',
    calculate_ot_after: isCustom ? Math.max(0, start) : automatic,
  }
}

/** The first thing that is wrong, under the name of its field. */
export function findWorkDayFault(given: GivenWorkDay): { readonly [Name in keyof WorkDaySettings]?: string } {
  const day = normalizeWorkDaySettings(given)
  if (!(day.regular_work_hours > 0 && day.regular_work_hours <= 24))
    return { regular_work_hours: 'Regular hours must be greater than 0 and at most 24' }
  const breakHours = Number(given.break_hours ?? 0)
  if (day.break_enabled && (isUnreadable(given.break_hours) || breakHours < 0 || breakHours > 24))
    return { break_hours: 'Break hours must be between 0 and 24' }
  if (!day.ot_enabled) return {}
  if (given.ot_mode === 'custom' && isUnreadable(given.calculate_ot_after))
    return { calculate_ot_after: 'Enter valid OT start hours' }
  const earliest = regularPlusBreakHours(day.regular_work_hours, day.break_hours, day.break_enabled)
  if (day.calculate_ot_after < earliest) {
    const least = `${roundTo(earliest, 4)} hours (regular hours + enabled break hours)`
    return { calculate_ot_after: `OT starts after must be at least ${least}` }
  }
  return day.calculate_ot_after > 48 ? { calculate_ot_after: 'OT start hours must be at most 48' } : {}
}

/** The same as one sentence, or empty text. */
export function validateWorkDaySettings(given: GivenWorkDay | null | undefined): string {
  if (!given || typeof given !== 'object' || Array.isArray(given)) return 'Work day settings are unavailable'
  return Object.values(findWorkDayFault(given))[0] ?? ''
}

/** A month has 30 days, and leave is paid. */
export function hourlyRateFromSalary(salary: number, leaveDays = 0, regularHours = 8): number {
  if (!(salary > 0 && regularHours > 0 && Number.isFinite(regularHours))) return 0
  return roundToCents(salary / Math.max(1, 30 - leaveDays) / regularHours)
}

export const overtimeRateFromHourly = (rate: number) => (rate > 0 ? roundToCents(1.5 * rate) : 0)
