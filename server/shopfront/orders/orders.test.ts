/*
 * Plays shop orders through the HTTP interface, from placing and correcting them to confirming,
 * completing and cancelling, and checks what is left in bills, stock, tokens and drawers. Each
 * test opens a shop of its own, in which ask speaks for the shopper, manage and move for the shop,
 * and push for a till; stored and stockOf read the result. The sums rest on one set of prices: a
 * soap is 150, delivery 300 and packing 50, so one soap comes to 500 and three to 800. Ten soaps
 * are in stock at the start.
 */
import { expect, test } from 'vitest'
import { hire } from '../../accounts/testing'
import { writeRecords } from '../../records/write'
import { sale } from '../../sync/push/testing'
import { openOnlineShop, orderOf } from '../testing'

/**
 * Opens a shop that shows one product, Soap, whose id is soap. The list is fetched anew at each
 * call, so that move acts on the newest order of that moment.
 */
async function shopWithSoap() {
  const shop = await openOnlineShop()
  const orders = async () => (await shop.manage('GET', 'orders')).body
  const move = async (status: string, by = shop.owner) =>
    shop.manage('PATCH', `orders/${(await orders())[0].id}/status`, { status }, by)
  return { ...shop, soap: await shop.show(), orders, move }
}

// Each refused order departs from the shop's data in one way: the price, the delivery terms, a
// product not on show, one of another business, no stock, or a negative quantity.
test('an order is priced from our own rows, and refused where the shopper saw something else', async () => {
  const { ask, show, soap, addProduct, orders } = await shopWithSoap()
  const hidden = await addProduct({ product_name: 'Secret' })
  const soldOut = await show({ product_name: 'Tea', initial_stock: 0 })
  const foreign = await (await openOnlineShop()).show()
  const refused: [object, RegExp][] = [
    [
      orderOf(soap, 1, { items: [{ product_id: soap, unit_price: 1, quantity: 1 }] }),
      /^The price of Soap has/,
    ],
    [orderOf(soap, 1, { delivery_charge: 0 }), /terms have changed/],
    [orderOf(soap, 1, { delivery_option_id: null, delivery_charge: 0 }), /terms have changed/],
    [orderOf(hidden, 1), /^As seen is no longer available/],
    [orderOf(foreign, 1), /^As seen is no longer available/],
    [orderOf(soldOut, 1), /^Tea is out of stock/],
    [orderOf(soap, -1), /quantity/],
  ]
  for (const [order, reason] of refused) expect((await ask('/orders', order)).body.detail).toMatch(reason)
  // No refusal leaves an order behind, and none uses up a number, as the next one gets 1.
  expect(await orders()).toEqual([])

  // Ten soaps make 1500, at which delivery is free; 50 for packing remain. A customer token that
  // is no longer valid does not stop the order.
  const atThreshold = orderOf(soap, 10, { delivery_charge: 0, notes: 'Ring twice', customer_token: 'ended' })
  expect((await ask('/orders/whatsapp', atThreshold)).body).toEqual({ order_number: 1, total: 1550 })
  expect(await orders()).toMatchObject([{ notes: '📱 WhatsApp Order\nRing twice', item_count: 10 }])
})

