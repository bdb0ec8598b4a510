import { expect, test } from 'vitest'
import { pushingShop } from '../../sync/push/testing'

// Ten pieces at 100 are there, and another device has booked ten at 200 that this one has not heard of.
test.each([
  { name: 'a delivery', booked: { cost: 90 }, average: 120 },
  { name: 'free goods', booked: { cost: 0 }, average: 75 },
  { name: 'partly free goods', booked: { cost: 90, paid_quantity: 10 }, average: 97.5 },
  { name: 'goods that keep it', booked: { cost: 90, preserve_product_average: true }, average: 150 },
  { name: 'a corrected cost', booked: { cost: 90 }, corrected: 50, average: 100 },
])(
  'the average after $name counts what other devices have booked',
  async ({ booked, corrected, average }) => {
    const { push, stored, addProduct } = await pushingShop()
    const goods = { product_id: await addProduct(), movement_type: 'in' }
    const [entity, product_updates] = ['stock_movement', { average_cost: 1 }]
    const { new_ids } = await push([
      { entity, action: 'create', local_id: 'other', data: { ...goods, quantity: 10, cost: 200 } },
      {
        entity,
        action: 'create',
        local_id: 'own',
        data: { ...goods, quantity: 20, ...booked, product_updates },
      },
    ])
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
  const data = { product_id: soap, movement_type: 'in', quantity: 10, notes: `${notes} [pos-ref:own]` }
  await push([{ entity: 'stock_movement', action: 'create', local_id: 'own', data }])
  expect(await stockOf(soap)).toBe(stock)
})
