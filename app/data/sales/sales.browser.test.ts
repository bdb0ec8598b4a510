/*
 * Runs sales and their edits against the real stores of the browser and checks what is left there:
 * bills, lines, stock, the outbox and the cash that each drawer should hold. Every test starts
 * from a newly opened shop with 10 pieces of soap and 5 of rice, which cost 60 and 100 each. Most
 * tests create the same bill of 300 and then edit it, often at a second drawer. The expected sums
 * follow from these few figures, so a change to the shared goods or bill shifts the results of
 * many tests.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { onAppEvent } from '../../foundation/events'
import { contents, expectAllOrNothing, fill, row } from '../../storage/commits/testing'
import { deleteByPk, getById } from '../../storage/reads/queries'
import { closeRegister } from '../registers/closeRegister'
import { getAllOpenRegisters, getRegisterHistory } from '../registers/currentSession'
import { openRegister } from '../registers/openRegister'
import { getSessionSummary } from '../registers/summary'
import { createSale } from './createSale'
import { getLocalSaleById } from './saleLines'
import { openShop, syncedLine, syncedSale } from './testing'
import { updateSale } from './updateSale'

const soap = { product_id: 7, item_code: 'S1', product_name: 'Soap', quantity: 3, unit_price: 100 }
const rice = { product_id: 8, item_code: 'R1', product_name: 'Rice', quantity: 1, unit_price: 150 }
/**
 * Three pieces of soap at 100 make 300. With 500 paid and 200 given back, a drawer that takes the
 * bill in cash gains 300.
 */
const bill = {
  _local_id: 'bill-1',
  sale_number: 'AB12CD',
  items: [soap],
  paid_amount: 500,
  change_amount: 200,
}

beforeEach(openShop)

/**
 * The figures come in the order in which the products are stored: soap, then rice, then a product
 * that a test has added.
 */
async function stock() {
  return (await contents()).products.map(product => product.stock)
}

// Both calls carry the same local id, so the second must find the first one's sale. Taken twice,
// the soap would stand at 4 instead of 7. The cost is 3 x 60 = 180, which leaves a profit of 120.
test('a sale is costed, stored with its lines and queued; from two windows at once it is one sale', async () => {
  const relayed = vi.fn()
  const stop = onAppEvent('changeCommitted', relayed)
  const [first, second] = await Promise.all([createSale(bill), createSale(bill)])
  stop()
  expect([first.local_id, second.local_id]).toEqual(['bill-1', 'bill-1'])
  expect(relayed).not.toHaveBeenCalled()
  expect(await stock()).toEqual([7, 5])

  const { tables, outbox } = await contents()
  // One row is the sale and the other its single line.
  expect(tables).toHaveLength(2)
  expect(outbox).toHaveLength(1)
  expect(outbox[0]?.data).toMatchObject({
    cashier_id: 6,
    cashier_name: 'amal',
    total_amount: 300,
    total_cost: 180,
    gross_profit: 120,
    change_amount: 200,
    items: [{ local_id: 'bill-1-item-0', stock_before: 10, stock_after: 7 }],
  })
})

// The first call already takes the stock, 3 of soap and 1 of the local product, although nothing
// is queued. The second call has the same local id and now names product 8, yet rice stays at 5
// and the local product at 3.
test('a sale with a product that the server does not know waits, and is released without taking stock twice', async () => {
  const local = row('product', 0, {
    pk: 'product:local:new',
    server_id: null,
    id: null,
    local_id: 'new',
    stock: 4,
  })
  await fill({ products: [local] })
  const items = [
    soap,
    { ...rice, product_id: null, source_product_id: 'new', _local_product_unresolved: true },
  ]
  expect(await createSale({ ...bill, items })).toMatchObject({ _server_sync_held: true })
  expect((await contents()).outbox).toEqual([])

  const released = await createSale({ ...bill, items: [soap, { ...rice, product_id: 8 }] })
  expect(released._server_sync_held).toBe(false)
  expect((await contents()).outbox).toHaveLength(1)
  expect(await stock()).toEqual([7, 5, 3])
})

// The cases are a user scope of another branch, a register of another branch and a product that is
// not stored. The whole contents are compared, so even a half-written row or a queued change would
// show.
test.each([
  [{ _scope: { id: 6, business_id: 1, branch_id: 3 } }, 'Reopen POS before saving'],
  [{ _registerSession: { business_id: 1, branch_id: 3 } }, 'register belongs to another'],
  [{ items: [{ ...soap, product_id: 99 }] }, 'Product S1 is unavailable locally'],
])('a sale that does not belong here is refused and leaves nothing: %j', async (fields, refusal) => {
  const before = await contents()
  await expect(createSale({ ...bill, ...fields })).rejects.toThrow(refusal)
  expect(await contents()).toEqual(before)
})

