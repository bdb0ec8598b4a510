/*
 * Plays whole days at the counter against the browser's local database: selling, holding,
 * recalling, editing and exchanging, mostly through the till's functions, with clicks where a
 * dialog asks. One helper builds a till with a filled cart, another pays and waits until no sale
 * is pending, and a third sells goods and turns them into an exchange token. Results are read back
 * from stored sales, stock, the outbox and the last message shown. Nearly all sums follow from a
 * soap that costs Rs. 100, with ten in stock.
 */
import { createElement } from 'react'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { DEFAULT_VOUCHER_EXPIRY } from '../../../common/vouchers/expiry'
import { buildGiftVoucherSaleLine } from '../../../common/vouchers/saleLines'
import { authService } from '../../auth/authService'
import { fakeServer, newToken, person, shop, signIn } from '../../auth/testing'
import { getCustomerDue } from '../../data/customers/balances'
import { closeHeldBill, getHeldBillHistory, getHeldBills } from '../../data/heldBills/heldBills'
import { productRow } from '../../data/products/testing'
import { FALLBACK_METHODS } from '../../data/registers/methodRules'
import { openRegister } from '../../data/registers/openRegister'
import { getSessionSummary } from '../../data/registers/summary'
import { generateExchangeToken } from '../../data/returns/generateExchangeToken'
import { processRefund } from '../../data/returns/processRefund'
import { readReturnableBill } from '../../data/returns/returnableBill'
import { isPaidBill, listPendingSales } from '../../data/sales/pending/records'
import { getLocalSaleById } from '../../data/sales/saleLines'
import { emitAppEvent } from '../../foundation/events'
import { contents, row } from '../../storage/commits/testing'
import { bulkUpsert } from '../../storage/database/bulk'
import { writeTogether } from '../../storage/database/writeTogether'
import { deleteByPk } from '../../storage/reads/queries'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { computeBillTotals, putOnTop } from '../cart/bill'
import { runCommand } from '../cart/commands'
import { type CartLine, lineAtDiscount, lineAtQuantity, toCartLine } from '../cart/line'
import { buildQuickItemLine, productLine } from '../cart/newLines'
import { removeFromCart, updateCartQuantity } from '../cart/operations'
import { handleKeyboardClear, handleKeyboardInput } from '../cart/typing'
import { confirmHoldBill, retrieveHeldBill } from '../held/holding'
import { payBill } from '../payment/payBill'
import { type SalePorts, salePorts } from '../payment/salePorts'
import { closeLayer, openLayer } from '../screen/openLayers'
import { changeBill, createTillStore, setSearchText, type Till } from '../screen/tillStore'
import { applyExchangeToken, listPendingTokens } from '../tokens/applyToken'
import { followBillHandOver } from './followBillHandOver'
import { openBillByCode } from './openBills'
import { handleRecallToCart } from './recall'
import { SaleBillDetailModal } from './SaleBillDetailModal'
import { savedBillMatchesQuery } from './savedBills'

const soap = productRow(1, { product_name: 'Soap', selling_price: 100, stock: 10 })
const soaps = (quantity: number) => lineAtQuantity(productLine(soap, null), quantity)
const ports = {
  ...salePorts,
  // A sale finds a drawer without one having been opened. Tests that look at the balance of a
  // drawer pass a port with a register they opened themselves.
  readRegister: async () => ({ ...shop, cashier_id: 7, register_number: 'REG-1' }),
}

/**
 * Holds the latest message and is not emptied between tests, so it is compared right after the
 * step that should have set it.
 */
let toast = ''
window.addEventListener('posToast:show', event => (toast = (event as CustomEvent).detail.message))

function tillWith(...lines: CartLine[]): Till {
  const till = createTillStore({ id: 7, ...shop })
  till.setState({
    rights: { isOwnerOrAdmin: true, hasPermission: () => true },
    paymentMethods: FALLBACK_METHODS,
  })
  // The lines are put on the bill one after another, each on top of the former ones, so the last
  // argument ends up first.
  changeBill(till, bill => lines.reduce(putOnTop, bill))
  return till
}

const billOf = (till: Till) => till.getState().bill
const stock = async () => (await contents()).products[0]?.stock

/**
 * What the dialog after a sale was given, or undefined if no sale has been completed on this till.
 */
const offerOf = (till: Till) =>
  till.getState().layers.flatMap(layer => (layer.name === 'saleComplete' ? [layer.data] : []))[0]

/**
 * Pays and returns the stored sale. The ids are taken before the payment, since it empties the
 * bill. An edit is looked up under the sale it replaces, so a declined edit returns the old sale
 * unchanged, and a refused new bill returns a sale without items instead of failing.
 */
async function pay(till: Till, code = 'cash', typed?: string, given: SalePorts = ports) {
  const { billId, editingSale } = billOf(till)
  const method = FALLBACK_METHODS.find(({ method_code }) => method_code === code)
  if (method) await payBill(till, { method, typed, withReceipt: false }, given)
  await expect.poll(listPendingSales, { timeout: 10_000 }).toEqual([])
  return (await getLocalSaleById(editingSale?.local_id ?? billId)) ?? { items: [] }
}

/**
 * Sells what is on the till and then returns the given quantity of each line as a token. By
 * default that is one sale of three soaps, paid in cash, with none returned before.
 */
