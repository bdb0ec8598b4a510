/*
 * Takes one voucher sale from the bill to its payment while the line to the customer's display is
 * down, once with the same till and once with a second till opened as after a reload. The faked
 * service collects in `told` what gets through, and `tellOfLine` holds the listener registered
 * last, so calling it stands for the line's return.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { CustomerDisplayCart } from '../../../common/display/cart'
import { DEFAULT_VOUCHER_EXPIRY } from '../../../common/vouchers/expiry'
import { buildGiftVoucherSaleLine } from '../../../common/vouchers/saleLines'
import { webSocketService } from '../../sync/realtime/webSocketService'
import { putOnTop } from '../cart/bill'
import { toCartLine } from '../cart/line'
import { resetBill } from '../cart/operations'
import { followDisplay } from './followDisplay'
import { openLayer } from './openLayers'
import { changeBill, createTillStore } from './tillStore'

test.each([false, true])('the display hears of a payment made offline, reloaded: %s', async isReloaded => {
  const told: CustomerDisplayCart[] = []
  let connected = true
  let tellOfLine = () => {}
  vi.spyOn(webSocketService, 'getStatus').mockImplementation(() => ({ connected, connecting: false }))
  vi.spyOn(webSocketService, 'onStatusChange').mockImplementation(listener => {
    tellOfLine = listener
    return () => {}
  })
  // False makes followDisplay store the end of the bill on the device instead of counting it as
  // told.
  vi.spyOn(webSocketService, 'send').mockImplementation(({ cart }) => {
    if (connected) told.push(cart as CustomerDisplayCart)
    return connected
  })
  onTestFinished(() => void vi.restoreAllMocks())
  const open = () => {
    const opened = createTillStore({ id: 7, business_id: 1, branch_id: 10 })
    const leave = followDisplay(opened)
    onTestFinished(leave)
    opened.setState({ isReady: true })
    return { till: opened, leave }
  }
  const { till } = open()

  const voucher = { code: 'GV-AAAA-BBBB-CCCC', initial_value: 500, discount_percent: 0 }
  changeBill(till, bill =>
    putOnTop(bill, toCartLine(buildGiftVoucherSaleLine(voucher, DEFAULT_VOUCHER_EXPIRY))),
  )
  const items = [{ name: 'Gift Voucher … (Valid: No expiry)', line_total: 500 }]
  // Polled because a changed bill is sent after a short timer, not at once.
  await expect.poll(() => told.at(-1)).toMatchObject({ items, total: 500 })

  connected = false
  const { billId } = till.getState().bill
  const sums = { itemCount: 1, discountCents: 0, totalCents: 50_000, earlierCents: 0, creditCents: 20_000 }
  // The display must say 1000 paid: 0 earlier + 120,000 paid - 20,000 on credit = 100,000 cents.
  openLayer(till, 'saleComplete', { billId, ...sums, paidCents: 120_000, changeCents: 50_000 })
  resetBill(till)
  // The new till has no bill yet, so it takes the bill's id from the stored end and puts it on the
  // empty cart that follows.
  if (isReloaded) open()
  connected = true
  tellOfLine()
  expect(told.slice(-2)).toMatchObject([
    { completed: true, items, total: 500, paidAmount: 1000, changeAmount: 500, bill_id: billId },
    { completed: false, items: [], bill_id: billId },
  ])
  expect(JSON.stringify(told)).not.toContain(voucher.code)

  // A second window that comes and goes takes nothing off it.
  const count = told.length
  // This till has shown no bill and finds no untold end, so even its leaving sends no empty cart.
  open().leave()
  expect(told).toHaveLength(count)
})
