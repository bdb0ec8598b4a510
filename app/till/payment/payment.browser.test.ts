/*
 * Drives payBill through a till in a browser, with the local database and localStorage behind it,
 * and compares what the cashier sees with what was stored. A payment reaches the outside through
 * ports, which a test replaces to make one step fail, hang or report itself. The variables till,
 * close, ports and toast are shared and set anew before each test; the helpers read them when
 * called, so putting another till in place moves the helpers with it. Stored rows are read after
 * isSaved or a poll, because the return of payBill does not prove a booking.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SaleRegisterSession } from '../../../common/sale/records'
import { shop, signIn } from '../../auth/testing'
import { readPosDraft } from '../../data/cartDraft'
import { productRow } from '../../data/products/testing'
import { FALLBACK_METHODS } from '../../data/registers/methodRules'
import { flushPendingSales } from '../../data/sales/pending/flush'
import { listPendingSales, totalCentsOf } from '../../data/sales/pending/records'
import { getSavedErrors } from '../../foundation/errors/debugLog'
import { setGeneralSettings } from '../../foundation/generalSettings'
import { isSaleInProgress, isSaleInThisWindow } from '../../foundation/saleInProgress'
import type { PrintResult } from '../../printing/dispatch/printResult'
import { contents } from '../../storage/commits/testing'
import { bulkUpsert } from '../../storage/database/bulk'
import { deleteByPk } from '../../storage/reads/queries'
import { withoutOfflineDB } from '../../storage/testing'
import { computeBillTotals, putOnTop } from '../cart/bill'
import { discountBill, discountLine } from '../cart/discounts'
import { buildChargeLine, buildQuickItemLine, productLine } from '../cart/newLines'
import { addToCart, removeFromCart, updateCartQuantity } from '../cart/operations'
import { formerLineKey } from '../cart/settled'
import { catalogue } from '../catalogue/catalogue'
import { closeLayer } from '../screen/openLayers'
import { changeBill, createTillStore, setSearchText, type Till } from '../screen/tillStore'
import { handleBarcodeScan } from '../search/enter'
import { openDraft } from './openDraft'
import { payBill } from './payBill'
import { type SalePorts, salePorts } from './salePorts'
import { listUnsavedSales, takeBackUnsavedSale } from './unsavedSales'

const scope = { id: 7, ...shop }
const register: SaleRegisterSession = {
  ...shop,
  cashier_id: 7,
  register_number: 'REG-1',
  employee_name: 'Amal',
}
const [cash, card, credit] = FALLBACK_METHODS
if (!cash || !card || !credit) throw new Error('The usual methods are missing.')

const soap = productRow(1, { product_name: 'Soap', selling_price: 100, stock: 10 })
const tea = productRow(2, { product_name: 'Tea', selling_price: 33.335, stock: 10 })

let till: Till
/**
 * Does nothing at first, because beforeEach calls it before the first till has been opened.
 */
let close = () => {}
let ports: SalePorts
let toast = ''
window.addEventListener('posToast:show', event => (toast = (event as CustomEvent).detail.message))

/** A till as it stands there after a start of the page. */
async function openTill(meanwhile = () => {}): Promise<void> {
  // Replaces the shared till without closing the former one, which is how tests get two windows. A
  // test that needs the former again must keep till and close first.
  till = createTillStore(scope)
  till.setState({
    rights: { isOwnerOrAdmin: true, hasPermission: () => true },
    paymentMethods: FALLBACK_METHODS,
  })
  close = openDraft(till)
  // Runs as soon as openDraft has returned, ahead of the wait for isReady, so a test can act while
  // the stored bill is still being brought back.
  meanwhile()
  await vi.waitFor(() => expect(till.getState().isReady).toBe(true), { timeout: 10_000 })
}

const bill = () => till.getState().bill
const offer = () => {
  const layer = till.getState().layers.find(({ name }) => name === 'saleComplete')
  return layer?.name === 'saleComplete' ? layer.data : undefined
}
const sales = async () => (await contents()).tables.filter(row => row.table === 'sales')
const isSaved = () => expect.poll(() => offer()?.sale, { timeout: 10_000 }).toBeTruthy()
/**
 * An empty typed amount pays what is left of the bill. The ports are read at each call, so a test
 * can change them between two payments.
 */
