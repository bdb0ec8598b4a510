/*
 * Tests how rows from the server, from other devices and from repairs are merged into records that
 * may carry local work not sent yet. A typical test first stores something locally, then applies
 * rows by one of the roads and compares what the database holds. The road matters as much as the
 * row: the same fields may be taken from the server and ignored from a relay. Stock figures are
 * the most delicate part, since sold goods must be taken off exactly once.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { getCachedProducts } from '../../data/products/productCache'
import { createSale } from '../../data/sales/createSale'
import { flushPendingSales } from '../../data/sales/pending/flush'
import { listPendingSales, rememberPendingSale } from '../../data/sales/pending/records'
import { openShop } from '../../data/sales/testing'
import { contents, fill, row, shop } from '../../storage/commits/testing'
import { makePk, type TableRow } from '../../storage/database/schema'
import { onStored } from '../../storage/live/onStored'
import { applyRepairRows } from './applyRepairRows'
import { applyServerRows, type ServerRow } from './applyServerRows'

const at = '2026-03-01T09:30:00.000Z'

beforeEach(openShop)

/** A record as the server sends it. */
function sent(entity: string, id: number, data: object, action = 'update'): ServerRow {
  const times = { created_at: at, updated_at: at, deleted_at: null }
  // The given data is spread last, so that a test can replace any default, such as `local_id` or
  // the times.
  return {
    entity,
    entity_id: id,
    action,
    timestamp: at,
    data: { id, ...shop, local_id: null, ...times, ...data },
  }
}

const fromServer = (...rows: ServerRow[]) => applyServerRows(rows, { road: 'server' })
const relayed = (...rows: ServerRow[]) => applyServerRows(rows, { road: 'relay' })

async function stored(table: string): Promise<TableRow[]> {
  const { tables, products } = await contents()
  return [...tables, ...products].filter(record => record.table === table)
}
/**
 * Read through the product cache, so these tests also notice when the cache misses a change in the
 * database.
 */
const soap = async () => (await getCachedProducts()).find(product => product.id === 7)
const sellSoap = (quantity: number) =>
  createSale({ items: [{ product_id: 7, product_name: 'Soap', quantity, unit_price: 100 }], payments: [] })

test('what was sold here and not sent yet is taken off the stock that the server sends', async () => {
  await sellSoap(3)
  await fromServer(sent('products', 7, { product_name: 'Soap', stock: 20 }))
  // The server does not know of the sale yet: 20 sent less 3 sold here leaves 17.
  expect(await soap()).toMatchObject({ stock: 17 })
})

test('a sale whose answer was lost comes back once, and its goods are not taken twice', async () => {
  const { local_id, sale_number, items } = await sellSoap(3)
  const line = { sale_id: 50, local_id: items[0]?.local_id, product_id: 7, quantity: 3 }
  // The stock of 7 already has the sale in it (10 - 3), and the sale itself comes in the same
  // batch. Taking the 3 off again would give 4.
  await fromServer(
    sent('products', 7, { product_name: 'Soap', stock: 7 }),
    sent('sales', 50, { local_id, sale_number }, 'create'),
    sent('sale_items', 60, line, 'create'),
  )
  expect(await soap()).toMatchObject({ stock: 7 })
  // The shared `local_id` makes both the same sale, so the record moves to the server's key
  // instead of lying there twice.
  expect(await stored('sales')).toMatchObject([{ pk: 'sales:50', _local_created: true }])
  expect(await stored('sale_items')).toMatchObject([{ pk: 'sale_items:60', local_sale_id: local_id }])
})

test('an answer gives a record its id and leaves what the change stream has brought meanwhile', async () => {
  const { local_id } = await sellSoap(3)
  // An answer carries little more than the two ids, so it can't serve as the full content of a
  // record.
  const answered = (id: number, local_id: unknown) =>
    applyServerRows([{ entity: 'sales', entity_id: id, action: 'create', data: { local_id } }], {
      road: 'answer',
    })
  await answered(50, local_id)
  await fromServer(sent('sales', 50, { local_id, notes: 'Edited elsewhere' }))
  // The same answer again, now after the change stream: the notes and the time it brought must
  // survive.
  await answered(50, local_id)
  // No record here has this local id, and the answer must not create one.
  await answered(51, 'deleted meanwhile')
  // The total of 300 (3 at 100) comes from the local sale; none of the rows brought it.
  expect(await stored('sales')).toMatchObject([
    { pk: 'sales:50', total_amount: 300, notes: 'Edited elsewhere', updated_at: at },
  ])
})

