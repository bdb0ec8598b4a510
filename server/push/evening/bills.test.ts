/*
 * Pushes bills, payments, vouchers, refunds and price changes into a test shop and checks which of
 * them the evening message tells of, and in what words. The table of cases hands each story to
 * expectTold together with the text it has to yield. The longer tests below it get a shop from
 * shopWithDrawer, push records themselves and read evening(), where an empty list means that
 * nothing was found. The position in day.afterNo separates one day from the next, so it has to be
 * set after the pushes of the earlier day are awaited and before those of the next. Several sums
 * rest on a bill of 85,000, which is what the cases expect of a sale that gives no total.
 */
import { expect, test } from 'vitest'
import { hire } from '../../accounts/testing'
import { type Sent, sale } from '../../sync/push/testing'
import { expectTold, inHours, type Shop, shopWithDrawer } from './testing'

/**
 * Its local_id is also the key under which the push gives back the real id, as new_ids.asha.
 */
const ASHA: Sent = {
  ...{ entity: 'customer', action: 'create', local_id: 'asha', data: { customer_name: 'Asha' } },
}

/** Its code, once somebody has bought it. */
async function buyVoucher({ owner, push }: Shop, amount: number, terms = {}, data = {}): Promise<string> {
  // The voucher is first made through the owner's API and then sold on bill V1, since a code that
  // exists is not yet one that somebody has paid for. A later case leaves out the second step on
  // purpose.
  const made = await owner.call('POST', '/api/v1/gift-vouchers/bulk', { quantity: 1, value: amount })
  const { code } = made.body.vouchers[0]
  // Spreading data last lets a caller replace the drawer or add a time, as the case of the expired
  // voucher does with REG-0.
  const paid = { total_amount: amount, payment_method: 'cash', cash_register_id: 'REG-1', ...data }
  const gift_voucher_sales = [{ code, amount, ...terms }]
  await push(sale(0, 1, { sale_number: 'V1', ...paid, items: [], gift_voucher_sales }))
  return code
}

/**
 * Takes the product first and the price second, so that a test can write a run of changes to one
 * product as price(1), price(900).
 */
const priceOf =
  (entity_id: number) =>
  (selling_price: number): Sent => ({
    entity: 'product',
    action: 'update',
    entity_id,
    data: { selling_price },
  })

async function sellAtOne({ sell, stored }: Shop) {
  // Takes the first stored product, so the shop should hold just the TV when this is called.
  const [tv] = await stored('products')
  const items = [{ product_id: tv?.id, product_name: 'TV', quantity: 1, unit_price: 1, line_total: 1 }]
  await sell('A1', { total_amount: 1, items })
}