const pay = (method = cash, typed = '', withReceipt = true) =>
  payBill(till, { method, typed, withReceipt }, ports)
const fillCart = () => changeBill(till, latest => putOnTop(latest, productLine(soap, null)))

beforeEach(async () => {
  vi.restoreAllMocks()
  // The former till is closed before localStorage is cleared, because closing can leave a draft
  // there that would bring a bill into the next test.
  close()
  localStorage.clear()
  await withoutOfflineDB()
  signIn()
  await bulkUpsert('products', [soap, tea])
  ports = {
    ...salePorts,
    readRegister: async () => register,
    print: vi.fn(async () => ({ success: true, message: '' })),
  }
  toast = ''
  await openTill()
})

test('a new product is sold as itself, also beside one that looks like it', async () => {
  const { pk, id, server_id, ...fields } = soap
  await bulkUpsert('products', [{ ...fields, barcode: null, local_id: 'new', pk: 'product:local:new' }])
  changeBill(till, latest => putOnTop(latest, productLine({ ...fields, local_id: 'new' }, null)))
  await pay()
  await isSaved()
  const { products, outbox } = await contents()
  // Name and price are those of Soap, so a booking that went by likeness would lower the wrong
  // stock. The 9 has to stand at the row with the local_id.
  expect(products.map(({ local_id, stock }) => [local_id, stock])).toEqual([
    [undefined, 10],
    [undefined, 10],
    ['new', 9],
  ])
  expect(outbox).toEqual([])
})

test('what the customer pays is to the cent what the sale, its lines and the server know', async () => {
  addToCart(till, tea)
  const key = bill().lines[0]?.cart_item_id ?? ''
  updateCartQuantity(till, key, 1.5)
  // 1.5 times 33.335 is 50.0025, and less 10 percent 45.00225, which ends as 45.00: the 4500 cents
  // in the sum below.
  await discountLine(till, key, { percent: 10 })
  changeBill(till, latest => putOnTop(latest, buildChargeLine('Delivery', 20)))
  changeBill(till, latest => putOnTop(latest, buildQuickItemLine('Bag', 3.35)))
  await discountBill(till, { cents: 333 })
  const { totalCents } = computeBillTotals(bill())
  expect(totalCents).toBe(4500 + 2000 + 335 - 333)

  await pay(card, '20.01')
  expect(toast).toBe('Card: Rs. 20.01 | Remaining: Rs. 45.01')
  expect(computeBillTotals(bill()).remainingCents).toBe(4501)
  setSearchText(till, '50')
  await pay(cash, '50')
  expect([bill().lines, till.getState().entry.searchText]).toEqual([[], ''])
  // 20.01 by card and 50.00 in cash make 70.01, which is 4.99 above the 65.02. The item count adds
  // quantities: 1.5 of tea, one charge and one quick item.
  expect(offer()).toMatchObject({ totalCents, paidCents: 7001, changeCents: 499, itemCount: 3.5 })
  await isSaved()

  const { tables, outbox } = await contents()
  const sale = tables.find(row => row.table === 'sales')
  // The discount joins 5.00 on the tea line and 3.33 on the bill. Among the payments cash stands
  // with the 45.01 that the bill took, not the 50 handed over; the change explains the difference.
  const sums = { total_amount: 65.02, discount_amount: 8.33, paid_amount: 70.01, change_amount: 4.99 }
  expect(sale).toMatchObject({
    ...sums,
    payment_method: '{"card":20.01,"cash":45.01}',
    register_number: 'REG-1',
  })
  expect(outbox[0]?.data).toMatchObject({
    ...sums,
    payments: [
      { method: 'card', amount: 20.01 },
      { method: 'cash', amount: 45.01 },
    ],
  })
  const lines = tables.filter(row => row.table === 'sale_items')
  // Rounded line by line, since sums of decimal fractions can drift. The lines make 6835 cents,
  // and the bill discount of 333, which no line carries, brings them to 6502.
  const cents = lines.reduce((sum, line) => sum + Math.round(Number(line.line_total) * 100), 0)
  expect(cents - 333).toBe(totalCents)
})

