/*
 * Lets goods of a sold bill come back by a refund, an exchange token or an edit of the bill,
 * mostly from two tills that do not know of each other. `ways` builds the changes for a refund or
 * an exchange, and a test pushes them after the bill, naming a second device where another till is
 * meant. The checks look at the conflicts that are told and at the marks and values that stay on
 * bills, lines and tokens.
 */
import { expect, test } from 'vitest'
import { unique } from '../../testing'
import { bringing, pushingShop, type Sent, sale } from './testing'

const create = (entity: string, data: Sent['data']): Sent => ({
  entity,
  action: 'create',
  local_id: unique(entity),
  data,
})

/**
 * Both ways tie the goods to the first line of the bill by local ids, so no test has to look up an
 * id of the server.
 */
const ways = {
  refund(bill: Sent, goods: object): Sent[] {
    const refund = create('refund', { local_sale_id: bill.local_id, amount: 150 })
    const ids = { local_refund_id: refund.local_id, local_sale_item_id: `${bill.local_id}-item-0` }
    // The refund stands before its item, because the item points at it by `local_refund_id`.
    // `goods` is spread last, so a test can name another line than the first.
    return [refund, create('refund_item', { ...ids, ...goods })]
  },
  exchange(bill: Sent, goods: object): Sent[] {
    const products = [{ sale_item_local_id: `${bill.local_id}-item-0`, ...goods }]
    return [create('exchange_token', { token_id: unique('EXCH'), local_sale_id: bill.local_id, products })]
  },
}

// After the first 2 of 3, one more makes 3, which is what was sold, and nobody is told. Two more
// make 4, and the second till gets a conflict.
test.each([
  ['refund', 'exchange', 1, false],
  ['refund', 'exchange', 2, true],
  ['exchange', 'refund', 2, true],
  ['exchange', 'exchange', 2, true],
] as const)(
  'of 3 sold, a %s of 2 and an %s of %i at another till: told %s',
  async (first, second, quantity, isTold) => {
    const { push, owner, place, addProduct } = await pushingShop()
    const product_id = await addProduct()
    const bill = sale(product_id, 3)
    await push([bill])
    const earlier = ways[first](bill, { product_id, quantity: 2 })
    await push(earlier)

    const later = ways[second](bill, { product_id, quantity })
    const answer = await push(later, { device: 'till-2' })
    // Taking back too much is no failure: the push succeeds, and the conflict tells of it.
    expect(answer.success).toBe(true)
    expect(answer.conflicts.map(({ message }) => message)).toEqual(
      isTold ? [expect.stringContaining('More of Soap')] : [],
    )
    // The first till's changes come again when too much may already be back. The repeat still
    // brings no conflict.
    expect((await push(earlier)).conflicts).toEqual([])
    // A till that did not hear the answer takes what it finds here for done, and would tell nobody.
    const items = later.map(change => ({ ...change, data: place }))
    const { body } = await owner.call('POST', '/api/v1/sync/push_ack_lookup', { items })
    // A change that brought a conflict is not reported as found. A refund with its item then has 1
    // match of 2, an exchange with its single token has 0 of 1.
    expect(body.matches).toHaveLength(later.length - (isTold ? 1 : 0))
  },
)

test('a till that fetches a bill before its history is here gets what came back of it, too', async () => {
  const { push, owner, businessId: business_id, addProduct } = await pushingShop()
  const product_id = await addProduct()
  const bill = sale(product_id, 3)
  await push([bill])
  const goods = { product_id, quantity: 1 }
  await push([...ways.refund(bill, goods), ...ways.exchange(bill, goods)])
  const records = [{ kind: 'sales', id: null, local_id: bill.local_id }]
  const { body } = await owner.call('POST', '/api/v1/sync/records', { business_id, records })
  // One bill was asked for by its local id. `toEqual` fixes the order of what comes along with it
  // as well.
  expect(body.rows.map(({ entity }: { entity: string }) => entity)).toEqual([
    ...['sales', 'sale_items', 'exchange_tokens', 'refunds', 'refund_items', 'products'],
  ])
})