async function tokenFor(quantity: number, till = tillWith(soaps(3)), discount?: number, paidBy = 'cash') {
  const sale = await pay(till, paidBy)
  const choices = sale.items.map(line => ({ line, quantity, returned: 0, discount }))
  return { sale, token: await generateExchangeToken({ local_id: crypto.randomUUID(), sale, choices }) }
}

beforeEach(async () => {
  localStorage.clear()
  await withoutOfflineDB()
  signIn()
  // Written after the database was renewed, so that each test begins with ten soaps.
  await bulkUpsert('products', [soap])
})

test('a held bill comes back whole, in one of two windows that ask at once', async () => {
  // The total is made of 12.5 × 100 = 1,250, less 10 on the line, less 50 on the bill, plus 10.50
  // tax: Rs. 1,200.50, which the search below finds as "1,200.5".
  const till = tillWith(lineAtDiscount(soaps(12.5), 1000))
  const partialPayments = [{ method: 'card', amount: 40 }]
  changeBill(till, bill => ({ ...bill, discountCents: 5000, taxCents: 1050, partialPayments }))
  const totals = computeBillTotals(billOf(till))
  await confirmHoldBill(till, ' Red shirt ')
  expect(billOf(till)).toMatchObject({ lines: [], partialPayments: [] })

  const [held] = await getHeldBills()
  if (!held) throw new Error('Nothing was held.')
  // The cashier does not see this id, so a search must not match it either.
  const ofHiddenId = String(held.local_id).slice(0, 8)
  const found = ['Rs. 1,200.5', 'red', 'soap', 'tea', ofHiddenId].map(text =>
    savedBillMatchesQuery(held, text),
  )
  expect(found).toEqual([true, true, true, false, false])
  const other = tillWith()
  // Both windows ask before either has an answer, and exactly one gets the bill. If both did, the
  // same goods would be sold twice.
  expect(await Promise.all([till, other].map(one => retrieveHeldBill(one, held)))).toEqual([true, false])
  expect(computeBillTotals(billOf(till))).toEqual(totals)
  expect(billOf(other).lines).toEqual([])
  expect(runCommand(till, '2+')).toBe(true)
  // The retrieved bill is closed already, so deleting it finds nothing, and the history goes on
  // saying that it was retrieved.
  expect(await closeHeldBill(held, 'deleted')).toBeNull()
  expect(await getHeldBillHistory(10)).toMatchObject([{ status: 'retrieved', notes: 'Red shirt' }])
  expect((await contents()).outbox).toEqual([])
})

test('a recalled bill costs what it cost, is never held, and is edited once', async () => {
  const till = tillWith(buildQuickItemLine('Bag', 3.35), lineAtDiscount(soaps(3), 3000))
  changeBill(till, bill => ({ ...bill, discountCents: 5000, taxCents: 700 }))
  const sale = await pay(till)
  // While a payment runs the cart must not be replaced, so the recall is refused.
  till.setState({ isPaying: true })
  expect(await handleRecallToCart(till, sale)).toBe(false)
  till.setState({ isPaying: false })
  await handleRecallToCart(till, sale)
  // The bag at 3.35 and three soaps at 300 less 30 make 273.35. Less 50 and plus 7 tax that is
  // 230.35.
  expect(computeBillTotals(billOf(till)).totalCents).toBe(23_035)
  await confirmHoldBill(till, '')
  expect(await getHeldBills()).toEqual([])

  const { billId, editingSale, lines } = billOf(till)
  // The soap is the first line. With one piece left its discount shrinks from 30 to 10, so the
  // total is 3.35 + 90 − 50 + 7 = 50.35.
  updateCartQuantity(till, lines[0]?.cart_item_id ?? '', 1)
  expect(await pay(till)).toMatchObject({ total_amount: 50.35, is_edited_sale: true })
  // Ten less three sold, plus two put back, leaves nine. The outbox carries just that difference,
  // minus two, and not the quantity of the edited sale.
  expect([await stock(), await isPaidBill(billId, editingSale)]).toEqual([9, true])
  expect((await contents()).outbox.at(-1)).toMatchObject({ data: { moved_stock: { 1: -2 } } })
  expect(await handleRecallToCart(till, sale)).toBe(false)
})

test('a customer who was only looked up leaves with the key that clears the cart', async () => {
  const till = tillWith()
  changeBill(till, bill => ({ ...bill, customer: { id: 5, customer_name: 'Nimal' } }))
  await handleKeyboardClear(till)
  expect(billOf(till).customer).toBeNull()
})

test('an edit whose goods were all taken off swallows no other sale', async () => {
  const sale = await pay(tillWith(soaps(2)))
  const till = tillWith()
  await handleRecallToCart(till, sale)
  // Two presses take both soaps off. The edit stays on the empty bill, and that is what could
  // catch the next customer's goods.
  for (const key of '--') handleKeyboardInput(till, key)
  expect(billOf(till)).toMatchObject({ lines: [], editingSale: { sale_number: sale.sale_number } })
  await handleKeyboardClear(till)
  expect(billOf(till).editingSale).toBeNull()

  await handleRecallToCart(till, sale)
  for (const key of '--') handleKeyboardInput(till, key)
  changeBill(till, bill => putOnTop(bill, soaps(1)))
  // Not awaited yet, as the payment stands still until the question is answered.
  const paying = pay(till)
  const question = page.getByRole('alertdialog', { name: `sale #${sale.sale_number}?` })
  await question.getByRole('button', { name: 'Cancel' }).click()
  // The stored sale still says 200 for two soaps, and the one new soap remains on the bill.
  expect(await paying).toMatchObject({ total_amount: 200 })
  expect(billOf(till).lines).toHaveLength(1)
})