// The old bill sold soap at a cost of 40, while the product costs 60 today. The return must use
// 40: rice at 100 less 40 gives a total cost of 60, where today's cost would give 40.
test('exchanged goods come back at what they cost on their own bill', async () => {
  await fill({
    tables: [
      syncedSale(5, { sale_number: 'OLD' }),
      syncedLine(50, 5, { sale_number: 'OLD', quantity: 2, cost_price: 40, line_cost: 80 }),
      row('exchange_tokens', 9, {
        token_id: 'T1',
        amount: 100,
        status: 'pending',
        original_bill_number: 'OLD',
      }),
    ],
  })
  const back = {
    item_code: 'EXCH-RETURN',
    product_id: 7,
    quantity: 1,
    unit_price: 100,
    line_total: 100,
    exchange_token_id: 'T1',
  }
  const sale = await createSale({ ...bill, items: [rice, back] })
  expect(sale.items[1]).toMatchObject({ line_total: -100, cost_price: 40, line_cost: 40, line_profit: -60 })
  expect(sale).toMatchObject({ total_amount: 50, total_cost: 60, is_exchange: true })
})

// Soap comes to 100 - 10 = 90 and rice to 150, and the 5 off the bill leaves 235. The discounts
// add up to 15 and the costs to 60 + 100 = 160. The line with quantity 0 is dropped.
test('an edited bill has its new lines and sums, whole or not at all, and moves no stock', async () => {
  await createSale(bill)
  const edit = {
    items: [{ ...soap, quantity: 1, discount_amount: 10 }, rice, { ...rice, quantity: 0 }],
    discount_amount: 5,
    payments: [{ method: 'card', amount: 235 }],
    is_edited_sale: true,
  }
  // The bill is found by its number even with a leading # and in small letters.
  await expectAllOrNothing(() => updateSale('#ab12cd', edit), 10)

  const expected = { total_amount: 235, discount_amount: 15, total_cost: 160, payment_method: 'card' }
  const sale = await getLocalSaleById('bill-1')
  expect(sale).toMatchObject(expected)
  expect(sale?.items.map(line => [line.product_id, line.line_total])).toEqual(
    expect.arrayContaining([
      [7, 90],
      [8, 150],
    ]),
  )
  expect(sale?.items).toHaveLength(2)
  // Soap went from 3 pieces to 1 and rice was added, but the stock is still what the first sale
  // left.
  expect(await stock()).toEqual([7, 5])

  // The queued creation keeps its old total of 300 and the edit follows as a change of its own. It
  // has no entity id yet, so the local id has to tie the two together.
  const [create, update] = (await contents()).outbox
  expect(create?.data).toMatchObject({ total_amount: 300 })
  expect(update).toMatchObject({ action: 'update', entity_id: null, local_id: 'bill-1' })
  expect(update?.data).toMatchObject({ ...expected, sale_number: 'AB12CD', items: [{}, {}] })
})

/**
 * Has no product id. At 400 it outweighs the 300 of soap and turns the bill into -100.
 */
const handedIn = { item_code: 'EXCH-RETURN', product_name: 'Lamp', quantity: 1, unit_price: 400 }

// The first drawer keeps its 1000 + 300. The other one moves by the new total less 300: 500 + 200
// = 700, 500 - 100 = 400, and 500 - 400 = 100 for the bill of -100. The payment says 0, so the
// difference has to come from the totals.
test.each([
  ['more', [{ ...soap, quantity: 5 }], 700],
  ['less', [{ ...soap, quantity: 2 }], 400],
  ['less than nothing', [soap, handedIn], 100],
])('a bill that comes to %s at another drawer leaves neither of them short', async (_, items, inOther) => {
  const own = await openRegister({ openingCash: 1000 })
  const other = await openRegister({ openingCash: 500, cashierId: 99 })
  await createSale({ ...bill, _registerSession: own })
  const edit = { items, payments: [{ method: 'cash', amount: 0 }] }
  await updateSale('bill-1', { ...edit, _commit_id: 'edit', _registerSession: other })
  const drawers = await Promise.all((await getAllOpenRegisters()).map(getSessionSummary))
  const inHand = drawers.map(drawer => [drawer?.openingBalance, drawer?.expectedBalance])
  // Keyed by opening balance, so the order in which the open registers are listed does not matter.
  expect(Object.fromEntries(inHand)).toEqual({ 1000: 1300, 500: inOther })
})