test('an edit that waits for its product stands against news of the bill, until a newer edit takes its place', async () => {
  const sold = [
    sent('sales', 50, { sale_number: 'A1', total_amount: 300 }, 'create'),
    sent('sale_items', 60, { sale_id: 50, product_id: 7, quantity: 3 }, 'create'),
    // A product that has not arrived yet.
    sent('sale_items', 61, { sale_id: 50, product_id: 9, quantity: 2 }, 'create'),
  ]
  await fromServer(...sold)
  const tea = row('product', 0, { pk: makePk('product', null, 'tea'), id: null, server_id: null, stock: 4 })
  await fill({ products: [{ ...tea, local_id: 'tea' }] })
  // Replaces all lines of sale 50 by a single one. An item that names only a local product keeps
  // the edit waiting, while one with a server id lets it go through.
  const edit = async (commit_id: string, item: object) => {
    const _paid_at = new Date().toISOString()
    const items = [{ quantity: 1, unit_price: 50, ...item }]
    const saleData = { _scope: { id: 6, ...shop }, _commit_id: commit_id, _paid_at, items }
    await rememberPendingSale({ commit_id, kind: 'update', sale_id: 50, savedAt: _paid_at, saleData })
    // One that is under way may have read the list before.
    await flushPendingSales()
    await flushPendingSales()
  }
  const lines = async () => (await stored('sale_items')).filter(line => !line.deleted_at)

  await edit('first', { product_id: null, source_product_id: 'tea', _local_product_unresolved: true })
  // The server repeats the bill as it was before the edit; neither its lines nor its total may
  // return.
  await fromServer(...sold)
  expect(await lines()).toMatchObject([{ source_product_id: 'tea' }])
  expect(await stored('sales')).toMatchObject([{ total_amount: 50 }])
  // In the order soap, product 8, tea. Soap gets its 3 back (10 + 3 = 13), tea gives 1 (4 - 1 =
  // 3), and product 8 has no part in it.
  expect((await contents()).products.map(({ stock }) => stock)).toEqual([13, 5, 3])
  // Product 9 is not stored here, so the 2 that the edit gives back can't be added to a record.
  // They have to be found in the outbox instead.
  expect((await contents()).outbox).toContainEqual(
    expect.objectContaining({ data: expect.objectContaining({ product_id: '9', quantity: 2 }) }),
  )

  await edit('second', { product_id: 7 })
  expect(await lines()).toMatchObject([{ product_id: 7 }])
  // The second edit undoes the first one before it takes its own goods: tea is back at 4, and soap
  // goes from 13 to 12.
  expect((await contents()).products.map(({ stock }) => stock)).toEqual([12, 5, 4])
  // Product 7 has a server id, so nothing is left to wait for, and the replaced edit must not
  // linger either.
  expect(await listPendingSales()).toEqual([])
})

test('goods of a sale that waits for a new product stay off the stock that the server sends', async () => {
  const tea = row('product', 0, { pk: makePk('product', null, 'tea'), id: null, server_id: null, stock: 4 })
  await fill({ products: [{ ...tea, local_id: 'tea' }] })
  const items = [
    { product_id: 7, quantity: 3, unit_price: 100 },
    {
      product_id: null,
      source_product_id: 'tea',
      _local_product_unresolved: true,
      quantity: 1,
      unit_price: 50,
    },
  ]
  const saleData = { _scope: { id: 6, ...shop }, _local_id: 'bill', _commit_id: 'bill', items }
  await rememberPendingSale({ commit_id: 'bill', kind: 'create', savedAt: at, saleData })
  await flushPendingSales()
  // Tea arrives under id 9 and is matched to the local product by its `local_id`, so it replaces
  // that record rather than joining it.
  await fromServer(
    sent('products', 7, { product_name: 'Soap', stock: 20 }),
    sent('products', 9, { product_name: 'Tea', local_id: 'tea', stock: 4 }, 'create'),
  )
  const stocks = async () => (await contents()).products.map(({ id, stock }) => [id, stock])
  // Soap is 20 - 3 = 17 and tea 4 - 1 = 3, though the sale is still only in the list of pending
  // ones.
  const left = [
    [7, 17],
    [8, 5],
    [9, 3],
  ]
  expect(await stocks()).toEqual(left)

  // Now that tea has an id, the sale can move on to the outbox.
  await flushPendingSales()
  expect((await contents()).outbox).toHaveLength(1)
  // The 3 must be taken off once, whether the sale is pending or in the outbox. Counting it in
  // both places would give 14.
  await fromServer(sent('products', 7, { product_name: 'Soap', stock: 20 }))
  expect(await stocks()).toEqual(left)
})