// The sale was paid with 300. One piece leaves 200 to give back; four pieces leave 100 to collect,
// so 500 typed in cash gives 400 change. Header is the difference between the new total and what
// was paid, whichever way it goes.
test.each([
  { by: 'cash', quantity: 1, change: 200, stored: 'cash', header: 200 },
  { by: 'cash', quantity: 4, typed: '500', change: 400, stored: 'cash', header: 100 },
  { by: 'cash', quantity: 4, with: 'card', collected: 100, stored: '{"cash":300,"card":100}', header: 100 },
  { by: 'card', quantity: 4, collected: 100, stored: 'card', header: 100 },
  { by: 'card', quantity: 4, part: 40, collected: 60, stored: 'card', header: 100 },
  {
    by: 'card',
    quantity: 1,
    back: 'Give back to the customer: Rs. 200 by Card',
    stored: 'card',
    header: 200,
  },
])('of an edited sale only the difference changes hands: $by, then $quantity pieces', async edit => {
  const till = tillWith(soaps(3))
  await handleRecallToCart(till, await pay(till, edit.by))
  updateCartQuantity(till, billOf(till).lines[0]?.cart_item_id ?? '', edit.quantity)
  const { paidCents, totalCents } = computeBillTotals(billOf(till))
  expect(Math.abs(totalCents - paidCents)).toBe(edit.header * 100)
  // A part of the difference may come first: after 40 by card, 60 are left to collect.
  if (edit.part) await pay(till, edit.by, `${edit.part}`)
  const sale = await pay(till, edit.with ?? edit.by, edit.typed)
  const total_amount = edit.quantity * 100
  expect(sale).toMatchObject({ total_amount, payment_method: edit.stored, change_amount: edit.change ?? 0 })
  // What counts as paid earlier includes that part: 300 + 40 gives 34,000 cents.
  const earlierCents = (300 + (edit.part ?? 0)) * 100
  expect(offerOf(till)).toMatchObject({ earlierCents, changeCents: (edit.change ?? 0) * 100 })
  if (edit.collected) expect(offerOf(till)?.paidCents).toBe(edit.collected * 100)
  // Money that goes back by card is not change from the drawer, so the cashier is told in words,
  // both in the message and in the dialog after the sale.
  if (edit.back) expect([toast, offerOf(till)?.toHandBack]).toEqual([edit.back, edit.back])
})

test('another payment key corrects how an edited sale was paid only when the cashier says so', async () => {
  const till = tillWith(soaps(3))
  await handleRecallToCart(till, await pay(till, 'card'))
  updateCartQuantity(till, billOf(till).lines[0]?.cart_item_id ?? '', 1)
  const question = page.getByRole('alertdialog', { name: 'paid by Cash?' })
  // The sale was paid by card and the cash key is pressed. This first try is declined, so the bill
  // has to stay on the till for the second.
  const refused = pay(till, 'cash')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await refused
  expect(billOf(till).lines).toHaveLength(1)
  const corrected = pay(till, 'cash')
  await question.getByRole('button', { name: 'Yes, by Cash' }).click()
  // Once confirmed, the whole sale counts as cash: 300 were paid and 100 are due, so 200 go back
  // as change.
  expect(await corrected).toMatchObject({ total_amount: 100, payment_method: 'cash', change_amount: 200 })
})

test('a bill that was only looked at stays as it was when it is ended with its own key', async () => {
  const till = tillWith(soaps(3))
  const sale = await pay(till)
  await handleRecallToCart(till, sale)
  // With nothing changed no edit is stored, and the bill leaves the till all the same.
  expect((await pay(till)).is_edited_sale).toBeUndefined()
  expect(billOf(till).lines).toEqual([])

  // What was taken for goods that were put back is still to be returned.
  await handleRecallToCart(till, sale)
  // The goods are as before and only a payment of 50 was added. That alone makes it an edit,
  // because the 50 have to be settled.
  changeBill(till, bill => ({
    ...bill,
    partialPayments: [...bill.partialPayments, { method: 'cash', amount: 50 }],
  }))
  expect(await pay(till)).toMatchObject({ is_edited_sale: true, total_amount: 300 })
})

test.each([
  ['Yes, by Cash', 'cash', 200],
  ['No, as booked', 'online order', 500],
])(
  'who pays an online order at the till pays all of it: %s',
  async (answer, payment_method, change_amount) => {
    const till = tillWith(soaps(3))
    const sale = await pay(till)
    // The stored row is rewritten into an online order that belongs to no drawer, since the till
    // itself would have booked it as cash.
    const ofNoDrawer = { cash_register_id: null, register_number: null, payment_method: 'online order' }
    const stored = (await contents()).tables.find(({ table }) => table === 'sales')
    await bulkUpsert('tables', [{ ...stored, ...ofNoDrawer }])
    // What changes nothing does not use up the one edit of a sale.
    await handleRecallToCart(till, sale)
    // The cashier types 500 although he then says that the order stays as booked. As nothing else
    // changed, no edit is made, and the sale can be recalled once more below.
    const unchanged = pay(till, 'cash', '500')
    await page.getByRole('button', { name: 'No, as booked' }).click()
    expect([(await unchanged).is_edited_sale, billOf(till).lines]).toEqual([undefined, []])
    expect(toast).toBe(`Sale #${sale.sale_number} stays as it was booked.`)

    await handleRecallToCart(till, sale)
    // The note is a real change, so this time the edit is stored with either answer.
    changeBill(till, bill => ({ ...bill, notes: 'By bus' }))
    const paying = pay(till, 'cash', '500')
    await page.getByRole('button', { name: answer }).click()
    // Paid by cash, 300 of the 500 are kept and 200 returned. Left as booked, nothing is due at
    // the till and all 500 go back.
    expect(await paying).toMatchObject({ total_amount: 300, payment_method, change_amount })
  },
)

