/*
 * Commits sales against two products and a pending exchange token, and checks stock, token and
 * outbox together. A sale takes its stock and uses its token once, whether it is sent at once,
 * repeated, or held and released later. A refusal leaves the stores as they were. The tests that
 * follow a sale over several commits pass the same lines again, and expect the later commit to
 * recognise what is already stored.
 */
import { beforeEach, expect, test } from 'vitest'
import { onAppEvent } from '../../foundation/events'
import { withoutOfflineDB } from '../testing'
import { commitLocalSale, type LocalSale } from './sale'
import { contents, expectAllOrNothing, fill, row, saleOf, shop, soldAt } from './testing'

const soap = row('product', 7, { stock: 10 })
const rice = row('product', 8, { stock: 1.2 })
const token = row('exchange_tokens', 30, { token_id: 'T1', amount: 100, status: 'pending' })
/**
 * Names product 7 but is no goods line: in the first test soap falls from 10 to 7 by the three
 * pieces sold, not to 6. Its total must cancel the token's amount of 100 exactly, and -99 is
 * refused below.
 */
const tokenLine = {
  exchange_token_id: 'T1',
  item_code: 'EXCH-RETURN',
  product_id: 7,
  quantity: 1,
  line_total: -100,
}

beforeEach(async () => {
  await withoutOfflineDB()
  await fill({ products: [soap, rice], tables: [token] })
})

async function stockOf(id: number) {
  return (await contents()).products.find(product => product.id === id)?.stock
}

test('a sale is stored whole or not at all, wherever it fails', async () => {
  const sale = saleOf([{ product_id: 7, quantity: 3 }, { product_id: 8, quantity: 0.4 }, tokenLine])
  await expectAllOrNothing(() => commitLocalSale(sale), 12)

  const { tables, products, outbox } = await contents()
  // Plain subtraction of 0.4 from 1.2 gives 0.7999999999999999, so this exact match also needs the
  // stock to be rounded.
  expect(products.map(product => product.stock)).toEqual([7, 0.8])
  expect(tables.find(row => row.pk === token.pk)).toMatchObject({
    status: 'completed',
    new_bill_number: 'A1',
  })
  expect(outbox.map(({ entity, action, status }) => [entity, action, status])).toEqual([
    ['exchange_token', 'update', 'pending'],
    ['sales', 'create', 'pending'],
  ])
})

test('lines of one product take their stock one after the other, and lines that are no goods take none', async () => {
  const charge = { item_code: 'CHARGE', product_id: 7, quantity: 1 }
  // The id given as text still means product 7, so the last line continues from the 7 that the
  // first one left.
  const committed = await commitLocalSale(
    saleOf([{ product_id: 7, quantity: 3 }, charge, { product_id: '7', quantity: 2 }]),
  )
  expect(committed.items.map(line => [line.stock_before, line.stock_after])).toEqual([
    [10, 7],
    [undefined, undefined],
    [7, 5],
  ])
  expect(await stockOf(7)).toBe(5)

  const [entry] = (await contents()).outbox
  const items = [
    { stock_before: 10, stock_after: 7, created_at: soldAt },
    { stock_before: null },
    { stock_before: 7, stock_after: 5 },
  ]
  expect(entry).toMatchObject({ created_at: soldAt, data: { created_at: soldAt, ...shop, items } })
})

test('committing a sale again books nothing, but puts back an entry that was lost', async () => {
  // Twelve lines take 6 of the 10 pieces. With more than ten of them, sorting by a key as text
  // would show, since "10" comes before "2".
  const sale = saleOf(
    Array.from({ length: 12 }, (_, index) => ({ product_id: 7, quantity: 0.5, unit_price: index })),
  )
  let announced = 0
  const stop = onAppEvent('outboxChange', () => announced++)
  await commitLocalSale(sale)
  const before = await contents()

  const again = await commitLocalSale(sale)
  expect(again).toMatchObject({ replay: true, products: [] })
  expect(again.items.map(line => line.unit_price)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11])
  expect(await contents()).toEqual(before)
  // The repeat wrote nothing, so it must not announce a change either.
  expect(announced).toBe(1)

  const { outbox } = before
  await withoutOfflineDB()
  // Everything is put back except the outbox, so the sale is known but its entry is gone. The next
  // commit must rebuild the entry with the same data and leave the stock at 4.
  await fill({ ...before, outbox: [] })
  await commitLocalSale(sale)
  expect((await contents()).outbox).toMatchObject([{ data: outbox[0]?.data }])
  expect(await stockOf(7)).toBe(4)
  stop()
})

