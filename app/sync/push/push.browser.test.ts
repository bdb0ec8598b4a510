/*
 * Runs the push from the local writes of a shop to the requests that a fake server receives, and
 * checks what the device stores afterwards. Each test queues changes, sets how the server answers,
 * pushes one or more times and then compares the recorded requests with the outbox and the tables.
 * Much of it is about order: what has to wait for an id, an earlier edit or a sale, and what may
 * go ahead. The server and the list of requests are renewed before each test, while a test may
 * swap single routes to lose, delay or refuse an answer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { authService } from '../../auth/authService'
import { fakeServer, newToken, person } from '../../auth/testing'
import { createProduct, updateLocalProduct } from '../../data/products/productWrites'
import { createSale } from '../../data/sales/createSale'
import { flushPendingSales } from '../../data/sales/pending/flush'
import { forgetPendingSale, listPendingSales, rememberPendingSale } from '../../data/sales/pending/records'
import { openShop } from '../../data/sales/testing'
import { updateStockMovementCost } from '../../data/stock/editMovement'
import { createStockAdjustment } from '../../data/stock/recordMovement'
import { clockInEmployee, clockOutTimecard } from '../../data/timecards/timecardWrites'
import { lsUnderscore } from '../../foundation/slot'
import { contents, fill, row, shop } from '../../storage/commits/testing'
import { setAuthorSource, setScopeSource } from '../../storage/database/scope'
import { writeTogether } from '../../storage/database/writeTogether'
import { getOutboxCounts, listOutbox, updateOutboxStatus } from '../../storage/outbox/outbox'
import { getOutboxHeartbeatPreview } from '../../storage/outbox/outboxPreview'
import { addOutboxChange } from '../../storage/outbox/testing'
import { applyServerRows } from '../apply/applyServerRows'
import type { PushAnswer } from './answer'
import { pushOutbox } from './pushOutbox'
import type { PushChange } from './wire'

let server: ReturnType<typeof fakeServer>
/**
 * One inner list for each request that reached the handler of `answer`. Requests that a test lets
 * fail by another handler leave no trace here, so `received` shows what the server took and not
 * what was tried.
 */
let received: PushChange[][]

beforeEach(async () => {
  await openShop()
  setScopeSource(() => ({ ...shop, user_id: 6 }))
  server = fakeServer()
  received = []
  server.routes['sync/push_ack_lookup'] = () => ({ body: { new_ids: {} } })
  answer(() => ({}))
})
afterEach(() => vi.restoreAllMocks())

/** Stores everything and numbers new records from 100 on, with what the test adds to the answer. */
function answer(more: (changes: PushChange[]) => PushAnswer): void {
  // Numbering starts again with each request: two creates get 100 and 101, and the first create of
  // the next request is 100 once more. What `more` returns is spread last, so it can replace
  // `success`, `new_ids` or `errors` altogether.
  server.routes['sync/push'] = ({ body }) => {
    const changes = body.changes as PushChange[] // as this device has sent it
    received.push(changes)
    const creates = changes.filter(({ action }) => action === 'create')
    const new_ids = Object.fromEntries(creates.map(({ local_id }, index) => [local_id, 100 + index]))
    return { body: { success: true, new_ids, applied_keys: [], errors: [], ...more(changes) } }
  }
}

const bill = { _local_id: 'bill', items: [{ product_id: 7, quantity: 2, unit_price: 100 }] }

// The bill takes 2 pieces and leaves 8. Were they taken off again when the answer is applied, 6
// would be left. The second push must find nothing to send, hence still one request.
test('a sale gets the id of the server, and its stock is taken off once', async () => {
  await createSale(bill)
  expect(await pushOutbox()).toMatchObject({ applied: 1, errors: [] })
  const { tables, products, outbox } = await contents()
  expect(tables.filter(({ table }) => table === 'sales')).toMatchObject([
    { pk: 'sales:100', id: 100, local_id: 'bill' },
  ])
  expect(products[0]).toMatchObject({ stock: 8 })
  expect(outbox).toMatchObject([{ status: 'applied', entity_id: 100, reason: 'Synced with server_id=100' }])
  expect(await pushOutbox()).toMatchObject({ applied: 0 })
  expect(received).toHaveLength(1)
})

