import type { RegisterSession } from './session'

/**
 * The day by this device's own calendar, as "2026-03-01": a shop's day ends when the clock on its wall says so.
 */
export function localDayKey(time: Date | string | null | undefined = new Date()): string | null {
  const date = time ? new Date(time) : new Date(Number.NaN)
  if (Number.isNaN(date.getTime())) return null
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
  return parts.map(part => String(part).padStart(2, '0')).join('-')
}

export function sessionLocalDayKey(register: RegisterSession): string | null {
  return localDayKey(register.opened_at ?? null)
}

/** A register that was taken up again belongs to that day too. */
export function isOfDay(register: RegisterSession, day: string | null): boolean {
  const days = [register.opened_at, register.recalled_at].map(time => localDayKey(time ?? null))
  return day !== null && days.includes(day)
}

const LOOK_AT_CALENDAR_MS = 15_000

/** Calls `run` as each new day begins. A timer for that one moment would be late on a device that has slept. */
export function onNewLocalDay(run: () => void): () => void {
  let day = localDayKey()
  let timer: ReturnType<typeof setTimeout>
  const wait = () => {
    timer = setTimeout(look, Math.min(msUntilNextLocalMidnight(), LOOK_AT_CALENDAR_MS))
  }
  const look = () => {
    const today = localDayKey()
    if (today !== day) run()
    day = today
    wait()
  }
  wait()
  return () => clearTimeout(timer)
}

/** Until one second into the next day, so that a clock which is a little ahead is past midnight too. */
function msUntilNextLocalMidnight(now = new Date()): number {
  const next = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 0, 0, 1)
  return Math.max(1_000, next.getTime() - now.getTime())
}
