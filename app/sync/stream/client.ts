import { authService } from '../../auth/authService'
import { onAppEvent } from '../../foundation/events'
import { addApplyWork } from '../apply/applyIdle'
import { isRelayEnabled, isSyncV3Enabled } from '../switches'
import { BranchStream } from './branchStream'
import { type RelayedChange, relayMessage } from './relay'
import { businessScopeKey, type StreamUser } from './streamKeys'
import { clearForResync } from './streamState'
import { spareNextSweep } from './sweep'

const scopeOf = (user: StreamUser) => `${user.id}:${businessScopeKey(user)}`
const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
const QUIET_MS = 1_500
const LONGEST_CATCHUP_MS = 180_000

let stream: BranchStream | null = null
let isHeld = false

function start(user: StreamUser): void {
  if (isHeld) return
  stream?.stop('sync_v3_reconnecting')
  stream = new BranchStream(user, () => void startAgain(user, { isServerRestored: true }))
}

/** Loads everything anew, unless somebody else has taken over or signed out meanwhile. */
async function startAgain(user: StreamUser, { isServerRestored = false } = {}): Promise<void> {
  const former = stream
  former?.stop('sync_v3_reconnecting')
  if (isServerRestored) await spareNextSweep(user)
  await clearForResync(user)
  if (stream === former) start(user)
}

/** This device's end of the change stream. One runs at a time, for whoever is signed in where. */
export const syncV3Client = {
  /** Starts it, or tries at once when it waits for the next connection. False when there is nobody to follow. */
  async ensureRunning(user?: StreamUser | null): Promise<boolean> {
    const person = user ?? (await authService.getUser())
    if (isHeld || !isSyncV3Enabled() || !person?.id || !person.business_id) return false
    if (stream && !stream.isStopped && scopeOf(stream.user) === scopeOf(person)) stream.connectNow()
    else start(person)
    return true
  },

  /** True once messages can be sent. */
  async ensureConnected(timeoutMs = 8_000): Promise<boolean> {
    const end = Date.now() + Math.max(500, timeoutMs)
    if (!stream?.isConnected) await syncV3Client.ensureRunning()
    while (!stream?.isConnected && Date.now() < end) await pause(100)
    return stream?.isConnected ?? false
  },

  stop(): void {
    stream?.stop()
    stream = null
  },

  /** While it is held nothing starts it: the local data are being replaced. */
  hold(isOn: boolean): void {
    isHeld = isOn
    if (isOn) syncV3Client.stop()
    else void syncV3Client.ensureRunning()
  },

  isActive: (): boolean => stream !== null && !stream.isStopped,
  isConnected: (): boolean => stream?.isConnected ?? false,
  /** Whether the server is there right now, and not only seems to be. */
  answers: async (withinMs: number): Promise<boolean> => (await stream?.answers(withinMs)) ?? false,
  isInitialInProgress: (): boolean => syncV3Client.isActive() && !!stream?.isLoadingFirst,
  /** The latest changes of the server cannot be stored on this device: what it shows grows old. */
  isStuck: (): boolean => stream?.isStuck ?? false,
  /** Rows from the server are being stored, or are on their way. */
  isChangesApplyBusy: (): boolean => syncV3Client.isActive() && !!stream?.isBusy,

  /** Waits, though not for ever, until the device is up to date and no more changes come for a moment. */
  async waitUntilCatchupQuiet(): Promise<void> {
    const isQuiet = () => stream && !stream.isBusy && Date.now() - stream.lastBatchAt >= QUIET_MS
    for (const end = Date.now() + LONGEST_CATCHUP_MS; !isQuiet() && Date.now() < end; ) await pause(200)
  },

  /** Loads everything anew. What this device has stays until then, and what it has not sent stays anyway. */
  restartInitial: startAgain,

  /** Tells the other devices of the business at once. False when they cannot be reached this way. */
  sendRelayChange(change: RelayedChange): boolean {
    return isRelayEnabled() && !!stream?.takesRelays && stream.send(relayMessage(change))
  },

  /** Comparing with the server; null while there is no stream. Each request fails when it cannot be sent. */
  get integrity() {
    return stream?.integrity ?? null
  },
}

/** Keeps the device in step with the server and its peers while somebody works in a branch. Gives how to stop. */
export function followBusiness(user: StreamUser): () => void {
  const stopRelay = onAppEvent('changeCommitted', ({ entity_id, local_id, ...change }) => {
    syncV3Client.sendRelayChange({ ...change, entity_id: entity_id ?? local_id })
  })
  void syncV3Client.ensureRunning(user)
  return () => {
    stopRelay()
    syncV3Client.stop()
  }
}

// While it is closed nothing comes over it, perhaps for ever.
addApplyWork(() => syncV3Client.isConnected() && syncV3Client.isChangesApplyBusy())