test('another sale of the same number stays', async () => {
  const { sale_number } = await sellSoap(1)
  // Only the `local_id` differs. A sale number alone does not make two sales the same.
  await fromServer(sent('sales', 50, { local_id: 'other', sale_number }))
  expect(await stored('sales')).toHaveLength(2)
})

test('a bill that was retrieved before the server answered stays closed', async () => {
  const bill = {
    table: 'held_bills',
    local_id: 'b',
    ...shop,
    status: 'retrieved',
    deleted_at: at,
    items: [1],
  }
  await fill({ tables: [{ ...bill, pk: 'held_bill:local:b' }] })
  // The server still takes the bill for held and sends no `deleted_at`. The record takes over the
  // server's id, but the local closing wins.
  await fromServer(sent('held_bills', 5, { local_id: 'b', status: 'held', cart_data: [1] }))
  expect(await stored('held_bills')).toMatchObject([
    { pk: 'held_bill:5', status: 'retrieved', deleted_at: at },
  ])
})

test('an edit that another device relays changes what is here, but no stock, and makes no record', async () => {
  // The price is to be taken over, the stock of 2 ignored: soap stays at 10. Category 3 is not
  // stored here, and a relayed update must not create it.
  const data = { ...shop, selling_price: 130, stock: 2 }
  await relayed(
    { entity: 'product', entity_id: 7, action: 'update', data },
    { entity: 'category', entity_id: 3, action: 'update', data: { ...shop, category_name: 'x' } },
  )
  expect(await soap()).toMatchObject({ selling_price: 130, stock: 10 })
  expect((await contents()).tables).toEqual([])
})

test('what another till gave back to a server that had lost it replaces the copy under its former id', async () => {
  const payment = { customer_id: 3, amount: 50 }
  await fromServer(sent('customer_payments', 40, payment), sent('customer_payments', 41, payment))
  // Under a local id of its own it would have come back.
  await fromServer(sent('customer_payments', 42, { ...payment, local_id: 'own' }))
  // The local id ends with the former id, so 90 replaces 40. Payment 42 has a local id of its own
  // and therefore stays beside 91. Payment 41 stays too, although its customer and amount are the
  // same as those of 40: equal content is no reason to remove anything.
  await fromServer(
    sent('customer_payments', 90, { ...payment, local_id: 'recover_customer_payments_40' }),
    sent('customer_payments', 91, { ...payment, local_id: 'recover_customer_payments_42' }),
  )
  expect((await stored('customer_payments')).map(({ id }) => id).sort()).toEqual([41, 42, 90, 91])
})

test('a bill lies in the drawer that the server names, also where its till has another one', async () => {
  const bill = { local_id: 'bill', total_amount: 800 }
  const first = { ...shop, ...bill, table: 'sales', cash_register_id: 'REG-1', register_number: 'REG-1' }
  await fill({ tables: [{ ...first, pk: 'sales:local:bill' }] })
  // The server names only `cash_register_id`. The stored `register_number` has to follow, or the
  // bill would point to two drawers at once.
  await fromServer(sent('sales', 50, { ...bill, cash_register_id: 'REG-2' }, 'create'))
  expect(await stored('sales')).toMatchObject([{ cash_register_id: 'REG-2', register_number: 'REG-2' }])
})

test('a relay that had to wait does not bring back what the server has replaced', async () => {
  // Taken before the server's row is applied. The relay is applied later but counts from this
  // moment, so its price of 120 is the older one.
  const received_at = performance.now()
  await fromServer(sent('products', 7, { product_name: 'Soap', selling_price: 130 }))
  const data = { ...shop, selling_price: 120 }
  await relayed({ entity: 'product', entity_id: 7, action: 'update', data, received_at })
  expect(await soap()).toMatchObject({ selling_price: 130 })
})