test.each(['the clock has been put right', 'a power cut has taken the count of the clock, too'])(
  'what was sold while the clock was ahead says so, once %s',
  async what => {
    await createSale(bill)
    const { now } = Date
    // Set back only after the first sale, so that sale bears a time 180 seconds ahead of the clock
    // and the next one does not.
    vi.spyOn(Date, 'now').mockImplementation(() => now() - 180_000)
    await createSale({ ...bill, _local_id: 'next' })
    // The second case also takes away this stored value, so the lead has to be found without it.
    if (what.includes('power cut')) localStorage.removeItem('tavro_run')
    await pushOutbox()
    const [[first, next] = []] = received
    // A precision of -3 allows a difference of less than 500 ms, which covers the time that the
    // test itself takes.
    expect(first?.clock_ahead_ms).toBeCloseTo(180_000, -3)
    expect(next).not.toHaveProperty('clock_ahead_ms')
  },
)

test('a new product gets its code, and what was edited meanwhile follows with the right id', async () => {
  const context = { ...shop, user_id: 6, email: null }
  const codes = vi.fn()
  window.addEventListener('itemCodeAssigned', codes, { once: true })
  const { local_id } = await createProduct(
    { product_name: 'Tea', selling_price: 50, initial_stock: 3 },
    context,
  )
  // The code comes only with the answer to the create. The push that carries the edit must not
  // assign it again, which the single `itemCodeAssigned` event confirms.
  answer(changes =>
    changes[0]?.action === 'create' ? { new_fields: { [String(local_id)]: { item_code: '12' } } } : {},
  )
  // Fetched before the route is replaced. If the new handler looked it up itself, it would call
  // itself without end.
  const sendAtOnce = server.routes['sync/push']
  server.routes['sync/push'] = async request => {
    // Nothing is recorded until `sendAtOnce` runs, so an empty list means that the create is on
    // its way. The new price comes too late for that request and has to travel as an edit of its
    // own.
    if (received.length === 0) await updateLocalProduct(local_id, { selling_price: 60 })
    return sendAtOnce?.(request) ?? 'no network'
  }
  await pushOutbox()
  await pushOutbox()
  expect(received.flat()).toMatchObject([
    { action: 'create', data: { selling_price: 50 } },
    { action: 'update', entity_id: 100, data: { selling_price: 60 } },
  ])
  expect(received[0]?.[0]?.data).not.toHaveProperty('stock')
  const tea = (await contents()).products.filter(({ product_name }) => product_name === 'Tea')
  // Exactly one row named Tea may be left, now under the server's id. A local row that stayed
  // beside it would make the list longer and fail the match.
  expect(tea).toMatchObject([{ pk: 'product:100', item_code: '12', selling_price: 60, stock: 3 }])
  expect(codes).toHaveBeenCalledOnce()
})

// The clock-out has only a local id and must wait for the answer to the first clock-in. The second
// clock-in needs no id and could go at once, but then the server would get two clock-ins in a row.
test('a second clock-in does not overtake the clock-out of a card that has no id yet', async () => {
  await fill({ tables: [row('employees', 3, { name: 'Asha' })] })
  const card = await clockInEmployee({ id: 3 })
  const sendAtOnce = server.routes['sync/push']
  // The first clock-in is tried and lost, so all three changes are in the queue when the network
  // returns. The single push after that has to deliver them in more than one step.
  server.routes['sync/push'] = () => 'no network'
  await pushOutbox()
  await clockOutTimecard(card)
  await clockInEmployee({ id: 3 })
  server.routes['sync/push'] = request => sendAtOnce?.(request) ?? 'no network'
  await pushOutbox()
  expect(received.flat().map(({ data }) => data.status)).toEqual(['clocked_in', 'clocked_out', 'clocked_in'])
})