test('however many orders wait, each is listed, who has waited longest comes first, and a search finds him', async () => {
  const { ask, soap, manage, server, businessId } = await shopWithSoap()
  await ask('/orders', orderOf(soap, 1, { customer_name: 'Nimal Perera', customer_phone: '077 123 4567' }))
  // Copies the first order 259 times with other numbers, and replaces name and phone in each copy.
  await server.database.query(
    `insert into shop_orders (business_id, order_number, order_source, agreed)
     select business_id, number, order_source, agreed || '{"customer_name": "Saman", "customer_phone": "+94722222222"}'
       from shop_orders, generate_series(2, 260) as number where business_id = $1`,
    [businessId],
  )
  const numbers = async (query: string) =>
    (await manage('GET', `orders?${query}`)).body.map((order: { order_number: number }) => order.order_number)
  // Without a status the newest come first; among pending orders the one that has waited longest
  // does.
  expect(await numbers('limit=2')).toEqual([260, 259])
  expect(await numbers('limit=2&status=pending')).toEqual([1, 2])
  expect(await numbers('limit=400')).toHaveLength(260)
  // The third search reads +94 77 1234: the country's code and the spaces go, and 771234 is part
  // of 0771234567. A single 1 does not find order 10 or 21, as an order's number is compared
  // whole.
  for (const search of ['nimal p', '0771234', '%2B94 77 1234', '%231', '1'])
    expect(await numbers(`search=${search}`)).toEqual([1])
  // All 259 copies match, as 722222222 is part of +94722222222, and the newest is returned.
  expect(await numbers('limit=1&search=0722222222')).toEqual([260])
})

test('sent twice is one order, confirmed twice one bill, and cancelling puts all back once', async () => {
  const { ask, soap, orders, move, stored, stockOf, push } = await shopWithSoap()
  const order = orderOf(soap, 3)
  // All three carry the same order and run at once; the lock on the shop's row lets one place it,
  // and the others find it by its key.
  const answers = await Promise.all([1, 2, 3].map(() => ask('/orders', order)))
  expect(answers.map(({ body }) => body)).toEqual(Array(3).fill({ order_number: 1, total: 800 }))
  expect(await orders()).toHaveLength(1)
  expect((await move('completed')).status).toBe(409)
  // The price changes after the order was placed, and the bill below still counts 150 for each
  // soap.
  await push([{ entity: 'product', action: 'update', entity_id: soap, data: { selling_price: 999 } }])

  const [first, second] = await Promise.all([move('confirmed'), move('confirmed')])
  expect(second.body).toEqual(first.body)
  expect(await stored('sales')).toMatchObject([
    { id: first.body.fulfillment.sale_id, total_amount: 800, total_cost: 300, cash_register_id: null },
  ])
  // sort compares numbers as text, which is why 50 stands last.
  expect((await stored('sale_items')).map(line => line.line_total).sort()).toEqual([300, 450, 50])
  expect(await stored('sale_payments')).toMatchObject([{ method: 'cash on delivery', amount: 800 }])
  expect(await stockOf(soap)).toBe(7)

  await Promise.all([move('cancelled'), move('cancelled')])
  expect(await stockOf(soap)).toBe(10)
  for (const kind of ['sales', 'sale_items', 'sale_payments'] as const) expect(await stored(kind)).toEqual([])
  expect((await move('confirmed')).status).toBe(409)
})

test('the bill of a confirmed order is taken back only by somebody who may refund', async () => {
  const { ask, soap, orders, move, stored, server, businessId, branchId } = await shopWithSoap()
  const clerk = await hire(server, businessId, branchId, 'cashier')
  const member = (await stored('business_users')).find(({ user_id }) => user_id === clerk.person.id)
  // Leaves the cashier without a single permission; the member row is looked up because
  // permissions hang on its id and not on the person's.
  await writeRecords(server.database, businessId, records =>
    records.update('user_permissions', { business_id: businessId, id: Number(member?.id) }, { items: [] }),
  )
  const cancel = async () => {
    const path = `/api/v1/shopfront-manage/orders/${(await orders())[0].id}/status`
    return (await clerk.call('PATCH', path, { status: 'cancelled' })).status
  }
  await ask('/orders', orderOf(soap, 1))
  // A pending order has no bill, so that nothing has to be refunded and the clerk may cancel it.
  expect(await cancel()).toBe(200)
  await ask('/orders', orderOf(soap, 1))
  await move('confirmed')
  expect(await cancel()).toBe(403)
  expect(await stored('sales')).toHaveLength(1)
})

