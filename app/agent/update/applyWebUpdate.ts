import { Refusal } from '../../../common/refusal'
import { isSaleInThisWindow } from '../../foundation/saleInProgress'
import { activate, downloadUpdate } from './nextAgent'
import { noteUpdateAttempt } from './quietPeriod'
import { APPLYING, refuseDuringWork } from './refuseDuringWork'
import { updateState } from './updateState'

/** Lists that are gathered anew. A bill that somebody has begun is not among them. */
const RECORD_CACHES =
  /^(pos_)?(recent_bills|held_bills|last_bill)(_|$)|^tavro_(recent_bills|held_bills|last_bill)_|^tavro_(recent_new_items|recent_charge_names|pos_search_history)$/

function clearLocalDataCachesForUpdate(): void {
  try {
    for (const key of Object.keys(localStorage)) if (RECORD_CACHES.test(key)) localStorage.removeItem(key)
  } catch (error) {
    console.warn('[UpdateService] Could not clear local data caches:', error)
  }
}

/** Changes over to the newest version and loads the window anew. Nothing is touched until all of it is here. */
export async function applyWebUpdate(): Promise<void> {
  await refuseDuringWork('updating')
  const { latestVersion, clearOfflineOnUpdate, pendingUpdate, resetRequired } = updateState.getState()
  const next = await downloadUpdate().catch(cause => {
    throw cause instanceof Refusal ? cause : new Error('The update could not finish. Try again.', { cause })
  })
  async function takeOver() {
    await refuseDuringWork(APPLYING)
    if (next) await activate(next)
    // The window then follows its new agent after the receipt.
    if (isSaleInThisWindow()) await refuseDuringWork(APPLYING)
  }
  if (latestVersion && clearOfflineOnUpdate && (pendingUpdate || resetRequired)) {
    // The sign-in screen opens without the sync's code.
    await (await import('./resetForUpdate')).resetForUpdate(latestVersion, takeOver)
  } else await takeOver()

  noteUpdateAttempt()
  clearLocalDataCachesForUpdate()
  const address = new URL(location.href)
  address.searchParams.set('_refresh', String(Date.now()))
  location.replace(address)
}
