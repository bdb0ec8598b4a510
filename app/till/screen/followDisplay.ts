import type { CustomerDisplayCart } from '../../../common/display/cart'
import { toRupees } from '../../../common/money'
import { VOUCHER_CODE_PATTERN } from '../../../common/vouchers/codePattern'
import { onEveryPress } from '../../display/window/fullscreen'
import { tryOpenCustomerDisplay } from '../../display/window/launcher'
import { findTillKey } from '../../foundation/device'
import { deviceSetting } from '../../foundation/deviceSetting'
import { onAppEvent } from '../../foundation/events'
import { currentEntry } from '../../foundation/pageHistory'
import { isLowEndDevice } from '../../foundation/performance'
import { lsColon } from '../../foundation/slot'
import { webSocketService } from '../../sync/realtime/webSocketService'
import { type Bill, computeBillTotals, emptyBill } from '../cart/bill'
import type { Till, TillState } from './tillStore'

/** Only what everybody in the shop may read: a line knows what its goods have cost, and a voucher's code is money. */
function buildCustomerDisplayCart(bill: Bill): CustomerDisplayCart {
  const { subtotalCents, lineDiscountsCents, totalCents } = computeBillTotals(bill)
  const customer = bill.customer?.customer_name ? bill.customer : null
  return {
    items: bill.lines.map(line => ({
      name: line.product_name.replace(VOUCHER_CODE_PATTERN, '…') || 'Item',
      variant_name: line.variant_name ?? '',
      item_code: line.item_code,
      quantity: line.quantity || 1,
      unit_price: line.unit_price,
      line_total: line.line_total,
      discount_amount: line.discount_amount,
      image: line.image ?? null,
    })),
    subtotal: toRupees(subtotalCents),
    total: toRupees(totalCents),
    discountAmount: toRupees(bill.discountCents),
    totalDiscount: toRupees(lineDiscountsCents + bill.discountCents),
    taxAmount: toRupees(bill.taxCents),
    completed: false,
    customer_name: customer?.customer_name ?? null,
    customer_id: customer?.id ?? customer?.server_id ?? customer?.local_id ?? null,
  }
}

const offerOf = ({ layers }: TillState) => layers.find(layer => layer.name === 'saleComplete')?.data

/** Mirrors the bill on the customer's display, until the returned function is called. */
export function followDisplay(till: Till): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let lastSent = ''
  let lastBillId: string | undefined
  /** Before that the display may show the bill of another window. */
  let hasShown = false
  /** How a bill ended while the line was down, until it is told or the next one begins, also after a reload. */
  const untoldEnd = deviceSetting(
    lsColon(`customer_display_untold:${till.scope.business_id}`),
    stored => (stored ?? null) as CustomerDisplayCart | null, // written here only
  )

  function send(cart: CustomerDisplayCart): boolean {
    const text = JSON.stringify(cart)
    const message = { type: 'customer_display_cart', cart, till_key: findTillKey() }
    if (text !== lastSent) lastSent = webSocketService.send(message) ? text : ''
    return text === lastSent
  }

  function mirror(bill = till.getState().bill): void {
    clearTimeout(timer)
    hasShown ||= bill.lines.length > 0 || bill.customer !== null
    const end = untoldEnd.read()
    // An empty cart must not go ahead of the bill that comes back after a reload.
    if (!(hasShown || end) || !till.getState().isReady) return
    lastBillId ??= end?.bill_id
    const cart = { ...buildCustomerDisplayCart(bill), bill_id: lastBillId }
    if (webSocketService.getStatus().connected) {
      if (end && send(end)) untoldEnd.remove()
      send(cart)
    } else if (bill.lines.length === 0 && !end?.completed) untoldEnd.write(cart)
  }

  function repeat(): void {
    lastSent = ''
    mirror()
  }

  function follow(state: TillState, former: TillState): void {
    const { bill } = state
    if (bill.lines.length > 0) lastBillId = bill.billId
    const offer = offerOf(state)
    // The payment's dialog opens while its bill is still there. After a failure the bill is back under it.
    if (offer?.billId === bill.billId && offer !== offerOf(former) && !offer.saveError) {
      clearTimeout(timer)
      const paid = {
        ...buildCustomerDisplayCart(bill),
        bill_id: bill.billId,
        completed: true,
        // Of a token only what was paid for its goods goes back.
        total: toRupees(offer.totalCents),
        // What stands on the customer's account is not paid yet.
        paidAmount: toRupees(offer.earlierCents + offer.paidCents - offer.creditCents),
        changeAmount: toRupees(offer.changeCents),
      }
      untoldEnd.write(send(paid) ? null : paid)
    } else if (bill !== former.bill || state.isReady !== former.isReady) {
      if (bill.lines.length > 0) untoldEnd.remove()
      clearTimeout(timer)
      if (!former.isReady || bill.lines.length === 0 || (former.bill.customer && !bill.customer)) mirror()
      else timer = setTimeout(() => mirror(), isLowEndDevice() ? 150 : 100)
    }
  }

  const stopWaitingForPress = onEveryPress(({ type }) => {
    if (type === 'keydown' && currentEntry().page !== 'pos') return
    stopWaitingForPress()
    tryOpenCustomerDisplay()
  })
  const stops = [
    till.subscribe(follow),
    webSocketService.onStatusChange(repeat),
    // The server keeps no cart of a till that has no display yet.
    onAppEvent('customerDisplayStatusChanged', ({ connected }) => connected && repeat()),
    stopWaitingForPress,
  ]
  return () => {
    for (const stop of stops) stop()
    mirror(emptyBill())
  }
}