/** A confirmed order, whose soap somebody brings back for a token. */
async function shopWithToken() {
  const shop = await shopWithSoap()
  const { ask, soap, move, stored, push, server, businessId, branchId } = shop
  await ask('/orders', orderOf(soap, 1))
  await move('confirmed', await hire(server, businessId, branchId, 'cashier'))
  const [bill] = await stored('sales')
  const products = [{ product_id: soap, quantity: 1, line_total: 150 }]
  const data = { token_id: 'T1', sale_id: bill?.id, amount: 150, products }
  await push([{ entity: 'exchange_token', action: 'create', local_id: 'token', data }])
  return { ...shop, bill }
}

test('the goods of an order pay for others once it is completed', async () => {
  const { bill, move, stored } = await shopWithToken()
  expect(await stored('exchange_tokens')).toMatchObject([{ sale_id: null }])
  expect(bill).toMatchObject({ is_undelivered: true })
  await move('completed')
  expect(await stored('sales')).toMatchObject([{ is_undelivered: false }])
  // Completing counts as payment, so that the token now names the bill and 150 in cash.
  expect(await stored('exchange_tokens')).toMatchObject([{ sale_id: bill?.id, paid_by: { cash: 150 } }])
})

test('or once a drawer has taken the money for it, whatever an edit says of its bill', async () => {
  const { bill, stored, push } = await shopWithToken()
  const tokenAfter = async (data: object) => {
    await push([{ entity: 'sales', action: 'update', entity_id: bill?.id, data: { ...data } }])
    return (await stored('exchange_tokens'))[0]
  }
  // An edit can claim another total or cash, but without an entry in a drawer the token goes on
  // waiting.
  for (const edit of [{ gross_profit: 1 }, { total_amount: 501 }, { payment_method: 'cash' }])
    expect(await tokenAfter(edit)).toMatchObject({ sale_id: null })
  // The reason with the bill's number is what ties the entry to the bill, and 501 is the total
  // after the edits above.
  const cash_ins = [{ reason: `Edited bill #${bill?.sale_number}`, amount: 501 }]
  const drawer = { register_number: '7', opening_balance: 0, cash_ins }
  await push([{ entity: 'cash_register', action: 'create', local_id: 'drawer', data: drawer }])
  expect(await tokenAfter({ payment_method: 'cash' })).toMatchObject({ sale_id: bill?.id })
})

test("a till's edit of the bill that comes after the order was cancelled does not bring goods back twice", async () => {
  const { ask, soap, move, stored, stockOf, push } = await shopWithSoap()
  await ask('/orders', orderOf(soap, 3))
  await move('confirmed')
  const [bill] = await stored('sales')
  await move('cancelled')
  const items = [{ product_id: soap, quantity: 1, local_id: 'edited' }]
  // The till has lowered 3 soaps to 1, and so sends 2 back to the stock, unaware that the
  // cancellation has returned all 3.
  const edit = { items, moved_stock: { [soap]: -2 } }
  const back = { product_id: soap, movement_type: 'in', quantity: 2 }
  for (const _ of ['sent', 'sent again'])
    await push([
      {
        entity: 'sales',
        action: 'update',
        entity_id: bill?.id,
        client_timestamp: '2026-01-02T03:04:05Z',
        data: edit,
      },
      { entity: 'stock_movement', action: 'create', local_id: 'back', data: back },
    ])
  // A stock of 12 would mean that the 2 came back on top of the 3.
  expect(await stockOf(soap)).toBe(10)
})