test('rights are replaced as a set', async () => {
  const right = (id: number, module: string) => ({ id, module, action: 'view', is_granted: true })
  // One row carries the whole set of user 9. The items don't name the user, so the stored rights
  // must get `business_user_id` from the row.
  const set = (items: object[]) =>
    sent('user_permissions', 9, { _replace_set: true, business_user_id: 9, items })
  await fromServer(set([right(1, 'a'), right(2, 'b')]))
  // Right 1 is removed merely by being absent from the newer set.
  await fromServer(set([right(2, 'b')]))
  expect(await stored('user_permissions')).toMatchObject([{ id: 2, business_user_id: 9, module: 'b' }])
})

test('a record of another kind gives no rights, and a relay removes no record by borrowing its local id', async () => {
  // Looks like a set of rights, but is sent as a held bill and as an expense below. Only the
  // entity may decide what becomes a permission.
  const rights = {
    replace_set: true,
    business_user_id: 9,
    items: [{ id: 1, module: 'staff', action: 'edit' }],
  }
  await relayed(sent('held_bills', 1, rights, 'create'))
  await fromServer(
    sent('expenses', 2, rights),
    sent('suppliers', 3, {}),
    sent('suppliers', 4, { local_id: 's' }),
  )
  // The local id belongs to supplier 4. If a relay were matched by it as freely as a row from the
  // server, one of the two suppliers would vanish.
  await relayed(sent('suppliers', 3, { local_id: 's' }))
  expect(await stored('user_permissions')).toEqual([])
  expect(await stored('suppliers')).toHaveLength(2)
})

test('screens hear of a batch by portions, and only of what is stored', async () => {
  const heard = vi.fn()
  const stop = onStored(['customers', 'suppliers'], heard)
  const rows = Array.from({ length: 300 }, (_, i) => sent('customers', i + 1, { name: `C${i}` }))
  // The last row repeats customer 1, and the later row of a batch must win. The 300 customers are
  // announced in three calls, not one by one.
  await fromServer(...rows, sent('customers', 1, { name: 'Newer' }))
  expect(heard).toHaveBeenCalledTimes(3)
  expect((await stored('customers'))[0]).toMatchObject({ name: 'Newer' })

  // Makes every write fail as on a full disk. The listener also follows suppliers, so a call for
  // the lost row would raise the count above three.
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await expect(fromServer(sent('suppliers', 1, {}))).rejects.toThrow('full')
  put.mockRestore()
  expect(heard).toHaveBeenCalledTimes(3)
  stop()
})

test('a repair that was read before the latest change does not undo it', async () => {
  // Stands for the moment the repair asked the server. The change applied after it is newer, so
  // the repair's stock of 5 is refused and 4 stays; the second repair asks after the change, and
  // its 3 is taken.
  const askedAt = performance.now()
  const product = {
    id: 7,
    ...shop,
    product_name: 'Soap',
    item_code: '1',
    selling_price: 150,
    average_cost: 9,
  }
  await fromServer(sent('products', 7, { ...product, stock: 4 }))
  await applyRepairRows('products', [{ ...product, stock: 5 }], askedAt)
  expect(await soap()).toMatchObject({ stock: 4 })
  await applyRepairRows('products', [{ ...product, stock: 3 }], performance.now())
  expect(await soap()).toMatchObject({ stock: 3 })
})

test('a repair keeps unsent edits and removes copies of older versions', async () => {
  // The same held bill under the key of an older version. The repair has to write it under today's
  // key and remove this one, or the bill would show twice.
  const old = { ...row('pos_v3_held_bills', 5), pk: 'pos_v3_held_bills:5', status: 'held' }
  const customer = row('customers', 4, { name: 'Own', phone: '1' })
  const edit = {
    entity: 'customer',
    action: 'update',
    entity_id: 4,
    data: { name: 'Own' },
    status: 'pending',
  }
  await fill({ tables: [old, customer], outbox: [{ id: 1, ...edit, created_at: at, updated_at: at }] })
  // The row with id 0 must leave no record behind.
  await applyRepairRows('held_bills', [{ id: 5, ...shop, cart_data: [1] }, { id: 0 }])
  // Only the name has an unsent edit, so 'Own' stays while the phone changes to '2'. The
  // protection works by field, not by record.
  await applyRepairRows('customers', [{ id: 4, ...shop, name: 'A', phone: '2' }])
  expect((await contents()).tables).toMatchObject([
    { pk: makePk('customers', 4), name: 'Own', phone: '2' },
    { pk: makePk('held_bill', 5), items: [1] },
  ])
})