test.each([
  ['refund', 'edit'],
  ['edit', 'refund'],
  ['exchange', 'edit'],
  ['edit', 'exchange'],
] as const)(
  'after a %s, the till that did not know of it and sends its %s is told',
  async (first, second) => {
    const { push, addProduct } = await pushingShop()
    const product_id = await addProduct()
    const bill = sale(product_id, 3)
    await push([bill])
    // The edit sends 2 pieces under a fresh local id, while the refund or the exchange names the
    // line of 3 as `-item-0`.
    const items = [{ local_id: unique('line'), product_id, quantity: 2, unit_price: 150 }]
    const changesOf = (way: typeof first): Sent[] =>
      way === 'edit'
        ? [{ ...bill, action: 'update', data: { items } }]
        : ways[way](bill, { product_id, quantity: 1 })

    expect((await push(changesOf(first))).conflicts).toEqual([])
    const { conflicts } = await push(changesOf(second), { device: 'till-2' })
    expect(conflicts).toMatchObject([{ message: expect.stringContaining('edited at one till while goods') }])
  },
)

test('a line is refunded once all of it came back, some before an edit and the rest after it', async () => {
  const { push, addProduct, stored } = await pushingShop()
  const product_id = await addProduct()
  const bill = sale(product_id, 3)
  await push([bill, ...ways.refund(bill, { product_id, quantity: 1 })])
  const local_id = unique('line')
  const items = [{ local_id, product_id, quantity: 2, unit_price: 150 }]
  await push([{ ...bill, action: 'update', data: { items } }], { device: 'till-2' })
  // The edited line has 2 pieces. The one that came back before the edit counts towards them, so
  // this second one completes the line and with it the bill.
  await push(ways.refund(bill, { local_sale_item_id: local_id, product_id, quantity: 1 }))
  expect(await stored('sale_items')).toContainEqual(expect.objectContaining({ local_id, is_refund: true }))
  expect(await stored('sales')).toMatchObject([{ is_refund: true }])
})

test('a sold line counts as exchanged once a token has taken its goods back, and no bill as refunded, whatever a device says', async () => {
  const { push, addProduct, stored } = await pushingShop()
  const product_id = await addProduct()
  const bill = sale(product_id, 3)
  const local_id = `${bill.local_id}-item-0`
  const mark = { is_exchange: true, exchange_token_id: 'made up' }
  const refunded = { is_refund: true, refund_id: 5 }
  await push([
    bill,
    { entity: 'sale_items', action: 'update', local_id, data: mark },
    { ...bill, action: 'update', data: refunded },
  ])
  expect((await stored('sales'))[0]).not.toHaveProperty('is_refund')
  expect((await stored('sale_items'))[0]).not.toHaveProperty('is_exchange')
  // A token for 1 of the 3 pieces is enough to mark the line, and the mark carries the token's own
  // `token_id` in place of the made-up one.
  const [token] = ways.exchange(bill, { product_id, quantity: 1 })
  await push(token ? [token] : [])
  const marked = { is_exchange: true, exchange_token_id: token?.data?.token_id }
  expect(await stored('sale_items')).toMatchObject([marked])
})

test('a token keeps its value; one that pays for a second bill stays with the first, and staff read both numbers', async () => {
  const { push, stored } = await pushingShop()
  const worth = { amount: 500, status: 'pending' }
  const token = create('exchange_token', {
    token_id: 'T1',
    token_number: '#ABC234',
    local_sale_id: 'coming',
    ...worth,
  })
  // The edit asks for 50,000, but the token stays at the 500 it was created with.
  await push([token, { ...token, action: 'update', data: { amount: 50_000 } }])
  expect(await stored('exchange_tokens')).toMatchObject([worth])
  const spend = (new_bill_number: string): Sent[] => [
    bringing('T1', new_bill_number),
    { ...token, action: 'update', data: { status: 'completed', new_bill_number } },
  ]
  // The token is sent again under the same `local_id`, which makes it a repeat and no second
  // token.
  await push([token, ...spend('first1')])
  const { conflicts } = await push(spend('later2'), { device: 'till-2' })
  // The message has to name the token, then the bill that has it, then the bill that came too
  // late.
  expect(conflicts).toMatchObject([{ message: expect.stringMatching(/#ABC234.*first1.*later2/) }])
  expect(await stored('exchange_tokens')).toMatchObject([{ new_bill_number: 'first1' }])
})