test('who heard no answer corrects his order by sending it again, until the shop has taken it up', async () => {
  const { ask, soap, orders, move, manage, push } = await shopWithSoap()
  const order = orderOf(soap, 3)
  const resend = async (fields: object) => (await ask('/orders', { ...order, ...fields })).body
  const detail = async () => (await manage('GET', `orders/${(await orders())[0].id}`)).body
  await ask('/orders', order)
  // The option that the order was placed with no longer exists, so the shopper has to take
  // another.
  await manage('PATCH', 'settings', { delivery_options: [{ id: 'pickup', name: 'Pickup', charge: 0 }] })
  const pickup = { delivery_option_id: 'pickup', delivery_charge: 0 }
  expect(await resend({ ...pickup, customer_address: 'Hill Street 9' })).toEqual({
    order_number: 1,
    total: 500,
  })

  await push([{ entity: 'product', action: 'update', entity_id: soap, data: { selling_price: 999 } }])
  // The soap costs 999 by now, but prices agreed once hold for a pending order that is sent again.
  expect(await resend({ ...pickup, customer_phone: '0719999999' })).toEqual({ order_number: 1, total: 500 })
  expect(await detail()).toMatchObject({ customer_phone: '0719999999', delivery_option_name: 'Pickup' })
  await move('confirmed')
  expect(await resend({ customer_name: 'Late' })).toEqual({ order_number: 1, total: 500 })
  expect(await detail()).toMatchObject({ customer_name: 'Nimal', total: 500 })

  const fate = async () => (await ask('/orders/fate', order)).body
  expect(await fate()).toMatchObject({ placed: { order_number: 1, items: [{ quantity: 3 }] } })
  await move('cancelled')
  // A cancelled order counts as not placed; undefined is left out of the JSON, which gives an
  // empty object.
  expect(await fate()).toEqual({})
  // What a cancelled order agreed on no longer holds, so the shop's price must be 150 again for
  // the next order to pass.
  await push([{ entity: 'product', action: 'update', entity_id: soap, data: { selling_price: 150 } }])
  // The cancelled order has given up its key, so that the same one places a second order.
  expect(await resend(pickup)).toEqual({ order_number: 2, total: 500 })
})

test('an order that a till has made larger, to be paid with its goods, can be cancelled', async () => {
  const { ask, soap, move, stored, push } = await shopWithSoap()
  await ask('/orders', orderOf(soap, 1))
  await move('confirmed')
  const [bill] = await stored('sales')
  // The till adds 150 to the total and leaves the payment at cash on delivery: 650 is more than
  // the 500 agreed, but no money has come in.
  const data = {
    is_edited_sale: true,
    total_amount: Number(bill?.total_amount) + 150,
    original_bill_data: { payment_method: bill?.payment_method, total_amount: bill?.total_amount },
  }
  await push([{ entity: 'sales', action: 'update', entity_id: bill?.id, data }])
  expect(await move('cancelled')).toMatchObject({ status: 200 })
})

test('the bill of an order without a payment method is not taken for cash', async () => {
  const { ask, soap, manage, move, stored } = await shopWithSoap()
  await manage('PATCH', 'settings', { payment_options: [] })
  await ask('/orders', orderOf(soap, 1, { payment_method: null }))
  await move('confirmed')
  expect(await stored('sales')).toMatchObject([{ payment_method: 'online order' }])
  expect(await stored('sale_payments')).toMatchObject([{ method: 'online order', amount: 500 }])
})

test.each([
  ['cash', 'in cash'],
  ['card', 'by card'],
])(
  'an order that was paid by %s at a till is not cancelled: it has to be refunded there',
  async (payment_method, way) => {
    const { ask, soap, move, stored, stockOf, push } = await shopWithSoap()
    await ask('/orders', orderOf(soap, 2))
    await move('confirmed')
    const [bill] = await stored('sales')
    // No drawer has an entry for this edit, so the refusal rests on the bill's own method, which
    // is not the agreed one.
    const data = { payment_method, is_edited_sale: true }
    await push([{ entity: 'sales', action: 'update', entity_id: bill?.id, data }])
    expect((await move('cancelled')).body.detail).toContain(`was paid ${way} at a till`)

    const line = (await stored('sale_items')).find(({ product_id }) => product_id === soap)
    const refundOne = (local_id: string) =>
      push([
        { entity: 'refund', action: 'create', local_id, data: { sale_id: bill?.id, amount: 150 } },
        {
          entity: 'refund_item',
          action: 'create',
          local_id: `${local_id}-item-0`,
          data: { local_refund_id: local_id, sale_item_id: line?.id, product_id: soap, quantity: 1 },
        },
      ])
    await refundOne('first')
    expect((await move('cancelled')).body.detail).toContain('has refunds')
    await refundOne('second')
    // Taken after both refunds, so that the comparison shows what the cancellation alone does.
    const stock = await stockOf(soap)
    expect((await move('cancelled')).status).toBe(200)
    // Its charges stay sold, and nothing comes back twice.
    expect([(await stored('sales')).length, await stockOf(soap)]).toEqual([1, stock])
  },
)

