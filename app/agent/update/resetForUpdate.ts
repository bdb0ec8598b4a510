import { Refusal } from '../../../common/refusal'
import { counted } from '../../../common/text/counted'
import { authService } from '../../auth/authService'
import { isSameScope } from '../../data/tillScope'
import { callServer } from '../../foundation/api'
import { getMeta } from '../../storage/database/meta'
import { freshMarker } from '../../storage/database/schema'
import { getOutboxCounts } from '../../storage/outbox/outbox'
import { resetOfflineDBForUpdate, UnsentWorkError } from '../../storage/upkeep/clearing'
import { replaceLocalData } from '../../sync/service/replaceLocalData'
import { syncService } from '../../sync/service/syncService'
import { clearForResync } from '../../sync/stream/streamState'
import { APPLYING, refuseDuringWork } from './refuseDuringWork'

/**
 * Sends everything, empties the local data once for this version and then lets it take over. A refusal leaves all as
 * it was, with the sync running. After a success the sync stands still until the window is loaded anew.
 */
export async function resetForUpdate(version: string, takeOver: () => Promise<void>): Promise<void> {
  // Emptied without a server that fills it again, the till could not sell.
  const isReached = navigator.onLine && (await callServer('/api/v1/version', { token: null })).ok
  if (!isReached) throw new Refusal('Connect to the internet to sync before resetting offline data.')
  const user = await authService.getUser()
  if (!user) throw new Refusal('Sign in and sync before resetting offline data.')
  if ((await getMeta(freshMarker(version).key)) === true) return takeOver()

  await syncService.syncNow()
  await replaceLocalData(async () => {
    if (!isSameScope(await authService.getUser(), user))
      throw new Refusal('The selected account or branch changed. Retry the update.')
    await refuseDuringWork(APPLYING)
    await resetOfflineDBForUpdate(version).catch(nameUnsentWork)
    // The data are gone: whatever fails from here on, every window has to start again.
    await clearForResync(user).then(takeOver).catch(console.error)
  })
}

async function nameUnsentWork(error: unknown): Promise<never> {
  if (error instanceof UnsentWorkError) {
    const { pending, error: refused } = await getOutboxCounts()
    if (pending > 0) error.message += ` Waiting: ${counted(pending, 'change')}.`
    if (refused > 0) error.message += ` Refused by the server: ${counted(refused, 'change')}.`
  }
  throw error
}
