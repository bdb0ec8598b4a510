import { authService } from '../../auth/authService'
import type { Arrival } from '../../data/registers/arrival'
import type { ComingRecords } from '../../storage/live/useRecordsComing'
import { isHistoryComing } from '../pull/history'
import { pullClient } from '../pull/pullClient'
import { syncV3Client } from '../stream/client'
import { isFarBehind } from '../stream/progress'
import { readV3State } from '../stream/streamState'

const LONGEST_WAIT_MS = 5_000
const LONGEST_SILENCE_MS = 1_500

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/**
 * Waits a while for what is on its way, but for a connection only as long as asked: a till works without one. What
 * cannot be stored here still counts as on its way for whoever `mayWait` for it.
 */
export async function awaitArrival({
  withinMs = LONGEST_WAIT_MS,
  connectWithinMs = 0,
  mayWait = false,
} = {}): Promise<Arrival> {
  const reached = await (pullClient.isPulling()
    ? awaitPull(withinMs)
    : awaitStream(withinMs, connectWithinMs))
  if (reached === 'cutOff' && mayWait) return 'arriving'
  if (reached) return reached
  const user = await authService.getUser()
  return !user || (await readV3State(user)).initialDone ? 'unreachable' : 'cutOff'
}

/** The part of the first download that completes them. */
const STAGES: Record<Exclude<ComingRecords, 'changes'>, number> = { goods: 1, books: 2, bills: 3 }

/**
 * Of a new device, which takes for unknown what the shop has long had, and of one that was away for long. Undefined until
 * the first download has begun.
 */
export async function areRecordsComing(records: ComingRecords): Promise<boolean | undefined> {
  // Who was away for long still has goods to sell, and may add what he does not find.
  const areMissed = records !== 'goods' && isFarBehind()
  if (areMissed || records === 'changes') return areMissed
  const user = await authService.getUser()
  if (!user) return false
  const { initialDone, snapWm } = await readV3State(user)
  if (initialDone) return records === 'bills' && (await isHistoryComing(user))
  if (Number(snapWm?.stage) >= STAGES[records]) return false
  return pullClient.isPulling() || syncV3Client.isActive() || undefined
}

async function awaitStream(withinMs: number, connectWithinMs: number): Promise<Arrival | null> {
  const mayConnect = connectWithinMs > 0 && navigator.onLine
  const isThere =
    (await syncV3Client.answers(LONGEST_SILENCE_MS)) ||
    (mayConnect && (await syncV3Client.ensureConnected(connectWithinMs)))
  if (!isThere) return null
  // The bills of years must not keep a new device from closing its drawer.
  const user = await authService.getUser()
  if (user && syncV3Client.isChangesApplyBusy() && !(await readV3State(user)).initialDone) return 'cutOff'
  const end = performance.now() + withinMs
  // What could not be stored a while ago may well be stored now.
  if (syncV3Client.isStuck()) await syncV3Client.ensureRunning()
  const isUnderWay = () => syncV3Client.isStuck() || syncV3Client.isChangesApplyBusy()
  while (isUnderWay() && performance.now() < end) await pause(100)
  // Whoever waited for the rest could never close a register again.
  if (syncV3Client.isStuck()) return 'cutOff'
  return syncV3Client.isChangesApplyBusy() ? 'arriving' : 'complete'
}

async function awaitPull(withinMs: number): Promise<Arrival | null> {
  if (!navigator.onLine) return null
  const pull = pullClient.catchUp().then(
    () => 'complete' as const,
    () => null,
  )
  return Promise.race([pull, pause(withinMs).then(() => null)])
}
