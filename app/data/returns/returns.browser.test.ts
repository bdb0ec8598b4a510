/*
 * Sells, refunds and exchanges goods in a test shop and compares what ends up in the tables, the
 * outbox, the drawer and the reports. Each test starts with an opened shop and a register holding
 * 5,000 in cash, whose number the sales share. Most go through the same path: sell makes a bill,
 * choose reads it back as the dialog would, and the request goes to processRefund or
 * generateExchangeToken. A request is a snapshot, so a test that wants a stale one chooses before
 * another return is stored, and the others choose afresh each time.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { toCents, toRupees } from '../../../common/money'
import { paymentRows } from '../../../common/receipt/payments'
import { newLocalId } from '../../../common/records/ids'
import { summarizeRegister } from '../../../common/register/registerSummary'
import type { SalePayload } from '../../../common/sale/records'
import { refundAmountCents } from '../../../common/sale/returnValue'
import { formatBusinessDateYmd } from '../../../common/time/time'
import { contents, fill, row } from '../../storage/commits/testing'
import { openRegister } from '../registers/openRegister'
import { getSessionSummary } from '../registers/summary'
import { readReport } from '../reports/readReport'
import { createSale } from '../sales/createSale'
import { openShop } from '../sales/testing'
import { updateSale } from '../sales/updateSale'
import { getExchangeTokenByTokenNumber, toExchangeToken } from './exchangeTokens'
import { generateExchangeToken } from './generateExchangeToken'
import { processRefund } from './processRefund'
import { readReturnableBill } from './returnableBill'

/**
 * Costs 100 apiece, so the expected amounts can be worked out in the head; more overrides any
 * field, such as the price or a line discount.
 */
const soap = (quantity: number, more = {}) => ({
  product_id: 7,
  product_name: 'Soap',
  quantity,
  unit_price: 100,
  ...more,
})
const rice = (quantity: number, unit_price: number) => ({
  product_id: 8,
  product_name: 'Rice',
  quantity,
  unit_price,
})
/**
 * Has no product_id, as it stands for no product in stock.
 */
const quick = {
  item_code: 'QUICK-ITEM',
  is_quick_item: true,
  product_name: 'Bag',
  quantity: 1,
  unit_price: 25.5,
}

let cash_register_id: string

beforeEach(async () => {
  await openShop()
  cash_register_id = String((await openRegister({ openingCash: 5000 })).register_number)
})

/**
 * The bill is spread last, so a test may set its own number or register.
 */
const sell = (bill: SalePayload) =>
  createSale({ sale_number: newLocalId().slice(0, 6), cash_register_id, ...bill })

/** What the dialog does: reads the bill, and chooses units of one line. */
async function choose(sale: { local_id?: string | null }, quantity: number, position = 0, discount?: number) {
  const bill = await readReturnableBill(sale)
  const line = bill?.lines[position]
  if (!bill || !line) throw new Error('No such line')
  // Keeps the returned count as read, which processRefund compares with the stored one.
  const choices = [{ ...line, quantity, discount }]
  return { local_id: newLocalId(), sale, choices, amountCents: refundAmountCents(bill, choices) }
}

const stockOf = async (id: number) => (await contents()).products.find(({ server_id }) => server_id === id)

/** Rice for 1,000, bought with 10 % off, is exchanged on a bill for this much soap. */
async function sellWithExchange(quantity: number, discount_amount = 0) {
  // The customer really paid 900 for this rice, while the token lets goods for 1,000 be taken. Ten
  // soaps then leave nothing to pay and are worth 900 in a refund. Fifteen less a discount of 50
  // add 450 in new money, which makes 1,350.
  const first = await sell({ items: [rice(1, 1000)], discount_amount: 100 })
  const { token_id, amount } = await generateExchangeToken(await choose(first, 1))
  const back = { ...rice(1, -amount), item_code: 'EXCH-RETURN', exchange_token_id: token_id }
  return sell({
    items: [soap(quantity), { ...back, exchange_original_bill: String(first.sale_number) }],
    discount_amount,
  })
}

/**
 * Returns a function because the table below is built before beforeEach has opened the shop and
 * the register.
 */
const selling = (bill: SalePayload) => () => sell(bill)
const split = [
  { method: 'cash', amount: 400 },
  { method: 'credit_sale', amount: 600 },
]