// Before is what counts as received. Cash on delivery counts once the order is delivered, while a
// bank transfer counts even when it is not.
test.each([
  { by: 'cash on delivery', is_undelivered: true, quantity: 2, before: 0 },
  { by: 'cash on delivery', is_undelivered: true, quantity: 4, before: 0 },
  { by: 'cash on delivery', is_undelivered: false, quantity: 2, before: 300, back: 'Cash' },
  { by: 'bank transfer', is_undelivered: true, quantity: 2, before: 300, back: 'Bank transfer' },
])(
  'of an order by $by, undelivered: $is_undelivered, only money that has come goes back: $quantity pieces',
  async ({ by, is_undelivered, quantity, before, back }) => {
    // A register with 1,000 in it, so that its expected balance shows whether money moved.
    const register = await openRegister({ openingCash: 1000 })
    const till = tillWith(soaps(3))
    const sale = await pay(till)
    const stored = (await contents()).tables.find(({ table }) => table === 'sales')
    const ofOrder = { cash_register_id: null, register_number: null, payment_method: by, is_undelivered }
    await bulkUpsert('tables', [{ ...stored, ...ofOrder }])
    await handleRecallToCart(till, sale)
    updateCartQuantity(till, billOf(till).lines[0]?.cart_item_id ?? '', quantity)
    // The payment goes to the opened register, not to the fixed one that the other tests use.
    const paying = pay(till, 'cash', undefined, { ...ports, readRegister: async () => register })
    await page.getByRole('button', { name: 'No, as booked' }).click()
    expect(await paying).toMatchObject({ total_amount: quantity * 100, payment_method: by })
    const toHandBack = back && `Give back to the customer: Rs. 100 by ${back}`
    // Nothing is collected by the edit itself, so this stays at zero even when four pieces cost
    // more than the three that were ordered.
    expect(offerOf(till)).toMatchObject({ earlierCents: before * 100, paidCents: 0 })
    expect(offerOf(till)?.toHandBack).toBe(toHandBack)
    expect(offerOf(till)?.isToCome).toBe(!back)
    // One soap less sends back 100. Only a return in cash lowers the drawer to 900; a bank
    // transfer leaves it at 1,000.
    expect((await getSessionSummary())?.expectedBalance).toBe(back === 'Cash' ? 900 : 1000)

    // Whoever has yet to pay does so here in the end.
    expect(await handleRecallToCart(till, sale)).toBe(!back)
    if (back) return
    const question = page.getByRole('alertdialog', { name: `sale #${sale.sale_number} now?` })
    const left = pay(till)
    // Cancel has the focus, so an Enter pressed by habit does not book the money. Escape leaves
    // the bill on the till.
    await expect.element(question.getByRole('button', { name: 'Cancel' })).toHaveFocus()
    await userEvent.keyboard('{Escape}')
    await left
    expect(billOf(till).lines).toHaveLength(1)
    const paid = pay(till, 'cash', undefined, { ...ports, readRegister: async () => register })
    await question.getByRole('button', { name: 'Yes, by Cash' }).click()
    expect(await paid).toMatchObject({ total_amount: quantity * 100, payment_method: 'cash' })
    // Now the money has come in: two pieces raise the balance to 1,200, four to 1,400.
    expect((await getSessionSummary())?.expectedBalance).toBe(1000 + quantity * 100)
    expect(await handleRecallToCart(till, sale)).toBe(false)
    const edits = (await contents()).outbox.filter(({ entity }) => entity === 'sales').slice(-2)
    // Each edit keeps the bill as it was before. The second keeps of the first edit's own original
    // merely the time, so the stored data does not grow by a whole bill with every edit.
    const [first, second] = edits.map(({ data }) => Object(data).original_bill_data)
    expect(second.original_bill_data).toEqual({ edited_at: first.edited_at })
  },
)

test('what an employee owes is still his after an edit', async () => {
  const till = tillWith(soaps(1))
  changeBill(till, bill => ({ ...bill, customer: { employee_id: 4, customer_name: 'Kamala' } }))
  await handleRecallToCart(till, await pay(till, 'credit_sale'))
  // Two soaps on credit make 200, and the debt has to stay with the employee, not turn into that
  // of a customer.
  updateCartQuantity(till, billOf(till).lines[0]?.cart_item_id ?? '', 2)
  const owed = { total_amount: 200, employee_id: 4, employee_name: 'Kamala' }
  expect(await pay(till, 'credit_sale')).toMatchObject(owed)
})

