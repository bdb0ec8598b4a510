/*
 * Runs paid bills and edits through the pending records, the flush and the local database, and
 * checks what reaches the sales, the stock, the drawers and the outbox. A test usually remembers a
 * bill, flushes, changes the surroundings (the signed-in user, a product's number, the arrival of
 * goods) and flushes again. An empty list of pending sales at the end means that nothing is left
 * waiting. The shop and the sign-in are set up anew before each test, while the arrival and coming
 * sources are put back by the tests that set them.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { signIn } from '../../../auth/testing'
import { lsUnderscore } from '../../../foundation/slot'
import { contents, fill, row } from '../../../storage/commits/testing'
import { setComingSource } from '../../../storage/live/useRecordsComing'
import { updateOutboxStatus } from '../../../storage/outbox/outbox'
import { addOutboxChange } from '../../../storage/outbox/testing'
import { setArrivalSource } from '../../registers/arrival'
import { getAllOpenRegisters } from '../../registers/currentSession'
import { openRegister } from '../../registers/openRegister'
import { getSessionSummary } from '../../registers/summary'
import { openShop } from '../testing'
import { commitPendingSale } from './commitPendingSale'
import { flushPendingSales, startPendingSales } from './flush'
import { listPendingSales, type PendingSale, patchPendingSaleCustomer, rememberPendingSale } from './records'

const scope = { id: 7, business_id: 1, branch_id: 2 }
/**
 * A payment in business 1, branch 2, whose commit id also serves as local id and sale number. The
 * given fields are spread last, so a test can replace the lines or take `_local_id` away by
 * passing undefined.
 */
const pending = (commit_id: string, fields: object = {}): PendingSale => ({
  commit_id,
  kind: 'create',
  savedAt: '2026-03-01T18:20:00.000Z',
  saleData: {
    _scope: scope,
    _local_id: commit_id,
    _commit_id: commit_id,
    _paid_at: '2026-03-01T18:20:00.000Z',
    _registerSession: {
      business_id: 1,
      branch_id: 2,
      cashier_id: 9,
      register_number: 'REG-3',
      employee_name: 'Amal',
    },
    sale_number: commit_id,
    items: [{ product_id: 7, quantity: 1, unit_price: 100 }],
    ...fields,
  },
})
/**
 * Has neither `id` nor `server_id`, so a bill can find this product only by its local id.
 */
const TEA = { pk: 'product:local:tea', server_id: null, id: null, local_id: 'tea' }
const sales = async () => (await contents()).tables.filter(row => row.table === 'sales')

beforeEach(async () => {
  vi.restoreAllMocks()
  await openShop()
  signIn()
})

test('a sale that is finished the next day keeps its time, cashier, register and customer', async () => {
  await rememberPendingSale(pending('a'))
  expect(await patchPendingSaleCustomer('a', { customer_name: 'Nimal' })).toBe(true)
  // No record has this commit id, so nothing is written and the caller learns that the patch came
  // too late.
  expect(await patchPendingSaleCustomer('gone', { customer_name: 'Nimal' })).toBe(false)
  await flushPendingSales()
  const figures = { cashier_id: 9, cashier_name: 'Amal', register_number: 'REG-3', customer_name: 'Nimal' }
  // The time is the one of the payment, not the one of the flush, and the cashier is that of the
  // register session in the record.
  expect(await sales()).toMatchObject([{ created_at: '2026-03-01T18:20:00.000Z', ...figures }])
  expect(await listPendingSales()).toEqual([])
})