// Columns are the bill, the units and deduction chosen, the amount paid back and the cash that
// leaves the drawer, which is the whole amount unless given. For both discounts, 400 − 12.50 −
// 38.75 = 348.75, and a quarter of it rounds to 87.19. Half of the split bill pays 500, of which
// 400 in 1,000 is cash, so 200. A deduction replaces the bill's own discount only when it is
// larger: 200 gives 800, but 1 still gives 900.
test.each<[string, () => ReturnType<typeof sell>, [quantity: number, discount?: number], number, number?]>([
  ['a line discount', selling({ items: [soap(3, { discount_amount: 30 })] }), [1], 90],
  ['a bill discount', selling({ items: [soap(4), rice(1, 600)], discount_amount: 100 }), [4], 360],
  ['both', selling({ items: [soap(4, { discount_amount: 12.5 })], discount_amount: 38.75 }), [1], 87.19],
  ['tax', selling({ items: [soap(2)], tax_amount: 36 }), [1], 118],
  ['weighed goods', selling({ items: [rice(0.755, 333)] }), [0.25], 83.25],
  ['a quick item', selling({ items: [quick, soap(1)] }), [1], 25.5],
  ['a split payment', selling({ items: [soap(10)], payments: split }), [5], 500, 200],
  ['a card', selling({ items: [soap(1)], payment_method: 'card' }), [1], 100, 0],
  ['a deduction', selling({ items: [soap(10)], discount_amount: 100 }), [10, 200], 800],
  ['a deduction below the bill’s own', selling({ items: [soap(10)], discount_amount: 100 }), [10, 1], 900],
  ['nothing paid back', selling({ items: [soap(1)] }), [1, 100], 0],
  ['an even exchange', () => sellWithExchange(10), [10], 900],
  ['an exchange and a discount', () => sellWithExchange(15, 50), [15], 1350],
])(
  '%s: question, receipt, drawer and server get one figure',
  async (_, sold, [quantity, discount], amount, cash = amount) => {
    const request = await choose(await sold(), quantity, 0, discount)
    const before = (await getSessionSummary())?.expectedBalance ?? Number.NaN
    const refund = await processRefund(request)

    const { tables, outbox } = await contents()
    const receipt = tables.find(({ local_id }) => local_id === `${refund.id}-receipt`) ?? {}
    // The records queued for the server, in outbox order; the refund's receipt is the last sale
    // among them.
    const sent = (entity: string) =>
      outbox.filter(one => one.entity === entity && one.action === 'create').map(one => Object(one.data))
    // Adds up the payments as the printed receipt lists them, so a split refund must still sum to
    // the whole.
    const printed = paymentRows(receipt, 0).reduce((sum, part) => sum + part.amount, 0)
    const figures = [
      toRupees(request.amountCents),
      refund.amount,
      printed,
      sent('refund')[0].amount,
      0 - sent('sales').at(-1).total_amount,
    ]
    // The receipt's total is subtracted from 0 rather than negated, because toEqual tells -0 from
    // 0 and one case pays nothing.
    expect(figures).toEqual(figures.map(() => amount))
    // Sums up the register from the queued sales alone, to show that the server can reach the same
    // balance as this device.
    const onServer = summarizeRegister(
      { register_number: cash_register_id, opening_balance: 5000 },
      { sales: sent('sales') },
    )
    for (const drawer of [await getSessionSummary(), onServer])
      expect(drawer).toMatchObject({
        refundAmount: amount,
        expectedBalance: toRupees(toCents(before - cash)),
      })
  },
)

test('a bill that comes back piece by piece pays exactly its total, and then nothing more', async () => {
  await fill({ products: [row('product', 7, { stock: 10, average_cost: 60, barcode_sticker_count: 50 })] })
  const sale = await sell({ items: [soap(3)], discount_amount: 100 })
  const amounts = []
  // Chooses anew for each piece, as an earlier request would carry an outdated returned count and
  // be refused.
  for (let piece = 0; piece < 3; piece++) amounts.push((await processRefund(await choose(sale, 1))).amount)
  // The bill came to 200. Rounded running totals are 66.67, 133.33 and 200.00, and each piece pays
  // the step between them, so no cent is lost or added.
  expect(amounts).toEqual([66.67, 66.66, 66.67])
  // The 50 stickers still waiting for other pieces survive the returns.
  expect(await stockOf(7)).toMatchObject({ stock: 10, average_cost: 60, barcode_sticker_count: 50 })
  expect((await readReturnableBill(sale))?.sale).toMatchObject({
    is_refund: true,
    notes: expect.stringContaining('1 × Soap'),
  })
  // The third piece completed the line, so nothing is left for a fourth.
  await expect(processRefund(await choose(sale, 1))).rejects.toThrow('Item "Soap" has already been refunded')
})

