import { authService } from '../../auth/authService'
import { emitAppEvent } from '../../foundation/events'
import { type PushRunResult, pushOutbox } from '../push/pushOutbox'
import { retryAllOutboxErrors, retryOutboxErrorsDaily } from '../push/retries'
import { syncV3Client } from '../stream/client'
import { readLastPullAt } from '../stream/streamState'
import { ensureHeldBillsIntegrity } from './heldBills'
import { hydrateOfflineUsersFromServer } from './offlineUsers'

export interface SyncStatus {
  online: boolean
  syncing: boolean
  /** Why the last pass failed; null once one has passed. */
  lastError: string | null
}

let pass: Promise<void> | null = null
let isAskedAgain = false
let lastError: string | null = null
const listeners = new Set<(status: SyncStatus) => void>()

const getStatus = (): SyncStatus => ({ online: navigator.onLine, syncing: pass !== null, lastError })

function tellListeners(): void {
  for (const listener of listeners) {
    try {
      listener(getStatus())
    } catch (error) {
      console.error('[Sync] A listener failed:', error)
    }
  }
}

/** Sends, fetches and checks. Asked for during a pass, one more follows. Never fails: see `lastError`. */
function syncNow(): Promise<void> {
  if (pass) {
    isAskedAgain = true
    return pass
  }
  pass = runPass()
    .then(
      () => {
        lastError = null
      },
      error => {
        lastError = error instanceof Error ? error.message : String(error)
        console.error('[Sync] syncNow failed:', error)
      },
    )
    .finally(() => {
      pass = null
      tellListeners()
      if (isAskedAgain) void syncNow()
    })
  tellListeners()
  return pass
}

async function runPass(): Promise<void> {
  isAskedAgain = false
  const user = await authService.getUser()
  if (!user) return
  await pushOutbox()
  if (await syncV3Client.ensureRunning(user)) await syncV3Client.waitUntilCatchupQuiet({ quietMs: 1_500 })
  await hydrateOfflineUsersFromServer()
  await ensureHeldBillsIntegrity()
  await retryOutboxErrorsDaily()
  await pushOutbox()
  const lastSync = await readLastPullAt(user)
  if (lastSync) emitAppEvent('syncCompleted', { lastSync, lastPullAt: lastSync })
}

/** Brings this device and the server to the same state on request. By itself it happens in `startAutoSync`. */
export const syncService = {
  getStatus,
  /** Calls the listener with every new status until the returned function is called. */
  onChange(listener: (status: SyncStatus) => void): () => void {
    listeners.add(listener)
    return () => {
      listeners.delete(listener)
    }
  },
  syncNow,
  pushOutboxNow: (): Promise<PushRunResult> => pushOutbox(),
  /** Puts every failed change back and sends it. Gives their number. */
  async retryFailedOutboxOnVisit(): Promise<{ reset: number }> {
    const reset = await retryAllOutboxErrors()
    if (reset > 0) await pushOutbox()
    return { reset }
  },
  ensureHeldBillsIntegrity,
}
