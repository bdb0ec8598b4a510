/*
 * Plays local writes, the push and the fetch of true records against a fake server, and compares
 * what the database and the outbox hold afterwards. Each test starts from a shop with product 7
 * and supplier 3, which come in as server rows. `truth` is what the server would answer for a
 * record: the route reads it at the time of the request, so a test changes the server's mind by
 * assigning it anew. The push route has to be set before the sync that shall meet it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer } from '../../auth/testing'
import { createEmployee, updateEmployee } from '../../data/employees/employeeWrites'
import { createLocalProduct } from '../../data/products/catalogue'
import { updateLocalProduct } from '../../data/products/productWrites'
import { saveRecords } from '../../data/records/saveRecords'
import { createSale } from '../../data/sales/createSale'
import { commitPendingSale } from '../../data/sales/pending/commitPendingSale'
import { flushPendingSales } from '../../data/sales/pending/flush'
import { type PendingSale, rememberPendingSale } from '../../data/sales/pending/records'
import { openShop } from '../../data/sales/testing'
import { updateSale } from '../../data/sales/updateSale'
import { createStockAdjustment } from '../../data/stock/recordMovement'
import { lsUnderscore } from '../../foundation/slot'
import { contents, shop } from '../../storage/commits/testing'
import { setScopeSource } from '../../storage/database/scope'
import { listOutbox, resetOutboxForRetry } from '../../storage/outbox/outbox'
import { applyRepairRows } from '../apply/applyRepairRows'
import { applyServerRows, type ServerRow } from '../apply/applyServerRows'
import { runAdminOutboxAction } from '../realtime/adminOutboxAction'
import { pushOutbox } from './pushOutbox'
import { fetchTrueRecords } from './trueRecords'
import type { PushChange } from './wire'

const rowOf = (entity: string, id: number, fields: object): ServerRow => ({
  entity,
  entity_id: id,
  action: 'update',
  data: { id, ...shop, ...fields },
})
const soap = (fields = {}) =>
  rowOf('products', 7, {
    product_name: 'Soap',
    item_code: '7',
    selling_price: 100,
    average_cost: 60,
    stock: 10,
    ...fields,
  })
const supplier = (fields = {}) => rowOf('suppliers', 3, { supplier_name: 'Lanka Traders', ...fields })
const stream = (...rows: ServerRow[]) => applyServerRows(rows, { road: 'server' })
const rowsOf = async (name: string) => (await contents()).tables.filter(({ table }) => table === name)

let server: ReturnType<typeof fakeServer>
let truth: ServerRow[]

beforeEach(async () => {
  await openShop()
  setScopeSource(() => ({ ...shop, user_id: 6 }))
  server = fakeServer()
  truth = [soap(), supplier()]
  await stream(...truth)
  server.routes['sync/records'] = ({ body }) => {
    const asked = body.records as { kind: string }[] // as this device has sent it
    // Matches by kind and not by id, so every row of an asked kind comes back. Lines count as part
    // of their sale: asking for a sale brings its `sale_items` too.
    const isAsked = ({ entity }: ServerRow) =>
      asked.some(({ kind }) => kind === entity.replace('sale_items', 'sales'))
    return { body: { rows: truth.filter(isAsked) } }
  }
})
afterEach(() => vi.restoreAllMocks())

/**
 * Answers a push with an error for each change that the predicate picks. The keys of refused
 * changes stand in `applied_keys` as well, so these tests also hold that an error outweighs such a
 * key.
 */
function refuse(isRefused: (change: PushChange) => boolean, more = {}): void {
  server.routes['sync/push'] = ({ body }) => {
    const changes = body.changes as PushChange[] // as this device has sent it
    const errors = changes.filter(isRefused).map(change => ({ ...change, error: 'No right', ...more }))
    return {
      body: { errors, applied_keys: changes.map(({ entity, entity_id }) => `${entity}:${entity_id}`) },
    }
  }
}

/**
 * The push starts a fetch of its own but does not wait for it; the second call gives the
 * assertions something to wait for.
 */
async function sync(): Promise<void> {
  await pushOutbox()
  await fetchTrueRecords()
}

