import { authService } from '../../auth/authService'
import { emitAppEvent } from '../../foundation/events'
import { pushOutbox } from '../push/pushOutbox'
import { syncV3Client } from '../stream/client'
import { readLastPullAt } from '../stream/streamState'
import { ensureHeldBillsIntegrity } from './heldBills'
import { hydrateOfflineUsersFromServer } from './offlineUsers'

let pass: Promise<void> | null = null
let isAskedAgain = false

/** Sends, fetches and checks. Asked for during a pass, one more follows. It never fails: the next pass goes on. */
function syncNow(): Promise<void> {
  if (pass) {
    isAskedAgain = true
    return pass
  }
  isAskedAgain = false
  pass = runPass()
    .catch(error => console.error('[Sync] syncNow failed:', error))
    .finally(() => {
      pass = null
      if (isAskedAgain) void syncNow()
    })
  return pass
}

async function runPass(): Promise<void> {
  const user = await authService.getUser()
  if (!user) return
  await pushOutbox()
  if (await syncV3Client.ensureRunning(user)) await syncV3Client.waitUntilCatchupQuiet({ quietMs: 1_500 })
  await hydrateOfflineUsersFromServer()
  await ensureHeldBillsIntegrity()
  await pushOutbox()
  const lastSync = await readLastPullAt(user)
  if (lastSync) emitAppEvent('syncCompleted', { lastSync, lastPullAt: lastSync })
}

/** Brings this device and the server to the same state on request. By itself it happens in `startAutoSync`. */
export const syncService = { syncNow, pushOutboxNow: pushOutbox, ensureHeldBillsIntegrity }
