/*
 * Carries out the upkeep of local data: an update, a full re-sync and a complete clearing. When an
 * action cannot go on, it throws a Refusal whose sentence tells the user why. Clearing runs in two
 * stages: a plain attempt first and, if unsent work stands in its way, a second one after a right
 * is required and the loss is accepted by name.
 */
import { Refusal } from '../../../common/refusal'
import { requireRightToLoseWork } from '../../auth/requireRightToLoseWork'
import type { SessionUser } from '../../auth/types'
import { callServer } from '../../foundation/api'
import { showToast } from '../../foundation/events'
import { getOutboxCounts } from '../../storage/outbox/outbox'
import { clearOfflineDB, UnsentWorkError } from '../../storage/upkeep/clearing'
import { replaceLocalData } from '../../sync/service/replaceLocalData'
import { syncService } from '../../sync/service/syncService'
import { watchScope } from '../../sync/service/watchScope'
import { readV3State } from '../../sync/stream/streamState'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { listUnsentWork, type UnsentWork } from './unsentWork'

const LONGEST_DOWNLOAD_MS = 600_000

/** A browser that calls itself online may still have no way to the server. */
export async function requireServer(sentence: string): Promise<void> {
  // The server has eight seconds to answer. Anything but an ok answer ends in the sentence of the
  // caller.
  if (!(await callServer('/api/v1/health', { token: null, timeoutInMs: 8_000 })).ok)
    throw new Refusal(sentence)
}

export async function updateFromServer(): Promise<void> {
  const offline = 'You are offline. Connect to the internet, then tap Update.'
  await requireServer(offline)
  await syncService.syncNow()
  // The sync never fails: what it left behind says how it went.
  await requireServer(offline)
  // Success is announced only when the outbox holds no errors after the sync.
  const { error } = await getOutboxCounts()
  if (error > 0) throw new Refusal(`The server refused ${error} change(s). Open Outbox to see why.`)
  showToast('Sync finished.', { type: 'success' })
}

/**
 * The server is checked before the question, so nobody confirms a download that could not begin.
 * Only the answer is returned: the caller starts the re-sync.
 */
export async function askForResync(): Promise<boolean> {
  await requireServer('You must be online for a full re-sync.')
  return confirmDialog({
    title: 'Re-download all offline data from the server?',
    text: 'This can take a few minutes. Use when the cache looks wrong or incomplete.',
    confirm: 'Re-download',
  })
}

/** What was not sent yet stays. */
export async function resync(user: SessionUser): Promise<void> {
  // Taken before the re-sync begins, so the whole wait is covered. Once it no longer holds, the
  // wait ends without a message.
  const isCurrent = watchScope()
  await syncService.forceResync(user)
  const end = Date.now() + LONGEST_DOWNLOAD_MS
  // The state is read again about every 300 ms. Completion is tested before the time limit, so a
  // download that finished late still counts as finished.
  while (!(await readV3State(user)).initialDone) {
    if (!isCurrent()) return
    // Only the waiting is given up here, after ten minutes or when the browser goes offline.
    if (!navigator.onLine || Date.now() > end)
      throw new Refusal('The download has not finished. It goes on by itself once the server can be reached.')
    await new Promise(resolve => setTimeout(resolve, 300))
  }
  showToast('Full re-sync finished.', { type: 'success' })
}

/** The page starts anew afterwards, and with it the first download. */
export async function clearAfterQuestions(): Promise<void> {
  const isWanted = await confirmDialog({
    title: 'Clear ALL offline data on this device?',
    text: 'This will remove cached tables, products, sales and sync metadata. You will need to sync again when online.',
    confirm: 'Clear',
    danger: true,
  })
  if (!isWanted) return
  try {
    // Tried without `acceptLoss`, so unsent work surfaces as an UnsentWorkError and leads to the
    // second stage. Other errors are passed on.
    await replaceLocalData(() => clearOfflineDB())
  } catch (error) {
    if (!(error instanceof UnsentWorkError)) throw error
    await requireRightToLoseWork()
    // Kept as the list the user agrees to, for comparison once the dialog is closed.
    const named = await listUnsentWork()
    if (!(await acceptsLoss(error.message, named))) return
    await replaceLocalData(async () => {
      // Read again because work may go on while the dialog is open. If A and B were named and C
      // has appeared, nothing is cleared. If only A is left, the clearing goes ahead.
      const { bills } = await listUnsentWork()
      if (bills.some(bill => !named.bills.includes(bill)))
        throw new Refusal('Another bill was made meanwhile. Nothing was cleared.')
      await clearOfflineDB({ acceptLoss: true })
    })
  }
  // Reached only after a clearing: both refusals of the user return earlier, and errors leave by
  // throwing.
  location.reload()
}

/**
 * Lists the bills one by one, since they are what the later check compares. Other changes appear
 * only as a number.
 */
function acceptsLoss(reason: string, { bills, otherChanges }: UnsentWork): Promise<boolean> {
  const text = (
    <div className="grid gap-2">
      <p>{reason}</p>
      <p>
        {bills.length} unsent bill(s) and {otherChanges} other change(s) would be lost for good.
      </p>
      {bills.length > 0 && <p className="font-semibold">Bills: {bills.join(', ')}</p>}
    </div>
  )
  return confirmDialog({ title: 'Clear all the same?', text, confirm: 'Clear and lose them', danger: true })
}