test.each([
  ['as what it was', 'New', { product_id: null, is_quick_item: true }],
  ['as the one that took its place', 'Soap', { product_id: 7, is_quick_item: false }],
])('a product that was deleted before it had an id reaches the server %s', async (_, product_name, sold) => {
  const [soap] = (await contents()).products
  // Product 7 gets the price of the line, so the two cases differ in the name alone: "Soap" leads
  // to product 7, "New" to a quick item without an id.
  await fill({ products: [{ ...soap, selling_price: 100 }] })
  const line = { quantity: 1, unit_price: 100, product_id: null, product_name }
  const items = [{ ...line, source_product_id: 'deleted', _local_product_unresolved: true }]
  await rememberPendingSale(pending('a', { items }))
  await flushPendingSales()
  expect((await contents()).outbox).toMatchObject([
    { entity: 'sales', data: { total_amount: 100, items: [{ product_name, ...sold }] } },
  ])
  expect(await listPendingSales()).toEqual([])
})

test('a product that another device deleted while it lay in the cart does not keep its bill', async () => {
  const line = { quantity: 1, unit_price: 100 }
  // Product 99 has no row here and product 7 has one. The bill must go out whole, with 100 + 100 =
  // 200, and still lower the stock of the product that is here.
  await rememberPendingSale(
    pending('a', {
      items: [
        { ...line, product_id: 99 },
        { ...line, product_id: 7 },
      ],
    }),
  )
  await flushPendingSales()
  const { outbox, products } = await contents()
  // The server knows whether there is still a stock to take it from.
  const items = [99, 7].map(product_id => ({ product_id, skip_stock_movement: false }))
  expect(outbox).toMatchObject([{ entity: 'sales', data: { total_amount: 200, items } }])
  expect(products.find(({ id }) => id === 7)).toMatchObject({ stock: 9 })
  expect(await listPendingSales()).toEqual([])
})

test('what was paid before another business used the device waits until its products are back', async () => {
  // `restoreAllMocks` doesn't undo these setters, so without the reset the next tests would run
  // with the sources of this one.
  onTestFinished(() => setArrivalSource(async () => 'unreachable'))
  onTestFinished(() => setComingSource(async () => false))
  setArrivalSource(async () => 'cutOff')
  // Products still being on their way is what holds the bills back here. The test after this one
  // has the same 'cutOff' without it, and its bill goes out.
  setComingSource(async () => true)
  const line = { quantity: 1, unit_price: 100, product_name: 'Tea' }
  const made = { ...line, source_product_id: 'tea', _local_product_unresolved: true }
  // The two bills name the same tea in different ways, one by the server's id and one by the local
  // id, and both have to wait.
  await rememberPendingSale(pending('a', { items: [{ ...line, product_id: 9 }] }))
  await rememberPendingSale(pending('b', { items: [made] }))
  await flushPendingSales()
  expect((await contents()).outbox).toEqual([])

  setArrivalSource(async () => 'complete')
  await fill({ products: [row('product', 9, { local_id: 'tea', stock: 5 })] })
  await flushPendingSales()
  const { outbox, products } = await contents()
  expect(outbox.map(({ local_id }) => local_id)).toEqual(['a', 'b'])
  // Both bills found the one row: 5 - 1 - 1 = 3.
  expect(products.at(-1)).toMatchObject({ stock: 3 })
  expect(await listPendingSales()).toEqual([])
})

test('a deleted product does not hold up its bill until the bills of years are here', async () => {
  onTestFinished(() => setArrivalSource(async () => 'unreachable'))
  setArrivalSource(async () => 'cutOff')
  const items = [{ product_id: 9, quantity: 1, unit_price: 100, product_name: 'Tea' }]
  await rememberPendingSale(pending('a', { items }))
  await flushPendingSales()
  expect((await contents()).outbox).toMatchObject([{ local_id: 'a' }])
})

test('a bill of goods that arrive just after it was paid is booked with them', async () => {
  onTestFinished(() => setArrivalSource(async () => 'unreachable'))
  setArrivalSource(async () => {
    // The product is stored before the source answers, so the flush has to look for it again after
    // asking. The one piece sold then leaves 5 - 1 = 4.
    await fill({ products: [row('product', 9, { stock: 5 })] })
    return 'complete'
  })
  await rememberPendingSale(pending('a', { items: [{ product_id: 9, quantity: 1, unit_price: 100 }] }))
  await flushPendingSales()
  expect((await contents()).products.at(-1)).toMatchObject({ stock: 4 })
  expect(await listPendingSales()).toEqual([])
})

