/*
 * Sends changes to the server as tills, phones and the office do, and compares both the answer and
 * what is then stored. Each test calls `pushingShop` for a shop, pushes through its `push`, and
 * reads the records back by kind with `stored`; a few call other routes or the database directly
 * where `push` does not reach. New records are named by local ids, so that one change can point to
 * another before either has a server id, and `new_ids` leads from the one to the other. Edits are
 * told apart by device and `client_timestamp`, which decide whose value stands. Many changes go
 * out twice on purpose, since a device repeats whatever it got no answer to.
 */
import { expect, test } from 'vitest'
import { blockDevice } from '../../accounts/devices'
import { hire, newShop } from '../../accounts/testing'
import { awaitReferences } from '../../records/localIds'
import { writeRecords } from '../../records/write'
import { unique } from '../../testing'
import { pushingShop, type Sent, sale } from './testing'

test('every create sent twice gives the same answer and changes nothing', async () => {
  const { push, stored, addProduct, server, businessId } = await pushingShop()
  const product = await addProduct()
  const create = (entity: string, data: object): Sent => ({
    entity,
    action: 'create',
    local_id: unique(entity),
    data: { ...data },
  })
  const customer = create('customer', { customer_name: 'Nimal', opening_balance: 100 })
  const account = create('accounts', { account_name: 'Cash', opening_balance: 0 })
  // The order matters: the sale comes first and names a customer that follows five places later in
  // the same push. The transaction comes after both the customer and the account that it names.
  const changes = [
    sale(product, 3, { customer_local_id: customer.local_id }),
    create('cash_register', { register_number: 'REG-1', opened_at: '2026-01-02T03:04:05.000Z' }),
    create('category', { category_name: 'Food' }),
    create('product', { product_name: 'Rice', initial_stock: 5, cost_price: 90 }),
    create('stock_movement', { product_id: String(product), movement_type: 'in', quantity: 4, cost: 120 }),
    customer,
    account,
    create('transaction', {
      type: 'Income',
      date: '2026-01-02',
      status: 'Completed',
      amount: 40,
      customer_local_id: customer.local_id,
      to_account_local_id: account.local_id,
    }),
    create('user', {
      username: unique('asha'),
      email: `${unique('asha')}@example.com`,
      password: 'asha-secret',
    }),
  ]
  const first = await push(changes)
  expect(first.errors).toEqual([])
  // The ids are keyed by local id, and `answerOf` leaves out a change without one. The counts
  // agree only if each create has a local id of its own and got an id back.
  expect(Object.keys(first.new_ids)).toHaveLength(changes.length)
  // Whole rows in a fixed order, so that the comparison below also notices a second row or a
  // changed column that the answer would not show.
  const all = () =>
    server.database.query('select * from records where business_id = $1 order by id, kind', [businessId])
  const before = await all()
  // The time of the answer is the one part that may differ. `toEqual` takes a key that is
  // undefined for an absent one, so `timestamp: undefined` drops it from the expected side.
  const { timestamp, ...second } = await push(changes)
  expect(second).toEqual({ ...first, timestamp: undefined })
  expect(await all()).toEqual(before)

  // 100 owed less the 40 received gives 60, and the account goes from 0 to 40. Had the second push
  // counted too, they would be 20 and 80.
  expect(await stored('customers')).toMatchObject([{ current_balance: 60 }])
  expect(await stored('accounts')).toMatchObject([{ current_balance: 40 }])
  const [bill] = await stored('sales')
  // The sale was sent before its customer, so this id can only have been filled in from the local
  // id.
  expect(bill).toMatchObject({ customer_id: first.new_ids[customer.local_id ?? ''] })
  // The lines of a bill are records of their own, of the kind `sale_items`, and are not kept a
  // second time in the bill.
  expect(bill).not.toHaveProperty('items')
})