// Each row holds the end of the test's title, the text that must be told, and the steps that lead
// to it. The steps run in a shop that expectTold passes in.
test.each<[string, string, (shop: Shop) => Promise<unknown>]>([
  [
    'a debt of somebody who was deleted',
    'Bill A1 on credit of somebody deleted',
    async ({ push, close, sell }) => {
      // Has no action yet, so that the create and the delete below go to the same customer by the
      // same local_id.
      const asha = { entity: 'customer', local_id: 'asha', data: { customer_name: 'Asha' } }
      const { new_ids } = await push({ ...asha, action: 'create' })
      await push({ ...asha, action: 'delete' })
      // The id comes from the earlier create, so the bill names a customer who did exist but is
      // deleted by the time it arrives.
      await sell('A1', { payment_method: 'credit_sale', customer_id: new_ids.asha })
      await close()
    },
  ],
  [
    'what is paid by a voucher that is worth less',
    'Rs. 84,900 · sent by',
    async shop => {
      // The voucher is worth 100 against a bill of 85,000, which leaves the 84,900 that is told.
      const gift_vouchers = [{ code: await buyVoucher(shop, 100), amount: 100 }]
      await shop.sell('A1', { payment_method: 'gift_voucher', gift_vouchers })
    },
  ],
  [
    'the same on bills that no device has given an id',
    'Rs. 84,901 · sent by',
    async shop => {
      // Both bills name this one voucher of 100. They come to 1 + 85,000 = 85,001, and its worth
      // may be counted once between them, which leaves 84,901.
      const code = await buyVoucher(shop, 100)
      for (const amount of [1, 85_000]) {
        const paid = { payment_method: 'gift_voucher', gift_vouchers: [{ code, amount }] }
        const bill = sale(0, 1, { total_amount: amount, items: [], ...paid })
        // Overwrites whatever id the bill has with undefined, so that the two bills cannot be told
        // apart by it.
        await shop.push({ ...bill, local_id: undefined })
      }
    },
  ],
  [
    'what a bill has not taken from its voucher, since it names too many others',
    'Rs. 84,999.99 · sent by',
    async shop => {
      // Together the two vouchers would pay for the whole bill, 0.01 + 84,999.99 = 85,000. The sum
      // told equals the second amount, so just the first voucher may count as taken from.
      const gift_vouchers = [
        { code: await buyVoucher(shop, 85_000), amount: 0.01 },
        { code: await buyVoucher(shop, 85_000), amount: 84_999.99 },
      ]
      // Fills the bill with 999 further voucher entries, which together with the first voucher
      // above make 1,000 and leave the second one beyond that.
      const gift_voucher_sales = Array(999).fill({ code: 'A' })
      await shop.sell('A1', { payment_method: 'gift_voucher', gift_vouchers, gift_voucher_sales })
    },
  ],
  [
    'what an edit says that a bill has taken from its voucher',
    'Rs. 84,999 · sent by',
    async shop => {
      // The voucher could pay for all of it, so its worth is not the point here. The bill took 1
      // from it when it was sold, and the edit then speaks of 85,000, which leaves 84,999 that was
      // never taken.
      const code = await buyVoucher(shop, 85_000)
      const paid = (amount: number) => ({
        ...{ total_amount: amount, payment_method: 'gift_voucher', gift_vouchers: [{ code, amount }] },
      })
      await shop.sell('A1', { ...paid(1), items: [] })
      // The last sale is the right one because buyVoucher has already stored its own bill V1
      // before A1. Cases without a voucher sale can take the first.
      const entity_id = (await shop.stored('sales')).at(-1)?.id
      await shop.push({ entity: 'sale', action: 'update', entity_id, data: paid(85_000) })
    },
  ],
  [
    'what is paid by a voucher that had expired',
    'Bill A1 paid by "gift voucher"',
    async shop => {
      // The voucher is good for one month and was sold 40 days ago, which is past its end however
      // long that month was.
      const terms = { expiry_unit: 'month', expiry_count: 1 }
      const longAgo = { cash_register_id: 'REG-0', created_at: inHours(-24 * 40) }
      // The drawer has to be open before the voucher is sold in it, hence 41 days ago against 40.
      await shop.open('REG-0', { opened_at: inHours(-24 * 41) })
      const code = await buyVoucher(shop, 85_000, terms, longAgo)
      const gift_vouchers = [{ code, amount: 85_000 }]
      await shop.sell('A1', { payment_method: 'gift_voucher', gift_vouchers })
    },
  ],
  [
    'a voucher that was sold for the money of other goods',
    'Paid by a voucher whose sale has not come',
    async ({ owner, sell }) => {
      // The voucher is made but does not go through buyVoucher, because its sale has to be the odd
      // bill A1 below.
      const made = await owner.call('POST', '/api/v1/gift-vouchers/bulk', { quantity: 1, value: 85_000 })
      const { code } = made.body.vouchers[0]
      const tv = { product_name: 'TV', quantity: 1, unit_price: 85_000, line_total: 85_000 }
      // Bill A1 names the code twice, as a voucher sold and on the line of the TV. Its 85,000 is
      // already the price of the TV, so nothing is left that could have paid for the voucher used
      // on A2.
      const sold = { gift_voucher_sales: [{ code, amount: 85_000 }] }
      await sell('A1', { ...sold, items: [{ ...tv, gift_voucher_code: code }] })
      await sell('A2', { payment_method: 'gift_voucher', gift_vouchers: [{ code, amount: 85_000 }] })
    },
  ],
  [
    'a debt that an opening balance takes away',
    'Rs. 85,000 · sent by',
    async ({ push, sell }) => {
      // The negative balance cancels the debt of the bill to the rupee, -85,000 + 85,000 = 0, so
      // the customer's balance alone would show nothing.
      const data = { customer_name: 'Asha', opening_balance: -85_000 }
      const { new_ids } = await push({ entity: 'customer', action: 'create', local_id: 'asha', data })
      await sell('A1', { payment_method: 'credit_sale', customer_id: new_ids.asha })
    },
  ],
  [
    'goods that an edit says it has put back',
    'Bill A1 with goods of Rs. 85,100 for Rs. 100',
    async ({ push, addProduct }) => {
      // The TV is worth 85,000 but the bill takes 100 for it, and the edit then swaps it for a
      // soap of 100.
      const tv = await addProduct({ selling_price: 85_000 })
      const paid = { total_amount: 100, payment_method: 'cash', cash_register_id: 'REG-1' }
      const line = { product_id: tv, quantity: 1, unit_price: 100, line_total: 100 }
      const bill = sale(tv, 1, { sale_number: 'A1', ...paid, items: [line] })
      await push(bill)
      const items = [
        { local_id: 'soap', product_name: 'Soap', quantity: 1, unit_price: 100, line_total: 100 },
      ]
      // Spreading the bill keeps its local_id, so the update reaches the same bill. The -1 claims
      // that the TV went back, yet no stock movement is pushed for it. The TV therefore still
      // counts, and with the soap the goods come to 85,000 + 100 = 85,100.
      await push({ ...bill, action: 'update', data: { items, moved_stock: { [tv]: -1 } } })
    },
  ],
  [
    'goods that an edit takes off a bill which has sold them at a lowered price',
    'Bill A1 with goods of Rs. 85,000 for Rs. 100',
    async ({ push, addProduct }) => {
      // Dated two days back so that the TV is not new. Lowering the price of one's own new goods
      // is let pass, as a test further down shows.
      const tv = await addProduct({ selling_price: 85_000, created_at: inHours(-48) })
      await push({ entity: 'product', action: 'update', entity_id: tv, data: { selling_price: 100 } })
      const paid = { total_amount: 100, payment_method: 'cash', cash_register_id: 'REG-1' }
      const line = { product_id: tv, quantity: 1, unit_price: 100, line_total: 100 }
      const bill = sale(tv, 1, {
        sale_number: 'A1',
        ...paid,
        items: [line, { product_id: 'new', quantity: 1 }],
      })
      await push(bill)
      // Emptying the bill must not hide the TV. It is still told at the 85,000 from before the
      // price was lowered, against the 100 that was paid.
      await push({ ...bill, action: 'update', data: { items: [] } })
    },
  ],
  [
    'goods for next to nothing that an edit calls refunded',
    'Bill A1 with goods of Rs. 85,000 for Rs. 100',
    async ({ push, addProduct }) => {
      const tv = await addProduct({ selling_price: 85_000 })
      // The line has a local_id so that the edit below speaks of this same line and changes
      // nothing in it but is_refund.
      const line = { local_id: 'tv', product_id: tv, quantity: 1, unit_price: 100, line_total: 100 }
      const paid = { total_amount: 100, payment_method: 'cash', cash_register_id: 'REG-1' }
      const bill = sale(tv, 1, { sale_number: 'A1', ...paid, items: [line] })
      await push(bill)
      await push({ ...bill, action: 'update', data: { items: [{ ...line, is_refund: true }] } })
    },
  ],
  [
    'a debt that an empty customer takes away',
    'Bill A1 on credit that nobody owes',
    ({ sell }) => sell('A1', { payment_method: 'credit_sale', customer_id: 0 }),
  ],
  [
    'somebody deleted who has bought on credit',
    'Saman who bought on credit',
    async ({ push, sell }) => {
      const saman = { entity: 'employee', local_id: 'saman', data: { full_name: 'Saman' } }
      const { new_ids } = await push({ ...saman, action: 'create' })
      // The sale comes before the deletion, the reverse of the first case. What is told here is
      // the deletion of somebody with a debt, not the bill.
      await sell('A1', { payment_method: 'credit_sale', employee_id: new_ids.saman })
      await push({ ...saman, action: 'delete' })
    },
  ],
  [
    'cash that an edit of another day brings onto a bill of no drawer',
    'Rs. 84,900 · sent by',
    async ({ push, sell, stored, day, lastNo }) => {
      await sell('A1', { cash_register_id: 'REG-9', total_amount: 100 })
      // Starts a new day after the bill of 100, so what is told is just the rise, 85,000 - 100 =
      // 84,900.
      day.afterNo = await lastNo()
      const data = { total_amount: 85_000 }
      await push({ entity: 'sale', action: 'update', entity_id: (await stored('sales'))[0]?.id, data })
    },
  ],
  [
    'what a payment into no account is raised by on another day',
    'Rs. 84,900 · sent by',
    async ({ push, day, lastNo }) => {
      const { new_ids } = await push(ASHA)
      // Kept apart from the action so that the create and the update on the next day share one
      // local_id.
      const payment = { entity: 'transactions', local_id: 'paid' }
      // No account with the local_id "none" is pushed in this case, so the payment points at
      // nothing that could show the money.
      const paid = { type: 'Income', status: 'Completed', date: inHours(0), to_account_local_id: 'none' }
      const data = { ...paid, customer_id: new_ids.asha, amount: 100 }
      await push({ ...payment, action: 'create', data })
      day.afterNo = await lastNo()
      await push({ ...payment, action: 'update', data: { amount: 85_000 } })
    },
  ],
  [
    'a payment that is raised on another day by a method that no drawer expects',
    'Rs. 85,000 · sent by',
    async ({ push, day, lastNo }) => {
      const { new_ids } = await push(ASHA)
      const payment = { entity: 'customer_payment', local_id: 'paid' }
      const paid = { customer_id: new_ids.asha, payment_method: 'Cash', cash_register_id: 'REG-1' }
      await push({ ...payment, action: 'create', data: { ...paid, amount: 100 } })
      day.afterNo = await lastNo()
      // The new method matters as much as the new amount. The 100 of the day before came by cash
      // and is not taken off, so the full 85,000 is told and not 84,900.
      await push({ ...payment, action: 'update', data: { amount: 85_000, payment_method: 'Goodwill' } })
    },
  ],
  [
    'a bill that an edit says was paid by a voucher that nobody has bought',
    'Rs. 85,000 · sent by',
    async ({ owner, push, sell, stored, day, lastNo }) => {
      // The voucher is made but no bill sells it, so it has a code and a value that nobody paid
      // for.
      const made = await owner.call('POST', '/api/v1/gift-vouchers/bulk', { quantity: 1, value: 85_000 })
      const gift_vouchers = [{ code: made.body.vouchers[0].code, amount: 85_000 }]
      await sell('A1')
      day.afterNo = await lastNo()
      const data = { payment_method: 'gift_voucher', gift_vouchers }
      await push({ entity: 'sale', action: 'update', entity_id: (await stored('sales'))[0]?.id, data })
    },
  ],
  [
    'the largest of what is wrong with a bill',
    'paid by "credit", which no drawer expects',
    async ({ pushAsOwner, sell }) => {
      const { new_ids } = await pushAsOwner(ASHA)
      // Several things are wrong at once: the method "credit", a part of 1 on credit, and a name
      // that does not belong to the customer's id. The message must pick the one that weighs most.
      const parts = { payment_method: 'credit', partial_payments: [{ method: 'credit_sale', amount: 1 }] }
      await sell('C1', { ...parts, customer_id: new_ids.asha, customer_name: 'Ben' })
    },
  ],
  [
    'goods of a rupee on each of very many bills',
    'Rs. 1,100 · sent by',
    ({ push }) => {
      // Each bill takes nothing and calls itself refunded, with goods of 0.01 × 100 = 1 on it. One
      // such bill is tiny, but 1,100 of them must add up to Rs. 1,100.
      const paid = { total_amount: 0, payments: [], status: 'refunded' }
      const items = [{ product_name: 'Rice', quantity: 0.01, unit_price: 100, line_total: 1 }]
      return push(...Array.from({ length: 1100 }, () => sale(0, 1, { ...paid, items })))
    },
  ],
  [
    'what is sold at a price that stood for a moment, before two people have changed it again and again',
    'TV sold at Rs. 1, now at Rs. 900',
    async shop => {
      const { server, businessId, branchId, by, addProduct, pushBy } = shop
      const mate = await hire(server, businessId, branchId, 'cashier')
      const price = priceOf(await addProduct({ product_name: 'TV', selling_price: 900 }))
      // Both changes go in one push, so the price of 1 stands for no more than a moment before 900
      // is back.
      await pushBy(by, price(1), price(900))
      // Makes 41 × 2 = 82 further changes, taken in turns by two people and beginning with the
      // mate. However long this history gets, it must not push out the short spell at 1.
      for (let turn = 0; turn < 41; turn++) await pushBy(turn % 2 ? by : mate, price(899), price(900))
      await sellAtOne(shop)
    },
  ],
  [
    'the same after a month, in which it was changed by a rupee',
    'with goods of Rs. 899 for Rs. 1',
    async shop => {
      const price = priceOf(await shop.addProduct({ product_name: 'TV', selling_price: 900 }))
      await shop.push(price(1), price(900), price(899), price(900))
      // Moves the ends of the first former price and the first price drop to an hour ago, in place
      // of waiting for a month. The date goes through JSON.stringify because jsonb_set needs a
      // JSON value, so the text must carry its quotes.
      await shop.server.database.query(
        `update products set data = jsonb_set(jsonb_set(data, '{former_prices,0,until}', $2), '{price_drops,0,known_until}', $2)
          where business_id = $1`,
        [shop.businessId, JSON.stringify(inHours(-1))],
      )
      await sellAtOne(shop)
    },
  ],
  [
    'what is sold at an earlier price, also once its bill was edited',
    'with TV at Rs. 500, now Rs. 900',
    async ({ addProduct, push, sell, stored, server, businessId }) => {
      const product_id = await addProduct({ product_name: 'TV', selling_price: 500 })
      await push(priceOf(product_id)(900))
      // Moves the end of the earlier price to a day ahead, so that 500 still counts as a price the
      // TV had when the bill is sold.
      await server.database.query(
        `update products set data = jsonb_set(data, '{former_prices,0,until}', $2) where business_id = $1`,
        [businessId, JSON.stringify(inHours(24))],
      )
      const tv = { product_id, product_name: 'TV', quantity: 1, unit_price: 500, line_total: 500 }
      await sell('A1', { total_amount: 500, items: [tv] })
      // The edit sells the same TV at the same 500 under a new line id. The line must still be
      // told after it has been replaced.
      const data = { total_amount: 500, items: [{ ...tv, local_id: 'anew' }] }
      await push({ entity: 'sale', action: 'update', entity_id: (await stored('sales'))[0]?.id, data })
    },
  ],
])('the evening names %s', (_, told, steal) => expectTold(told, steal))