test('no update changes over at any step of a payment', async () => {
  const steps: [string, boolean][] = []
  const watched = Object.entries(salePorts).map(([name, port]: [string, (...given: never[]) => unknown]) => [
    name,
    (...given: never[]) => {
      steps.push([name, isSaleInThisWindow()])
      return port(...given)
    },
  ])
  // The fixed register goes back over the watched one, which is why readRegister is not among the
  // expected steps.
  ports = { ...Object.fromEntries(watched), readRegister: ports.readRegister }
  fillCart()
  await pay()
  await isSaved()
  // The order matters: remember stores the sale before commit books it, so a stop between the two
  // loses nothing, and printing comes after the booking.
  const expected = ['isStillHere', 'now', 'remember', 'commit', 'isStillHere', 'print']
  expect(steps).toEqual(expected.map(name => [name, true]))
  await expect.poll(isSaleInProgress).toBe(false)
})

/** Every call that a payment makes, with the page gone before it or after it. */
const moments = (['readRegister', 'isStillHere', 'remember', 'commit', 'print'] as const).flatMap(port => [
  [port, 'before'] as const,
  [port, 'after'] as const,
])

test.each(moments)(
  'the page dies at %s, %s it: the sale exists once, or the cart is there',
  async (port, when) => {
    fillCart()
    window.dispatchEvent(new Event('pagehide'))
    const { billId } = bill()
    const real = ports[port] as (...args: unknown[]) => Promise<unknown>
    const reached = vi.fn()
    // With "before" the real call never happens; with "after" its effect is there but the answer
    // never arrives. The promise that never settles keeps payBill from going on, as if the page
    // were gone.
    const dies = async (...args: unknown[]) => {
      if (when === 'after') await real(...args)
      reached()
      return new Promise(() => {})
    }
    ports = { ...ports, [port]: dies }
    void pay()
    await vi.waitFor(() => expect(reached).toHaveBeenCalled(), { timeout: 10_000 })

    // Nothing of the former page runs any more; the next one finds what was stored.
    till.end()
    // Closing is still a step of the old page, which a dead one could not take. The entries of
    // localStorage are therefore copied first and put back after it.
    const stored = { ...localStorage }
    close()
    Object.assign(localStorage, stored)
    ports = {
      ...salePorts,
      readRegister: async () => register,
      print: async () => ({ success: true, message: '' }),
    }
    await openTill()
    await flushPendingSales()
    const hasCart = bill().lines.length > 0
    expect([hasCart, (await sales()).length]).toEqual(hasCart ? [true, 0] : [false, 1])
    // The border is remember: until it has stored the sale the cart comes back, and from then on
    // the sale counts. A full payment calls isStillHere twice, but here the first call already
    // hangs, ahead of remember.
    expect(hasCart).toBe(
      port === 'readRegister' || port === 'isStillHere' || (port === 'remember' && when === 'before'),
    )
    if (hasCart) {
      await pay()
      await isSaved()
    }
    const { tables, products } = await contents()
    // The sale carries the billId from before the stop, also when the cart had to be paid again.
    // One such row and a stock of 9, one below 10, show that nothing was booked twice.
    expect(tables.filter(row => row.table === 'sales').map(sale => sale.local_id)).toEqual([billId])
    expect(products.find(({ id }) => id === 1)?.stock).toBe(9)
    expect(await listPendingSales()).toEqual([])
  },
)

// The last three rows fail with an error, and the error decides the message: a plain one, a
// QuotaExceededError, or the words of a database that does not open.
test.each([
  [
    'no register is open',
    { readRegister: async () => null },
    'Please open or select a register before billing!',
  ],
  [
    'the device cannot store it',
    { remember: () => Promise.reject(new Error('no answer')) },
    'Failed to create bill. Please try again.',
  ],
  [
    'the device has no room left',
    { remember: () => Promise.reject(new DOMException('', 'QuotaExceededError')) },
    'The storage of this device is full, so the bill was not saved. Make room on it and pay again.',
  ],
  [
    'the database is damaged',
    { readRegister: () => Promise.reject(new Error('Failed to open offline database: Internal error')) },
    'Could not save the bill. The storage of this device is blocked or damaged, so it cannot sell. Close all other windows of this application and reload this one.',
  ],
])('%s: bill, tender and customer are as they were', async (_, broken, message) => {
  fillCart()
  changeBill(till, latest => ({ ...latest, customer: { id: 3, customer_name: 'Nimal' }, notes: 'gift' }))
  await pay(card, '40')
  const before = bill()
  ports = { ...ports, ...broken }
  await pay(cash, '500')
  expect(bill()).toEqual(before)
  // Nothing in this test fills the search bar: the 500 was put there by the failed payment, ready
  // for another try.
  expect([till.getState().entry.searchText, till.getState().isPaying, toast]).toEqual(['500', false, message])
})

