import { onAppEvent } from '../../foundation/events'
import { isServerAlive } from '../../foundation/isServerAlive'
import { addApplyWork } from '../apply/applyIdle'
import { syncV3Client } from '../stream/client'
import type { StreamUser } from '../stream/streamKeys'
import { isSyncV3Enabled } from '../switches'
import { BranchPull } from './branchPull'

/** How long the change stream may be closed. A server that starts anew is back sooner. */
const STREAM_PATIENCE_MS = 30_000
const LOOK_EVERY_MS = 1_000
const ASK_EVERY_MS = 5_000

let followed: StreamUser | null = null
let pull: BranchPull | null = null
let isHeld = false
let isNeeded = false
/** Later by the time in which nothing else came through either. */
let streamSeenAt = 0
let askedAt = Number.NEGATIVE_INFINITY

function startAnew(): void {
  pull?.stop()
  pull = followed && isNeeded && !isHeld ? new BranchPull(followed) : null
  pull?.wake()
}

function setNeeded(isOn: boolean): void {
  if (isNeeded === isOn) return
  isNeeded = isOn
  startAnew()
}

/**
 * Some networks let no WebSocket through. Without any network the stream is closed, too: once that is back it goes on where
 * it was, and a pull that came first would load a half-finished download anew, all at once.
 */
function lookForStream(): void {
  const now = performance.now()
  if (isSyncV3Enabled() && syncV3Client.isConnected()) streamSeenAt = now
  else if (!isNeeded && now - askedAt >= ASK_EVERY_MS) void askServer(now)
  setNeeded(!isSyncV3Enabled() || now - streamSeenAt >= STREAM_PATIENCE_MS)
}

/** A network that comes and goes may carry no stream either. */
async function askServer(now: number): Promise<void> {
  const sinceMs = Math.min(now - askedAt, 2 * ASK_EVERY_MS)
  askedAt = now
  if (!(await isServerAlive())) streamSeenAt += sinceMs
}

/** Also for who will not wait until the stream has been closed for long. */
function needPull(): BranchPull {
  streamSeenAt = Number.NEGATIVE_INFINITY
  setNeeded(true)
  if (!pull) throw new Error('This device is not syncing at the moment.')
  return pull
}

/**
 * Stands in for the change stream while that is switched off or does not open. Both keep one position, so each goes on
 * after the other.
 */
export const pullClient = {
  isPulling: (): boolean => pull !== null,
  /** Fails with the reason when the device could not be brought up to date. */
  async catchUp(): Promise<void> {
    const wasNeeded = isNeeded
    try {
      await needPull().catchUp()
    } catch (error) {
      if (!wasNeeded) streamSeenAt = performance.now()
      throw error
    }
  },
  restartInitial: async () => needPull().restart(),
  /** The latest changes of the server do not get onto this device: what it shows grows old. */
  isStuck: (): boolean => pull?.isStuck ?? false,
  /** Pulls now instead of at the next time. Does nothing beside the change stream. */
  wake: () => pull?.wake(),
  /** While it is held nothing starts it: the local data are being replaced. */
  hold(isOn: boolean): void {
    isHeld = isOn
    startAnew()
  },
}

/** Keeps the device in step with the server while somebody works in a branch. Gives how to stop. */
export function pullBusiness(user: StreamUser): () => void {
  if (!user.business_id) return () => {}
  followed = user
  // The network that kept the stream from the branch before keeps it from this one, too.
  if (isNeeded) startAnew()
  else streamSeenAt = performance.now()
  lookForStream()
  const timer = setInterval(lookForStream, LOOK_EVERY_MS)
  const stopHearing = onAppEvent('realtimeChangesArrived', message => void pull?.hear(message))
  return () => {
    clearInterval(timer)
    stopHearing()
    followed = null
    startAnew()
  }
}

addApplyWork(() => pull?.isBusy ?? false)
