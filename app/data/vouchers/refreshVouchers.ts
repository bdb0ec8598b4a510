import type { GiftVoucher } from '../../../common/vouchers/voucher'
import { getCurrentUserContext } from '../../auth/scope'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { onAppEvent } from '../../foundation/events'
import { GIFT_VOUCHERS, makePk } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { getById } from '../../storage/reads/queries'
import { flushPrintMarkQueue } from './printMarks'
import { buildVoucherQuery, GiftVoucherOfflineError, gvRequest } from './request'
import { mergeServerVouchers } from './voucherCopy'

const EVERY_MS = 600_000
const AFTER_START_MS = 3000
const AFTER_RECONNECT_MS = 2500

interface SnapshotPage {
  vouchers: GiftVoucher[]
  next_since: string
  next_after_id: number
  has_more: boolean
}

interface SnapshotCursor {
  since?: string
  after_id?: number
  synced_at?: string
}

/** It lies among the rows that it stands for, so that whatever clears them clears it too. */
const CURSORS = `${GIFT_VOUCHERS}_snapshot`

const readCursor = async (businessId: number | null): Promise<SnapshotCursor> =>
  (await getById<SnapshotCursor>('tables', makePk(CURSORS, businessId))) ?? {}

/** When the copy was last brought up to date; null if never. */
export async function readVouchersSyncedAt(): Promise<string | null> {
  return (await readCursor((await getCurrentUserContext()).business_id)).synced_at ?? null
}

let running: Promise<void> = Promise.resolve()

/** Brings the copy up to date, unless that was done within `minIntervalMs`. Never fails. */
export function refreshVoucherSnapshot({ minIntervalMs = 0 } = {}): Promise<void> {
  running = running
    .then(() => refresh(minIntervalMs))
    .catch(error => {
      if (!(error instanceof GiftVoucherOfflineError))
        console.warn('[GiftVouchers] snapshot refresh failed:', errorMessage(error))
    })
  return running
}

async function refresh(minIntervalMs: number): Promise<void> {
  const { business_id } = await getCurrentUserContext()
  let { since, after_id, synced_at = '' } = await readCursor(business_id)
  if (!business_id || Math.abs(Date.now() - Date.parse(synced_at)) < minIntervalMs) return
  await flushPrintMarkQueue()
  for (let hasMore = true; hasMore; ) {
    const page = await gvRequest<SnapshotPage>(`/offline-snapshot${buildVoucherQuery({ since, after_id })}`)
    // The server answers for the session's business, whichever that is by now.
    if (business_id !== (await getCurrentUserContext()).business_id) return
    await mergeServerVouchers(page.vouchers)
    ;({ next_since: since, next_after_id: after_id, has_more: hasMore } = page)
    const cursor = { since, after_id, synced_at: new Date().toISOString() }
    const row = { pk: makePk(CURSORS, business_id), table: CURSORS, business_id, ...cursor }
    await writeTogether(['tables'], tx => tx.put('tables', row))
  }
}

/** Keeps the copy fresh until the returned function is called. */
export function startGiftVoucherOfflineSync(): () => void {
  const refreshNow = () => void refreshVoucherSnapshot()
  let soon = setTimeout(refreshNow, AFTER_START_MS)
  const regular = setInterval(refreshNow, EVERY_MS)
  const refreshSoon = () => {
    clearTimeout(soon)
    soon = setTimeout(refreshNow, AFTER_RECONNECT_MS)
  }
  window.addEventListener('online', refreshSoon)
  // Cleared offline data come back with a download, but vouchers are no part of it.
  const stopHearing = onAppEvent('initialSyncCompleted', refreshSoon)
  return () => {
    stopHearing()
    clearTimeout(soon)
    clearInterval(regular)
    window.removeEventListener('online', refreshSoon)
  }
}