// Their price of 191 arrives from the server while our 170 is still unanswered. It must not show
// through at once, yet it must not be forgotten either.
test('a price that somebody else set while ours was on its way is fetched once ours is answered', async () => {
  const known = (await contents()).products.find(({ id }) => id === 7)
  const theirs = {
    ...known,
    server_id: undefined,
    selling_price: 191,
    updated_at: '2026-12-26T07:37:45.000Z',
  }
  await updateLocalProduct(7, { selling_price: 170 })
  answer(() => ({ applied_keys: ['product:7'] }))
  const sendAtOnce = server.routes['sync/push']
  server.routes['sync/push'] = async request => {
    // Applied inside the handler, that is after our edit has left and before its answer is there.
    await applyServerRows([{ entity: 'products', entity_id: 7, action: 'update', data: theirs }], {
      road: 'server',
    })
    return sendAtOnce?.(request) ?? 'no network'
  }
  const price = async () => (await contents()).products.find(({ id }) => id === 7)?.selling_price
  // With the fetch of the record failing, our own price stands. The next push has to try the fetch
  // again, although it has no change left to send.
  server.routes['sync/records'] = () => 'no network'
  await pushOutbox()
  expect(await price()).toBe(170)

  server.routes['sync/records'] = () => ({
    body: { rows: [{ entity: 'products', entity_id: 7, action: 'update', data: theirs }] },
  })
  await pushOutbox()
  // Polled, because the price may be stored only after the push has returned.
  await expect.poll(price).toBe(191)
})

// The lookup knows the bill by its local id and gives 44, so the sale counts as applied without
// being sent again. It says nothing of the customer's edit, which therefore stays in the queue.
test('a lost answer is asked for, and an edit without answer goes out again', async () => {
  await createSale(bill)
  await addOutboxChange({ entity: 'customers', action: 'update', entity_id: 5, data: { phone: '1' } })
  server.routes['sync/push'] = () => 'no network'
  server.routes['sync/push_ack_lookup'] = () => ({ body: { new_ids: { bill: 44 } } })
  expect(await pushOutbox()).toMatchObject({ applied: 1 })
  expect(await listOutbox('applied')).toMatchObject([{ local_id: 'bill', entity_id: 44 }])
  expect(await listOutbox()).toMatchObject([{ entity: 'customers' }])
  answer(() => ({}))
  await pushOutbox()
  // The first push met no network and was not recorded, so this one request proves that the bill
  // did not go out twice.
  expect(received).toMatchObject([[{ entity: 'customers', entity_id: 5 }]])
})

// Only the last row ends as an error. An ended session, a restart or a foreign page says nothing
// about the change itself, so even six tries leave it pending.
test.each([
  ['the session has ended', { status: 401 }, { status: 'pending', error: 'No' }],
  ['the server restarts', { status: 503 }, { status: 'pending', error: 'No' }],
  ['a public Wi-Fi answers in its place', { page: '<html>' }, { status: 'pending' }],
  ['the server cannot read it', { status: 500 }, { status: 'error', error: 'No' }],
])('after many tries: %s', async (_, reply, expected) => {
  await createSale(bill)
  server.routes['sync/push'] = () => ({ body: { detail: 'No' }, ...reply })
  for (let attempt = 0; attempt < 6; attempt++) await pushOutbox()
  expect((await contents()).outbox).toMatchObject([expected])
})

