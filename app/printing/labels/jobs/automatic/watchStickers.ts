import { counted } from '../../../../../common/text/counted'
import { getCurrentUserContext } from '../../../../auth/scope'
import type { SessionUser } from '../../../../auth/types'
import { getTemplatesV2 } from '../../../../data/labels/templateStore'
import { getBusinessNameForLabels } from '../../../../data/stickers/businessName'
import { getPendingBarcodeProducts, type LabelProduct } from '../../../../data/stickers/pendingStickers'
import { onAppEvent } from '../../../../foundation/events'
import { isWindowsDeviceApp } from '../../../../foundation/shells/nativeDevice'
import { onStored } from '../../../../storage/live/onStored'
import { readV3State } from '../../../../sync/stream/streamState'
import { buildV2LabelQueue } from '../../engine/queue'
import { restoreChosenTemplates } from '../chosenTemplates'
import { findChosenPrinter, followChosenPrinter } from '../findChosenPrinter'
import { oneRunAtATime } from '../oneRunAtATime'
import { isProductReadyForLabel } from '../printableProducts'
import { describeLabelPrinter } from '../printerStatus'
import { describePrinted, printLabelQueue, UnrecordedLabels } from '../printLabels'
import { messageOf, showLabelToast } from '../showLabelToast'
import { attemptOf, compareCounts, isDue, newWatch, type Watch } from './dueStickers'
import { onTypedCount } from './typedCounts'

/** A delivery comes as a burst of changes, which make one print. */
const PASS_AFTER_MS = 450

/** Nothing has come out then, so the same stickers are tried again once the printer may be back. */
const IS_AWAY = /not connected|offline|unavailable|not reachable|does not answer/i

/** Prints the stickers of each product whose count rises, until the signal ends it. */
export function watchStickers(user: SessionUser, signal: AbortSignal): void {
  let watch = newWatch()
  let timer: ReturnType<typeof setTimeout> | undefined
  let newestLook = 0
  let isPrinting = false
  let isAskedAgain = false
  let wasConnected = false
  const told = new Set<string>()

  function tellOnce(text: string, type: 'info' | 'error'): void {
    if (!told.has(text)) showLabelToast(text, type, 4_000)
    told.add(text)
  }
  const tellNotConnected = () =>
    tellOnce(
      isWindowsDeviceApp()
        ? 'Printer not connected. Use Print after reconnecting.'
        : 'Printer not connected. Stickers will print when it connects.',
      'info',
    )

  function schedule(): void {
    clearTimeout(timer)
    if (!signal.aborted) timer = setTimeout(pass, PASS_AFTER_MS)
  }

  /** Whatever is on the list then was not seen to arrive: taken for new, the whole list would be printed. */
  function beginAnew(): void {
    watch = newWatch()
    newestLook += 1
    schedule()
  }

  /** Null while the list cannot be trusted: unreadable, of another shop, or still being downloaded. */
  async function readList(): Promise<LabelProduct[] | null> {
    try {
      if (!(await readV3State(user)).initialDone) return null
      const list = await getPendingBarcodeProducts()
      const { business_id, branch_id } = await getCurrentUserContext()
      return business_id === user.business_id && branch_id === user.branch_id ? list : null
    } catch (error) {
      console.error('[auto-print] load products:', error)
      return null
    }
  }

  async function pass(): Promise<void> {
    const look = ++newestLook
    const list = await readList()
    if (look !== newestLook || signal.aborted) return
    if (list) compareCounts(watch, list)
    else watch = newWatch()
    if (watch.due.size === 0) return
    isAskedAgain = isPrinting
    if (isPrinting) return
    isPrinting = true
    await oneRunAtATime(() => printDue(watch)).catch(error => console.error('[auto-print]', error))
    isPrinting = false
    if (isAskedAgain) schedule()
  }

  async function printDue(seen: Watch): Promise<void> {
    const isConnected = describeLabelPrinter(await findChosenPrinter()).canAutoPrint
    if (isConnected && !wasConnected) seen.attempted.clear()
    wasConnected = isConnected
    const products = ((await readList()) ?? []).filter(one => isDue(seen, one) && isProductReadyForLabel(one))
    if (products.length === 0) return
    if (!isConnected) {
      if (isWindowsDeviceApp()) for (const { key } of products) seen.due.delete(key)
      return tellNotConnected()
    }
    const templates = restoreChosenTemplates(await getTemplatesV2())
    if (templates.length === 0) return tellOnce('Select a saved label template to auto-print.', 'error')
    const businessName = await getBusinessNameForLabels()
    if (seen !== watch || signal.aborted) return

    for (const { key } of products) seen.due.delete(key)
    try {
      const queue = buildV2LabelQueue(products, templates)
      // A printer that is switched off is tried at every pass, and the till is not told each time.
      if (told.size === 0) showLabelToast(`Auto-printing ${counted(queue.length, 'sticker')}…`)
      const batches = await printLabelQueue(queue, businessName, { isAsked: false })
      // All that waited is printed: whatever they show next has come since.
      for (const { key } of products) seen.baseline?.set(key, 0)
      told.clear()
      showLabelToast(describePrinted(batches), 'success', 5_000)
    } catch (error) {
      console.warn('[auto-print]', error)
      const message = messageOf(error, 'Auto print failed')
      const isAway = IS_AWAY.test(message)
      if (isAway) tellNotConnected()
      else showLabelToast(message, 'error', 5_000)
      const isOut = error instanceof UnrecordedLabels
      for (const product of isOut || isWindowsDeviceApp() ? [] : products) {
        seen.due.add(product.key)
        if (!isAway) seen.attempted.set(product.key, attemptOf(product))
      }
    }
  }

  const stops = [
    // Where everything was replaced, by a repair for instance, nothing is known to be new.
    onStored(['products'], ({ products }) => (products === 'all' ? beginAnew() : schedule())),
    onAppEvent('scopeChanged', beginAnew),
    onAppEvent('initialSyncCompleted', beginAnew),
    onAppEvent('syncCompleted', schedule),
    followChosenPrinter(schedule),
    onTypedCount((key, count) => watch.typed.set(key, count)),
    () => clearTimeout(timer),
  ]
  for (const stop of stops) signal.addEventListener('abort', stop)
  void pass()
}
