/*
 * Turns a scanned card or a tap on an employee into a clock-in or clock-out, and finds employees
 * for typed text. A scan is resolved to an employee and then takes the same path as a tap, which
 * checks that he is active, drops a repeat and looks for an open card. Failures while clocking
 * come back as results with a message, so the caller need not catch them. The times of the last
 * toggles are shared by both ways in.
 */
import { isCardMeant } from '../../../common/staff/cardCodes'
import { isActiveEmployee } from '../../../common/staff/employees'
import {
  type Employee,
  employeeName,
  getLocalEmployeeByQrCode,
  getLocalEmployees,
} from '../employees/employees'
import { isLinked, keyOf } from '../records/links'
import { getClockedInTimecards } from './timecards'
import { clockInEmployee, clockOutTimecard } from './timecardWrites'

/** A card that is shown again within this time was shown twice by mistake. */
const SAME_SHOWING_MS = 1500
const MOST_FOUND = 20

export type ClockResult = { employee: Employee | null; message: string } & (
  | { ok: true; action: 'clock_in' | 'clock_out' }
  | { ok: false; reason: 'not_found' | 'inactive' | 'error' }
)

/**
 * Kept in memory for this window only; repeats from another window are caught by the checks inside
 * the write transactions.
 */
const lastToggledAt = new Map<string, number>()

function failed(error: unknown, employee: Employee | null): ClockResult {
  const message = (error instanceof Error && error.message) || 'Clock in/out failed'
  return { ok: false, reason: 'error', employee, message }
}

/** Out when he has an open card, of whatever day, else in. Null for the second of two scans or taps in a row. */
export async function toggleEmployeeClock(
  employee: Employee,
  askedAt = Date.now(),
): Promise<ClockResult | null> {
  const name = employeeName(employee)
  if (!isActiveEmployee(employee))
    return { ok: false, reason: 'inactive', employee, message: `${name} is not active` }
  // Somebody not toggled yet counts from 0, far outside the window. A gap of 1499 ms is a repeat,
  // one of 1500 is not.
  if (Math.abs(askedAt - (lastToggledAt.get(keyOf(employee)) ?? 0)) < SAME_SHOWING_MS) return null
  // Noted before the first await, so a second call that starts meanwhile already sees it.
  lastToggledAt.set(keyOf(employee), askedAt)
  try {
    // The cards come latest clock-in first, so of several open ones the newest is closed.
    const open = (await getClockedInTimecards()).find(card => isLinked(card, 'employee_id', employee))
    if (open) {
      await clockOutTimecard(open)
      return { ok: true, action: 'clock_out', employee, message: `${name} clocked out` }
    }
    await clockInEmployee(employee)
    return { ok: true, action: 'clock_in', employee, message: `${name} clocked in` }
  } catch (error) {
    return failed(error, employee)
  }
}

export async function clockByEmployeeQr(code: string): Promise<ClockResult | null> {
  // Taken before the lookup, so that a slow read does not make two quick scans look further apart.
  const shownAt = Date.now()
  try {
    const employee = await getLocalEmployeeByQrCode(code)
    if (employee) return await toggleEmployeeClock(employee, shownAt)
    return { ok: false, reason: 'not_found', employee, message: 'No employee found for this ID card' }
  } catch (error) {
    return failed(error, null)
  }
}

/** Active employees by the first letters of their card's code, or by name, code or phone behind the "&". */
export async function searchEmployeesByQrPrefix(typed: string): Promise<Employee[]> {
  const code = typed.trim().toLowerCase()
  if (!code.startsWith('&')) return []
  // With "&" alone this is empty, and the test by name, code or phone then matches nobody.
  const words = code.slice(1).trim()
  const isMeant = (one: Employee) =>
    isCardMeant(one, typed.trim()) ||
    [one.full_name || one.name, one.employee_code || one.employee_id, one.phone || one.phone_number_1].some(
      text =>
        words &&
        String(text ?? '')
          .toLowerCase()
          .includes(words),
    )
  return (await getLocalEmployees()).filter(one => isActiveEmployee(one) && isMeant(one)).slice(0, MOST_FOUND)
}
