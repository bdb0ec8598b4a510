/*
 * Runs the voucher paths of the till in a browser, with the network, the register and the printer
 * replaced. A test feeds server records in through mergeServerVouchers, scans and pays as a
 * cashier would, then compares bills, local balances or the last toast. The tests share one
 * voucher worth Rs. 500 and soap at Rs. 100 apiece; voucher balances are in rupees, computed bill
 * totals in cents.
 */
import { createElement } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { voucherDigest } from '../../../common/vouchers/codes'
import { DEFAULT_VOUCHER_EXPIRY } from '../../../common/vouchers/expiry'
import type { GiftVoucher } from '../../../common/vouchers/voucher'
import { shop, signIn } from '../../auth/testing'
import { SaleBillDetailModal } from '../../backoffice/sales/SaleBillDetailModal'
import { getHeldBills } from '../../data/heldBills/heldBills'
import { productRow } from '../../data/products/testing'
import { getLocalSaleById } from '../../data/sales/saleLines'
import { flushPrintMarkQueue, markVouchersPrinted } from '../../data/vouchers/printMarks'
import { findLocalVoucher, listLocalVouchers, mergeServerVouchers } from '../../data/vouchers/voucherCopy'
import { withLines } from '../../printing/dispatch/printBillReceipt'
import { contents } from '../../storage/commits/testing'
import { bulkUpsert } from '../../storage/database/bulk'
import { withoutOfflineDB } from '../../storage/testing'
import { clearSentData } from '../../storage/upkeep/clearing'
import { show } from '../../ui/testing'
import { handleRecallToCart } from '../bills/recall'
import { savedBillMatchesQuery } from '../bills/savedBills'
import { computeBillTotals } from '../cart/bill'
import { keepDraft } from '../cart/draft'
import { addToCart, removeFromCart, takeBackPayment, updateCartQuantity } from '../cart/operations'
import { confirmHoldBill, retrieveHeldBill } from '../held/holding'
import { payBill } from '../payment/payBill'
import { salePorts } from '../payment/salePorts'
import { closeLayer } from '../screen/openLayers'
import { createTillStore, type Till } from '../screen/tillStore'
import { handleGiftVoucherScan } from './scanVoucher'

const code = 'GV-AB12-CD34-EF56'
const masked = 'GV-XXXX-XXXX-EF56'
const soap = productRow(1, { product_name: 'Soap', selling_price: 100, stock: 100 })
/**
 * Good for 0 to 9 only, since a second digit would break the timestamp. The seconds order the
 * records by age.
 */
const at = (second: number) => `2026-03-01T10:00:0${second}.000Z`
const sold = { status: 'active', balance: 500, movement_sum: 500, sold_at: at(0) } as const

function record(second: number, fields: Partial<GiftVoucher> = {}): GiftVoucher {
  return {
    ...{ id: 9, business_id: shop.business_id, serial_no: 1, code, batch_id: 4, initial_value: 500 },
    ...{ status: 'unsold', balance: 0, movement_sum: 0, booked_sales: [], discount_percent: 0 },
    ...{ expiry_date: null, customer_name: null, note: null, issued_at: at(0), printed_at: null },
    ...{ sold_at: null, sold_amount: null, sold_sale_id: null, updated_at: at(second) },
    ...fields,
  }
}

let till: Till
/**
 * Holds just the latest message, so a test has to read it before another toast appears.
 */
let toast = ''
window.addEventListener('posToast:show', event => (toast = (event as CustomEvent).detail.message))

const bill = () => till.getState().bill
const balance = async () => (await findLocalVoucher(code))?.balance
const payCash = (withReceipt = false) =>
  payBill(till, { method: { method_code: 'cash', method_name: 'Cash' }, withReceipt })

/** Of an edit whose former goods were all taken off. */
async function payReplaced() {
  // Not awaited yet: the payment needs the button that is clicked on the next line.
  const payment = payCash()
  await page.getByRole('button', { name: 'Replace' }).click()
  await payment
}