test('nor is one that was paid at a till as it was agreed, until the drawer has given the money back', async () => {
  const { ask, soap, move, stored, push } = await shopWithSoap()
  await ask('/orders', orderOf(soap, 1))
  await move('confirmed')
  const [bill] = await stored('sales')
  const { payment_method, total_amount } = Object(bill)
  // The terms before and after the edit are equal, so the bill itself shows no payment; the
  // drawer's entry does.
  const edit = { is_edited_sale: true, original_bill_data: { payment_method, total_amount } }
  await push([{ entity: 'sales', action: 'update', entity_id: bill?.id, data: edit }])
  const entry = { reason: `Edited bill #${bill?.sale_number}`, amount: 500 }
  const register = { register_number: '7', opening_balance: 0, cash_ins: [entry] }
  await push([{ entity: 'cash_register', action: 'create', local_id: 'drawer', data: register }])
  expect((await move('cancelled')).body.detail).toContain('was paid in cash at a till')
  // The same 500 leave the drawer again, and with 0 remaining nothing was paid at the till.
  const data = { cash_outs: [entry] }
  await push([{ entity: 'cash_register', action: 'update', local_id: 'drawer', data }])
  expect((await move('cancelled')).status).toBe(200)

  // A till without a network was paid for it meanwhile.
  const { conflicts } = await push([
    { entity: 'sales', action: 'update', entity_id: bill?.id, data: { payment_method: 'cash' } },
  ])
  expect(conflicts).toMatchObject([
    { message: expect.stringContaining(`Bill ${bill?.sale_number} was cancelled`) },
  ])
})

test('too little stock is refused by name, also when it is asked for in two lines', async () => {
  const { ask, soap, orders, move, stored, stockOf, push } = await shopWithSoap()
  const [line] = orderOf(soap, 6).items
  // Each line of 6 is within the stock of 10; only their sum of 12 is not. At 1800 the delivery is
  // free.
  await ask('/orders', orderOf(soap, 0, { items: [line, line], delivery_charge: 0 }))
  expect((await move('confirmed')).body.detail).toBe('Not enough stock of Soap: 12 ordered, 10 in stock.')
  expect([await stored('sales'), (await orders())[0].status]).toEqual([[], 'pending'])

  await push([
    { entity: 'product', action: 'update', entity_id: soap, data: { allow_sale_out_of_stock: true } },
  ])
  await move('confirmed')
  expect(await stockOf(soap)).toBe(-2)
})