test('two tills sell the last pieces at once, and both sales count', async () => {
  const { push, stored, addProduct, stockOf } = await pushingShop()
  const product = await addProduct({ initial_stock: 3 })
  const [one, other] = await Promise.all([
    push([sale(product, 2)], { device: 'till-1' }),
    push([sale(product, 3)], { device: 'till-2' }),
  ])
  // Stock may go below zero: the goods have already left the shop, so neither sale is refused. 3 -
  // 2 - 3 gives -2.
  expect([one.success, other.success]).toEqual([true, true])
  expect(await stockOf(product)).toBe(-2)
  const movements = (await stored('stock_movements')).filter(({ movement_type }) => movement_type === 'out')
  // Which till comes first is left open. The stock runs 3, 1, -2 or 3, 0, -2, so only the last
  // movement has a known value. Two sales that had both read 3 would end at 1 or 0 instead.
  expect(movements.map(movement => movement.stock_after).at(-1)).toBe(-2)
  expect(await stored('sale_items')).toHaveLength(2)
  expect((await stored('sale_payments')).map(payment => payment.method)).toEqual(['cash', 'cash'])
})

test('a bill finds its new customer, also when both arrive at the same moment', async () => {
  const { push, stored, place, server, businessId } = await pushingShop()
  let customer: Promise<unknown> | undefined
  await writeRecords(server.database, businessId, async records => {
    const data = { customer_name: 'Asha' }
    // Not awaited here: the push needs the lock that this callback holds until it returns, so
    // waiting for it inside would never end. It is kept in `customer` and awaited after the
    // callback.
    customer = push([{ entity: 'customer', action: 'create', local_id: 'asha', data }])
    // This very server's: nothing but the lock of the business keeps it at this statement.
    const waiting = `select from pg_stat_activity where application_name = current_setting('application_name')
                        and state = 'active' and query like '% from change_counters % for update'`
    // Goes on only once the push really waits for the lock. Otherwise the customer might not have
    // set out yet when the bill is written, and the two would not meet.
    await expect.poll(() => server.database.query(waiting)).not.toEqual([])
    const bills = await records.createAll([{ kind: 'sales', ...place, customer_local_id: 'asha' }])
    // Leaves word that the bill still lacks its customer. The push that waits can then complete
    // the bill once the lock is free.
    await awaitReferences(
      records,
      bills.map(record => ({ kind: 'sales', record })),
    )
  })
  await customer
  const [asha] = await stored('customers')
  expect(await stored('sales')).toMatchObject([{ customer_id: asha?.id }])
})

test('an edited bill gets its new lines, and stock moves only by what the till sends', async () => {
  const { push, stored, addProduct, stockOf } = await pushingShop()
  const product = await addProduct()
  const bill = sale(product, 3)
  const { new_ids } = await push([bill])
  const entity_id = new_ids[bill.local_id ?? '']
  const line = { product_id: product, product_name: 'Soap', quantity: 1, unit_price: 150, line_total: 150 }
  // The till sends one piece where the bill had three, but no stock movement with it. The lines
  // are replaced, while the stock stays at 10 - 3 = 7 and does not rise to 9.
  const edit: Sent = {
    entity: 'sale',
    action: 'update',
    entity_id,
    local_id: bill.local_id,
    client_timestamp: new Date().toISOString(),
    data: { total_amount: 150, items: [{ ...line, local_id: unique('line') }] },
  }
  expect((await push([edit])).applied_keys).toContain(`sale:${entity_id}`)
  const lines = await stored('sale_items')
  expect(lines).toMatchObject([{ quantity: 1, sale_id: entity_id }])
  expect(await stockOf(product)).toBe(7)

  // The repeated edit must leave the very same lines, ids included, and not write them anew.
  await push([edit])
  expect(await stored('sale_items')).toEqual(lines)
  // An edit without `items` says nothing about the lines. It must not be read as a bill that has
  // none.
  await push([{ entity: 'sale', action: 'update', entity_id, data: { notes: 'Paid later' } }])
  expect(await stored('sale_items')).toEqual(lines)
})

