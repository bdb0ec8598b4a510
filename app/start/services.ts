/*
 * Lists the background work of a signed-in session, each entry with the fields of the user whose
 * change restarts it. The service runner calls start with the user and keeps the returned function
 * for stopping; entries that return nothing just run once per change. Some entries wait for a
 * business or branch, and two helpers below wrap work that needs timing or clean-up of its own.
 */
import { keepPushInStep } from '../agent/push/subscription'
import { startOnlinePresencePolling } from '../auth/presence/onlinePresence'
import { fetchAiSettingsFromServer } from '../data/ai/aiSettings'
import { loadChequeBankLayouts } from '../data/banks/chequeBanks'
import { followPosPageSettings } from '../data/posPageSettings'
import { followChosenDrawer } from '../data/registers/followChosenDrawer'
import { warmUpWhenIdle } from '../data/reports/dbWorker'
import { startPendingSales } from '../data/sales/pending/flush'
import { warmPendingBarcodeProducts } from '../data/stickers/warmStickers'
import { startGiftVoucherOfflineSync } from '../data/vouchers/refreshVouchers'
import { keepTillAnnounced } from '../display/pairing/tillCalls'
import { startSecondScreen } from '../display/window/launcher'
import { refreshNativeBusinessAlerts, renewNativeBusinessAlerts } from '../foundation/shells/businessAlerts'
import { supportsBusinessAlerts } from '../foundation/shells/nativeDevice'
import { whenIdle } from '../foundation/whenIdle'
import { startAddressSync } from '../printing/addresses/book/addressSync'
import { followPrintedCheques } from '../printing/cheques/afterPrint'
import { startAutoPrint } from '../printing/labels/jobs/automatic/autoPrint'
import { startPrinterDetection } from '../printing/printers/detection'
import { startReceiptTemplateOfflineSync } from '../printing/receipts/template/businessReceiptSettings'
import { startRemotePrinting } from '../printing/remote/startRemotePrinting'
import { startRealtime } from '../sync/realtime/webSocketService'
import { startAutoSync } from '../sync/service/autoSync'
import { startDowntimeMonitor, stopDowntimeMonitor } from './downtimeMonitor'
import type { Service } from './serviceRunner'

const ALERTS_EVERY_MS = 20_000

/** What runs in the background while somebody is signed in. */
export const services: Service[] = [
  {
    follows: ['id'],
    // The monitor is stopped by a separate function, so that one is returned for the runner to
    // keep.
    start: () => {
      startDowntimeMonitor()
      return stopDowntimeMonitor
    },
  },
  { follows: ['id'], start: startRealtime },
  { follows: ['id', 'business_id', 'branch_id'], start: startAutoSync },
  { follows: ['id', 'business_id', 'branch_id'], start: startPendingSales },
  { follows: ['id', 'business_id', 'branch_id'], start: followChosenDrawer },
  { follows: ['id', 'business_id', 'branch_id'], start: followPosPageSettings },
  {
    follows: ['id', 'business_id', 'branch_id'],
    // Without a branch nothing is fetched. The void turns the result into undefined; otherwise the
    // runner would keep a promise or a null as the way to stop.
    start: user => void (user.branch_id && fetchAiSettingsFromServer()),
  },
  {
    follows: ['id', 'business_id'],
    // A person without a business gets no sync and nothing to stop. Once a business is set, the
    // changed key makes the runner start this entry again.
    start: user => (user.business_id ? startReceiptTemplateOfflineSync() : undefined),
  },
  // The first cheque of a device may be printed without a network.
  { follows: ['id', 'business_id'], start: user => void loadChequeBankLayouts(user) },
  { follows: ['id', 'business_id', 'branch_id'], start: followPrintedCheques },
  { follows: ['id'], start: warmUpWhenIdle },
  { follows: ['id', 'business_id', 'branch_id'], start: warmPendingBarcodeProducts },
  { follows: ['id', 'business_id', 'branch_id'], start: warmTill },
  { follows: ['id', 'business_id', 'branch_id'], start: startAutoPrint },
  { follows: ['id', 'business_id'], start: startGiftVoucherOfflineSync },
  { follows: ['id', 'business_id'], start: keepBusinessAlerts },
  { follows: ['id'], start: keepPushInStep },
  { follows: ['id', 'business_id'], start: user => (user.business_id ? keepTillAnnounced(user) : undefined) },
  { follows: ['id', 'business_id'], start: user => (user.business_id ? startSecondScreen() : undefined) },
  { follows: ['id', 'business_id'], start: user => startAddressSync(user.business_id) },
  { follows: ['id', 'business_id'], start: startOnlinePresencePolling },
  { follows: ['id', 'business_id', 'branch_id'], start: startPrinterDetection },
  { follows: ['id', 'business_id', 'branch_id'], start: startRemotePrinting },
]

/**
 * Loads the till's catalogue ahead of its first use, but only in a quiet moment, so it does not
 * compete with the start of the page. What whenIdle returns is handed on as the way to stop.
 */
function warmTill() {
  const warm = async () => {
    // Imported here and not at the top, so the catalogue is not loaded together with this list of
    // services.
    const { catalogue } = await import('../till/catalogue/catalogue')
    await catalogue.warm()
  }
  // The runner catches only what is thrown during start, not a later rejection, so the failure has
  // to be swallowed here. Warming is merely a head start.
  return whenIdle(() => void warm().catch(() => {}), { atLatestMs: 10_000, otherwiseMs: 3_000 })
}

/**
 * Renews the alerts of the device once, then refreshes them every 20 seconds and whenever the page
 * is hidden or shown. On a device without such alerts it returns before setting anything up, so
 * there is nothing to stop.
 */
function keepBusinessAlerts() {
  if (!supportsBusinessAlerts()) return
  // One failed refresh is dropped, since the next tick tries again; uncaught, it would surface as
  // an unhandled rejection.
  const refresh = () => void refreshNativeBusinessAlerts().catch(() => {})
  // Passed for both outcomes, so the first refresh waits for the renewal but also happens when
  // that fails.
  void renewNativeBusinessAlerts().then(refresh, refresh)
  const timer = setInterval(refresh, ALERTS_EVERY_MS)
  document.addEventListener('visibilitychange', refresh)
  // The timer and the listener would both outlive the session if either were left. Removal works
  // only with the same function that was added, which is why refresh is kept in a constant.
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', refresh)
  }
}
