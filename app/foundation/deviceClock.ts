import { newLocalId } from '../../common/records/ids'
import { deviceSetting } from './deviceSetting'

/** Less says nothing: over days, windows count time a little faster than the clock. */
const LEAST_AHEAD_MS = 10_000

/** For how long windows of this device have been open, at least. The id is another one once that was forgotten. */
const run = deviceSetting('tavro_run', (stored): { id: string; ms: number } => ({
  ...{ id: newLocalId(), ms: 0 },
  ...Object(stored),
}))
/** Thousands of changes may be written at once. What is not stored is lost in a power cut, and a second says nothing. */
const STORE_EVERY_MS = 1_000
let known = run.read()
let knownAtMs = performance.now()
let storedAtMs = Number.NEGATIVE_INFINITY

/** What another window has counted goes on from the moment at which this one hears of it. */
function keepUp(): void {
  if (run.read() === known) return
  known = run.read()
  knownAtMs = performance.now()
}
globalThis.addEventListener?.('storage', keepUp)

export interface ClockReading {
  runId: string
  /**
   * The clock less that time. It rises while the device sleeps or is off and when the clock is set forward, and falls
   * only when the clock is set back.
   */
  offsetMs: number
  /** That time itself. Older readings lack it. */
  runMs?: number
}

/**
 * After a power cut the browser may have forgotten the last minutes of the count, or all of it. What was read for a
 * sale is stored with the sale: it goes on from there.
 */
export function takeUpClock({ runId, runMs = 0 }: ClockReading): void {
  keepUp()
  if (runId === known.id ? runMs <= known.ms : runMs === 0) return
  run.write({ id: runId, ms: runMs })
  keepUp()
}

export function readClock(): ClockReading {
  keepUp()
  const nowMs = performance.now()
  const runMs = known.ms + nowMs - knownAtMs
  if (nowMs - storedAtMs >= STORE_EVERY_MS) {
    // Always a little more, so that the other windows hear of it.
    run.write({ id: known.id, ms: Math.max(runMs, known.ms + 0.01) })
    known = run.read()
    knownAtMs = storedAtMs = nowMs
  }
  return { runId: known.id, offsetMs: Date.now() - runMs, runMs }
}

/** By how much the clock has been set back since, as far as it is certain: a clock that was right never seems ahead. */
export function setBackSince(then: ClockReading | undefined, now: ClockReading): number {
  const ms = then?.runId === now.runId ? Math.round(then.offsetMs - now.offsetMs) : 0
  return ms > LEAST_AHEAD_MS ? ms : 0
}

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS

/** What the server's clock and this one showed when the server last answered, to the hour. */
const compared = deviceSetting('tavro_clocks', (stored): { server: number; here: number } => ({
  ...{ server: 0, here: 0 },
  ...Object(stored),
}))

export function compareClocks(serverTime: string | null): void {
  const [server, here, known] = [Date.parse(serverTime ?? '') || 0, Date.now(), compared.read()]
  if (!server) return
  if (Math.abs(server - known.server) > HOUR_MS || Math.abs(here - known.here) > HOUR_MS)
    compared.write({ server, here })
}

/** Also without a network, as far as it is certain: after an empty battery a clock begins years ago. */
export function isDateWrong(): boolean {
  const [{ server, here }, now] = [compared.read(), Date.now()]
  return now < server - DAY_MS || (here > server + DAY_MS && now >= here)
}
