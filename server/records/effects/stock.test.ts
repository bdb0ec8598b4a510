/*
 * Pushes stock movements, sales and edited bills to a test shop and checks what the server makes
 * of them: the stock, the average cost, and whether goods that went out are listed as removed. The
 * later tests mostly act as a cashier without rights, whose wording passes a removal off as
 * something else. Such a movement is accepted without an error, but its category, cost and notes
 * are stored as the server sees them.
 */
import { expect, test } from 'vitest'
import { hire } from '../../accounts/testing'
import { pushingShop, type Sent, sale } from '../../sync/push/testing'
import { unique } from '../../testing'

// Ten pieces at 100 are there, and another device has booked ten at 200 that this one has not heard of.
test.each([
  { name: 'a delivery', booked: { cost: 90 }, average: 120 },
  { name: 'free goods', booked: { cost: 0 }, average: 75 },
  { name: 'partly free goods', booked: { cost: 90, paid_quantity: 10 }, average: 97.5 },
  { name: 'goods that keep it', booked: { cost: 90, preserve_product_average: true }, average: 150 },
  { name: 'a corrected cost', booked: { cost: 90 }, corrected: 50, average: 100 },
  { name: 'one beside returns', booked: { cost: 120 }, corrected: 70, average: 80, notes: 'Refund #1' },
])(
  'the average after $name counts what other devices have booked',
  async ({ booked, corrected, average, notes }) => {
    const { push, stored, addProduct } = await pushingShop()
    const goods = { product_id: await addProduct(), movement_type: 'in' }
    // The 1 must not reach the product: SET_BY_MOVEMENT does not name average_cost, so the
    // computed average is stored.
    const [entity, product_updates] = ['stock_movement', { average_cost: 1 }]
    // The other delivery first lifts the average to (1000 + 2000) / 20 = 150. Twenty at 90 then
    // give (3000 + 1800) / 40 = 120; with only ten of them paid, the cost counts as 45, which
    // gives 97.5.
    const { new_ids } = await push([
      { entity, action: 'create', local_id: 'other', data: { ...goods, quantity: 10, cost: 200, notes } },
      {
        entity,
        action: 'create',
        local_id: 'own',
        data: { ...goods, quantity: 20, ...booked, product_updates },
      },
    ])
    // A correction averages all deliveries anew: (10 * 100 + 10 * 200 + 20 * 50) / 40 = 100. Where
    // the ten at 200 are a refund they do not count, which leaves (10 * 100 + 20 * 70) / 30 = 80.
    if (corrected)
      await push([{ entity, action: 'update', entity_id: new_ids.own, data: { cost: corrected } }])
    expect(await stored('products')).toMatchObject([{ stock: 40, average_cost: average }])
  },
)

test.each([
  ['Initial stock (Excel import)', 10],
  ['Initial stock, second shelf', 20],
])('goods that came with their product and once more as "%s" make %i', async (notes, stock) => {
  const { push, addProduct, stockOf } = await pushingShop()
  const soap = await addProduct()
  // No movement is known as "own" yet, so the tag finds none and the note decides. The first note
  // fits IS_OPENING_NOTE and its ten pieces match the opening movement, so nothing is added; the
  // second does not fit and counts as a delivery.
  const data = { product_id: soap, movement_type: 'in', quantity: 10, notes: `${notes} [pos-ref:own]` }
  await push([{ entity: 'stock_movement', action: 'create', local_id: 'own', data }])
  expect(await stockOf(soap)).toBe(stock)
})

test('a quantity beyond counting is refused: the goods that are there would read as none', async () => {
  const { push, addProduct, stockOf } = await pushingShop()
  const soap = await addProduct()
  const goods = (quantity: number): Sent => {
    const data = { product_id: soap, movement_type: 'in', quantity }
    return { entity: 'stock_movement', action: 'create', local_id: unique('goods'), data }
  }
  // About 9e15 pieces exceed MOST_IN_STOCK, which is 1e13, and are refused alone; the single piece
  // in the same push still makes 10 + 1 = 11.
  expect((await push([goods(Number.MAX_SAFE_INTEGER), goods(1)])).errors).toHaveLength(1)
  expect(await stockOf(soap)).toBe(11)
})

const GONE = 'Stock Balance'

/** He has no right at all. */
async function shopWithCashier() {
  const shop = await pushingShop()
  const cashier = await hire(shop.server, shop.businessId, shop.branchId, 'cashier')
  // The permissions are addressed by the id of the membership, not of the person.
  const member = (await shop.stored('business_users')).find(({ user_id }) => user_id === cashier.person.id)
  const change = {
    entity: 'user_permission',
    action: 'update',
    entity_id: member?.id,
    data: { items: [] },
  } as const
  await shop.push([change])
  return { ...shop, cashier }
}