function addSoap(quantity: number) {
  addToCart(till, soap)
  updateCartQuantity(till, bill().selectedLine ?? '', quantity)
}

/** Scans the voucher and answers its dialog: as proposed, or with "Cancel". */
async function scan({ cancel = false } = {}) {
  // Subscribers run inside setState, before ask has subscribed to watch its layer. Answering in a
  // microtask lets it do so first; a dialog closed any earlier would leave its promise pending
  // until some later state change.
  const stop = till.subscribe(({ layers }) =>
    queueMicrotask(() => {
      const top = layers.at(-1)
      if (top?.name === 'voucherValidity') top.data.answer(DEFAULT_VOUCHER_EXPIRY)
      if (top?.name !== 'voucherTender') return
      // Pays as much as both sides allow: with Rs. 500 on the voucher and 20,000 cents open,
      // min(20,000, 50,000) = 20,000.
      if (cancel) closeLayer(till, top.name)
      else
        top.data.answer({
          code,
          cents: Math.min(top.data.remainingCents, (top.data.voucher?.balance ?? 0) * 100),
        })
    }),
  )
  await handleGiftVoucherScan(till, code.toLowerCase())
  stop()
}

/** The sale that `finish` completes, once it is booked. */
async function book(finish: () => Promise<unknown>) {
  const before = till.getState().feeds.lastBill
  await finish()
  // The booking may come after finish has returned, so this waits until lastBill is a different
  // object.
  await expect.poll(() => till.getState().feeds.lastBill, { timeout: 10_000 }).not.toBe(before)
  const sale = await getLocalSaleById(till.getState().feeds.lastBill?.local_id)
  if (!sale) throw new Error('The sale was not booked.')
  return sale
}

beforeEach(async () => {
  vi.restoreAllMocks()
  localStorage.clear()
  await withoutOfflineDB()
  signIn()
  // With requests failing, lookups have to be answered from the vouchers merged on the device.
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('No network'))
  vi.spyOn(salePorts, 'readRegister').mockResolvedValue({ ...shop, cashier_id: 7, register_number: 'REG-1' })
  vi.spyOn(salePorts, 'print').mockResolvedValue({ success: true, message: '' })
  await bulkUpsert('products', [soap])
  till = createTillStore({ id: 7, ...shop })
  till.setState({ rights: { isOwnerOrAdmin: true, hasPermission: () => true } })
})

test('whatever the server says meanwhile, each bill of this till counts once', async () => {
  await mergeServerVouchers([record(0)])
  await scan()
  const sale = await book(payCash)
  expect(sale).toMatchObject({ total_amount: 500, total_profit: 0, items: [{ gift_voucher_code: code }] })
  addSoap(2)
  const spend = await book(scan)
  const [first, second] = [String(sale.local_id), String(spend.local_id)]

  // Each pair is a server record and the balance expected after it. A spending missing from
  // booked_sales is still subtracted locally: 500 - 200 = 300, then 450 - 200 = 250 once another
  // till has spent 50. When the second bill is listed, the server's 250 already contains it. The
  // last record is older than the one before and must change nothing.
  const news: [GiftVoucher, number][] = [
    [record(1, { printed_at: at(1) }), 300],
    [record(2, { ...sold, booked_sales: [first] }), 300],
    [
      record(3, {
        ...sold,
        code: voucherDigest(9, code),
        balance: 450,
        movement_sum: 450,
        booked_sales: [first, 'other till'],
      }),
      250,
    ],
    [
      record(4, { ...sold, balance: 250, movement_sum: 250, booked_sales: [first, 'other till', second] }),
      250,
    ],
    [record(2, { ...sold, booked_sales: [first] }), 250],
  ]
  await clearSentData()
  for (const [voucher, left] of news) {
    await mergeServerVouchers([voucher])
    expect(await balance(), voucher.updated_at).toBe(left)
  }
})

