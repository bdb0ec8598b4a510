import { authService } from '../../auth/authService'
import type { SessionUser } from '../../auth/types'
import { emitAppEvent } from '../../foundation/events'
import { inOneWindow } from '../../foundation/inOneWindow'
import { IDB_NAMES } from '../../foundation/slot'
import { backfillHistoryAfterInitial } from '../pull/history'
import { pullClient } from '../pull/pullClient'
import { pushOutbox } from '../push/pushOutbox'
import { syncV3Client } from '../stream/client'
import { readLastPullAt } from '../stream/streamState'
import { ensureHeldBillsIntegrity } from './heldBills'
import { hydrateOfflineUsersFromServer } from './offlineUsers'
import { watchScope } from './watchScope'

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
  const isCurrent = watchScope()
  const steps = [
    pushOutbox,
    async () => {
      if (pullClient.isPulling())
        return pullClient.catchUp().catch(error => console.warn('[Sync] pull failed:', error))
      const isComing = navigator.onLine && (await syncV3Client.ensureRunning(user))
      if (isComing) await syncV3Client.waitUntilCatchupQuiet()
      // The stream may have been switched on before a download without it had all its history.
      if (isComing) await backfillHistoryAfterInitial({ user, isCurrent })
    },
    hydrateOfflineUsersFromServer,
    () =>
      ensureHeldBillsIntegrity().catch(error => console.warn('[SYNC] held_bills integrity failed:', error)),
    pushOutbox,
    async () => {
      const lastSync = await readLastPullAt(user)
      if (lastSync) emitAppEvent('syncCompleted', { lastSync, lastPullAt: lastSync })
    },
  ]
  // Whoever has signed out meanwhile must not get his stream started again.
  const run = async () => {
    for (const step of steps) if (isCurrent()) await step()
  }
  await inOneWindow(`pos-sync:${IDB_NAMES.offline}:${user.id}`, run)
}

/** Loads everything anew, by the road that this device uses. What it has not sent stays. */
async function forceResync(user: SessionUser): Promise<void> {
  const hasStream = !pullClient.isPulling() && (await syncV3Client.ensureConnected())
  await (hasStream ? syncV3Client.restartInitial(user) : pullClient.restartInitial())
}

/** Brings this device and the server to the same state on request. By itself it happens in `startAutoSync`. */
export const syncService = { syncNow, forceResync, pushOutboxNow: pushOutbox, ensureHeldBillsIntegrity }