test('a token pays once: on a new bill or an edited one', async () => {
  const { sale, token } = await tokenFor(1)
  // A piece of this sale went into the token, so the sale can no longer be recalled and edited.
  expect(await handleRecallToCart(tillWith(), sale)).toBe(false)
  expect(await listPendingTokens(tillWith())).toMatchObject([{ token_id: token.token_id }])
  const [editing, second] = [tillWith(soaps(2)), tillWith(soaps(2))]
  await handleRecallToCart(editing, await pay(editing))
  // The token goes onto two tills, which is allowed until one of them pays. The second till is in
  // the list twice, and its repeat is what causes the message.
  for (const till of [editing, second, second]) await applyExchangeToken(till, token)
  expect(toast).toBe('This exchange token is already applied in the cart.')

  const edited = await pay(editing)
  // Two soaps less the token of 100 leave 100.
  expect(edited.total_amount).toBe(100)
  expect(await listPendingTokens(editing)).toEqual([])
  await pay(second)
  expect(toast).toBe(`This exchange token has already been used in bill: ${edited.sale_number}.`)
  // The refused bill keeps both lines, the soaps and the token, so that the cashier can take the
  // token off.
  expect(billOf(second).lines).toHaveLength(2)
})

test('a till without a stream asks the server about a token before it pays', async () => {
  const { token } = await tokenFor(1)
  // Signs in with a session token, so that this till talks to the fake server.
  await authService.signIn({ token: newToken(), user: person({ id: 7, ...shop }) })
  const ids = { id: 77, server_id: 77 }
  const stored = (await contents()).tables.filter(one => one.token_id === token.token_id)
  await bulkUpsert(
    'tables',
    stored.map(one => ({ ...one, ...ids })),
  )
  // With the outbox empty and a server id on its row, the token looks like one that the server has
  // long known.
  await writeTogether(['outbox'], tx => tx.clear('outbox'))
  const till = tillWith(soaps(2))
  await applyExchangeToken(till, { ...token, ...ids })
  // The late date makes the server's row newer than the one stored here, so it wins when it is
  // fetched.
  const data = { ...token, ...ids, status: 'completed', new_bill_number: 'A-7', updated_at: '2100-01-01' }
  fakeServer().routes['sync/records'] = () => ({
    body: { rows: [{ entity: 'exchange_tokens', entity_id: 77, action: 'update', data }] },
  })
  await pay(till)
  // The bill number stands in the server's answer alone, so this message proves that the token was
  // fetched before the payment.
  expect(toast).toBe('This exchange token has already been used in bill: A-7.')
})

test('an edit does not lose the token that its bill has spent', async () => {
  const { token } = await tokenFor(1)
  const till = tillWith(soaps(3))
  await applyExchangeToken(till, token)
  await handleRecallToCart(till, await pay(till))
  // The token was spent by the sale being edited. Without its line the same goods would have to be
  // paid in money, so the line cannot be removed.
  removeFromCart(till, billOf(till).lines.find(line => line.exchange_token_id)?.cart_item_id ?? '')
  expect(toast).toBe('An exchange token that was spent cannot be taken off its bill.')
  // A note is enough to make it an edit. The total stays three soaps less the token, 200.
  changeBill(till, bill => ({ ...bill, notes: 'By bus' }))
  expect(await pay(till)).toMatchObject({ total_amount: 200, is_edited_sale: true })
})

test.each([
  ['cash', 100],
  ['card', 0],
])('what a token is worth beyond its bill goes back by %s', async (payment_method, change_amount) => {
  // Two returned soaps against one new one leave 100 for the customer. In cash that is change from
  // the drawer; by card the change is zero.
  const { token } = await tokenFor(2)
  const till = tillWith(soaps(1))
  await applyExchangeToken(till, token)
  const sale = await pay(till, payment_method)
  expect(sale).toMatchObject({ total_amount: -100, payment_method, change_amount })
  expect(await handleRecallToCart(till, sale)).toBe(false)
})

// Against one new soap, two returned ones leave 100 to pay out, and no approval is asked for.
// Three leave 200, and it is.
test.each([
  [2, false],
  [3, true],
])('beside one new soap the rest of %i needs the approval of a refund: %s', async (returned, isAsked) => {
  const till = tillWith(soaps(1))
  await applyExchangeToken(till, (await tokenFor(returned)).token)
  till.setState({ hasCashierAdmin: true })
  // Closes the approval as soon as it opens, which counts as a refusal. A bill that needed it
  // therefore keeps its two lines, and one that did not is paid and gone.
  const stop = till.subscribe(({ layers }) => {
    if (layers.some(({ name }) => name === 'approval')) closeLayer(till, 'approval')
  })
  await pay(till)
  stop()
  expect(billOf(till).lines).toHaveLength(isAsked ? 2 : 0)
})