test('what cannot be applied says so in the words that devices understand', async () => {
  const { push, addProduct } = await pushingShop()
  const product = await addProduct()
  // The default id is one that no record here has. Null stands for a device that has not yet
  // learned the id, which calls for another answer than an unknown record.
  const update = (entity: string, data: object, entity_id: number | string | null = 999_999_999): Sent => ({
    entity,
    action: 'update',
    entity_id,
    local_id: null,
    data: { ...data },
  })
  // Each change with a part of its error. The parts have to differ from one another, because the
  // loop below finds the error by its text and then checks that it belongs to the right change.
  const cases: [Sent, string][] = [
    [update('product', { brand: 'X' }), 'Product not found'],
    [update('product', { brand: 'X' }, 'b1d3'), 'invalid_entity_id'],
    [update('sale_item', { is_refund: true }, null), 'Waiting for original sale item server ID'],
    [update('sale', { notes: 'X' }), 'not found / not allowed'],
    [update('printers', {}), 'does not know the kind'],
    [
      {
        entity: 'refund_item',
        action: 'create',
        local_id: 'r1-item-0',
        data: { local_refund_id: 'r1', quantity: 1 },
      },
      'Refund with local_id r1 not found',
    ],
    [
      {
        entity: 'stock_movement',
        action: 'create',
        local_id: 'm1',
        data: { product_id: 7, quantity: 1, movement_type: 'in' },
      },
      'does not have',
    ],
    [{ entity: 'branches', action: 'create', local_id: 'b1', data: { branch_name: 'X' } }, 'on its own page'],
  ]
  const good = sale(product, 1)
  // The good sale comes last, so it is stored only if none of the refusals before it ends the push
  // or undoes the rest.
  const answer = await push([...cases.map(([change]) => change), good])
  // `success` speaks for the whole push and is false as soon as one change is refused, even though
  // the sale was applied. A device has to read the single errors.
  expect(answer.success).toBe(false)
  expect(answer.applied_count).toBe(1)
  expect(Object.keys(answer.new_ids)).toEqual([good.local_id])
  expect(answer.errors).toHaveLength(cases.length)
  for (const [change, text] of cases) {
    const error = answer.errors.find(one => one.error?.includes(text))
    expect(error, text).toMatchObject({ entity: change.entity, action: change.action })
  }
})

test('a refunded line waits for its refund, and marks the bill when all of it came back', async () => {
  const { push, stored, addProduct } = await pushingShop()
  const bill = sale(await addProduct(), 2)
  const refund = unique('refund')
  // Two lines of one piece each, both against the first line of a bill of two. Together they bring
  // back all of it, which is what marks the bill as refunded.
  const lines = [0, 1].map(
    (index): Sent => ({
      entity: 'refund_item',
      action: 'create',
      local_id: `${refund}-item-${index}`,
      data: { local_refund_id: refund, local_sale_item_id: `${bill.local_id}-item-0`, quantity: 1 },
    }),
  )
  // Neither the refund nor the bill is here yet, so both lines are refused. The same lines are
  // sent again below and then succeed, so a refusal must not be remembered as an answer.
  expect((await push(lines)).errors).toHaveLength(2)
  const money: Sent = {
    entity: 'refund',
    action: 'create',
    local_id: refund,
    data: { local_sale_id: bill.local_id, amount: 300 },
  }
  // The refund came first: it gets its sale when that arrives.
  await push([money])
  expect((await push([bill, ...lines])).success).toBe(true)
  const [sold] = await stored('sales')
  expect(await stored('refunds')).toMatchObject([{ sale_id: sold?.id }])
  expect(sold?.is_refund).toBe(true)
  const [line] = await stored('sale_items')
  const rewritten = { is_refund: false, product_name: 'Rice', line_total: 1, sale_id: 1 }
  // Once written, a line keeps its name, its sum and its bill, and a refund is not taken back by
  // an edit. Only the stored line is looked at, not what the push answers.
  await push([{ entity: 'sale_item', action: 'update', entity_id: line?.id, data: rewritten }])
  expect(await stored('sale_items')).toMatchObject([
    { is_refund: true, product_name: 'Soap', line_total: line?.line_total, sale_id: sold?.id },
  ])

  // Another till has refunded one of them too. It is told so, also when it has to ask twice.
  const again = { ...lines[0], local_id: unique('again') } as Sent
  // Both pushes are over before the loop starts. With `again`, three pieces are refunded of the
  // two sold: it is stored all the same and answered with a conflict, not an error. The second
  // push repeats all three lines, yet only `again` brings a conflict.
  for (const answer of [await push([again]), await push([...lines, again])])
    expect(answer).toMatchObject({
      errors: [],
      conflicts: [{ local_data: { refunded_quantity: 3 }, message: expect.stringContaining('More of Soap') }],
    })
  // Two lines and the one of the other till. `again` went out twice and is stored once.
  expect(await stored('refund_items')).toHaveLength(3)
})

