/*
 * Turns server arrivals into entries for a list, leaving out quick repeats, and keeps that list
 * short. Time is handed in by the caller, so the results do not hang on the clock.
 */
import type { ServerDataDetail } from '../../../foundation/events'

const DB_UPDATES_MAX_ENTRIES = 200
const DB_UPDATES_REPEAT_WINDOW_MS = 1500
const MOST_REMEMBERED = 400

export interface DbUpdateEntry extends ServerDataDetail {
  id: string
  arrivedAt: number
}

/** Gives the entry for what has arrived, or null when it only repeats one of the last moment. */
export function createIntake() {
  const accepted = new Map<string, number>()
  return (arrival: ServerDataDetail, now: number): DbUpdateEntry | null => {
    const key = `${arrival.entity}:${arrival.action}:${arrival.entity_id ?? '—'}`.toLowerCase()
    // A repeat does not renew the stored time: after one at 0, 1499 is dropped and 1500 passes. An
    // unknown key counts as infinitely old.
    if (now - (accepted.get(key) ?? Number.NEGATIVE_INFINITY) < DB_UPDATES_REPEAT_WINDOW_MS) return null
    accepted.set(key, now)
    // Tidies up only above 400 keys, and then only those older than 3000 ms, so a burst may exceed
    // the number for a while.
    if (accepted.size > MOST_REMEMBERED)
      for (const [old, time] of accepted)
        if (now - time > 2 * DB_UPDATES_REPEAT_WINDOW_MS) accepted.delete(old)
    return { ...arrival, id: `${key}:${now}`, arrivedAt: now }
  }
}

export const withEntry = (entries: DbUpdateEntry[], entry: DbUpdateEntry) =>
  [entry, ...entries].slice(0, DB_UPDATES_MAX_ENTRIES)

export function ageOf(time: number, now: number): string {
  // A clock that was set back gives 0 instead of a negative age. 90 seconds read as `1m ago`; from
  // an hour on the time of day is shown.
  const seconds = Math.max(0, Math.floor((now - time) / 1000))
  if (seconds < 60) return `${seconds}s ago`
  if (seconds < 3600) return `${Math.floor(seconds / 60)}m ago`
  return new Date(time).toLocaleTimeString('en-US', { hourCycle: 'h23' })
}