test('a token hands out no more money than was paid for its goods', async () => {
  const halfPrice = tillWith(soaps(4))
  changeBill(halfPrice, bill => ({ ...bill, discountCents: 20_000 }))
  const { token } = await tokenFor(4, halfPrice)
  // The token says the full 400, although a discount of 200 on the whole bill meant that only 200
  // were paid.
  expect(token.amount).toBe(400)
  const till = tillWith(soaps(1))
  await applyExchangeToken(till, token)
  // With the soap gone only the returned goods are left, and they pay out the 200 that were paid,
  // not 400.
  removeFromCart(till, billOf(till).lines[0]?.cart_item_id ?? '')
  const refund = pay(till)
  await page.getByRole('button', { name: 'Refund' }).click()
  expect(await refund).toMatchObject({ total_amount: -200, change_amount: 200 })

  const again = tillWith(soaps(4))
  changeBill(again, bill => ({ ...bill, discountCents: 20_000 }))
  const second = tillWith(soaps(1))
  await applyExchangeToken(second, (await tokenFor(4, again)).token)
  const rest = pay(second)
  // One soap uses up 100 of the 400, and the cashier reads that 300 are left. As half the price
  // had been paid, half of that goes back: 150.
  await expect.element(page.getByText(/The token is worth Rs. 300 more/)).toBeVisible()
  await page.getByRole('button', { name: 'Refund' }).click()
  expect(await rest).toMatchObject({ total_amount: -150, change_amount: 150 })

  // A discount on the line itself is different: two soaps less 100 were sold for 100, and the
  // token is worth 100 from the start.
  const { token: undiscounted } = await tokenFor(2, tillWith(lineAtDiscount(soaps(2), 10_000)), 0)
  expect(undiscounted.amount).toBe(100)
})

// The token says 400 for goods that were paid with 200, so half of whatever the voucher takes from
// it is missing: 200 of 400, or 50 of 100.
test.each([
  [400, 'Rs. 200 less'],
  [100, 'Rs. 50 less'],
])('a gift voucher of %i lacks what nobody paid for the returned goods: %s', async (initial_value, told) => {
  const halfPrice = tillWith(soaps(4))
  changeBill(halfPrice, bill => ({ ...bill, discountCents: 20_000 }))
  const voucher = { code: 'GV-AB12-CD34-EF56', initial_value, discount_percent: 0 }
  const till = tillWith(toCartLine(buildGiftVoucherSaleLine(voucher, DEFAULT_VOUCHER_EXPIRY)))
  await applyExchangeToken(till, (await tokenFor(4, halfPrice)).token)
  const question = page.getByRole('alertdialog', { name: told })
  const left = pay(till)
  await question.getByRole('button', { name: 'Cancel' }).click()
  await left
  // Declining leaves the voucher and the token on the bill.
  expect(billOf(till).lines).toHaveLength(2)
  const paying = pay(till)
  await question.getByRole('button', { name: 'Sell for less' }).click()
  // The smaller voucher does not use up the token, so a second question follows, about paying out
  // the rest.
  if (initial_value < 400) await page.getByRole('button', { name: 'Refund' }).click()
  // A voucher of 400 ends at zero. One of 100 leaves 300 on the token, of which half, 150, is paid
  // out.
  expect(await paying).toMatchObject({ total_amount: (initial_value - 400) / 2 })
})

test('a token for goods that were bought on credit lowers the debt, and pays out only what was paid', async () => {
  const [nimal, kamala] = [5, 6].map(id => ({ id, customer_name: `Customer ${id}` }))
  await bulkUpsert('tables', [row('customers', 5, nimal), row('customers', 6, kamala)])
  // Lets a customer buy four soaps on credit, with an optional part in cash, and puts all of them
  // onto the given till as a token.
  async function exchange(till: Till, customer = nimal, cash = 0) {
    const buying = tillWith(soaps(4))
    const partialPayments = cash > 0 ? [{ method: 'cash', amount: cash }] : []
    changeBill(buying, bill => ({ ...bill, customer: customer ?? null, partialPayments }))
    await applyExchangeToken(till, (await tokenFor(4, buying, undefined, 'credit_sale')).token)
  }
  const till = tillWith()
  await exchange(till)
  const refund = pay(till)
  await page.getByRole('button', { name: 'Refund' }).click()
  // Nothing had been paid, so no money goes back. The 400 merely cancel the debt.
  expect(await refund).toMatchObject({ total_amount: -400, change_amount: 0, payment_method: 'credit_sale' })
  expect(await getCustomerDue({ id: 5 })).toBe(0)

  // Of 400, a quarter was paid in cash. Two new soaps leave 200 on the token, of which 50 go back
  // as money and 150 come off the debt.
  for (const [method, change_amount, due] of [
    ['cash', 50, 150],
    ['card', 0, 300],
  ] as const) {
    const second = tillWith(soaps(2))
    await exchange(second, nimal, 100)
    const sale = await pay(second, method)
    expect(sale).toMatchObject({ total_amount: -200, change_amount })
    expect(splitPaymentAmount(sale.payment_method, -200)).toEqual({ [method]: 50, credit_sale: 150 })
    // The first round leaves 300 − 150 = 150 owing. The second adds 300 and takes off 150, which
    // makes 300.
    expect(await getCustomerDue({ id: 5 })).toBe(due)
  }

  const shared = tillWith()
  // The two tokens would lower the debts of two people, and one bill cannot settle both, so it is
  // refused and keeps its lines.
  for (const customer of [nimal, kamala]) await exchange(shared, customer)
  await pay(shared)
  expect(toast).toMatch('different customers')
  expect(billOf(shared).lines).toHaveLength(2)
})