test('strangers, branches of others and missing rights: refused alone, the rest is stored', async () => {
  const { push, server, businessId, branchId, owner, stored, addProduct } = await pushingShop()
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const stranger = await newShop(server, 'stranger')
  const other = await owner.call('POST', '/api/v1/branches/branches', {
    business_id: businessId,
    branch_name: 'Kandy',
  })
  const customer = (data: object): Sent => ({
    entity: 'customer',
    action: 'create',
    local_id: unique('customer'),
    data: { customer_name: 'Nimal', ...data },
  })
  const product = await addProduct()
  // The changes that must fail stand between two that must succeed: a stranger's business, a
  // branch where the cashier does not work, and the rights of staff. The counts below, 2 and 3,
  // show that each is judged by itself.
  const answer = await push(
    [
      customer({}),
      customer({ business_id: stranger.businessId, branch_id: stranger.branchId }),
      customer({ branch_id: other.body.data.id }),
      { entity: 'user_permission', action: 'update', entity_id: 1, data: { _replace_set: true, items: [] } },
      customer({}),
    ],
    { by: cashier },
  )
  expect(answer.applied_count).toBe(2)
  expect(answer.errors).toHaveLength(3)
  expect(await stored('customers')).toHaveLength(2)

  const edit: Sent = { entity: 'product', action: 'update', entity_id: product, data: { selling_price: 1 } }
  const theirs = { business_id: stranger.businessId, branch_id: stranger.branchId }
  // The owner of another shop tries the same product twice: first under his own business, then
  // without naming a place. What counts is that the price is still 150 afterwards, whatever he is
  // told.
  await push([{ ...edit, data: { ...edit.data, ...theirs } }, edit], { by: stranger.owner })
  expect(await stored('products')).toMatchObject([{ selling_price: 150 }])
})

test('what a cashier sold without a network comes also after he was moved to another branch', async () => {
  const { push, server, businessId, branchId, owner, stored, addProduct } = await pushingShop()
  const form = { business_id: businessId, branch_name: 'Kandy' }
  const kandy = (await owner.call('POST', '/api/v1/branches/branches', form)).body.data.id
  const by = await hire(server, businessId, branchId, 'cashier')
  const product = await addProduct()
  const before = sale(product, 1)
  // Pushes the move as an ordinary edit of the membership. Its id is looked up each time, because
  // `hire` gives the person and not the place.
  const moveTo = async (branch_ids: number[]) => {
    const member = (await stored('business_users')).find(({ user_id }) => user_id === by.person.id)
    const data = { permissions: { branch_ids } }
    expect(
      (await push([{ entity: 'business_user', action: 'update', entity_id: member?.id, data }])).errors,
    ).toEqual([])
  }
  await moveTo([kandy])
  // The list of staff knows nothing of where he was.
  await moveTo([kandy, kandy])
  const cheaper: Sent = {
    entity: 'product',
    action: 'update',
    entity_id: product,
    data: { selling_price: 1 },
  }
  const tea = { category: 'Tea', amount: 2500 }
  const { new_ids } = await push([{ entity: 'expense', action: 'create', local_id: 'tea', data: tea }])
  const corrected: Sent = {
    entity: 'expense',
    action: 'update',
    entity_id: new_ids.tea as number,
    data: { amount: 250 },
  }
  // Sent by the cashier after his move. The sale made at his former branch and the corrected
  // expense of that branch are taken; only the price is refused, as forbidden, which tells the
  // device that somebody with other rights may send it.
  const { errors } = await push([before, corrected, cheaper], { by })
  expect(errors).toMatchObject([{ entity: 'product', is_forbidden: true }])
  expect((await stored('sales')).map(({ local_id }) => local_id)).toEqual([before.local_id])

  // The branch is closed between the sale and its arrival. The sale has taken place, so it is
  // still accepted.
  const late = sale(product, 1, { branch_id: kandy })
  expect((await owner.call('DELETE', `/api/v1/branches/branches/${kandy}`)).status).toBe(200)
  expect((await push([late], { by })).errors).toEqual([])
})