test('a sale held for a new product takes its stock once, and goes out when it is released', async () => {
  const lines = [
    { product_id: 7, quantity: 3 },
    { product_id: 'new', item_code: 'N1', quantity: 1 },
  ]
  // Without a change nothing is queued, yet the stock of the known product is taken now. The line
  // of the unknown product does not stop a held sale.
  const held: LocalSale = {
    ...saleOf(lines, { _server_sync_hold: true, customer_due_before: 50 }),
    change: null,
  }
  await commitLocalSale(held)
  expect((await contents()).outbox).toEqual([])
  // Releasing does need the new product, which still has no record here.
  await expect(commitLocalSale(saleOf(lines))).rejects.toThrow('Product N1 is unavailable locally')

  // Meanwhile the product has moved to its server key, and the cart's line knows only its local id.
  await fill({ products: [row('product', 9, { local_id: 'new', stock: 5 })] })
  const released = await commitLocalSale(saleOf(lines, { customer_due_before: 650 }))
  // The sale keeps the 50 it was stored with; the 650 given at the release does not replace it.
  expect(released).toMatchObject({ replay: false, sale: { customer_due_before: 50 } })
  // Soap lost its 3 pieces when the sale was held and loses none now, while the new product gives
  // its single piece only at the release, from 5 to 4.
  expect([await stockOf(7), await stockOf(9)]).toEqual([7, 4])
  expect((await contents()).outbox).toHaveLength(1)
  expect((await commitLocalSale(saleOf(lines))).replay).toBe(true)
  expect(await stockOf(7)).toBe(7)
})

test('a held sale goes out although a product was deleted and its token used elsewhere meanwhile', async () => {
  const lines = [{ product_id: 7, quantity: 3 }, { product_id: 99, quantity: 1 }, tokenLine]
  await commitLocalSale({ ...saleOf(lines, { _server_sync_hold: true }), change: null })
  // Overwrites the token under the same key as used by bill B9. A fresh sale with such a token is
  // refused, but this one had already used it while held.
  await fill({ tables: [{ ...token, status: 'completed', new_bill_number: 'B9' }] })
  expect(await commitLocalSale(saleOf(lines))).toMatchObject({ isReleased: true })
  // The token's update waits for the release together with the sale, and goes out ahead of it.
  expect((await contents()).outbox.map(({ entity }) => entity)).toEqual(['exchange_token', 'sales'])
  expect(await stockOf(7)).toBe(7)
})

test.each([
  ['already been used', { status: 'completed', new_bill_number: 'B9' }, tokenLine],
  ['already been used or cancelled', { deleted_at: soldAt }, tokenLine],
  ['belongs to another branch', { branch_id: 3 }, tokenLine],
  ['are incomplete', {}, { ...tokenLine, line_total: -99 }],
  ['unavailable locally', {}, { ...tokenLine, exchange_token_id: 'T2' }],
])('a token that cannot pay stops the whole sale: %s', async (refusal, tokenFields, line) => {
  await fill({ tables: [{ ...token, ...tokenFields }] })
  const before = await contents()
  // The soap line comes before the bad token line, so unchanged contents show that its stock was
  // not taken either.
  const sale = saleOf([{ product_id: 7, quantity: 3 }, line])
  await expect(commitLocalSale(sale)).rejects.toThrow(refusal)
  expect(await contents()).toEqual(before)
})

test('a sale that the server knows is not queued again', async () => {
  // A server id on the sale means that no create is owed for it.
  await commitLocalSale(saleOf([{ product_id: 7, quantity: 1 }], { server_id: 44 }))
  expect((await contents()).outbox).toEqual([])
})