// Each data object overrides parts of a plain removal of three pieces. A null category means that
// it is not listed as removed; where nobody is named at the end, the cashier pushes it.
test.each<[string, data: object, listedAs: string | null, by?: 'owner' | 'manager']>([
  ['a made-up sale', { notes: 'POS Sale #A1B2C3', source: 'sale_item', sale_number: 'A1B2C3' }, GONE],
  [
    'a made-up sale that devices forget',
    { notes: 'POS  Sale #A1', movement_id: 'SALE-1-1', created_at: new Date().toISOString() },
    GONE,
  ],
  ['a made-up sale with a reason', { notes: 'Sale: #A1', stock_remove_category: 'Damaged' }, 'Damaged'],
  ['an edit that never came', { notes: 'Edited - Bill #A1 - Soap (added to sale)' }, GONE],
  ['a blank for a reason', { stock_remove_category: ' ', cost: 0 }, GONE],
  ["the owner's own count", {}, null, 'owner'],
  ['a count that calls itself a delivery', { quantity: 10, notes: 'Initial stock entry' }, null, 'manager'],
])('goods that somebody took out are listed as such: %s', async (_, data, listedAs, by) => {
  const { push, addProduct, stored, cashier, owner, server, businessId, branchId } = await shopWithCashier()
  const manager = await hire(server, businessId, branchId, 'manager')
  const created_at = '2020-01-01T04:00:00.000Z'
  const movement = { product_id: await addProduct(), movement_type: 'out', quantity: 3, created_at, ...data }
  const create: Sent = { entity: 'stock_movement', action: 'create', local_id: 'taken', data: movement }
  expect((await push([create], { by: by ? { owner, manager }[by] : cashier })).errors).toEqual([])
  const taken = (await stored('stock_movements')).at(-1)
  expect(taken?.stock_remove_category ?? null).toBe(listedAs)
  // A cost of 0 also ends as the average of 100, since a zero on goods that go out counts as no
  // cost.
  expect(taken?.cost).toBe(100)
  // Nor does it hide among those of former years.
  expect(taken?.created_at === created_at).toBe(by === 'owner')
  // By these the list of removed goods knows sales.
  expect(taken?.source).toBeUndefined()
  expect(String(taken?.notes)).not.toMatch(/^sale:|pos +sale/i)
  expect(String(taken?.movement_id)).not.toMatch(/^SALE-/)
  const change = { entity: 'stock_movement', entity_id: taken?.id } as const
  // None of these names fits CORRECTED_OF_OUT, so correctMovement drops all four.
  const hidden = { stock_remove_category: null, notes: 'POS Sale #A1B2C3', added_by_name: 'Kamala', cost: 0 }
  await push([
    { ...change, action: 'update', data: hidden },
    { ...change, action: 'delete' },
  ])
  // It comes back to the device that has hidden it.
  expect((await stored('stock_movements')).at(-1)).toEqual({ ...taken, updated_at: expect.any(String) })
})

test.each([
  ['sold more is no removed one', 5, 2, null, 'edit first'],
  ['sold more is none either where its goods came first', 5, 2, null, 'goods first'],
  ['only says to have got back is one', 3, -2, GONE, 'edit first'],
  ['has not sold by its own name is one', 5, 2, GONE, 'edit first', ' a1'],
])('what an edited bill %s', async (_, sold, moved, listedAs, order, number = 'A1') => {
  const { push, addProduct, stored, stockOf, cashier: by } = await shopWithCashier()
  const soap = await addProduct()
  const bill = sale(soap, 3, { sale_number: 'A1' })
  await push([bill], { by })
  // With " a1" the note does not name the bill as it is stored, so its goods are listed as
  // removed.
  const [entity, notes] = ['stock_movement', `Edited - Bill #${number} - Soap (added to sale)`]
  const data = { product_id: soap, movement_type: 'out', quantity: moved, notes }
  const items = [{ product_id: soap, quantity: sold, local_id: unique('line') }]
  const edit: Sent = { ...bill, action: 'update', data: { items, moved_stock: { [soap]: moved } } }
  // Goods that are said to have come back get no movement here; only moved_stock claims them.
  const goods: Sent[] = moved > 0 ? [{ entity, action: 'create', local_id: 'more', data }] : []
  for (const part of order === 'edit first' ? [[edit], goods] : [goods, [edit]]) await push(part, { by })
  // Ten less the five sold, or less the three sold and the two that only the edit says came back.
  expect(await stockOf(soap)).toBe(5)
  const out = (await stored('stock_movements')).findLast(({ movement_type }) => movement_type === 'out')
  expect(out?.stock_remove_category ?? null).toBe(listedAs)
})