test.each([code, voucherDigest(9, code)])(
  'a voucher of which the device knows only a digest is sold and spent without a network, then told as %s',
  async told => {
    await mergeServerVouchers([record(0, { code: voucherDigest(9, code) })])
    await scan()
    const sale = await book(payCash)
    expect(sale).toMatchObject({ total_amount: 500, items: [{ gift_voucher_code: code }] })
    addSoap(2)
    await book(scan)
    expect(await balance()).toBe(300)
    // The server knows the sale but not yet the spending, so the balance stays 500 - 200 = 300.
    await mergeServerVouchers([record(1, { ...sold, code: told, booked_sales: [String(sale.local_id)] })])
    expect(await balance()).toBe(300)
    // The digest and the plain code must end up as one voucher, not two.
    expect((await listLocalVouchers({})).total).toBe(1)
  },
)

test('a held bill does not sell or spend what another bill has taken since', async () => {
  // Puts the voucher on a bill, holds that bill, lets another one finish with the same voucher,
  // then tries to pay the first.
  async function overtake(meanwhile: () => Promise<unknown>) {
    await scan()
    await confirmHoldBill(till, '')
    await book(meanwhile)
    for (const held of await getHeldBills()) await retrieveHeldBill(till, held)
    await payCash()
  }
  await mergeServerVouchers([record(0)])
  await overtake(() => scan().then(() => payCash()))
  expect(toast).toContain('was sold on another bill')
  removeFromCart(till, bill().lines[0]?.cart_item_id ?? '')

  // The held bill of Rs. 800 counts on 500 from the voucher, but the other bill spends 100 and
  // leaves 400. The whole payment is taken off, so 80,000 cents are open again.
  addSoap(8)
  await overtake(() => {
    addSoap(1)
    return scan()
  })
  expect(toast).toContain('has only Rs. 400.00 left')
  expect(computeBillTotals(bill()).remainingCents).toBe(80_000)
})

test('a discount goes with a voucher that does not pay, and one that covers the bill completes it', async () => {
  await mergeServerVouchers([record(0, { ...sold, discount_percent: 100 })])
  addSoap(3)
  await scan({ cancel: true })
  expect([toast, bill().discountCents]).toEqual(['Gift voucher discount removed', 0])
  // Three pieces at 100% off leave nothing to pay. The tender is 0 cents, which still completes
  // the bill and leaves the balance at 500.
  expect(await book(scan)).toMatchObject({ total_amount: 0, discount_amount: 300 })
  expect(await balance()).toBe(500)
})

test('a discount stays neither after a reload at the question nor when its payment is taken off', async () => {
  await mergeServerVouchers([record(0, { ...sold, discount_percent: 10 })])
  addSoap(8)
  const stopKeeping = keepDraft(till)
  const asked = handleGiftVoucherScan(till, code)
  await expect.poll(() => till.getState().layers.at(-1)?.name, { timeout: 10_000 }).toBe('voucherTender')
  stopKeeping()
  const reloaded = createTillStore(till.scope)
  keepDraft(reloaded)()
  // The open bill has its 10% off, 80,000 - 8,000 = 72,000; the reloaded draft does not, as the
  // voucher has not paid yet.
  expect([bill(), reloaded.getState().bill].map(one => computeBillTotals(one).totalCents)).toEqual([
    72_000, 80_000,
  ])
  closeLayer(till, 'voucherTender')
  await asked

  await scan()
  takeBackPayment(till)
  expect(computeBillTotals(bill()).remainingCents).toBe(80_000)
  await scan()
  await confirmHoldBill(till, '')
  await mergeServerVouchers([record(1, { ...sold, status: 'cancelled' })])
  for (const held of await getHeldBills()) await retrieveHeldBill(till, held)
  // 80,000 - 8,000 discount - 50,000 paid = 22,000. Retrieving the bill changes nothing yet; the
  // attempt to pay finds the voucher cancelled and takes off both its payment and its discount.
  expect(computeBillTotals(bill()).remainingCents).toBe(22_000)
  await payCash()
  expect(computeBillTotals(bill()).remainingCents).toBe(80_000)
})

