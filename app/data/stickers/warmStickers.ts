import { isLowEndDevice } from '../../foundation/performance'
import { whenIdle } from '../../foundation/whenIdle'
import { getLocalProducts } from '../products/catalogue'

/** Reads the products ahead of need, so that the pending stickers stand there as soon as their screen opens. */
export function warmPendingBarcodeProducts(): (() => void) | undefined {
  if (isLowEndDevice()) return
  return whenIdle(() => void getLocalProducts().catch(() => {}), { atLatestMs: 800, otherwiseMs: 400 })
}