test('whoever has long worked elsewhere does not hear what has become of a product that he had moved', async () => {
  const { push, server, businessId, branchId, owner, addProduct } = await pushingShop()
  const form = { business_id: businessId, branch_name: 'Kandy' }
  const kandy = (await owner.call('POST', '/api/v1/branches/branches', form)).body.data.id
  const by = await hire(server, businessId, branchId, 'cashier')
  const data = { product_id: await addProduct(), movement_type: 'in', quantity: 1 }
  const found: Sent = { entity: 'stock_movement', action: 'create', local_id: 'found', data }
  // Sent while he still works at the branch: the answer has an entry for the movement, with what
  // the server set itself.
  expect((await push([found], { by })).new_fields).toMatchObject({ found: {} })
  // Written straight into the table and not pushed, unlike the move in the test before, so that
  // this one stands for a change of branch that lies long ago.
  await server.database.query(
    `update business_users set data = data || jsonb_build_object('permissions', json_build_object('branch_ids', json_build_array($2::int)))
      where business_id = $1 and data->>'user_id' = $3`,
    [businessId, kandy, String(by.person.id)],
  )
  expect(await push([found], { by })).toMatchObject({ errors: [], new_fields: {} })
})

test('a person who is blocked on a device sends nothing from there', async () => {
  const { owner, server, businessId, place, stored } = await pushingShop()
  await blockDevice(server.database, {
    businessId,
    personId: owner.person.id,
    deviceId: 'stolen-tablet',
    deviceLabel: null,
    blockedBy: owner.person.id,
  })
  const data = { ...place, customer_name: 'Nimal' }
  const changes = [{ entity: 'customer', action: 'create', local_id: 'c1', data }]
  // The device names itself in the body. The owner's session is otherwise good, so the 401 comes
  // from the block of this person on this device.
  const body = { changes, origin_device_id: 'stolen-tablet' }
  expect((await owner.call('POST', '/api/v1/sync/push', body)).status).toBe(401)
  expect(await stored('customers')).toEqual([])
})

test('an edit made offline does not undo what another device changed since', async () => {
  const { push, addProduct, stored } = await pushingShop()
  const entity_id = await addProduct()
  const edit = (data: object, client_timestamp: string): Sent => ({
    entity: 'product',
    action: 'update',
    entity_id,
    client_timestamp,
    data: { ...data },
  })
  // Made an hour ago but arriving second. The price was changed by the office since and stays 170,
  // while the brand, which nobody else touched, is taken from this same edit. Fields are compared
  // one by one, not the record as a whole.
  const old = edit({ selling_price: 140, brand: 'Sun' }, new Date(Date.now() - 3_600_000).toISOString())
  const newer = edit({ selling_price: 170 }, new Date().toISOString())
  await push([newer], { device: 'office' })
  // An edit that loses a field still counts as applied: its key is in `applied_keys`, so the
  // device need not send it again, and the conflict shows both values.
  const answer = await push([old], { device: 'till-1' })
  expect(answer).toMatchObject({
    success: true,
    applied_keys: [`product:${entity_id}`],
    conflicts: [{ server_data: { selling_price: 170 }, local_data: { selling_price: 140 } }],
  })
  await push([newer], { device: 'office' })
  expect(await stored('products')).toMatchObject([{ selling_price: 170, brand: 'Sun' }])
})