test('what was exchanged for goods on credit is paid back in money only as far as money was paid', async () => {
  await bulkUpsert('tables', [row('customers', 5, { id: 5, customer_name: 'Nimal' })])
  const buying = tillWith(soaps(4))
  changeBill(buying, bill => ({ ...bill, customer: { id: 5, customer_name: 'Nimal' } }))
  const exchanging = tillWith(soaps(5))
  await applyExchangeToken(exchanging, (await tokenFor(4, buying, undefined, 'credit_sale')).token)
  const sale = await pay(exchanging)
  // Five soaps for 500 were covered by 400 that are still owed and 100 in cash, so a fifth of any
  // return is money.
  expect(sale).toMatchObject({ total_amount: 100, payment_method: 'cash' })

  // Returns goods of the exchange sale, leaving out the lines that the token brought. The second
  // number says how many were returned before.
  const take = (quantity: number, returned: number) => {
    const choices = sale.items.filter(line => !line.is_exchange).map(line => ({ line, quantity, returned }))
    return { local_id: crypto.randomUUID(), sale, choices }
  }
  const { id } = await processRefund(take(2, 0))
  const receipt = await getLocalSaleById(`${id}-receipt`)
  // Two soaps are 200: a fifth, 40, in cash, and 160 off the debt of 400, which leaves 240.
  expect(splitPaymentAmount(receipt?.payment_method, 200)).toEqual({ cash: 40, credit_sale: 160 })
  expect(await getCustomerDue({ id: 5 })).toBe(240)

  const last = tillWith()
  await applyExchangeToken(last, await generateExchangeToken(take(3, 2)))
  const refund = pay(last)
  await page.getByRole('button', { name: 'Refund' }).click()
  // The last three soaps are 300: 60 in money, and the other 240 clear the debt.
  expect(await refund).toMatchObject({ total_amount: -300, change_amount: 60 })
  expect(await getCustomerDue({ id: 5 })).toBe(0)
})

test('cash that was given before a larger token goes back with its rest in one sum', async () => {
  const till = tillWith(soaps(2))
  changeBill(till, bill => ({ ...bill, partialPayments: [{ method: 'cash', amount: 50 }] }))
  await applyExchangeToken(till, (await tokenFor(4, tillWith(soaps(4)))).token)
  // Two soaps less a token of 400 make −200. With the 50 given before, 250 go back together.
  const sale = await pay(till)
  // As the receipt and the line about the last bill say it, too.
  expect(sale).toMatchObject({ total_amount: -200, paid_amount: 50, change_amount: 250 })
  const offer = offerOf(till)
  // All of it is change, so there is no separate line about money to hand back.
  expect([offer?.changeCents, offer?.toHandBack]).toEqual([25_000, undefined])
})

test.each(['card', 'gift_voucher'])(
  'what was paid by %s leaves no drawer after an exchange',
  async paidBy => {
    // An even exchange, whose own payment was nothing in cash.
    const exchange = async (quantity: number) => {
      const sale = await pay(tillWith(soaps(4)), 'card')
      const stored = (await contents()).tables.find(
        one => one.table === 'sales' && one.local_id === sale.local_id,
      )
      // The method is rewritten in storage, so that both rows go the same way although the sale
      // was rung up by card.
      if (stored) await bulkUpsert('tables', [{ ...stored, payment_method: paidBy }])
      const choices = sale.items.map(line => ({ line, quantity: 4, returned: 0 }))
      const token = await generateExchangeToken({ local_id: crypto.randomUUID(), sale, choices })
      // The token says what was paid: other tills may not have its bill.
      for (const { pk } of (await contents()).tables.filter(one => one.local_id === sale.local_id))
        await deleteByPk('tables', pk)
      const till = tillWith(soaps(quantity))
      await applyExchangeToken(till, token)
      // Paid with the cash key, which must not turn card or voucher money into cash.
      return { till, sale: await pay(till) }
    }
    const { sale } = await exchange(4)
    expect(sale.total_amount).toBe(0)
    const choices = sale.items
      .filter(line => !line.is_exchange)
      .map(line => ({ line, quantity: 4, returned: 0 }))
    // The exchange sale itself came to zero, so the refund has to reach back to how the first
    // goods were paid.
    const { id } = await processRefund({ local_id: crypto.randomUUID(), sale, choices })
    expect(await getLocalSaleById(`${id}-receipt`)).toMatchObject({
      total_amount: -400,
      payment_method: paidBy,
    })

    const rest = await exchange(1)
    // One soap against four leaves 300. The stored method is the former one and the change is
    // zero, so the drawer loses nothing.
    expect(rest.sale).toMatchObject({ total_amount: -300, payment_method: paidBy, change_amount: 0 })
    expect(offerOf(rest.till)?.toHandBack).toMatch(
      /^Give back to the customer: Rs. 300 by (Card|gift voucher)/,
    )
  },
)

test('a bill from the office lies over the dialog that opens the till, but goods of it come back only after that', () => {
  const till = tillWith()
  const shown = () => till.getState().layers.map(({ name }) => name)
  const stop = followBillHandOver(till)
  const handOver = { bill: { items: [] }, saleNumber: 'ABC123' }
  openLayer(till, 'cashRegister', { mode: 'open' })
  till.setState({ register: { isOpen: false, session: null } })
  // A handed-over bill with a selection is about returning goods, so it waits until the register
  // dialog is closed.
  emitAppEvent('posOpenBill', { ...handOver, selection: { line: { quantity: 1 } } })
  expect(shown()).toEqual(['cashRegister'])
  closeLayer(till, 'cashRegister')
  expect(shown()).toEqual(['billDetails'])

  closeLayer(till, 'billDetails')
  openLayer(till, 'cashRegister', { mode: 'open' })
  // Without a selection the bill is only looked at, and it opens at once over the register dialog.
  emitAppEvent('posOpenBill', handOver)
  expect(shown()).toEqual(['cashRegister', 'billDetails'])
  stop()
})