test('a bill that could not be saved comes back after the one that was begun meanwhile', async () => {
  fillCart()
  const first = bill()
  // The next bill is begun while remember is still running. When it then fails, the first bill
  // finds its place taken and has to wait.
  ports.remember = async () => {
    changeBill(till, latest => putOnTop(latest, buildQuickItemLine('Next', 5)))
    throw new Error('disk full')
  }
  await pay()
  expect(bill().lines[0]?.product_name).toBe('Next')
  ports.remember = salePorts.remember
  await pay()
  await isSaved()
  expect(bill()).toEqual(first)
})

test('a second window leaves the bill of the first alone, and each books its own sale', async () => {
  fillCart()
  window.dispatchEvent(new Event('pagehide'))
  const [first, closeFirst] = [till, close]
  await openTill()
  // The second window starts empty although the draft of the first is in storage, because the
  // first still has that bill open.
  expect([bill().lines, readPosDraft(scope)?.cart.length]).toEqual([[], 1])
  fillCart()
  await pay()
  await isSaved()
  close()
  till = first
  close = closeFirst
  await pay()
  await isSaved()
  expect(await sales()).toHaveLength(2)
})

test('what is scanned while the till brings its bill back is sold on that bill', async () => {
  await bulkUpsert('products', [{ ...tea, barcode: '4791234567890' }])
  fillCart()
  close()
  // The scan comes before the till is ready. Tea stands above Soap because the restored line goes
  // below what was added meanwhile.
  await openTill(() => handleBarcodeScan(till, '4791234567890'))
  const names = () => bill().lines.map(({ product_name }) => product_name)
  await expect.poll(names, { timeout: 10_000 }).toEqual(['Tea', 'Soap'])
})

test('the bills of two windows both come back, with what was paid of them', async () => {
  fillCart()
  await pay(cash, '60')
  window.dispatchEvent(new Event('pagehide'))
  const closeFirst = close
  await openTill()
  fillCart()
  await pay(cash, '30')
  closeFirst()
  close()
  await openTill()
  // One bill comes back to the front while the other waits; paying the first and opening again
  // brings up the second.
  const paid = [computeBillTotals(bill()).paidCents]
  await pay()
  await isSaved()
  close()
  await openTill()
  paid.push(computeBillTotals(bill()).paidCents)
  expect([paid.sort(), bill().waitingBill]).toEqual([[3000, 6000], null])
})

test('payments and tax go with the last line, and the cashier hands the money back', async () => {
  fillCart()
  // The tax shows whether anything of the emptied bill stays behind: the new total would then be
  // 118 and not 100.
  changeBill(till, latest => ({ ...latest, taxCents: 1800 }))
  await pay(cash, '60')
  await pay(card, '10')
  removeFromCart(till, bill().lines[0]?.cart_item_id ?? '')
  expect(toast).toBe('Give back to the customer: Rs. 60 by Cash, Rs. 10 by Card')
  fillCart()
  expect(computeBillTotals(bill())).toMatchObject({ totalCents: 10_000, paidCents: 0 })
})

// The full stop is both the cash key and the decimal point, so it can stand at either end of a
// valid amount. The last two rows are no amounts, one by its form and one for being below a cent,
// and must not fall back to paying the rest.
test.each([
  ['50.', 5000, 'Cash: Rs. 50 | Remaining: Rs. 50'],
  ['.5', 50, 'Cash: Rs. 0.50 | Remaining: Rs. 99.50'],
  ['5.0.0', 0, '"5.0.0" is not an amount. Nothing was paid.'],
  ['0.001', 0, '"0.001" is not an amount. Nothing was paid.'],
])('%j and the cash key do not pay the whole bill', async (typed, paidCents, message) => {
  fillCart()
  await pay(cash, typed)
  expect([computeBillTotals(bill()).paidCents, toast]).toEqual([paidCents, message])
})