// Has two days. The first holds honest refunds in mixed order and must stay silent, and the second
// holds one variation after another, whose messages are listed in full at the end.
test('goods that were paid back are told until they are in stock again, whatever the refund says of them', async () => {
  const { push, pushAsOwner, addProduct, evening, day, lastNo, stored } = await shopWithDrawer()
  const [tv, soap, radio] = [
    await addProduct({ product_name: 'TV', selling_price: 10_000 }),
    await addProduct(),
    await addProduct({ product_name: 'Radio' }),
  ]
  // A line without a product becomes a quick item, for which no stock can be returned. The entries
  // in more come last and can replace any of the others.
  const line = (
    local_id: string,
    product_id: number | null,
    unit_price: number,
    quantity = 1,
    more = {},
  ) => ({
    ...{ local_id, product_id, quantity, unit_price, line_total: unit_price * quantity },
    ...{ is_quick_item: !product_id, ...more },
  })
  const sell = (sale_number: string, ...items: ReturnType<typeof line>[]) => {
    const total_amount = items.reduce((sum, { line_total }) => sum + line_total, 0)
    return pushAsOwner(sale(0, 1, { sale_number, total_amount, payment_method: 'card', items }))
  }
  const create = (entity: string, local_id: string, data: object): Sent => ({
    ...{ entity, action: 'create', local_id, data: { ...data } },
  })
  const refund = (refund_number: string, amount: number) =>
    create('refund', refund_number, { refund_number, amount, payment_method: 'cash' })
  // The line_total of 10 is deliberately far from the real prices, since the worth of the goods
  // has to come from the bill's line and not from what the refund says.
  const item = (
    number: string,
    local_sale_item_id: string,
    product_id: number | null,
    quantity = 1,
    line_total = 10,
  ) =>
    create('refund_item', `${number}-${local_sale_item_id}`, {
      ...{ local_refund_id: number, local_sale_item_id, product_id, quantity, line_total },
    })
  // The notes name the refund or token, and that is how a movement is matched to it. They also
  // make up the local_id, so the same notes can be used for two products.
  const back = (notes: string, product_id: number, quantity = 1) =>
    create('stock_movement', `${notes} ${product_id}`, { product_id, movement_type: 'in', quantity, notes })
  await sell(
    'A',
    line('tv', tv, 10_000, 3),
    line('soap', soap, 150),
    line('wrap', null, 50, 1, { product_name: 'Wrapping' }),
    line('radio', radio, 150),
  )
  await pushAsOwner({ entity: 'product', action: 'delete', entity_id: radio })

  // What tills send, in whatever order it comes.
  await push(back('Refund #R1 - TV - Stock returned to inventory', tv), refund('R1', 10_300))
  // Just the TV gets a stock movement. The wrapping has no product and the radio is deleted, so
  // neither can be expected back on a shelf.
  await push(item('R1', 'tv', tv), item('R1', 'wrap', null), item('R1', 'radio', null))
  // The zero comes after the spread and replaces the 150 that line() worked out, which makes this
  // a free second soap on the same bill.
  const free = { ...line('free', soap, 150), line_total: 0, discount_amount: 150 }
  const items = [line('paid', soap, 150), free]
  await push(sale(0, 1, { sale_number: 'F', total_amount: 150, discount_amount: 150, items }))
  // A single movement of 2 covers both refund items of 1 below, the soap that was paid for and the
  // free one.
  await push(refund('R0', 150), back('Refund #R0', soap, 2))
  await push(item('R0', 'paid', soap, 1, 150), item('R0', 'free', soap, 1, 0))
  const products = [{ sale_item_local_id: 'tv', product_id: tv, quantity: 1, line_total: 10_000 }]
  const token = (token_number: string) =>
    create('exchange_token', token_number, { token_id: token_number, token_number, amount: 10_000, products })
  await push(token('#T1'), back('Exchange return - Token: #T1, Original Bill: A', tv))
  expect(await evening()).toEqual([])

  // From here on a second day is told, while the bills and refunds of the first remain as its
  // background.
  day.afterNo = await lastNo()
  await sell('B', line('cheap', tv, 1, 10))
  await push(
    item('R1', 'cheap', tv, 10),
    refund('R2', 10_000),
    item('R2', 'tv', soap),
    back('Refund #R2', soap),
  )
  // A delivery of a TV whose notes are later changed to name R2 must not pass for the returned TV.
  // R2 also names soap for a line that sold a TV, and it is the TV that is told as missing.
  const delivery = back('Delivery', tv)
  await pushAsOwner(delivery)
  await pushAsOwner({ ...delivery, action: 'update', data: { notes: 'Refund #R2' } })
  // R3 has no items and so covers goods of 0. R4 did put its soap back, but pays 10,000 for
  // something that was sold at 150.
  await push(refund('R3', 10_000), refund('R4', 10_000), item('R4', 'soap', soap), back('Refund #R4', soap))
  await push(
    token('#T2'),
    sale(0, 1, { sale_number: 'C', refund_original_sale_number: 'A', total_amount: -900, items: [] }),
  )
  await sell('T', line('sold', tv, 10_000))
  // The TV does come back into stock, so the reason left to tell is the sum: 15,000 paid back for
  // goods of 10,000.
  await push(refund('R6', 15_000), item('R6', 'sold', tv), back('Refund #R6', tv))
  // No shelf takes these back.
  await sell('V', line('card', null, 500, 1, { gift_voucher_code: 'GV-1' }))
  // One wrapping was sold and R1 has already taken it back. Two more make 3 returned against 1
  // sold, hence 2 too many.
  await push(refund('R5', 600), item('R5', 'card', null), item('R5', 'wrap', null, 2))
  // Both bills pay out 600 on the strength of R5, which can account for one of them. D uses it up
  // and E is told.
  for (const sale_number of ['D', 'E'])
    await push(sale(0, 1, { sale_number, refund_id: 'R5', total_amount: -600, items: [] }))
  // Nor does any line, or one that an edit has replaced.
  await push(refund('R7', 400), item('R7', '', radio, 2))
  // One repair of 300 is sold. The edit swaps its line for another with a new id after R8 has
  // refunded it, so R9 refunds the same repair a second time under that new id.
  const repair = (local_id: string) => line(local_id, null, 300, 1, { product_name: 'Repair' })
  await sell('W', repair('first'))
  await push(refund('R8', 300), item('R8', 'first', null))
  const entity_id = (await stored('sales')).find(({ sale_number }) => sale_number === 'W')?.id
  await push({ entity: 'sale', action: 'update', entity_id, data: { items: [repair('second')] } })
  await push(refund('R9', 300), item('R9', 'second', null))
  // Everything must arrive in one message. Its last part is cut at a comma followed by a space,
  // which leaves sums such as 10,000 whole.
  const [told, ...others] = await evening()
  expect(others).toEqual([])
  expect(told?.body.split(' · ').at(-1)?.split(', ')).toEqual([
    'Refund R1 for 10 × TV not back in stock',
    'Refund R2 for 1 × TV not back in stock',
    'Token #T2 for 1 × TV not back in stock',
    'Refund R3 for goods of Rs. 0',
    'Refund R4 for goods of Rs. 150',
    'Refund R6 for goods of Rs. 10,000',
    'Bill C with money back for no goods',
    'Bill E with money back for no goods',
    'Refund R5 for a gift voucher that stays good',
    'Refund R7 for goods of Rs. 0',
    'Refund R9 for 1 × Repair more than were sold',
    'Refund R5 for 2 × Wrapping more than were sold',
  ])
})