test('what was refused is undone here and stays in the list; a refused new record stays as it is', async () => {
  await updateLocalProduct(7, { selling_price: 1, brand: 'Mine' })
  // Lets the millisecond clock move on, so that the two edits of the product do not carry the same
  // time.
  await new Promise(resolve => setTimeout(resolve, 2))
  await updateLocalProduct(7, { is_favorite: true })
  await saveRecords(async records => {
    await records.remove('suppliers', 3)
    await records.create('suppliers', { supplier_name: 'New' })
  })
  // Four changes go out and only the favourite edit passes. The price edit, the removal and the
  // new supplier are refused, which makes the three errors expected below.
  refuse(({ data }) => !data.is_favorite)
  truth = [soap({ is_favorite: true }), supplier()]
  await sync()

  const [product] = (await contents()).products
  // The brand was not in the server's row, so undoing the edit has to take the field away and not
  // merely restore old values.
  expect([product?.selling_price, product?.brand, product?.is_favorite]).toEqual([100, undefined, true])
  const suppliers = (await rowsOf('suppliers')).filter(row => !row.deleted_at)
  expect(suppliers.map(row => row.supplier_name)).toEqual(['Lanka Traders', 'New'])
  expect(await listOutbox('error')).toHaveLength(3)
  // The refused price must no longer cover the field: a later price from the server shows at once.
  await stream(soap({ selling_price: 120 }))
  expect((await contents()).products[0]).toMatchObject({ selling_price: 120 })
})

test('a refused edit does not come back a day later, with the rights of whoever works here then', async () => {
  await updateLocalProduct(7, { selling_price: 1 })
  refuse(() => true)
  await sync()
  refuse(() => false)
  // Without this mark the daily retry is due, and six minutes more on the clock get past the
  // five-minute pause between recoveries. So only the refusal noted on the entry can keep the edit
  // from going out again.
  localStorage.removeItem(lsUnderscore('outbox_daily_error_retry_at'))
  // Bound before the spy is set; otherwise the mock would call itself.
  const now = performance.now.bind(performance)
  vi.spyOn(performance, 'now').mockImplementation(() => now() + 6 * 60_000)
  await pushOutbox()
  expect(await listOutbox('error')).toHaveLength(1)
})

test('a PIN leaves the outbox also when its change is refused', async () => {
  await createEmployee({ name: 'Asha' }, '4711')
  refuse(() => true)
  await sync()
  const [refused] = await listOutbox('error')
  expect(refused?.data.name).toBe('Asha')
  expect(refused?.data).not.toHaveProperty('pos_cashier_pin')
})

test('a new PIN that was refused is asked for again, and never taken for done', async () => {
  await stream(rowOf('employees', 3, { name: 'Asha' }))
  // The edit holds nothing but the PIN, which is removed from the outbox once the change is
  // refused.
  await updateEmployee(3, {}, '4711')
  refuse(() => true)
  await sync()
  refuse(() => false)
  // Queued by hand, because the daily retry passes over refused edits. The server would take
  // anything now, so the error that remains comes from this device, which has no PIN left to send.
  await resetOutboxForRetry((await listOutbox('error')).map(({ id }) => id))
  await sync()
  expect(await listOutbox('error')).toMatchObject([
    { reason: expect.stringContaining('enter the PIN again') },
  ])
})

test('a change that the server failed to store still stands', async () => {
  await updateLocalProduct(7, { selling_price: 110 })
  // The server reports a fault of its own here and not a refusal, so the local price of 110 must
  // outlast the server row with 100 that follows.
  refuse(() => true, { is_fault: true })
  await sync()
  await stream(soap())
  expect((await contents()).products[0]).toMatchObject({ selling_price: 110 })
})

test('cancelled changes leave nothing behind but bills, also when the network comes later', async () => {
  const bill = rowOf('sales', 20, { local_id: 'old', sale_number: 'A1', total_amount: 100 })
  const line = rowOf('sale_items', 21, {
    local_id: 'old-item-0',
    sale_id: 20,
    product_id: 7,
    quantity: 1,
    unit_price: 100,
  })
  truth.push(bill, line)
  await stream(bill, line)
  // Raises the line from 1 to 4, three pieces more than the server knows of. The stock of 10 at
  // the end shows that none of them stays taken off.
  await updateSale(20, { items: [{ product_id: 7, quantity: 4, unit_price: 100 }] })
  await createSale({ _local_id: 'new', items: [{ quantity: 1, unit_price: 50, product_name: 'Bag' }] })
  await saveRecords(async records => {
    await records.update('suppliers', 3, { supplier_name: 'Mine' })
    await records.create('suppliers', { supplier_name: 'New' })
  })
  await runAdminOutboxAction({ action: 'cancel_all' })
  const answer = server.routes['sync/records']
  // The first fetch fails. What has to be fetched must still be noted afterwards, or the second
  // one would have nothing to ask for.
  server.routes['sync/records'] = () => 'no network'
  await fetchTrueRecords()
  if (answer) server.routes['sync/records'] = answer
  await fetchTrueRecords()

  expect(await rowsOf('suppliers')).toMatchObject([{ id: 3, supplier_name: 'Lanka Traders' }])
  // The new bill stays although its change was cancelled, while the new supplier above is gone.
  expect(await rowsOf('sales')).toMatchObject([{ id: 20, total_amount: 100 }, { local_id: 'new' }])
  const lines = (await rowsOf('sale_items')).filter(row => !row.deleted_at)
  expect(lines.map(row => row.local_id)).toEqual(['old-item-0', 'new-item-0'])
  expect((await contents()).products[0]).toMatchObject({ stock: 10 })
})