test('whoever corrects a sum of the ledger that another device has corrected since is told', async () => {
  const { push, stored } = await pushingShop()
  const local_id = unique('entry')
  const entry = { type: 'Expense', date: '2026-01-02', status: 'Pending', amount: 3000, from_account_id: 1 }
  await push([{ entity: 'transaction', action: 'create', local_id, data: entry }])
  const edit = (data: object, minutesAgo: number): Sent => {
    const client_timestamp = new Date(Date.now() - minutesAgo * 60_000).toISOString()
    return { entity: 'transaction', action: 'update', local_id, client_timestamp, data: { ...data } }
  }
  expect((await push([edit({ amount: 3300 }, 0)], { device: 'office' })).conflicts).toEqual([])
  // Older than the edit of the office, but of another field, so there is nothing to tell.
  expect((await push([edit({ notes: 'Paid' }, 9)], { device: 'till' })).conflicts).toEqual([])
  // The time of this edit lies eight minutes before that of the office, and yet 3600 is stored.
  // Unlike the price of a product, a sum of the ledger takes what arrives last, and the message
  // names both sums so that somebody can look into it.
  const { conflicts } = await push([edit({ amount: 3600 }, 8)], { device: 'till' })
  expect(conflicts).toMatchObject([{ message: expect.stringMatching(/3,300 .* 3,600/) }])
  expect(await stored('transactions')).toMatchObject([{ amount: 3600, notes: 'Paid' }])
})

test.each([-3, 5])('a clock that is %i hours off decides nothing', async hours => {
  const { push, addProduct, stored } = await pushingShop()
  const entity_id = await addProduct()
  const edit = (selling_price: number, minutesAgo: number): Sent => {
    const client_timestamp = new Date(Date.now() + hours * 3_600_000 - minutesAgo * 60_000).toISOString()
    return { entity: 'product', action: 'update', entity_id, client_timestamp, data: { selling_price } }
  }
  // `sent_at` is read from the same wrong clock as the times of the edits. The difference from the
  // server's own time gives the error of the clock, by which the other times can be put right.
  const send = (change: Sent) => {
    const sent_at = new Date(Date.now() + hours * 3_600_000).toISOString()
    return push([change], { device: 'till-1', sent_at })
  }
  const client_timestamp = new Date(Date.now() - 60_000).toISOString()
  await push([{ ...edit(170, 0), client_timestamp }], { device: 'office' })
  // Really half an hour old, and so older than the office's edit of a minute ago. Taken at its
  // word with a clock five hours ahead, it would seem to lie four and a half hours in the future
  // and would win.
  await send(edit(140, 30))
  expect(await stored('products')).toMatchObject([{ selling_price: 170 }])
  // With a clock three hours behind, this edit would seem older than the office's and be lost,
  // though it was made just now. It goes out again after 190 and must not bring back 180.
  const newer = edit(180, 0)
  await send(newer)
  await send(edit(190, 0))
  await send(newer)
  expect(await stored('products')).toMatchObject([{ selling_price: 190 }])

  const created_at = new Date(Date.now() + hours * 3_600_000).toISOString()
  const data = { product_id: entity_id, movement_type: 'out', quantity: 1, created_at }
  await send({ entity: 'stock_movement', action: 'create', local_id: 'broken', data })
  const taken = (await stored('stock_movements')).at(-1)
  // The time at which stock was taken is put right as well: uncorrected it would be three or five
  // hours away, not less than a minute.
  expect(Math.abs(Date.parse(taken?.created_at ?? '') - Date.now())).toBeLessThan(60_000)
})

test('a device that did not hear the answer asks for its new records only', async () => {
  const { push, owner, addProduct, place } = await pushingShop()
  const bill = sale(await addProduct(), 1)
  const { new_ids } = await push([bill])
  // Only the first can match. The second has the same local id but is an edit, which the lookup
  // passes over; the third shares the number of the bill under another local id. The data is cut
  // down to the place, as that and the local id are enough to find a record.
  const items = [
    { ...bill, data: place },
    { ...bill, action: 'update', data: place },
    { ...sale(1, 1), data: { ...place, sale_number: bill.data?.sale_number } },
  ]
  const { body } = await owner.call('POST', '/api/v1/sync/push_ack_lookup', { items })
  expect(body.new_ids).toEqual(new_ids)
  expect(body.matches).toHaveLength(1)
})