test.each([{ customer_phone: '0771234567' }, { employee_id: 4, employee_name: 'Kamala' }])(
  'what comes back is taken off the debt of whoever the bill names: %o',
  async debtor => {
    // Sold on credit, so the bill is among those that name a debtor.
    const sale = await sell({ items: [soap(1)], payment_method: 'credit_sale', ...debtor })
    const { id } = await processRefund(await choose(sale, 1))
    const { tables } = await contents()
    expect(tables.find(({ local_id }) => local_id === `${id}-receipt`)).toMatchObject(debtor)
  },
)

test('a taxed bill that comes back leaves neither profit nor loss', async () => {
  const sale = await sell({ items: [soap(4, { cost_price: 60 })], discount_amount: 40, tax_amount: 90 })
  for (const quantity of [1, 3]) await processRefund(await choose(sale, quantity))
  const sales = (await contents()).tables.filter(({ table }) => table === 'sales')
  // The sale earned 360 − 240 = 120, without its tax. One piece pays back 112.50 with 22.50 tax in
  // it and returns goods for 60, so its profit is -112.50 + 22.50 + 60 = -30; three pieces give
  // -90, and the sum is 0. Sorting compares texts, hence -30 before -90.
  expect(sales.map(({ gross_profit }) => gross_profit).sort()).toEqual([-30, -90, 120])
})

test('reports take off the tax that a refund pays back, also of a bill sold long before', async () => {
  // Registered first, so that the real clock returns even if the test fails while time is faked.
  onTestFinished(() => void vi.useRealTimers())
  const taxed = { items: [soap(1), soap(2)], tax_amount: 100 }
  // Fakes only Date and leaves timers running, so asynchronous work that waits on them is not
  // stalled.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 40 * 86_400_000 })
  const old = await sell(taxed)
  vi.useRealTimers()
  const today = formatBusinessDateYmd()
  const taxAfter = async (sale: typeof old, position: number) => {
    // The first line has one piece and the second two, so position + 1 takes back a whole line.
    await processRefund(await choose(sale, position + 1, position))
    return (await readReport({ start: today, end: today })).totalTax
  }
  // The awaits run in order, so the second figure includes the first refund. One of three equal
  // soaps carries a third of the tax of 100, written in cents as 33_33.
  expect([await taxAfter(old, 0), await taxAfter(old, 1)]).toEqual([-33_33, 0])
  const sale = await sell(taxed)
  // This bill was sold today, so its own tax counts too: 100 − 33.33 = 66.67.
  expect([await taxAfter(sale, 0), await taxAfter(sale, 1)]).toEqual([66_67, 0])
})

test('goods whose cost became known after they were sold take back the profit that they brought', async () => {
  await fill({ products: [row('product', 7, { stock: 10, average_cost: 0, cost_price: 0 })] })
  const sale = await sell({ items: [soap(1)] })
  await fill({ products: [row('product', 7, { stock: 9, average_cost: 60 })] })
  await processRefund(await choose(sale, 1))
  const { tables } = await contents()
  const profits = tables.filter(({ table }) => table === 'sales').map(({ gross_profit }) => gross_profit)
  // Sold at an unknown cost of 0, the soap earned 100, and the refund takes off the same 100. With
  // today's cost of 60 it would take off only 40 and leave profit on goods that are back.
  expect(profits.sort()).toEqual([-100, 100])
})

test('of two lines of one product, each comes back by itself', async () => {
  const sale = await sell({ items: [soap(1), soap(1, { unit_price: 80 })] })
  // Takes the second line first: a match by product alone would find the first one and pay 100.
  expect(await processRefund(await choose(sale, 1, 1))).toMatchObject({ amount: 80 })
  expect(await processRefund(await choose(sale, 1, 0))).toMatchObject({ amount: 100 })
})