test("another person's value that met an own edit under way is fetched, and a newer one is not undone by it", async () => {
  await saveRecords(records => records.update('suppliers', 3, { supplier_name: 'Mine' }))
  truth = [supplier({ supplier_name: 'Theirs' })]
  // The other person's name arrives while the own edit is being sent and before its answer.
  server.routes['sync/push'] = async () => {
    await stream(...truth)
    return { body: { success: true } }
  }
  const answer = server.routes['sync/records']
  server.routes['sync/records'] = async request => {
    // This answer is taken while the truth is still "Theirs", then "Newest" comes in by the stream
    // before it is handed over. The late answer must not overwrite the newer name. The condition
    // lets this happen once; later requests get "Newest".
    const late = await answer?.(request)
    if (truth[0]?.data?.supplier_name === 'Theirs') {
      truth = [supplier({ supplier_name: 'Newest' })]
      await stream(...truth)
    }
    return late ?? 'no network'
  }
  await sync()
  expect(await rowsOf('suppliers')).toMatchObject([{ supplier_name: 'Newest' }])
})

// Both are functions because `truth` is filled only in `beforeEach` and changes again during the
// push.
test.each([
  ['a repair', () => applyRepairRows('products', [{ ...truth[0]?.data }])],
  ['the first half of what the stream brings', () => stream(...truth)],
])('%s that comes between a movement and its answer does not take the goods off twice', async (_, bring) => {
  await createStockAdjustment(7, 'remove', 4)
  server.routes['sync/push'] = async ({ body }) => {
    // The server has already counted the movement: 10 - 4 = 6. Taking the 4 off this row once more
    // would leave 2.
    truth = [soap({ stock: 6 })]
    await bring()
    const [movement] = body.changes as PushChange[] // as this device has sent it
    return { body: { success: true, new_ids: { [String(movement?.local_id)]: 55 } } }
  }
  await sync()
  expect((await contents()).products.find(({ id }) => id === 7)).toMatchObject({ stock: 6 })
})

test('a bill whose edit waits for a new product keeps its lines and what they took when it is fetched', async () => {
  const bill = rowOf('sales', 20, { local_id: 'old', sale_number: 'A1', total_amount: 100 })
  const sold = { local_id: 'old-item-0', sale_id: 20, product_id: 7, quantity: 1, unit_price: 100 }
  truth.push(bill, rowOf('sale_items', 21, sold))
  await stream(...truth)
  const { local_id } = await createLocalProduct({ product_name: 'Tea', selling_price: 5 })
  // This edit is the one that gets refused, and the refusal is what makes the bill be fetched
  // again.
  await updateSale(20, { customer_name: 'Nimal' })

  const tea = { source_product_id: local_id, _local_product_unresolved: true, product_name: 'Tea' }
  // An edit with two lines: product 7 goes from 1 to 3, and one Tea is added that is known only by
  // its local id.
  const edit: PendingSale = {
    ...{ commit_id: 'edit', kind: 'update', sale_id: 20, savedAt: '2026-03-01T18:20:00.000Z' },
    saleData: {
      ...{ _commit_id: 'edit', _scope: { ...shop, id: 6 } },
      items: [
        { product_id: 7, quantity: 3, unit_price: 100 },
        { ...tea, quantity: 1, unit_price: 5 },
      ],
    },
  }
  await rememberPendingSale(edit)
  await commitPendingSale(edit)
  refuse(({ entity }) => entity === 'sales')
  await sync()
  const lines = (await rowsOf('sale_items')).filter(row => !row.deleted_at)
  // The server's bill still has a single line with quantity 1; the fetch must not put it in place
  // of the lines of the waiting edit.
  expect(lines.map(({ quantity }) => quantity)).toEqual([3, 1])

  // Tea comes back with id 30 and the same local id, so the waiting edit can be released.
  await stream(
    rowOf('products', 30, { local_id, product_name: 'Tea', item_code: '30', selling_price: 5, stock: 0 }),
  )
  await flushPendingSales()
  const released = (await listOutbox('pending')).find(({ data }) => data.items)
  // The stock moved is the difference to the old bill: 3 - 1 = 2 of product 7, and 1 - 0 = 1 of
  // Tea, still listed under its local id.
  expect(released?.data.moved_stock).toEqual({ 7: 2, [String(local_id)]: 1 })
})