test('an edit that a slow window has read before it was booked does not undo a later one', async () => {
  await commitPendingSale(pending('bill'))
  const edits = [2, 3].map(quantity => ({
    ...pending(`edit-${quantity}`, { items: [{ product_id: 7, quantity, unit_price: 100 }] }),
    ...{ kind: 'update' as const, sale_id: 'bill' },
  }))
  for (const edit of edits) {
    await rememberPendingSale(edit)
    await commitPendingSale(edit)
  }
  // The first edit is committed a second time from the copy in memory, after the later one is
  // through. If it took effect again, the total would fall from 300 back to 200.
  for (const edit of edits.slice(0, 1)) await commitPendingSale(edit)
  expect(await sales()).toMatchObject([{ total_amount: 300 }])
})

test('what was paid in another business waits until somebody works there again, whoever that is', async () => {
  await rememberPendingSale(pending('a'))
  // The record belongs to business 1, so a flush under business 4 must neither book it nor remove
  // it.
  signIn({ id: 8, business_id: 4, branch_id: 3 })
  await flushPendingSales()
  expect([await sales(), (await listPendingSales()).length]).toEqual([[], 1])
  signIn({ id: 8 })
  await flushPendingSales()
  // Three people are in play: 7 in the scope of the record, 8 signed in now and 9 in its register
  // session. The sale has to name 9 in both fields.
  expect(await sales()).toMatchObject([{ cashier_id: 9, created_by: 9 }])
})

test('a bill that waits for a new product is booked in its own branch, wherever its cashier works by then', async () => {
  const made = { pk: 'product:local:tea', server_id: null, id: null, local_id: 'tea', stock: 5 }
  await fill({ products: [row('product', 0, made)] })
  const tea = { product_name: 'Tea', source_product_id: 'tea', _local_product_unresolved: true }
  // The line with product 7 could be booked at once, but the bill waits as a whole for the tea.
  // Spreading `false` adds nothing, so only the line without an id gets the tea's fields.
  const items = [7, null].map(product_id => ({
    product_id,
    quantity: 1,
    unit_price: 100,
    ...(!product_id && tea),
  }))
  await rememberPendingSale(pending('a', { items }))
  await flushPendingSales()
  expect((await contents()).outbox).toEqual([])

  signIn({ business_id: 4, branch_id: 3 })
  await flushPendingSales()
  // The number arrives with a stock of 4, which already lacks the piece sold from 5. Taking it off
  // again on release would show as 3 below.
  await fill({ products: [row('product', 0, { ...made, server_id: 9, stock: 4 })] })
  await flushPendingSales()
  const { outbox, products } = await contents()
  expect(outbox).toMatchObject([
    { data: { branch_id: 2, total_cost: 60, items: [{ product_id: 7 }, { product_id: 9, quantity: 1 }] } },
  ])
  // The default sort compares as text, which gives the right order only because these are single
  // digits.
  expect(products.map(({ stock }) => stock).sort()).toEqual([4, 5, 9])
  expect(await listPendingSales()).toEqual([])
})

test.each([
  ['whose row here has not got its number', [row('product', 0, { ...TEA, stock: 5 })], [{ stock: 4 }]],
  ['which the device has forgotten', [], []],
])('a bill of another branch goes out with a product that the server knows, %s', async (_, made, sold) => {
  await fill({ products: made })
  // No product row holds the number 9 in either case. It is known only from this change once that
  // is marked as applied.
  const id = await addOutboxChange({
    entity: 'products',
    action: 'create',
    local_id: 'tea',
    data: { stock: 5 },
  })
  await updateOutboxStatus([id], 'applied', { entity_id: 9 })
  const tea = { product_name: 'Tea', source_product_id: 'tea', _local_product_unresolved: true }
  await rememberPendingSale(pending('a', { items: [{ ...tea, quantity: 1, unit_price: 100 }] }))
  await flushPendingSales()
  signIn({ business_id: 4, branch_id: 3 })
  await flushPendingSales()
  const { products, outbox } = await contents()
  expect(products.filter(({ local_id }) => local_id === 'tea')).toMatchObject(sold)
  // The first entry is the creation of the product itself, so the sale is the second.
  const [, sale] = outbox
  expect(sale).toMatchObject({ local_id: 'a', data: { items: [{ product_id: 9 }] } })
  expect(await listPendingSales()).toEqual([])
})