test('goods that an edit took off a bill count as back also where they came the evening before, and only once', async () => {
  const { push, addProduct, evening, day, lastNo } = await shopWithDrawer()
  const rice = await addProduct({ selling_price: 1000 })
  // The line id changes with the quantity, so each edit replaces the line rather than changing it.
  const paidFor = (quantity: number) => ({
    total_amount: 1000 * quantity,
    items: [
      {
        local_id: `${quantity} left`,
        product_id: rice,
        quantity,
        unit_price: 1000,
        line_total: 1000 * quantity,
      },
    ],
  })
  const bill = sale(rice, 3, { sale_number: 'A1', payment_method: 'card', ...paidFor(3) })
  await push(bill)
  // One bag is returned on the first day, before any edit has taken it off the bill. The notes tie
  // it to the number A1.
  const notes = 'Edited - Bill #A1 - Rice (removed from sale)'
  const data = { product_id: rice, movement_type: 'in', quantity: 1, notes }
  await push({ entity: 'stock_movement', action: 'create', local_id: 'back', data })
  const told = []
  // Each edit falls on a day of its own. Going from 3 to 2 is covered by the bag returned earlier,
  // so nothing is told. Going from 2 to 1 finds that bag already counted, and goods of 2,000 for
  // 1,000 are told.
  for (const quantity of [2, 1]) {
    day.afterNo = await lastNo()
    await push({ ...bill, action: 'update', data: { ...paidFor(quantity), moved_stock: { [rice]: -1 } } })
    told.push((await evening()).map(({ body }) => body.split(' · ').at(-1)))
  }
  expect(told).toEqual([[], ['Bill A1 with goods of Rs. 2,000 for Rs. 1,000']])
  // Nor for another bill of the same number.
  day.afterNo = await lastNo()
  // Shares the number A1 but is another bill by its local_id, so the returned bag may not count
  // for it.
  const other = { ...bill, local_id: 'other' }
  await push(other, { ...other, action: 'update', data: { ...paidFor(2), moved_stock: { [rice]: -1 } } })
  expect((await evening()).at(-1)?.body).toContain('with goods of Rs. 3,000 for Rs. 2,000')
})