// The bill grows from 300 to 500. The closed drawer must still agree with the 1300 counted in it,
// so the 200 appears there as a cash-out and raises the open drawer from 500 to 700.
test('a bill that is edited after the close of its drawer leaves its money in the other one', async () => {
  const own = await openRegister({ openingCash: 1000 })
  const other = await openRegister({ openingCash: 500, cashierId: 99 })
  await createSale({ ...bill, _registerSession: own })
  await closeRegister({ register: own, countedCash: 1300 })
  const edit = { items: [{ ...soap, quantity: 5 }], payments: [{ method: 'cash', amount: 0 }] }
  await updateSale('bill-1', { ...edit, _commit_id: 'edit', _registerSession: other })
  const closed = (await getRegisterHistory()).find(({ status }) => status === 'closed')
  expect(closed).toMatchObject({ expected_balance: 1300, difference: 0, cash_outs: [{ amount: 200 }] })
  const [open] = await getAllOpenRegisters()
  expect(await getSessionSummary(open)).toMatchObject({ openingBalance: 500, expectedBalance: 700 })
})

// The bill is now 400. The first drawer has 1000 + 300 + 60 = 1360, and the 40 that names the
// other register brings that one to 540.
test('an edit that is paid in part at another drawer leaves neither of them short', async () => {
  const own = await openRegister({ openingCash: 1000 })
  const other = await openRegister({ openingCash: 500, cashierId: 99 })
  await createSale({ ...bill, _registerSession: own })
  const part = { method: 'cash', amount: 40, local_id: 'part', register_number: other.register_number }
  const payments = [{ method: 'cash', amount: 300, is_earlier: true }, part, { method: 'cash', amount: 60 }]
  const edit = { items: [{ ...soap, quantity: 4 }], payments, _commit_id: 'edit', _registerSession: own }
  // The same commit id is sent twice, and the second time must not move any money again.
  for (const _time of [1, 2]) await updateSale('bill-1', edit)
  const drawers = await Promise.all((await getAllOpenRegisters()).map(getSessionSummary))
  // A plain sort compares numbers as text, which puts 1360 before 540.
  expect(drawers.map(drawer => drawer?.expectedBalance).sort()).toEqual([1360, 540])
})

/**
 * The 300 already paid for the bill, with the method it should have been booked under.
 */
const earlier = (method: string) => ({ method, amount: 300, is_earlier: true })
/**
 * What five pieces of soap cost beyond the first three.
 */
const more = (method: string) => ({ method, amount: 200 })

// Each row gives the method booked first, the new quantity, the corrected payments and the cash
// expected in the first and the second drawer. If the 300 was really cash, it belongs to the first
// drawer, which ends at 1300; otherwise that one stays at 1000. The second drawer takes or gives
// only the cash difference: with 2 pieces the bill drops to 200, so it pays out 100 and ends at
// 400, but nothing when the earlier payment was by card.
test.each([
  ['card', 3, [earlier('cash')], 1300, 500],
  ['card', 5, [earlier('cash'), more('cash')], 1300, 700],
  ['card', 5, [earlier('cash'), more('card')], 1300, 500],
  ['card', 2, [earlier('cash')], 1300, 400],
  ['cash', 3, [earlier('card')], 1000, 500],
  ['cash', 5, [earlier('card'), more('cash')], 1000, 700],
  ['cash', 5, [earlier('card'), more('card')], 1000, 500],
  ['cash', 2, [earlier('card')], 1000, 500],
  ['cash', 3, [{ method: 'credit_sale', amount: 300 }], 1000, 500],
])(
  'a payment booked wrongly as %s is put right at another drawer, where only the difference moves: %i, %j',
  async (booked, quantity, payments, inOwn, inOther) => {
    const own = await openRegister({ openingCash: 1000 })
    const other = await openRegister({ openingCash: 500, cashierId: 99 })
    await createSale({ ...bill, payment_method: booked, _registerSession: own })
    const edit = { items: [{ ...soap, quantity }], payments, _commit_id: 'edit', _registerSession: other }
    // One that waited for its products comes a second time.
    for (const _time of [1, 2]) await updateSale('bill-1', edit)
    const drawers = await Promise.all((await getAllOpenRegisters()).map(getSessionSummary))
    const inHand = drawers.map(drawer => [drawer?.openingBalance, drawer?.expectedBalance])
    expect(Object.fromEntries(inHand)).toEqual({ 1000: inOwn, 500: inOther })
  },
)