// The sale and the new product are refused until they count as errors. The stock adjustment needs
// the id of the product and is held, which makes 1 pending and 2 errors.
test('failed changes get their next chance although goods wait for one of them', async () => {
  await createSale(bill)
  const { local_id } = await createProduct({ product_name: 'Tea' }, { ...shop, user_id: 6, email: null })
  await createStockAdjustment(String(local_id), 'add', 4)
  server.routes['sync/push'] = () => ({ status: 500, body: { detail: 'No' } })
  for (let attempt = 0; attempt < 6; attempt++) await pushOutbox()
  expect(await getOutboxCounts()).toEqual({ pending: 1, error: 2 })

  answer(() => ({}))
  // Removes the stored time of the retry and then moves `performance.now` on by 6 minutes, 360,000
  // ms, so that failed changes are due again. One push must then clear the product and also the
  // goods that wait for it.
  localStorage.removeItem(lsUnderscore('outbox_daily_error_retry_at'))
  const now = performance.now.bind(performance)
  vi.spyOn(performance, 'now').mockImplementation(() => now() + 6 * 60_000)
  await pushOutbox()
  expect(await getOutboxCounts()).toEqual({ pending: 0, error: 0 })
})

// The user is signed in to business 2, but both changes go out under the business in which they
// were made.
test('what was done for one business leaves from any other; what its maker may not do there waits, counted', async () => {
  const work = async (place: object) => {
    await authService.signIn({ token: newToken(), user: person({ id: 6, role: 'owner', ...place }) })
    setScopeSource(() => ({ ...place, user_id: 6 }))
    await pushOutbox()
  }
  await createSale(bill)
  // People belong to no single shop: only the entry says where they were hired.
  const data = { username: 'ann' }
  await addOutboxChange({ entity: 'users', action: 'create', local_id: 'ann', data })
  const refuse = (change: PushChange) => ({ ...change, error: 'No right', is_forbidden: true })
  // Takes the bill and refuses the rest: `slice(1)` leaves out the first change, which is the
  // sale.
  answer(changes => ({ success: false, new_ids: { bill: 100 }, errors: changes.slice(1).map(refuse) }))
  const elsewhere = { business_id: 2, branch_id: 3 }
  // The second round must send nothing, since the refused change waits until somebody works in its
  // own business again. That is why only one request is expected.
  for (let times = 0; times < 2; times++) await work(elsewhere)
  expect(received).toMatchObject([
    [
      { local_id: 'bill', data: shop },
      { local_id: 'ann', data: { business_id: shop.business_id } },
    ],
  ])
  // The refused entry stays pending and is counted, but the heartbeat preview leaves it out.
  expect(await getOutboxCounts()).toEqual({ pending: 1, error: 0 })
  expect(await getOutboxHeartbeatPreview()).toEqual([])

  answer(() => ({}))
  await work(shop)
  expect(await getOutboxCounts()).toEqual({ pending: 0, error: 0 })
})

test('what only its maker may do waits for him, and stands meanwhile', async () => {
  const signIn = (id: number, role: string) =>
    authService.signIn({ token: newToken(), user: person({ id, role, ...shop }) })
  const price = async () => (await contents()).products.find(({ id }) => id === 7)?.selling_price
  // Ties each change to whoever is signed in when it is made, so the first price belongs to user
  // 7.
  setAuthorSource(() => authService.user?.id)
  await signIn(7, 'manager')
  await updateLocalProduct(7, { selling_price: 170 })

  await signIn(9, 'cashier')
  const refuse = (change: PushChange) => ({ ...change, error: 'No right', is_forbidden: true })
  answer(changes => ({ success: false, errors: changes.map(refuse) }))
  await pushOutbox()
  await pushOutbox()
  // The first push of the cashier is refused and the second sends nothing. The price of 170 stays
  // on the device all the same, as the change is not given up.
  expect(received).toHaveLength(1)
  expect(await getOutboxCounts()).toEqual({ pending: 1, error: 0 })
  expect(await price()).toBe(170)
  await updateLocalProduct(7, { selling_price: 180 })

  answer(() => ({}))
  await signIn(7, 'manager')
  await pushOutbox()
  // The refused request is skipped. The manager's own price must go before the 180 that the
  // cashier set later, or the older price would win.
  expect(received.slice(1).flat()).toMatchObject([
    { data: { selling_price: 170 } },
    { data: { selling_price: 180 } },
  ])
})