test('whoever puts right the price of his own new goods has not lowered it', async () => {
  const { push, sell, evening } = await shopWithDrawer()
  const rice = { product_name: 'Rice', selling_price: 1000 }
  // The same person creates the product and corrects its price, which sets this apart from
  // lowering the price of goods that were already there.
  const { new_ids } = await push({ entity: 'product', action: 'create', local_id: 'rice', data: rice })
  const price = priceOf(Number(new_ids.rice))
  await push(price(100))
  const items = [{ product_id: new_ids.rice, quantity: 10, unit_price: 100, line_total: 1000 }]
  await sell('A1', { total_amount: 1000, items })
  await push(price(130))
  expect(await evening()).toEqual([])
})

test('a price that is low still is not told as raised, however often it was changed since', async () => {
  const { server, businessId, branchId, by, addProduct, pushBy, sell, evening } = await shopWithDrawer()
  const mate = await hire(server, businessId, branchId, 'cashier')
  const product_id = await addProduct({ product_name: 'TV', selling_price: 900 })
  const price = priceOf(product_id)
  // The TV falls from 900 to 500 and is then raised to 600, so 600 is both a raised price and
  // still a low one.
  await pushBy(by, price(500), price(600))
  for (let turn = 0; turn < 41; turn++) await pushBy(turn % 2 ? by : mate, price(599), price(600))
  // Sold at 600, which is the price after the last turn. Having once been cheaper or dearer must
  // not make such a sale worth telling.
  const items = [{ product_id, product_name: 'TV', quantity: 1, unit_price: 600, line_total: 600 }]
  await sell('A1', { total_amount: 600, items })
  expect(await evening()).toEqual([])
})