test('goods of two branches make a bill in each, and a refunded bill is not cancelled', async () => {
  const { ask, show, soap, move, stored, stockOf, push, server, businessId, owner } = await shopWithSoap()
  const galle = await writeRecords(server.database, businessId, async records => {
    const [branch] = await records.createAll([{ kind: 'branches', business_id: businessId, is_active: true }])
    return branch?.id
  })
  const tea = await show({ product_name: 'Tea', branch_id: galle })
  await ask('/orders', orderOf(0, 0, { items: [...orderOf(soap, 1).items, ...orderOf(tea, 2).items] }))
  expect((await move('confirmed')).body.fulfillment.sale_number).toMatch(/^\w{6}, \w{6}$/)
  const bills = await stored('sales')
  // The first bill has the soap and both charges, 150 and 350; the second has two teas at 150 and
  // no charges.
  expect(bills).toMatchObject([{ total_amount: 500 }, { total_amount: 300, branch_id: galle }])

  const data = { branch_id: galle, sale_id: bills[1]?.id, products: [{ product_id: tea, quantity: 1 }] }
  await push([{ entity: 'exchange_token', action: 'create', local_id: 'token', data }])
  expect((await move('cancelled')).body.detail).toMatch(/has refunds/)
  // The tea's return holds up the whole order: the soap's bill stays too, and its stock remains 9.
  expect([await stockOf(soap), (await stored('sales')).length]).toEqual([9, 2])

  await ask('/orders', orderOf(tea, 1))
  // The branch is deleted between order and confirmation; the tea is then off the shop's list, and
  // its waiting order can no longer be billed.
  await owner.call('DELETE', `/api/v1/branches/branches/${galle}`)
  expect((await ask('/products')).body).toMatchObject({ products: [{ name: 'Soap' }], total: 1 })
  expect((await move('confirmed')).body.detail).toBe('Tea is no longer among your products.')
})

// The two numbers are the bills and the stock left after the order is cancelled at the end.
test.each([
  ['that a till has brought back', [0, 10]],
  ['that was delivered before', [0, 10]],
  ['that was edited at a till before', [1, 0]],
  ['whose goods have come back to a till', [1, 0]],
])('in a restored backup an order waits once more, and takes the bill %s', async (name, left) => {
  const { ask, soap, orders, move, stored, stockOf, push, branchId } = await shopWithSoap()
  await ask('/orders', orderOf(soap, 10, { delivery_charge: 0 }))
  const local_id = `shop-order-${(await orders())[0].id}-${branchId}`
  const first = { total_amount: 1550, payment_method: 'cash on delivery' }
  const edited = { payment_method: 'cash', is_edited_sale: true, original_bill_data: first }
  const terms = { ...first, payments: [], is_recovered: true, ...(name.includes('edited') && edited) }
  if (name.includes('delivered')) Object.assign(terms, { is_undelivered: false })
  await push([{ ...sale(soap, 10, terms), local_id }])
  if (name.includes('come back')) {
    const refund = { local_sale_id: local_id, amount: 1500 }
    const [line] = await stored('sale_items')
    const item = { local_refund_id: 'refund', sale_item_id: line?.id, product_id: soap, quantity: 10 }
    // The refund alone moves no stock, which is why 0 is expected at the end.
    await push([
      { entity: 'refund', action: 'create', local_id: 'refund', data: refund },
      { entity: 'refund_item', action: 'create', local_id: 'refund-item-0', data: item },
    ])
  }
  const stock = await stockOf(soap)

  const { fulfillment } = (await move('confirmed')).body
  const is_undelivered = !name.includes('delivered')
  expect(await stored('sales')).toMatchObject([{ id: fulfillment.sale_id, local_id, is_undelivered }])
  // The standing bill is taken for the order's, and its goods do not leave again.
  expect(await stockOf(soap)).toBe(stock)
  await move('cancelled')
  // A bill edited to cash blocks the cancellation, and one whose goods came back is passed over;
  // the other two are removed and return ten soaps.
  expect([(await stored('sales')).length, await stockOf(soap)]).toEqual(left)
})

