import { readRecordSetting } from '../../foundation/settingsStore'
import { lsColon } from '../../foundation/slot'

const KEY = lsColon('wrongPins')
const FREE_TRIES = 3
const FIRST_WAIT_MS = 5_000
const LONGEST_WAIT_MS = 60_000

interface Misses {
  count: number
  at: number
}

const readAll = () => readRecordSetting(KEY) as Record<string, Misses | undefined> // only written below

/** After a few wrong PINs each further one takes longer: typing errors cost nothing, guessing takes days. */
function waitAfterMisses(count: number): number {
  return count < FREE_TRIES ? 0 : Math.min(LONGEST_WAIT_MS, FIRST_WAIT_MS * 2 ** (count - FREE_TRIES))
}

/** How long this employee's PIN cannot be tried on this device. */
export function pinWaitInMs(employeeId: number, now = Date.now()): number {
  const misses = readAll()[employeeId]
  if (!misses) return 0
  const wait = waitAfterMisses(misses.count)
  // A clock that was put back must not lock anybody out.
  return Math.min(wait, Math.max(0, misses.at + wait - now))
}

export function noteWrongPin(employeeId: number): void {
  const all = readAll()
  keep({ ...all, [employeeId]: { count: (all[employeeId]?.count ?? 0) + 1, at: Date.now() } })
}

export function forgetWrongPins(employeeId: number): void {
  const { [employeeId]: forgotten, ...others } = readAll()
  if (forgotten) keep(others)
}

function keep(misses: Record<string, Misses | undefined>): void {
  try {
    localStorage.setItem(KEY, JSON.stringify(misses))
  } catch {
    // A full device still lets its cashiers in.
  }
}