test('the edit of a bill that waits for a new product follows it by itself', async () => {
  const made = { pk: 'product:local:tea', server_id: null, id: null, local_id: 'tea', stock: 5 }
  await fill({ products: [row('product', 0, made)] })
  const tea = { source_product_id: 'tea', _local_product_unresolved: true, unit_price: 100 }
  const _registerSession = await openRegister({ openingCash: 1000 })
  const inDrawer = async () => (await getSessionSummary(_registerSession))?.expectedBalance
  const sent = async () => (await contents()).outbox.filter(({ entity }) => entity === 'sales')
  const _paid_at = new Date().toISOString()
  const paid = { _registerSession, _paid_at, _clock: { runId: 'then', offsetMs: 5 } }
  await rememberPendingSale(pending('bill', { ...paid, items: [{ ...tea, quantity: 1 }] }))
  await flushPendingSales()
  // The edit has no local id of its own and points to the bill through `sale_id`, so it changes
  // that bill and doesn't make another.
  const edit = pending('edit', {
    ...paid,
    items: [{ ...tea, quantity: 2, line_total: 200 }],
    _local_id: undefined,
  })
  await rememberPendingSale({ ...edit, kind: 'update', sale_id: 'bill', savedAt: _paid_at })
  await flushPendingSales()
  // Nothing is sent while the tea has no number, yet the money counts. The edit replaces the first
  // total and isn't added to it: 1000 + 200 = 1200, not 1300.
  expect([await sent(), await inDrawer()]).toEqual([[], 1200])

  // The present stock is read and written back with the number, since filling in the original 5
  // would undo what the bill has taken.
  const stock = (await contents()).products.find(({ local_id }) => local_id === 'tea')?.stock
  await fill({ products: [row('product', 0, { ...made, server_id: 9, stock })] })
  await flushPendingSales()
  const { products } = await contents()
  // As of the moment at which the money came into the drawer.
  expect(await sent()).toMatchObject([
    { action: 'create', created_at: _paid_at, clock: paid._clock, data: { items: [{ product_id: 9 }] } },
    { action: 'update', client_timestamp: _paid_at, clock: paid._clock, data: { items: [{ quantity: 2 }] } },
  ])
  expect(await inDrawer()).toBe(1200)
  // The quantity of the edit replaces that of the bill as well: 5 - 2 = 3, not 5 - 1 - 2 = 2.
  expect(products.find(({ local_id }) => local_id === 'tea')).toMatchObject({ stock: 3 })
  expect(await listPendingSales()).toEqual([])
})

