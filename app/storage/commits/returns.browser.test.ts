/*
 * Commits one refund through its effects on goods, cost layers, cash drawer and outbox, then
 * repeats it and breaks it in several ways. The refund returns the same product twice, so the
 * second line has to build on the first. Each test starts from the same soap, sold line and
 * drawer.
 */
import { beforeEach, expect, test } from 'vitest'
import { withoutOfflineDB } from '../testing'
import { commitReturnOperation, type ReturnOperation } from './returns'
import { contents, expectAllOrNothing, fill, row, shop, soldAt } from './testing'

const soap = row('product', 7, { item_code: 'S1', stock: 3, average_cost: 50 })
const soldLine = row('sale_items', 5, { _returned_quantity: 1 })
const drawer = row('cash_registers', 9, { expected_balance: 1000 })

const refund: ReturnOperation = {
  anchor: {
    pk: 'refund:local:r1',
    table: 'refunds',
    local_id: 'r1',
    refund_number: 'R1',
    created_by: 6,
    updated_at: soldAt,
    ...shop,
  },
  rows: [{ ...soldLine, _returned_quantity: 3 }],
  returns: [
    { product_id: 7, quantity: 2, cost_price: 40, product_updates: { barcode_sticker_count: 0 } },
    { product_id: 7, quantity: 0.5 },
  ],
  changes: [{ entity: 'refunds', action: 'create', local_id: 'r1', data: { amount: 300 } }],
  register: { pk: drawer.pk, amount: 300.1 },
}

/**
 * The table and local id must name the anchor that the plan returns: the commit looks for a stored
 * refund by them before it calls the plan.
 */
const commit = (operation = refund) => commitReturnOperation('refunds', 'r1', () => operation)

beforeEach(async () => {
  await withoutOfflineDB()
  await fill({ products: [soap], tables: [soldLine, drawer] })
})

test('a refund is stored whole or not at all: goods, their cost, the cash and what the server must learn', async () => {
  await expectAllOrNothing(() => commit(), 12)

  const { products, stock_movements, stock_layers, tables, outbox } = await contents()
  // Three pieces at 50 and two at 40 make 230 for five, an average of 46. The half piece has no
  // cost of its own, so it comes in at 46 and leaves the average there.
  expect(products).toMatchObject([{ stock: 5.5, average_cost: 46, barcode_sticker_count: 0 }])
  expect(stock_movements).toMatchObject([
    { local_id: 'r1-return-0', stock_before: 3, stock_after: 5, cost: 40, notes: 'Return R1' },
    { local_id: 'r1-return-1', stock_before: 5, stock_after: 5.5, cost: 46 },
  ])
  // The half piece gets no layer, as only whole units are counted.
  expect(stock_layers).toMatchObject([{ local_id: 'r1-return-0', qty_remaining: 2, unit_cost: 40 }])
  // Worked out in cents: 100000 less 30010 is 69990.
  expect(tables.find(row => row.pk === drawer.pk)?.expected_balance).toBe(699.9)
  expect(outbox.map(({ entity, action }) => `${entity} ${action}`)).toEqual([
    'refunds create',
    'stock_movement create',
    'stock_movement create',
    'cash_registers update',
  ])
  expect(outbox.at(-1)?.data).toMatchObject({ expected_balance: 699.9, expected_balance_change: -300.1 })
  for (const entry of outbox) expect(entry.data).toMatchObject({ ...shop, created_by: 6, updated_at: soldAt })
})

test('the same refund again changes nothing', async () => {
  await commit()
  const before = await contents()
  expect(await commit()).toMatchObject({ replay: true })
  expect(await contents()).toEqual(before)
})

test.each<[string, Partial<ReturnOperation>]>([
  ['Invalid returned product or quantity', { returns: [{ product_id: Number.NaN, quantity: 1 }] }],
  ['Returned product is unavailable', { returns: [{ product_id: 8, quantity: 1 }] }],
  ['Invalid return cost', { returns: [{ product_id: 7, quantity: 1, cost_price: -1 }] }],
  ['Refund register is unavailable', { register: { pk: 'cash_registers:1', amount: 1 } }],
])('a return is refused whole: %s', async (refusal, fields) => {
  // The product has to exist in another branch to be refused; a missing one would be skipped
  // without an error.
  await fill({ products: [row('product', 8, { branch_id: 99 })] })
  const before = await contents()
  // In the register case the refund keeps its valid goods, whose movements and layer are written
  // before the drawer is looked up, so they have to be rolled back.
  await expect(commit({ ...refund, ...fields })).rejects.toThrow(refusal)
  expect(await contents()).toEqual(before)
})