// Each row changes one thing in a bill that would otherwise match the order's; the last one
// matches but is deleted.
test.each<[string, { price?: number; [field: string]: unknown }]>([
  ['of Rs. 1', { total_amount: 1 }],
  ['without its goods', { items: [] }],
  ['that nobody owes', { payment_method: 'credit_sale' }],
  ['paid in cash', { payment_method: 'cash' }],
  ['in a drawer', { cash_register_id: 'REG-1' }],
  ['with its goods for less', { price: 50 }],
  ['deleted since', {}],
])('a bill %s takes the place of none of an order, and stays', async (name, { price = 150, ...terms }) => {
  const { ask, soap, orders, move, stored, push, branchId } = await shopWithSoap()
  await ask('/orders', orderOf(soap, 4))
  const local_id = `shop-order-${(await orders())[0].id}-${branchId}`
  const items = [{ product_id: soap, quantity: 4, unit_price: price, line_total: 4 * price }]
  // Four soaps, 600, with 350 for charges; the row's own terms are spread last and override this.
  const made = { total_amount: 950, payment_method: 'cash on delivery', payments: [], items, ...terms }
  await push([{ ...sale(soap, 4, made), local_id }])
  if (name === 'deleted since') await push([{ entity: 'sales', action: 'delete', local_id }])
  const before = await stored('sales')
  await move('confirmed')
  // The other bill keeps its local id, and the order gets one of its own beside it, for 950.
  expect(await stored('sales')).toMatchObject([...before, { total_amount: 950 }])
  await move('cancelled')
  expect(await stored('sales')).toEqual(before)
})

test('an order is confirmed, and a bill made and edited, whose lines have ids that another bill took before', async () => {
  const { ask, soap, orders, move, stored, push, branchId } = await shopWithSoap()
  await ask('/orders', orderOf(soap, 1))
  // The first is the id that the first line of the order's bill would get; the other two are used
  // by the later bills.
  const taken = [`shop-order-${(await orders())[0].id}-${branchId}-item-0`, 'line-1', 'line-2']
  const linesNamed = (ids: string[]) => ids.map(local_id => ({ local_id, product_name: 'Air', quantity: 1 }))
  await push([sale(soap, 1, { total_amount: 0, items: linesNamed(taken) })])
  await move('confirmed')
  const bills = [1, 2].map(() => sale(soap, 1, { items: linesNamed(['line-1']) }))
  const edit = { entity: 'sales', action: 'update', local_id: bills[0]?.local_id } as const
  const { errors } = await push([...bills, { ...edit, data: { items: linesNamed(['line-2']) } }])
  expect(errors).toEqual([])
  const lines = await stored('sale_items')
  const sales = await stored('sales')
  // The first bill has three lines, the order's has soap, delivery and packing, and the last two
  // have one each, the edited one included.
  expect(sales.map(({ id }) => lines.filter(({ sale_id }) => sale_id === id).length)).toEqual([3, 3, 1, 1])
})

test('once a clock that ran a month ahead is right again, edits of two devices and new bills have true times', async () => {
  const { ask, soap, move, stored, push, server, businessId } = await shopWithSoap()
  // Moves the business's last change a month ahead, as a fast clock would have left it.
  await server.database.query(
    `update change_counters set last_time = now() + interval '1 month' where business_id = $1`,
    [businessId],
  )
  for (const [device, selling_price] of [
    ['office', 150],
    ['till-2', 160],
    ['office', 150],
  ] as const) {
    const client_timestamp = new Date().toISOString()
    const edit = { entity: 'product', action: 'update', entity_id: soap, data: { selling_price } } as const
    expect((await push([{ ...edit, client_timestamp }], { device })).conflicts).toEqual([])
    // Dates the stored edit of the price far ahead, so that the next edit, from the other device,
    // comes with an earlier time than the one it follows.
    await server.database.query(
      `update field_edits set edits = jsonb_set(edits, '{selling_price,at}', '"2999-01-01T00:00:00.000Z"')
        where business_id = $1`,
      [businessId],
    )
  }
  await ask('/orders', orderOf(soap, 1))
  await move('confirmed')
  const [bill] = await stored('sales')
  // The bill takes the present time and not the counter's month ahead.
  expect(Date.parse(String(bill?.created_at))).toBeLessThanOrEqual(Date.now())
})