test('an article that stands in the bar, not on the bill, keeps the payment waiting', async () => {
  fillCart()
  vi.spyOn(catalogue, 'byCode').mockReturnValue({ matches: [productRow(1)] } as never)
  await pay(cash, '4795555555555')
  expect([computeBillTotals(bill()).paidCents, toast]).toEqual([
    0,
    '4795555555555 is not on the bill yet. Press Enter to add it, then pay.',
  ])
})

test('what a card paid too much goes back to the card, not out of the drawer', async () => {
  fillCart()
  const key = bill().lines[0]?.cart_item_id ?? ''
  updateCartQuantity(till, key, 3)
  await pay(card, '250')
  updateCartQuantity(till, key, 1)
  // The card gave 250 and the bill shrank to 100, so cash has nothing to pay and merely closes the
  // bill. The sale records 100 by card; the 150 appear in the message, not as change.
  await pay(cash)
  expect([offer()?.changeCents, toast]).toEqual([0, 'Give back to the customer: Rs. 150 by Card'])
  await isSaved()
  expect(await sales()).toMatchObject([{ payment_method: 'card', paid_amount: 100, change_amount: 0 }])
})

test('two presses make one sale, and a booking that fails is finished later', async () => {
  fillCart()
  ports.commit = () => Promise.reject(new Error('The database is busy'))
  await Promise.all([pay(), pay()])
  await expect.poll(() => offer()?.saveError).toBe('The bill is queued to finish saving on this device.')
  expect(bill().lines).toEqual([])
  // The failing port stays in place and the test calls no flush: the remembered sale is booked
  // later by a way that does not use this port.
  await expect.poll(async () => (await sales()).length, { timeout: 10_000 }).toBe(1)
  expect(ports.print).not.toHaveBeenCalled()
  expect(getSavedErrors()[0]?.message).toBe('[Failed to create sale] The database is busy')
})