test('an edit of many products is stored whole or not at all, and once', async () => {
  const { push, owner, addProduct, stored, place } = await pushingShop()
  const ids = [await addProduct(), await addProduct()]
  // Each change also claims a stock of 99. An edit cannot set the stock, so it is still 10 at the
  // end. The batch id is made once for each call, so sending the same object again repeats the
  // batch.
  const edit = (brand: string, entity_ids: number[]) => ({
    batch_id: unique('batch'),
    changes: entity_ids.map(entity_id => ({
      entity: 'product',
      action: 'update',
      entity_id,
      data: { ...place, brand, stock: 99 },
    })),
  })
  const send = (body: object) => owner.call('POST', '/api/v1/products/bulk-edit', body)
  // One unknown product among three refuses the whole batch, unlike a push, where the others would
  // be stored.
  expect((await send(edit('Sun', [...ids, 999_999_999]))).status).toBe(422)
  const good = edit('Moon', ids)
  const first = await send(good)
  expect(first.body).toMatchObject({ success: true, applied_count: 2 })
  await push([{ entity: 'product', action: 'update', entity_id: ids[0], data: { brand: 'Star' } }])
  // Between the two sendings the first product became Star. The repeated batch gets its former
  // answer, equal in every field, and is not applied again, or Star would have turned back into
  // Moon.
  expect((await send(good)).body).toEqual(first.body)
  expect(await stored('products')).toMatchObject([
    { brand: 'Star', stock: 10 },
    { brand: 'Moon', stock: 10 },
  ])
})

test('an edit of many products neither undoes a newer edit of another device nor is undone by an older one', async () => {
  const { push, owner, addProduct, stored, place } = await pushingShop()
  const entity_id = await addProduct()
  // Two minutes ago and one minute ago.
  const [early, late] = [-120_000, -60_000].map(ms => new Date(Date.now() + ms).toISOString())
  const change = (client_timestamp: string | undefined, data: object) =>
    ({
      entity: 'product',
      action: 'update',
      entity_id,
      client_timestamp,
      data: { ...place, ...data },
    }) as const

  await push([change(late, { product_name: 'Ceylon tea' })], { device: 'phone' })
  const send = (body: object) => owner.call('POST', '/api/v1/products/bulk-edit', body)
  // The batch was made before the phone's edit but arrives after it. The newer name stands and is
  // told as a conflict; the brand, which the phone had not touched, becomes Moon.
  const { body } = await send({
    origin_device_id: 'office',
    batch_id: unique('batch'),
    changes: [change(early, { product_name: 'Tea', brand: 'Moon' })],
  })
  expect(body).toMatchObject({
    success: true,
    conflicts: [{ server_data: { product_name: 'Ceylon tea' }, local_data: { product_name: 'Tea' } }],
  })
  // Now the other way round: the brand from the batch stands against this edit, whose time is no
  // later, while the variant name, which nobody had set since, is taken.
  await push([change(early, { brand: 'Sun', variant_name: 'Green' })], { device: 'phone' })
  expect(await stored('products')).toMatchObject([
    { product_name: 'Ceylon tea', brand: 'Moon', variant_name: 'Green' },
  ])

  // It is kept for a month.
  await push([change(late, { product_name: 'Ceylon tea '.repeat(200) })], { device: 'phone' })
  // A hundred edits of one product, each in conflict with a name of about 2,200 characters. Told
  // in full each time, the names alone would make some 220,000 characters.
  const many = {
    origin_device_id: 'office',
    batch_id: unique('batch'),
    changes: Array.from({ length: 100 }, () => change(early, { product_name: 'Tea' })),
  }
  const answers = [await send(many), await send(many)].map(answer => answer.body)
  expect(answers.map(answer => answer.conflicts.length)).toEqual([100, 100])
  // Measures the answer to the repeated batch. It still has its 100 conflicts but must not carry
  // the long name in each of them.
  expect(JSON.stringify(answers[1]).length).toBeLessThan(40_000)
})