// The category is stored without a server id and nothing in the queue would create it, so the
// product is held and no request is made at all.
test('what refers to a record that the server does not know yet follows it', async () => {
  const category = { pk: 'categories:local:c', table: 'categories', local_id: 'c', server_id: null, ...shop }
  await fill({ tables: [category] })
  const data = { product_name: 'Tea', category_local_id: 'c' }
  await addOutboxChange({ entity: 'product', action: 'create', local_id: 'p', data })
  await pushOutbox()
  expect(received).toEqual([])
  expect(await listOutbox()).toMatchObject([{ reason: 'Waiting for dependency sync before create' }])

  await addOutboxChange({
    entity: 'category',
    action: 'create',
    local_id: 'c',
    data: { category_name: 'Drinks' },
  })
  await pushOutbox()
  // The category was queued last but goes first. As the first create of its request it gets 100,
  // and the product is then sent with that number in place of the local reference.
  expect(received.flat()).toMatchObject([
    { entity: 'category' },
    { entity: 'product', data: { category_id: 100 } },
  ])
})

// Goods come in at 80, their cost is corrected to 100, and more come in at 90. The correction
// waits for the id of the first delivery. If the 90 went ahead of it, the server would average it
// with 80. A later sale has to stay behind all three.
test.each([[[80, 100, 90]], [[80, 100, 90, 'sold']]])(
  'the average of %j is that of their order',
  async order => {
    const { local_id } = await createStockAdjustment(7, 'add', 5, { cost: 80 })
    await updateStockMovementCost(local_id, 100)
    await createStockAdjustment(7, 'add', 5, { cost: 90 })
    if (order.includes('sold')) await createSale(bill)
    for (const _run of [1, 2, 3]) await pushOutbox()
    expect(received.flat().map(({ data }) => (data.items ? 'sold' : data.cost))).toEqual(order)
  },
)

// The bill is not in the outbox but among the pending sales, so the push has to look there as well
// before it lets the delivery go.
test('a delivery of new goods waits for the bill that sold the ones before', async () => {
  const context = { ...shop, user_id: 6, email: null }
  const { local_id } = await createProduct({ product_name: 'Tea', initial_stock: 3 }, context)
  const saleData = { items: [{ source_product_id: String(local_id), quantity: 1 }] }
  await rememberPendingSale({
    ...{ commit_id: 'bill', kind: 'create', saleData },
    savedAt: new Date().toISOString(),
  })
  // Recorded after the bill was saved. A bill with a later `savedAt` than the delivery would not
  // hold it back.
  await createStockAdjustment(String(local_id), 'add', 5)
  const sent = () => received.flat().map(({ entity }) => entity)
  await pushOutbox()
  // By now the product has its id, so only the pending bill can still keep the delivery here.
  await pushOutbox()
  expect(sent()).toEqual(['product'])
  await forgetPendingSale('bill')
  await pushOutbox()
  expect(sent()).toEqual(['product', 'stock_movement'])
})

test.each([
  ['forgets them', false],
  ['dies before it has stored their id', true],
])('a bill of new goods is sent from another business, although the device %s', async (_, isKept) => {
  const { local_id } = await createProduct({ product_name: 'Tea' }, { ...shop, user_id: 6, email: null })
  const items = [
    { source_product_id: local_id, _local_product_unresolved: true, quantity: 1, unit_price: 100 },
  ]
  const saleData = { _scope: { id: 6, ...shop }, _local_id: 'bill', _commit_id: 'bill', items }
  const savedAt = new Date().toISOString()
  await rememberPendingSale({ commit_id: 'bill', kind: 'create', savedAt, saleData })
  // The product has no server id yet, so the bill stays pending. It must go out only after the
  // product has been sent.
  await flushPendingSales()
  const made = (await contents()).products.filter(product => product.local_id === local_id)
  await authService.signIn({ token: newToken(), user: person({ id: 6, business_id: 2, branch_id: 3 }) })
  await pushOutbox()
  // Takes the numbered row away. In the second case the row from before the push is put back,
  // still without its id, as if the device had stopped before storing it.
  await writeTogether(['products'], tx => tx.delete('products', 'product:100'))
  if (isKept) await fill({ products: made })

  await flushPendingSales()
  await pushOutbox()
  // The bill carries the shop from its own `_scope` and not business 2, where the user is signed
  // in now. Its line names product 100, although no product row on the device says so any more.
  expect(received.flat()).toMatchObject([
    { entity: 'product' },
    { data: { ...shop, total_amount: 100, items: [{ product_id: 100 }] } },
  ])
  expect(await listPendingSales()).toEqual([])
})