// The stored order says cash, but the payment of the edit decides. Cash raises the drawer to 1100,
// while a card payment is counted among the card sales and leaves it at 1000.
test.each([
  ['cash', { cashIn: 100, expectedBalance: 1100 }],
  ['card', { totalCardSales: 100, paymentMethodsBreakdown: { card: 100 }, expectedBalance: 1000 }],
])(
  'what is paid by %s for an online order, which no drawer sold, lies where it is paid',
  async (method, drawer) => {
    const register = await openRegister({ openingCash: 1000 })
    await fill({ tables: [syncedSale(5, { payment_method: 'cash' }), syncedLine(50, 5)] })
    const edit = { items: [{ ...soap, quantity: 1 }], payments: [{ method, amount: 100 }] }
    await updateSale(5, { ...edit, _commit_id: 'edit', _registerSession: register })
    expect(await getSessionSummary()).toMatchObject(drawer)
  },
)

// Four pieces make 400, less 10 on the line, less the kept 20 on the bill, plus the kept tax of 5:
// 375. The discount shown is 10 + 20 = 30.
test('an edit of the lines alone keeps discount and payment of the bill', async () => {
  await createSale({ ...bill, discount_amount: 20, tax_amount: 5, payment_method: 'card' })
  const edited = await updateSale('bill-1', { items: [{ ...soap, quantity: 4, discount_amount: 10 }] })
  expect(edited).toMatchObject({
    total_amount: 375,
    discount_amount: 30,
    payment_method: 'card',
    paid_amount: 500,
  })
})

// Giving the stored sale a server id and deleting the charge's row imitates a server copy without
// the charge.
test('a charge that the server left out of its copy is put back', async () => {
  const sale = await createSale({
    ...bill,
    items: [soap, { item_code: 'CHARGE', quantity: 1, unit_price: 20 }],
  })
  const charge = 'sale_items:local:bill-1-item-1'
  const stored = (await contents()).tables.find(row => row.pk === sale.pk)
  await fill({ tables: [{ ...stored, server_id: 44 }] })
  await deleteByPk('tables', charge)
  // Nothing here can await the repair, so the row is polled for. It must come back under the
  // sale's server id.
  await expect.poll(() => getById('tables', charge), { timeout: 5_000 }).toMatchObject({ sale_id: 44 })
})

// Leaving the items out and sending an empty list marked to be preserved must mean the same. The
// queued change then carries neither items nor payments, and the stored line is not marked as
// deleted.
test.each([{}, { _preserve_items: true, items: [] }])(
  'a customer is attached without touching lines: %j',
  async how => {
    await fill({ tables: [syncedSale(5, { payment_method: 'card' }), syncedLine(50, 5)] })
    await updateSale(5, { customer_id: 3, customer_name: 'Nimal', ...how })
    const { tables, outbox } = await contents()
    expect(tables.find(row => row.pk === 'sale_items:50')).not.toHaveProperty('deleted_at')
    expect(tables.find(row => row.pk === 'sales:5')).toMatchObject({
      customer_name: 'Nimal',
      payment_method: 'card',
    })
    expect(outbox[0]).toMatchObject({ entity_id: 5, data: { customer_id: 3, sale_number: 'N5' } })
    expect(outbox[0]?.data).not.toHaveProperty('items')
    expect(outbox[0]?.data).not.toHaveProperty('payments')
  },
)

// The deferred edit is recalculated here, 3 x 100 = 300, but leaves the outbox empty. The sale is
// found by its server id with a prefix, and the two refusals tell a bill of another branch from an
// unknown one.
test('an edit that has to wait is stored here only, and a bill of another branch is not edited', async () => {
  await fill({ tables: [syncedSale(5), syncedSale(6, { branch_id: 3 })] })
  const edit = { items: [soap], _defer_server_sync: true }
  expect(await updateSale('sale-5', edit)).toMatchObject({ _server_sync_held: true, total_amount: 300 })
  expect((await contents()).outbox).toEqual([])
  await expect(updateSale(6, edit)).rejects.toThrow('Sale belongs to another business or branch')
  await expect(updateSale('nowhere', edit)).rejects.toThrow('Sale not found')
})