test('no record grows without an end by its notes or by fields that nobody knows, and no bill is refused for them', async () => {
  const { push, stored, addProduct } = await pushingShop()
  const bill = sale(0, 1, { of_a_newer_version: 1 })
  // A company buys hundreds at once, and pays in parts.
  const gift_voucher_sales = Array.from({ length: 400 }, (_, n) => ({
    code: `GV-${n}`,
    amount: 500,
    unit: 'amount',
  }))
  const payments = Array.from({ length: 40 }, () => ({
    method: 'card',
    amount: 5000,
    reference: 'x'.repeat(40),
  }))
  // 40 payments of 5000 make up the 200,000 of this bill. Long lists of known fields are not junk
  // and have to be kept whole.
  const vouchers = sale(0, 1, { gift_voucher_sales, payments, total_amount: 200_000 })
  const stuffed = sale(0, 1, {
    junk: 'x'.repeat(90_000),
    notes: 'x'.repeat(9000),
    customer_name: 'Asha',
    original_bill_data: { total_amount: 9, x: 'x'.repeat(9e5) },
  })
  const account = { entity: 'accounts', local_id: 'bank' } as const
  // Each edit brings a field of another name. One alone would stay below the million checked at
  // the end, but the three together come to 2.7 million, so the limit has to hold for the record
  // and not just for one change.
  const edits = [1, 2, 3].map(round => ({
    ...account,
    action: 'update' as const,
    data: { [`junk_${round}`]: 'x'.repeat(900_000), account_name: `Bank ${round}` },
  }))
  const loan = { entity: 'employee_loan', local_id: 'loan' } as const
  // The same within a list: each part has an id of its own, so the parts would pile up instead of
  // replacing one another.
  const installments = [1, 2, 3].map(round => ({
    ...loan,
    action: 'update' as const,
    data: { repayments: [{ id: `part${round}`, junk: 'x'.repeat(900_000) }] },
  }))
  // 60 notes of about 19,000 characters make more than 1.1 million, should they all be kept one
  // after another.
  const notes = Array.from({ length: 60 }, (_, round) => ({
    ...bill,
    action: 'update' as const,
    data: { notes: `Refunded at ${round} ${'x'.repeat(19_000)}` },
  }))
  const data = { product_id: await addProduct(), movement_type: 'in', quantity: 5, junk: 'x'.repeat(2e6) }
  const saved = { account_details: { account_number: '7' }, junk: 'x'.repeat(900_000) }
  const { errors } = await push([
    bill,
    stuffed,
    { entity: 'bank_account_profile', action: 'create', local_id: 'saved', data: saved },
    vouchers,
    ...notes,
    { entity: 'stock_movements', action: 'create', local_id: 'delivery', data },
    { ...account, action: 'create', data: { account_name: 'Bank' } },
    ...edits,
    { ...loan, action: 'create', data: { principal_amount: 900 } },
    ...installments,
  ])
  expect(errors).toEqual([])
  // Taken by position, in the order in which the bills were pushed: the plain one, the stuffed
  // one, the vouchers.
  const [[sold, small, ofVouchers], [bank]] = [await stored('sales'), await stored('accounts')]
  const [lent] = await stored('employee_loans')
  const delivery = (await stored('stock_movements')).find(({ local_id }) => local_id === 'delivery')
  expect(sold).toMatchObject({ local_id: bill.local_id, total_amount: 150, of_a_newer_version: 1 })
  expect(ofVouchers?.gift_voucher_sales).toHaveLength(400)
  // The 40 of the vouchers and one for each of the other two bills.
  expect(await stored('sale_payments')).toHaveLength(42)
  // A drawer has thousands.
  expect(small).toMatchObject({ customer_name: 'Asha', original_bill_data: { total_amount: 9 } })
  const [profile] = await stored('bank_account_profiles')
  expect(profile).toMatchObject({ account_details: { account_number: '7' } })
  for (const record of [sold, small, profile]) expect(JSON.stringify(record).length).toBeLessThan(25_000)
  // The last edit has its known field stored, however much its unknown one brought along.
  expect(bank).toMatchObject({ account_name: 'Bank 3' })
  expect(delivery).toMatchObject({ quantity: 5, stock_after: 15 })
  for (const record of [sold, bank, delivery, lent])
    expect(JSON.stringify(record).length).toBeLessThan(1_000_000)
})