test('of two lines of one product, each comes back by itself after an edit of the bill too', async () => {
  const sale = await sell({ items: [soap(1)] })
  await updateSale(sale.local_id, { items: [soap(1), soap(1, { unit_price: 80 })] })
  const [first, second] = (await readReturnableBill(sale))?.lines ?? []
  // Checks the prices and not their order. Sorted as texts, 100 comes before 80.
  expect([first?.line.unit_price, second?.line.unit_price].sort()).toEqual([100, 80])
})

const ways = { refund: processRefund, exchange: generateExchangeToken }

// Of 3 sold, the first way takes the given quantity and the second asks for it again from an older
// view. The message depends on what is left: none after 3, while after 1 two remain and only the
// changed count gives it away.
test.each([
  ['refund', 'refund', 3, 'already been refunded'],
  ['refund', 'refund', 1, 'Sale line changed'],
  ['refund', 'exchange', 2, 'Invalid exchange return quantity'],
  ['exchange', 'refund', 1, 'refunded or exchanged'],
  ['exchange', 'exchange', 1, 'refunded or exchanged'],
] as const)(
  'a %s pressed twice counts once, and an %s of %i in another window is told',
  async (first, second, quantity, told) => {
    const sale = await sell({ items: [soap(3)] })
    // Both views are read before anything is stored, like two windows open on one bill.
    const [one, other] = [await choose(sale, quantity), await choose(sale, quantity)]
    // The same request twice at once, with one local_id, must be stored once.
    await Promise.all([ways[first](one), ways[first](one)])
    const before = await contents()
    await expect(ways[second](other)).rejects.toThrow(told)
    // A refused return leaves every table and the outbox as they were.
    expect(await contents()).toEqual(before)
    // Selling 3 leaves 7, and the goods come back once although the request was sent twice.
    expect(await stockOf(7)).toMatchObject({ stock: 7 + quantity })
  },
)

test('what came back before an edit cannot come back again after it', async () => {
  const sale = await sell({ items: [soap(3)] })
  const token = await generateExchangeToken(await choose(sale, 2))
  // The lookup accepts a number typed without its first character and in lower case.
  expect(await getExchangeTokenByTokenNumber(token.token_number.slice(1).toLowerCase())).toMatchObject({
    amount: 200,
  })
  // The edit sends the line without ids, yet the 2 pieces already back must still count against
  // it. Only 1 is left, so asking for 2 is refused.
  await updateSale(sale.local_id, { items: [soap(3)] })
  await expect(processRefund(await choose(sale, 2))).rejects.toThrow('already been refunded')
})

/**
 * Marked unresolved and without a product id, which makes the whole bill wait.
 */
const honey = { ...rice(1, 50), product_id: null, source_product_id: 'new', _local_product_unresolved: true }

test.each([
  ['sale', () => sell({ items: [soap(1), honey] })],
  ['edit', async () => updateSale((await sell({ items: [soap(1)] })).local_id, { items: [soap(1), honey] })],
])('nothing comes back from a bill whose %s waits for a new product', async (_, sold) => {
  // Chooses the soap, whose product is known: another line that waits is enough to refuse it.
  const request = await choose(await sold(), 1)
  await expect(processRefund(request)).rejects.toThrow('a new product that the server does not know yet')
})

test.each(['refund', 'exchange'] as const)(
  'goods that the shop has deleted since come back for money: %s',
  async way => {
    const sale = await sell({ items: [soap(2)] })
    // Keeps the product's key and adds deleted_at, so the row is still there but counts as
    // deleted.
    await fill({
      products: [{ ...(await stockOf(7)), pk: 'product:7', deleted_at: new Date().toISOString() }],
    })
    const request = await choose(sale, 2)
    const { amount } = await (way === 'refund' ? processRefund(request) : generateExchangeToken(request))
    expect(amount).toBe(200)
    // The money is paid back in full, but no stock movement is written for a product that is gone.
    expect((await contents()).stock_movements.filter(({ movement_type }) => movement_type === 'in')).toEqual(
      [],
    )
  },
)

test('a token with an odd line has texts that the till can draw', () => {
  const row = {
    pk: 'exchange_tokens:1',
    table: 'exchange_tokens',
    products: [{ product_name: { a: 1 }, quantity: 1 }],
  }
  // A name that is an object becomes null, while the quantity beside it is kept.
  expect(toExchangeToken(row).products).toEqual([{ product_name: null, quantity: 1 }])
})