test('what a paid edit moves between two drawers lies there before it is booked, and once', async () => {
  const made = { pk: 'product:local:tea', server_id: null, id: null, local_id: 'tea', stock: 5 }
  await fill({ products: [row('product', 0, made)] })
  const [own, other] = [
    await openRegister({ openingCash: 1000 }),
    await openRegister({ openingCash: 500, cashierId: 99 }),
  ]
  const tea = { source_product_id: 'tea', _local_product_unresolved: true, unit_price: 100 }
  const _paid_at = new Date().toISOString()
  const items = [{ ...tea, quantity: 1, line_total: 100 }]
  await rememberPendingSale(pending('bill', { items, _paid_at, _registerSession: own }))
  await flushPendingSales()
  // The bill rises from 100 to 300 at the other drawer. The first 100 is marked as paid earlier,
  // so only the 200 added below is new money there.
  const edit = pending('edit', {
    ...{ items: [{ ...tea, quantity: 3, line_total: 300 }], _local_id: undefined, _paid_at },
    ...{ payments: [{ method: 'cash', amount: 100, is_earlier: true }], _registerSession: other },
  })
  edit.saleData.payments = [...(edit.saleData.payments ?? []), { method: 'cash', amount: 200 }]
  await rememberPendingSale({ ...edit, kind: 'update', sale_id: 'bill', savedAt: _paid_at })
  const drawers = async () => {
    const summaries = await Promise.all((await getAllOpenRegisters()).map(getSessionSummary))
    // Keyed by opening balance, so the check doesn't depend on the order in which the registers
    // are read.
    return Object.fromEntries(summaries.map(drawer => [drawer?.openingBalance, drawer?.expectedBalance]))
  }
  // The first round leaves the tea without a number and the second gives it 9. The drawers must
  // read the same in both: 1000 + 100 = 1100 and 500 + 200 = 700. Moving the money again on
  // booking would change them in the second round.
  for (const server_id of [null, 9]) {
    await fill({ products: [row('product', 0, { ...made, server_id, stock: 4 })] })
    await flushPendingSales()
    expect(await drawers()).toEqual({ 1000: 1100, 500: 700 })
  }
  expect(await listPendingSales()).toEqual([])
})

test('a bill of another branch is booked although its goods are not on the device any more', async () => {
  const line = { quantity: 1, unit_price: 100, cost_price: 60 }
  const deleted = { source_product_id: 'deleted', _local_product_unresolved: true, product_name: 'Soap' }
  // Each line brings its own cost of 60, so the bill reaches a cost of 120 without a product row
  // to read it from.
  const items = [
    { ...line, product_id: 99 },
    { ...line, ...deleted, product_id: null },
  ]
  await rememberPendingSale(pending('a', { items }))
  signIn({ branch_id: 3 })
  await flushPendingSales()
  const sold = [{ product_id: 99 }, { product_id: null, is_quick_item: true }]
  expect((await contents()).outbox).toMatchObject([{ data: { branch_id: 2, total_cost: 120, items: sold } }])
  expect(await listPendingSales()).toEqual([])
})

test('what is paid while others are being booked is booked right after them', async () => {
  for (let index = 0; index < 10; index++) await rememberPendingSale(pending(`early-${index}`))
  // Not awaited, so that the late bill can be stored while this pass is still running. The wait
  // below makes sure that at least one sale has been booked by then.
  void flushPendingSales()
  await vi.waitUntil(async () => (await sales()).length > 0, { interval: 1 })
  await rememberPendingSale(pending('late'))
  // This call may meet the running pass. Once it resolves, all 10 early bills and the late one
  // must be there, each once.
  await flushPendingSales()
  expect(await sales()).toHaveLength(11)
})

test('no payment is dropped: not of many, and not of those that an earlier version kept elsewhere', async () => {
  const key = lsUnderscore('pending_sale_commits')
  // Puts the 45 records where `takeFormerRecords` looks for them, as one JSON list under a single
  // settings key.
  localStorage.setItem(
    key,
    JSON.stringify(Array.from({ length: 45 }, (_, index) => pending(`former-${index}`))),
  )
  const stop = startPendingSales()
  await expect.poll(async () => (await sales()).length, { timeout: 20_000 }).toBe(45)
  stop()
  // A list that breaks off makes `JSON.parse` throw. The text then has to move unchanged to the
  // `_unreadable` key before the old key is removed.
  localStorage.setItem(key, '[{"commit_id":')
  // Starts and stops at once: taking over the former records must finish even so.
  startPendingSales()()
  await expect.poll(() => localStorage.getItem(`${key}_unreadable`)).toBe('[{"commit_id":')
  expect(localStorage.getItem(key)).toBeNull()
})