test('an edit keeps the voucher that its bill sold, and spends none a second time', async () => {
  await mergeServerVouchers([record(0)])
  await scan()
  await handleRecallToCart(till, await book(payCash))
  removeFromCart(till, bill().lines[0]?.cart_item_id ?? '')
  addSoap(1)
  // The voucher line survives its removal: 500 + 100 = 600. The profit is the soap's alone, as
  // selling a voucher earns none.
  expect(await book(payCash)).toMatchObject({
    total_amount: 600,
    total_profit: 95,
    gift_voucher_sales: [{ code }],
  })

  addSoap(3)
  await handleRecallToCart(till, await book(scan))
  removeFromCart(till, bill().lines[0]?.cart_item_id ?? '')
  addSoap(4)
  // The Rs. 300 that the voucher paid earlier still count, so four pieces leave 40,000 - 30,000 =
  // 10,000 cents.
  expect(computeBillTotals(bill()).remainingCents).toBe(10_000)
  await book(payReplaced)
  const offer = till.getState().layers.find(({ name }) => name === 'saleComplete')
  expect(offer?.data).toMatchObject({ earlierCents: 30_000, paidCents: 10_000 })
  // That is 500 - 300: the edit takes nothing from the voucher again.
  expect(await balance()).toBe(200)
  expect((await contents()).outbox.filter(({ data }) => Object(data).gift_vouchers)).toHaveLength(1)
})

test('what a voucher paid too much for a bill that an edit made smaller stays on the screen', async () => {
  await mergeServerVouchers([record(0)])
  await scan()
  await book(payCash)
  addSoap(3)
  await handleRecallToCart(till, await book(scan))
  removeFromCart(till, bill().lines[0]?.cart_item_id ?? '')
  // The voucher paid Rs. 300 for a bill that now costs 100, hence the 200 in the message.
  addSoap(1)
  await book(payReplaced)
  await expect.poll(() => till.getState().feeds.lastBill?.is_edited_sale).toBeTruthy()
  expect(toast).toContain(`Rs. 200 by gift voucher ${masked}`)
})

test('the code of a sold voucher is on the paper of its sale, and later only for those who may see vouchers', async () => {
  await mergeServerVouchers([record(0)])
  await scan()
  const sale = await book(() => payCash(true))
  expect(salePorts.print).toHaveBeenCalledWith(expect.anything(), { isFirst: true })
  // With isFirst the paper carries the full code even for a cashier; without it, the rights of
  // whoever is signed in decide.
  const nameOnPaper = async (isFirst?: boolean) => (await withLines(sale, isFirst)).items[0]?.product_name
  expect(await nameOnPaper()).toContain(code)

  signIn({ role: 'cashier', is_owner: false })
  expect(await nameOnPaper()).toContain(masked)
  expect(await nameOnPaper(true)).toContain(code)
  // A query reaching into the masked groups finds nothing unless it is the full code, while "gv-"
  // matches what the mask leaves visible.
  expect([code, 'gv-ab1', 'gv-'].map(text => savedBillMatchesQuery(sale, text))).toEqual([true, false, true])
  show(createElement(SaleBillDetailModal, { bill: sale, onClose: () => {} }))
  // Waits for the dialog to be drawn; without that the next check could pass on an empty page.
  await expect.element(page.getByText(masked)).toBeVisible()
  expect(document.body.textContent).not.toContain(code)
})

test('a printed mark shows at once and waits for the network', async () => {
  await mergeServerVouchers([record(0)])
  expect(await markVouchersPrinted({ batchId: 4 })).toEqual({ offline: true })
  // This record still has no printed_at, and the mark set on the device must outlast it.
  await mergeServerVouchers([record(1)])
  expect((await findLocalVoucher(code))?.printed_at).not.toBeNull()
  vi.mocked(fetch).mockResolvedValue(Response.json({ vouchers: [record(2, { printed_at: at(2) })] }))
  await flushPrintMarkQueue()
  // The server's time replaces the local one, and the sent mark leaves the queue.
  expect([(await findLocalVoucher(code))?.printed_at, localStorage.gv_print_mark_queue]).toEqual([
    at(2),
    '[]',
  ])
})