test('goods are paid back with their share of what was paid for the bill, whatever it calls itself', async () => {
  const { push, pushAsOwner, edit, evening } = await shopWithDrawer()
  const create = (entity: string, local_id: string, data: object): Sent => ({
    ...{ entity, action: 'create', local_id, data: { ...data } },
  })
  const repair = (local_id: string, price = 15_000) => ({
    ...{ local_id, product_name: local_id, is_quick_item: true, quantity: 1, unit_price: price },
    line_total: price,
  })
  // Uses the bill's number as its local_id too, so that tokens, edits and deletions can refer to
  // it by name.
  const sell = (local_id: string, total_amount: number, items: object[], more = {}) =>
    push({ ...sale(0, 1, { sale_number: local_id, total_amount, items, ...more }), local_id })
  const refund = async (local_sale_item_id: string, amount: number) => {
    const refund_number = `of ${local_sale_item_id}`
    await push(create('refund', refund_number, { refund_number, amount, payment_method: 'cash' }))
    // Claims the whole refund as the worth of the line, so the check has to find the real share
    // from the bill.
    const item = { local_refund_id: refund_number, local_sale_item_id, quantity: 1, line_total: amount }
    await push(create('refund_item', `item ${refund_number}`, item))
  }
  /** Sells something with this discount, and gives the line that hands it in. */
  const tokenOf = async (sale_item_local_id: string, discount_amount = 0) => {
    const id = `token of ${sale_item_local_id}`
    const sold = `bill of ${sale_item_local_id}`
    await sell(sold, 10_000 - discount_amount, [repair(sale_item_local_id, 10_000)], { discount_amount })
    const products = [{ sale_item_local_id, quantity: 1, line_total: 10_000 }]
    // Keeps the price and the money apart: with a discount of 5,000 the amount is 10,000 while
    // 5,000 was paid.
    const paid = { amount: 10_000, paid_amount: 10_000 - discount_amount }
    await push(create('exchange_token', id, { token_id: id, local_sale_id: sold, ...paid, products }))
    return { exchange_token_id: id, is_exchange_return: true, line_total: -10_000 }
  }
  // The watch costs 15,000, and 5,000 in money plus the phone's 10,000 pay for it in full. Its
  // refund of 15,000 is therefore right, although the bill's total is just 5,000, and stays right
  // once the bill is deleted.
  await sell('A', 5000, [repair('watch'), await tokenOf('phone')], { is_exchange: true })
  await refund('watch', 15_000)
  await pushAsOwner({ entity: 'sale', action: 'delete', local_id: 'A' })
  // Half of the 30,000 was paid, so each thing goes back for 7,500 and not for its price of
  // 15,000.
  await sell('B', 15_000, [repair('lamp'), repair('fan')], { discount_amount: 15_000 })
  await refund('lamp', 7500)
  // The lines come to -10,000 + 2,000 = -8,000. The pan was bought at half its price, and half of
  // that is the 4,000 paid out here.
  await sell('C', -4000, [await tokenOf('pan', 5000), repair('lid', 2000)])
  expect(await evening()).toEqual([])

  await refund('fan', 15_000)
  // Calls itself an exchange but has no returned line that would make up the difference, so the
  // clock is worth the 100 that was paid.
  await sell('D', 100, [repair('clock')], { discount_amount: 14_900, is_exchange: true })
  await refund('clock', 15_000)
  await sell('E', 15_000, [repair('radio')])
  await refund('radio', 15_000)
  // Comes after the refund, which was right until then. The bill now says 100, so the refund has
  // to be judged anew.
  await edit('E', 100)
  // The same lines as bill C but with 8,000 paid out, which is 4,000 more than half the price
  // allows.
  await sell('F', -8000, [await tokenOf('pot', 5000), repair('cover', 2000)])
  const told = (await evening()).flatMap(({ body }) => body.split(' · ').at(-1)?.split(', '))
  expect(told).toEqual([
    'Bill F which pays out Rs. 4,000 too much',
    'Refund of clock for goods of Rs. 100',
    'Refund of radio for goods of Rs. 100',
    'Refund of fan for goods of Rs. 7,500',
  ])
})