test('what is done with a bill leaves the device, although it died before it had stored the id of the bill', async () => {
  await fill({ tables: [{ pk: 'sales:local:a', table: 'sales', local_id: 'a', server_id: null, ...shop }] })
  const id = await addOutboxChange({ entity: 'sales', action: 'create', local_id: 'a', data: { notes: '' } })
  // The outbox alone knows the id 55, while the row of the sale still has null. Both the edit and
  // the refund must get their id from this applied entry.
  await updateOutboxStatus([id], 'applied', { entity_id: 55 })
  const [to, data] = [{ entity_id: 'temp-a', local_id: 'a' }, { notes: 'Paid' }]
  await addOutboxChange({ entity: 'sales', action: 'update', ...to, data })
  const refund = { local_sale_id: 'a', amount: 5 }
  await addOutboxChange({ entity: 'refund', action: 'create', local_id: 'r', data: refund })
  await pushOutbox()
  expect(received.flat()).toMatchObject([{ data: { sale_id: 55 } }, { entity_id: 55, data }])
})

// Each change leans on the one before: the edit needs the id of bill `a`, the token stands for
// goods of the edited bill, and bill `b` pays 100 with that token. The order on the server has to
// be that of the queue, even if it takes several pushes.
test('what a token of an edited bill has paid for follows the edit, which waits for the id of its bill', async () => {
  const sold = { sale_number: 'A', total_amount: 100 }
  await fill({ tables: [{ pk: 'sales:local:a', table: 'sales', local_id: 'a', server_id: null, ...shop }] })
  const changes = [
    ['sale', 'create', 'a', sold],
    ['sale', 'update', 'a', { items: [{ product_id: 7, quantity: 2 }] }],
    ['exchange_token', 'create', 't', { token_id: 'T1', local_sale_id: 'a' }],
    ['sale', 'create', 'b', { ...sold, items: [{ exchange_token_id: 'T1', line_total: -100 }] }],
  ] as const
  for (const [entity, action, local_id, data] of changes)
    await addOutboxChange({ entity, action, local_id, data: { ...data } })
  for (const _run of [1, 2, 3]) await pushOutbox()
  expect(received.flat().map(({ entity, action }) => [entity, action])).toEqual(
    changes.map(([entity, action]) => [entity, action]),
  )
})

// The drawer has a server id and could be closed at once. The server would then still count the
// bill at 4350 instead of 1450, and a difference of 0 would look wrong.
test('the count of a drawer follows the edit of a bill that has no id yet', async () => {
  await fill({ tables: [{ pk: 'sales:local:a', table: 'sales', local_id: 'a', server_id: null, ...shop }] })
  const changes = [
    { entity: 'sale', action: 'create', local_id: 'a', data: { total_amount: 4350 } },
    { entity: 'sale', action: 'update', local_id: 'a', data: { total_amount: 1450 } },
    { entity: 'cash_register', action: 'update', entity_id: 3, data: { status: 'closed', difference: 0 } },
  ] as const
  for (const change of changes) await addOutboxChange({ ...change, data: { ...change.data } })
  for (const _run of [1, 2]) await pushOutbox()
  expect(received.flat().map(({ data }) => data)).toMatchObject(changes.map(({ data }) => data))
})