test('without paper nothing is printed, and a broken printer costs no sale', async () => {
  fillCart()
  await pay(cash, '', false)
  await isSaved()
  expect(ports.print).not.toHaveBeenCalled()
  fillCart()
  // The choice of whoever used the device before is not this person's.
  setGeneralSettings({ saleReceiptMethod: 'manual' })
  ports.print = vi.fn(async () => ({ success: false, message: 'Out of paper' }))
  await pay()
  await isSaved()
  expect(await offer()?.printing).toEqual({ success: false, message: 'Out of paper' })
  expect(offer()?.note).toBe('Out of paper')
  expect(await sales()).toHaveLength(2)

  // The next scan closes the dialog before a slow printer says so.
  let fail: (result: PrintResult) => void = () => {}
  // The answer is held back until fail is called, so the dialog can be closed while the printer is
  // still at work.
  ports.print = () => new Promise(resolve => (fail = resolve))
  fillCart()
  await pay()
  await isSaved()
  closeLayer(till, 'saleComplete')
  fail({ success: false, message: 'Out of paper' })
  await expect.poll(() => toast).toMatch(/^Bill #\w+ was not printed\. Out of paper$/)
})

/** Goods of another branch, beside some of this one. */
async function fillCartWithStrange() {
  fillCart()
  const strange = productRow(99, { selling_price: 50, branch_id: 3 })
  await bulkUpsert('products', [strange])
  // 100 and 50 less a discount of 1 make the 149 that the tests below count on. The strange line
  // is on top, so it is the one at index 0.
  changeBill(till, latest => putOnTop({ ...latest, discountCents: 100 }, productLine(strange, null)))
}

async function takeBackRefused() {
  await expect
    .poll(() => offer()?.saveError, { timeout: 10_000 })
    .toMatch('Product belongs to another branch')
  await flushPendingSales()
  const [waiting] = await listUnsavedSales(till)
  if (!waiting) throw new Error('The bill is nowhere.')
  expect([totalCentsOf(waiting), await sales()]).toEqual([14900, []])
  await takeBackUnsavedSale(till, waiting)
  expect(await listUnsavedSales(till)).toEqual([])
  return waiting
}

test('a bill that the device refuses to save waits for somebody, who takes it back to the cart', async () => {
  await fillCartWithStrange()
  await pay(cash, '200')
  const waiting = await takeBackRefused()
  removeFromCart(till, bill().lines[0]?.cart_item_id ?? '')
  await pay()
  await isSaved()
  // The customer had his change of 51 when he paid.
  expect(await sales()).toMatchObject([
    { local_id: waiting.commit_id, total_amount: 99, paid_amount: 149, change_amount: 50 },
  ])
})

test('a credit sale that is taken back is still to pay, by whoever owes it', async () => {
  await fillCartWithStrange()
  const employee = { employee_id: 4, customer_name: 'Kamal' }
  changeBill(till, latest => ({ ...latest, customer: employee }))
  await pay(credit)
  await takeBackRefused()
  // A credit sale brought in no money, so the whole 149 is open again. This customer has an
  // employee_id and no id, and must come back as given.
  expect([bill().customer, computeBillTotals(bill()).remainingCents]).toEqual([employee, 14900])
})

test('a product made at this till is sold at once, and the sale goes out when the product has its number', async () => {
  // The server_id is split off so that the cart line carries none. The local_id stays in made and
  // later ties the sale to the numbered row.
  const { server_id, ...made } = productRow(5, {
    id: null,
    local_id: 'made-here',
    product_name: 'New',
    stock: 3,
  })
  await bulkUpsert('products', [{ ...made, server_id: null, pk: 'product:local:made-here' }])
  changeBill(till, latest => putOnTop(latest, productLine({ ...made, id: null }, null)))
  await pay()
  await isSaved()
  expect((await contents()).outbox).toEqual([])

  await bulkUpsert('products', [{ ...made, id: 5, server_id: 5, stock: 2 }])
  await deleteByPk('products', 'product:local:made-here')
  await flushPendingSales()
  const { outbox, products } = await contents()
  expect(outbox).toMatchObject([{ entity: 'sales', data: { items: [{ product_id: 5 }] } }])
  // The numbered row came with 2, the 3 less the one already sold. Sending the waiting sale must
  // not take it off a second time.
  expect(products.find(({ id }) => id === 5)?.stock).toBe(2)
  expect([await listPendingSales(), (await sales()).length]).toEqual([[], 1])
})

test('an edited bill keeps its number, and the stock follows it once', async () => {
  fillCart()
  changeBill(till, latest => putOnTop(latest, productLine(tea, null)))
  await pay(card)
  await isSaved()
  const [sold] = await sales()
  const editingSale = offer()?.sale ?? null

  fillCart()
  updateCartQuantity(till, bill().lines[0]?.cart_item_id ?? '', 4)
  const lines = bill().lines.map(line => ({ ...line, cart_item_id: formerLineKey() }))
  changeBill(till, latest => ({ ...latest, editingSale, lines, discountCents: 5000 }))
  // 4 times 100 less 50 is 350, so 1000 in cash gives 650 back; the card payment of the former
  // sale is not counted in.
  await pay(cash, '1000')
  await isSaved()
  const { tables, products, stock_movements, outbox } = await contents()
  expect(tables.filter(row => row.table === 'sales')).toMatchObject([
    {
      sale_number: sold?.sale_number,
      total_amount: 350,
      discount_amount: 50,
      change_amount: 650,
      is_edited_sale: true,
    },
  ])
  // Soap goes from 10 to 9 to 6 and tea from 10 to 9 to 10: the edit moves the difference, not the
  // full quantities again.
  expect(products.map(({ stock }) => stock)).toEqual([6, 10])
  expect(
    stock_movements.map(({ movement_type, quantity, notes }) => [movement_type, quantity, notes]).sort(),
  ).toEqual([
    ['in', 1, `Edited - Bill #${sold?.sale_number} - Tea (removed from sale)`],
    ['out', 3, `Edited - Bill #${sold?.sale_number} - Soap (added to sale)`],
  ])
  expect(outbox.map(({ entity }) => entity).sort()).toEqual([
    'sales',
    'sales',
    'stock_movement',
    'stock_movement',
  ])
  expect(await listPendingSales()).toEqual([])
})