// The second row has the sale but not its lines, so finding the sale on the device is not enough
// to go by.
test.each([
  ['nothing', []],
  ['no lines', [row('sales', 44, { sale_number: 'OLD', total_amount: 200 })]],
])('an old bill of which a new till has %s yet is taken back all the same', async (_, here) => {
  const till = tillWith()
  await bulkUpsert('tables', here)
  await authService.signIn({ token: newToken(), user: person({ id: 7, ...shop }) })
  const server = fakeServer()
  const sale = { id: 44, ...shop, sale_number: 'OLD', total_amount: 200, payment_method: 'cash' }
  const line = { id: 50, ...shop, sale_id: 44, product_id: 1, quantity: 2, unit_price: 100, line_total: 200 }
  const rowsOf = (entity: string, data: { id: number }) => ({
    entity,
    entity_id: data.id,
    action: 'update',
    data,
  })
  server.routes['public/bills/OLD'] = () => ({ body: { sale, items: [line] } })
  // Answers with the rows of the sale and its line, from which the device can store what it lacks.
  server.routes['sync/records'] = () => ({
    body: { rows: [rowsOf('sales', sale), rowsOf('sale_items', line)] },
  })
  expect(await openBillByCode(till, '#OLD')).toBe(true)
  // The line is there with nothing returned yet, so both soaps can still be taken back.
  expect(await readReturnableBill({ id: 44 })).toMatchObject({ lines: [{ line: { id: 50 }, returned: 0 }] })
})

test.each([
  [shop.branch_id, 'Bill found', true],
  [99, 'another branch', false],
])('a bill that only the server has, of branch %s: "%s"', async (branch_id, news, mayComeBack) => {
  const till = tillWith()
  till.setState({ register: { isOpen: false, session: null } })
  await authService.signIn({ token: newToken(), user: person({ id: 7, ...shop }) })
  const server = fakeServer()
  const sale = { id: 44, ...shop, branch_id, sale_number: 'FAR', total_amount: 200 }
  server.routes['public/bills/FAR'] = () => ({ body: { sale, items: [] } })
  server.routes['sync/records'] = () => ({ body: { rows: [] } })
  // True although the bill may be of another branch: the code was dealt with, and the message
  // tells the rest.
  expect(await openBillByCode(till, '#FAR')).toBe(true)
  expect(toast).toMatch(news)
  const [layer] = till.getState().layers
  if (layer?.name === 'billDetails') show(createElement(SaleBillDetailModal, { till, data: layer.data }))
  // Waits for a button that both cases have. The absence of the others, tested next, would hold
  // trivially before the dialog is drawn.
  await expect.element(page.getByRole('button', { name: 'Print', exact: true })).toBeVisible()
  for (const name of ['Refund', 'Exchange', 'Recall'])
    expect(page.getByRole('button', { name }).elements()).toHaveLength(mayComeBack ? 1 : 0)
})

test('the bill of an online order that is still to be paid opens with the way to pay it', async () => {
  const till = tillWith()
  till.setState({ register: { isOpen: false, session: null } })
  const order = { sale_number: 'ORDER', total_amount: 200, payment_method: 'Pay in store' }
  // The order is not yet delivered and its method says that the customer pays in the shop, so no
  // money has come in so far.
  await bulkUpsert('tables', [row('sales', 44, { ...order, is_undelivered: true })])
  expect(await openBillByCode(till, '#ORDER')).toBe(true)
  const [layer] = till.getState().layers
  if (layer?.name === 'billDetails') show(createElement(SaleBillDetailModal, { till, data: layer.data }))
  await expect.element(page.getByText('Still to be paid')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Recall' })).toBeVisible()
})

test('a slow answer opens no bill over the one that was asked for since, nor over the next sale or a count', async () => {
  const till = tillWith()
  // This bill is on the device, so it can open while the other one still waits for the server.
  await bulkUpsert('tables', [row('sales', 45, { sale_number: 'HERE', total_amount: 200 })])
  await authService.signIn({ token: newToken(), user: person({ id: 7, ...shop }) })
  const answers: (() => void)[] = []
  const sale = { id: 44, ...shop, sale_number: 'OLD', total_amount: 200, payment_method: 'cash' }
  // Holds the answer back until the test lets it go, so that something else can happen in between.
  fakeServer().routes['public/bills/OLD'] = async () => {
    await new Promise<void>(resolve => answers.push(resolve))
    return { body: { sale, items: [] } }
  }
  const shown = () => till.getState().layers.map(({ name, data }) => [name, Object(data).bill?.sale_number])
  // The things a cashier may do while a lookup runs: open another bill, type a search, scan goods,
  // or start to count the drawer.
  for (const open of [
    () => openBillByCode(till, '#HERE'),
    async () => setSearchText(till, 'soa'),
    async () => changeBill(till, bill => putOnTop(bill, soaps(1))),
    async () => openLayer(till, 'cashRegister', { mode: 'close' }),
  ]) {
    const slow = openBillByCode(till, '#OLD')
    await open()
    const seen = shown()
    // The request has to have arrived at the server before its answer can be released.
    await expect.poll(() => answers.length).toBe(1)
    answers.pop()?.()
    expect(await slow).toBe(true)
    // The layers are noted after the cashier's step and before the late answer, so an equal list
    // means that the answer opened nothing.
    expect(shown()).toEqual(seen)
  }
})