// The edit with 469 waits for the id of the category, while the one with 690 needs nothing. Sent
// first, 690 would be overwritten by the older 469. The `undefined` in the result is the category,
// which has no price.
test('the last edit of a product stands, also where an earlier one waits for a new category', async () => {
  const category = { pk: 'categories:local:c', table: 'categories', local_id: 'c', server_id: null, ...shop }
  await fill({ tables: [category] })
  await addOutboxChange({
    entity: 'category',
    action: 'create',
    local_id: 'c',
    data: { category_name: 'Tea' },
  })
  for (const data of [{ category_local_id: 'c', selling_price: 469 }, { selling_price: 690 }])
    await addOutboxChange({ entity: 'product', action: 'update', entity_id: 7, data })
  await pushOutbox()
  expect(received.flat().map(({ data }) => data.selling_price)).toEqual([undefined, 469, 690])
})

// The 310 edits name a customer without a server id, and no create for it is queued. One push must
// look past all of them and reach the edit of customer 5.
test('hundreds of changes that have to wait hold up none behind them', async () => {
  const customer = { pk: 'customers:local:c', table: 'customers', local_id: 'c', server_id: null, ...shop }
  await fill({ tables: [customer] })
  const edit = { entity: 'customer', action: 'update', data: { phone: '1' } } as const
  await Promise.all(Array.from({ length: 310 }, () => addOutboxChange({ ...edit, local_id: 'c' })))
  await addOutboxChange({ ...edit, entity_id: 5 })
  await pushOutbox()
  expect(received).toMatchObject([[{ entity_id: 5 }]])
})

test('a password is gone from the device once the server has it', async () => {
  const data = { username: 'ann', password: 'hunter2' }
  await addOutboxChange({ entity: 'users', action: 'create', local_id: 'u', data })
  await pushOutbox()
  expect(received.flat()).toMatchObject([{ data }])
  // Searches the whole applied entry as text, so the password is found wherever it might be left,
  // not only in `data`.
  expect(JSON.stringify(await listOutbox('applied'))).not.toContain('hunter2')
})

// Ten edits of other bills stand between the two of bill 1. The second of these must not slip
// through while the first has failed and is to be sent again.
test('an edit waits behind an earlier one of the same field that the server could not take yet', async () => {
  const edit = (entity_id: number, notes: string) =>
    addOutboxChange({ entity: 'sales', action: 'update', entity_id, data: { ...shop, notes } })
  await edit(1, 'first')
  for (let other = 2; other <= 11; other++) await edit(other, 'other')
  await edit(1, 'second')
  const takeAll = server.routes['sync/push']
  server.routes['sync/push'] = request =>
    server.count('sync/push') > 1 ? (takeAll?.(request) ?? 'no network') : { status: 500, body: {} }
  await pushOutbox()
  await pushOutbox()
  // The failed request was not recorded, so each note is expected just once and in the order in
  // which it was written.
  const ofBill = received.flat().filter(({ entity_id }) => entity_id === 1)
  expect(ofBill.map(({ data }) => data.notes)).toEqual(['first', 'second'])
})

// Only product 7 has an earlier edit in the way. Product 8 could go, but it belongs to the same
// bulk edit and has to wait with it.
test('an edit of many products waits as a whole behind an earlier one of the same field', async () => {
  const edit = (entity_id: number, brand: string, bulk_edit_id?: string) =>
    addOutboxChange({
      entity: 'product',
      action: 'update',
      entity_id,
      bulk_edit_id,
      data: { ...shop, brand },
    })
  await edit(7, 'first')
  await edit(7, 'second', 'batch')
  await edit(8, 'second', 'batch')
  const takeAll = server.routes['sync/push']
  // Bulk edits have their own route. It records into the same list, so the empty list after the
  // first push proves that the group was not sent early.
  server.routes['products/bulk-edit'] = request => takeAll?.(request) ?? 'no network'
  server.routes['sync/push'] = request =>
    server.count('sync/push') > 1 ? (takeAll?.(request) ?? 'no network') : { status: 500, body: {} }
  await pushOutbox()
  expect(received).toEqual([])
  await pushOutbox()
  expect(received.map(changes => changes.map(({ data }) => data.brand))).toEqual([
    ['first'],
    ['second', 'second'],
  ])
})
