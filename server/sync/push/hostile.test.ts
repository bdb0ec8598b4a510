/*
 * Pushes hostile, oversized or badly timed changes at the sync server and checks that ordinary
 * sales beside them still go through. Each test gets its shop from pushingShop, sends changes
 * through push or a raw request, and then compares the answer with what is stored, since either
 * can be wrong alone. Cost is judged by timeouts and elapsed time, or by watching what the
 * statements of a transaction are given and return. Spies sit on shared objects such as console,
 * performance and the database, so they are taken off before the code that needs the real ones
 * runs.
 */
import { randomBytes } from 'node:crypto'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as passwords from '../../accounts/passwords'
import { type Caller, hire } from '../../accounts/testing'
import { askFor } from '../../database/askers'
import type { Database } from '../../database/database'
import { requireRewriting } from '../../records/rewriting'
import { unique } from '../../testing'
import { HOSTILE_VALUES, withHostile } from '../../testingHostile'
import type { PushAnswer } from './outcome'
import { pushingShop, type Sent, sale } from './testing'

test('a hostile change holds up no sale beside it, and leaves stock and figures readable', {
  timeout: 60_000,
}, async () => {
  const { server, owner, push, addProduct, stockOf } = await pushingShop()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Registered at once, so that console.error comes back even when an expectation below fails.
  onTestFinished(() => log.mockRestore())
  // Bad changes name only the target, so the stock of soap depends on good sales alone and can be
  // checked to the piece.
  const [soap, target] = [await addProduct({ initial_stock: 100 }), await addProduct()]
  // Gives 18 changes for one value: the bare value in place of a change, seven sales with a
  // spoiled outer field, seven with a spoiled field of the data, a sale whose two lines share one
  // bad id, and two stock movements.
  const badChanges = (bad: string) => [
    bad,
    ...['entity', 'action', 'entity_id', 'local_id', 'data', 'client_timestamp', 'ledger_batch_id'].map(
      name => ({
        ...sale(target, 1),
        [name]: bad,
      }),
    ),
    ...[
      'total_amount',
      'sale_number',
      'customer_id',
      'created_at',
      'items',
      'payments',
      'pos_cashier_pin',
    ].map(name => sale(target, 1, { [name]: bad })),
    sale(target, 1, { items: [1, 2].map(() => ({ product_id: target, quantity: bad, local_id: bad })) }),
    ...[1, 2].map(() => ({
      entity: 'stock_movement',
      action: 'create',
      local_id: unique('movement'),
      data: { product_id: target, movement_type: 'in', quantity: bad },
    })),
  ]

  for (const value of HOSTILE_VALUES) {
    const good = [sale(soap, 1), sale(soap, 1)]
    // One good sale stands before all bad changes and one behind them, so that a bad change which
    // stops the work, or undoes it, is noticed on either side.
    const answer = await server.app.inject({
      method: 'POST',
      url: '/api/v1/sync/push',
      headers: { authorization: `Bearer ${owner.token}`, 'content-type': 'application/json' },
      payload: withHostile(bad => ({ changes: [good[0], ...badChanges(bad), good[1]] }), value),
    })
    const name = value.slice(0, 40)
    // An answer without keys becomes an empty list, so that the expectation below fails with the
    // name of the value instead of a TypeError.
    const { applied_keys = [] } = answer.json<Partial<PushAnswer>>()
    for (const { local_id } of good) expect(applied_keys, name).toContain(local_id)
    // A bad change may or may not have moved this stock, so only its being a number is checked.
    expect(await stockOf(target), name).toBeTypeOf('number')
  }
  // Two pieces go for each value: ten values would leave 100 - 20 = 80. A good sale that was lost
  // or counted twice shows here even if its key was answered.
  expect(await stockOf(soap)).toBe(100 - 2 * HOSTILE_VALUES.length)
  await push([sale(soap, 1)])
  // Today's figures are asked for after all values have been through, because whatever was stored
  // of them is in the way only when sums are made.
  const today = await owner.call('GET', '/api/v1/sales/today-all-branches')
  expect(today.status).toBe(200)
})

/**
 * The index starts at 0, and make runs anew for each place, so the entries share no object unless
 * make returns the same one.
 */
const many = <T>(count: number, make: (index: number) => T) =>
  Array.from({ length: count }, (_, at) => make(at))

// Each took longer than the one before it, and all shops wait for the same processor.
test('long lists of goods that came back are worked through in a moment', { timeout: 20_000 }, async () => {
  const { push, stored } = await pushingShop()
  // A thousand lines of 1 each add up to the total of 1000 on the bill. The prefix keeps the line
  // ids of the sold and the edited bill apart.
  const goods = (bill: string) =>
    many(1000, at => ({ local_id: `${bill}-${at}`, product_name: `p${at}`, quantity: 1, line_total: 1 }))
  const bill = sale(0, 1, { total_amount: 1000, items: goods('sold') })
  await push([bill])
  const token = (token_id: string, products: object[]): Sent => ({
    entity: 'exchange_token',
    action: 'create',
    local_id: token_id,
    data: { token_id, local_sale_id: bill.local_id, amount: products.length === 1 ? 1 : 0, products },
  })
  // These fifteen tokens each name another line of the bill by its id, sold-0 to sold-14.
  await push(
    many(15, at => token(`one-${at}`, [{ local_sale_item_id: `sold-${at}`, quantity: 1, line_total: 1 }])),
  )
  // These lines have no id, only a name: p0 to p999 are on the bill, p1000 to p1999 are not. With
  // six tokens that makes 12,000 lines to look up, and the index in each line keeps the tokens
  // from being alike.
  await push(
    many(6, at =>
      token(
        `all-${at}`,
        many(2000, k => ({ product_name: `p${k}`, quantity: 0, at })),
      ),
    ),
  )
  // The new lines are called edited-0 and so on, so none of the line ids in the first fifteen
  // tokens is among them any more.
  await push([{ ...bill, action: 'update', data: { items: goods('edited') } }])
  // 15 tokens for one line and 6 long ones make 21. Speed is checked by the timeout of the test
  // alone.
  expect(await stored('exchange_tokens')).toHaveLength(21)
})

test('what came back of a bill is summed up once, not for each of its tokens', {
  timeout: 20_000,
}, async () => {
  const { push, stored } = await pushingShop()
  // 500 lines of 200 pieces at 1 each come to 100,000, the total of the bill.
  const goods = many(500, at => ({ product_name: `p${at}`, quantity: 200, line_total: 200 }))
  const items = goods.map((line, at) => ({ ...line, local_id: `line-${at}` }))
  const bill = sale(0, 1, { total_amount: 100_000, items })
  const products = items.map(({ local_id }) => ({ sale_item_local_id: local_id, quantity: 1, line_total: 1 }))
  // Each token returns one piece of each line, worth 500. After 200 tokens all 200 pieces of each
  // line are back, so the 201st has nothing left to draw on.
  const tokens = many(201, (at): Sent => {
    const data = { token_id: `token-${at}`, local_sale_id: bill.local_id, amount: 500, products }
    return { entity: 'exchange_token', action: 'create', local_id: data.token_id, data }
  })
  // The tokens arrive before their bill, so all 201 are waiting when it comes and have to be
  // settled in that one push.
  await push(tokens)
  await push([bill])
  // Only a token that was accepted for the bill carries its sale_id. The one too many stays stored
  // without it.
  const good = (await stored('exchange_tokens')).filter(({ sale_id }) => sale_id)
  expect(good).toHaveLength(200)
})

test('lists within texts, also within others and with hidden signs, are refused before anybody reads them', async () => {
  const { push, addProduct } = await pushingShop()
  const soap = await addProduct()
  // 100,000 lists, each inside the one before. The text is short, but a reader that calls itself
  // for each level would run out of stack.
  const deep = `${'['.repeat(100_000)}${']'.repeat(100_000)}`
  const hidden = deep.replaceAll('[', '\\u005b')
  const texts: Record<string, string>[] = [
    { items: `[{"x":${deep}}]` },
    { payment_method: `{"cash":[${deep}],"card":1}` },
    { original_bill_data: JSON.stringify({ items: `[${hidden}]` }) },
  ]
  const begun = performance.now()
  // The plain sale comes last, so it also shows that the three refusals do not end the push.
  const { errors, applied_count } = await push([...texts.map(one => sale(soap, 1, one)), sale(soap, 1)])
  expect([errors?.length, applied_count]).toEqual([3, 1])
  expect(performance.now() - begun).toBeLessThan(3000)
})

test('a bill and its lines keep no more than a till sends', async () => {
  const { push, stored } = await pushingShop()
  const line = {
    product_name: 'Soap',
    quantity: 1,
    unit_price: 1,
    line_total: 1,
    junk: many(50_000, () => []),
  }
  // Short as it comes, and sixty times as large once it is read.
  const junk = many(1000, () => ({}))
  // Fields that are not kept are no reason to refuse the bill: it is stored without them and no
  // error is sent.
  expect(await push([sale(0, 1, { items: [line], junk })])).toMatchObject({ errors: [] })
  const [[bill], [kept]] = [await stored('sales'), await stored('sale_items')]
  expect(kept).toMatchObject({ product_name: 'Soap', line_total: 1 })
  // Checked on both, because the bill and its line are stored as separate records and each had
  // junk of its own.
  expect([bill?.junk, kept?.junk]).toEqual([undefined, undefined])
})

test('of a record with tens of thousands of fields a thousand are looked at', async () => {
  const { push, stored } = await pushingShop()
  const names = Object.fromEntries(Array.from({ length: 20_000 }, (_, n) => [`field_${n}`, 1]))
  // The name comes before the 20,000 others and JSON keeps that order. Behind them it could fall
  // outside the part that is looked at.
  const data = { supplier_name: 'Perera', ...names }
  await push([{ entity: 'supplier', action: 'create', local_id: unique('supplier'), data }])
  const [supplier] = await stored('suppliers')
  expect(supplier?.supplier_name).toBe('Perera')
  // The room between 1000 and 1100 is for fields that the record has besides those sent.
  expect(Object.keys(Object(supplier)).length).toBeLessThan(1100)
})

test('of many old edits the newest hundred bring back what is stored', async () => {
  const { push } = await pushingShop()
  const create: Sent = { entity: 'supplier', action: 'create', local_id: 'a', data: { supplier_name: 'A' } }
  const edit = { entity: 'supplier', action: 'update', entity_id: (await push([create])).new_ids.a } as const
  // Taken before the other device writes its notes. A conflict needs an edit that arrived after
  // the change was made, so taking the time later would leave none.
  const client_timestamp = new Date().toISOString()
  await push([{ ...edit, data: { notes: 'x'.repeat(10_000) } }], { device: 'other' })
  // All have the same time but other notes, so each has a key of its own and none passes for a
  // repetition of another.
  const edits = Array.from({ length: 150 }, (_, n) => ({
    ...edit,
    client_timestamp,
    data: { notes: `${n}` },
  }))
  const { conflicts } = await push(edits, { device: 'own' })
  expect(conflicts).toHaveLength(150)
  // All 150 are reported as conflicts, but only the last hundred bring the stored notes along:
  // numbers 0 to 49 have no field in server_data, 50 to 149 have one. With notes of 10,000
  // letters, that caps the answer at about a million.
  expect(conflicts.map(({ server_data }) => Object.keys(server_data).length)).toEqual(
    edits.map((_, n) => (n < 50 ? 0 : 1)),
  )
})

test('no list that anybody can send holds up the others by what is wrong with it', async () => {
  const { owner, push } = await pushingShop()
  const ones = many(300_000, () => 12345)
  const start = performance.now()
  // The requests are awaited one after the other, so the five seconds are for all four together.
  const statuses = [
    await owner.call('POST', '/api/v1/print-addresses/import', { addresses: ones }),
    await owner.call('POST', '/api/v1/sync/check', { tables: ones, local_digests: {}, local_hashes: {} }),
    await owner.call('POST', '/api/v1/sync/check', { local_digests: ones, local_hashes: { sales: ones } }),
    await owner.call('POST', '/api/v1/barcode/templates-v2', { elements: ones }),
  ].map(({ status }) => status)
  // The first three are read and refused for their content. The last is refused for its size
  // alone.
  expect(statuses).toEqual([422, 422, 422, 413])
  expect(performance.now() - start).toBeLessThan(5000)

  // 3000 payments are over the limit of 2,000, and so are the 3001 vouchers in the text below.
  const payments = (drawer: string) => ({
    partial_payments: many(3000, at => ({ local_id: `${drawer}-${at}`, register_number: drawer })),
  })
  const held: Sent = { entity: 'held_bill', action: 'create', local_id: unique('held'), data: {} }
  // The blank says that it is no list, and whoever reads it finds one.
  const soldVouchers = { gift_voucher_sales: ` [${'{},'.repeat(3000)}{}]` }
  const { errors } = await push([
    { ...held, data: { payments: payments('REG-1') } },
    sale(0, 1, soldVouchers),
  ])
  const error = 'A bill can have at most 2,000 lines.'
  expect(errors).toMatchObject([{ error }, { error }])
})

test('a change of each product of a large shop travels in one request', { timeout: 30_000 }, async () => {
  const { owner } = await pushingShop()
  // No such entity exists, so each change gets an error of its own. Counting 10,000 of them shows
  // that the whole list was read and not cut short.
  const changes = many(10_000, at => ({ entity: 'no kind', action: 'update', entity_id: at, data: {} }))
  const { status, body } = await owner.call('POST', '/api/v1/sync/push', { changes })
  expect([status, body.errors.length]).toEqual([200, 10_000])
})

test('the refund of a long bill reads it once, not once for each line', { timeout: 20_000 }, async () => {
  const { push, stored } = await pushingShop()
  const line = { product_name: 'Soap', item_code: 'S', quantity: 1, unit_price: 1 }
  // Name, code, quantity and price are the same on all lines. Only line_total, 0 to 499, tells
  // them apart.
  const items = many(500, at => ({ ...line, local_id: `line-${at}`, line_total: at }))
  const bill = sale(0, 1, { sale_number: 'LONG', items })
  await push([bill, { entity: 'refund', action: 'create', local_id: 'refund', data: { amount: 1 } }])
  // The line's id is left out of source_line, so the server has to find the sold line by the
  // number of the bill and by what the line says.
  const back = items.map(({ local_id, ...source_line }) => ({
    entity: 'refund_item',
    action: 'create' as const,
    local_id: `back-${local_id}`,
    data: { local_refund_id: 'refund', quantity: 1, source_sale_number: 'LONG', source_line },
  }))
  expect(await push(back)).toMatchObject({ errors: [], conflicts: [] })
  expect((await stored('sale_items')).filter(({ is_refund }) => is_refund)).toHaveLength(500)
})

test('hundreds of bills that have waited for a customer hold up no other one, and none is forgotten', {
  timeout: 20_000,
}, async () => {
  const { server, push, stored } = await pushingShop()
  // Nothing is paid and the customer is not known yet, so each bill is stored with 10 owed by
  // somebody who has still to arrive.
  const owed = { total_amount: 10, payments: [], payment_method: 'credit_sale', customer_local_id: 'nimal' }
  await push(many(1200, () => sale(0, 1, owed)))
  const nimal: Sent = {
    entity: 'customer',
    action: 'create',
    local_id: 'nimal',
    data: { customer_name: 'Nimal' },
  }
  const answered: string[] = []
  // Taken before the spy is set, so that the replacements below can still run real transactions.
  const untouched = server.database.transaction.bind(server.database)
  const transaction = vi.spyOn(server.database, 'transaction')
  // Not awaited, so that the sale below can be sent while the bills are still being linked.
  const linking = push([nimal]).then(({ success }) => answered.push(`customer ${success}`))
  // At once, or a quick machine has linked all of them before the sale is sent.
  await vi.waitFor(() => expect(transaction).toHaveBeenCalled(), { interval: 1 })
  // The sale comes between two portions, and the last one has lost its database.
  transaction.mockImplementationOnce(untouched).mockImplementationOnce(untouched)
  // The third transaction from here does all its work and fails only then, so what it wrote must
  // be undone and done again later.
  transaction.mockImplementationOnce(work =>
    untouched(async tx => {
      await work(tx)
      throw new Error('Connection terminated')
    }),
  )
  await Promise.all([linking, push([sale(0, 1)]).then(({ success }) => answered.push(`sale ${success}`))])
  // The order matters as well: the sale was answered before the customer's push had ended.
  expect(answered).toEqual(['sale true', 'customer false'])
  await push([nimal])
  expect((await stored('sales')).filter(({ customer_id }) => customer_id)).toHaveLength(1200)
  // 1200 bills of 10 make 12,000. A bill linked in both pushes and counted twice would make it
  // more.
  expect(await stored('customers')).toMatchObject([{ current_balance: 12_000 }])
})

test('a bill passes the many changes of a record that takes long to store', { timeout: 60_000 }, async () => {
  const { push } = await pushingShop()
  const local_id = unique('supplier')
  // Gives 980,000 letters in hex. They are random, so that the database cannot pack them down to
  // next to nothing and each update stays slow.
  const junk = randomBytes(490_000).toString('hex')
  await push([{ entity: 'supplier', action: 'create', local_id, data: { supplier_name: 'Lanka', junk } }])
  const data = { notes: 'tea' }
  const change: Sent = { entity: 'supplier', action: 'update', local_id, data, ledger_batch_id: 'one' }
  const done: string[] = []
  // Not awaited: the sales below have to overtake these changes while they are being stored.
  const changes = push(Array(38).fill(change)).then(({ applied_count }) =>
    done.push(`${applied_count} changes`),
  )
  for (const name of ['first', 'second', 'third']) {
    await push([sale(0, 1)])
    done.push(name)
  }
  await changes
  // All three sales, sent one after the other, ended before the changes did, and none of the 38
  // was dropped on the way.
  expect(done).toEqual(['first', 'second', 'third', '38 changes'])
})

test('a push ends once its till has given up, and goes on when it is sent again', async () => {
  const { push, stored } = await pushingShop()
  const customer = (n: number): Sent => {
    const local_id = unique('customer')
    return { entity: 'customer', action: 'create', local_id, data: { customer_name: `Asha ${n}` } }
  }
  const customers = Array.from({ length: 100 }, (_, n) => customer(n))
  let now = 0
  // Time moves by 25 seconds with each reading and not by itself, so how many customers are stored
  // before the push gives up depends on how often the clock is read.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 25_000))
  onTestFinished(() => clock.mockRestore())
  expect(await push(customers)).toMatchObject({ detail: expect.stringContaining('will be sent again') })
  // The second push needs the real clock, or it would give up like the first.
  clock.mockRestore()
  expect(await stored('customers')).toHaveLength(40)
  // The 40 that are stored already count as applied too, yet they are not stored twice: there are
  // 100 afterwards, not 140.
  expect(await push(customers)).toMatchObject({ applied_count: 100 })
  expect(await stored('customers')).toHaveLength(100)
})

test('no PIN is hashed for somebody who may not set it', async () => {
  const { server, businessId, branchId, push } = await pushingShop()
  // The real function still runs. The spy only counts its calls.
  const hashSecret = vi.spyOn(passwords, 'hashSecret')
  onTestFinished(() => hashSecret.mockRestore())
  const data = { employee_name: 'Amal', pos_cashier_pin: '1234' }
  const employee = { entity: 'employee', action: 'create', local_id: 'amal', data } as const
  const by = await hire(server, businessId, branchId, 'cashier')
  // Replaces the list of permissions in each row of this shop by an empty one and leaves the other
  // keys alone.
  await server.database.query(
    `update user_permissions set data = data || '{"items": []}' where business_id = $1`,
    [businessId],
  )
  // The sale carries the same PIN in its data. It is accepted, as only the employee is in the
  // errors, but its PIN must not be hashed either.
  const { errors } = await push([employee, sale(0, 1, data)], { by })
  expect(errors).toMatchObject([{ local_id: 'amal' }])
  expect(hashSecret).not.toHaveBeenCalled()
  await push([employee])
  expect(hashSecret).toHaveBeenCalledOnce()
})

test('a staff password that is too short is told so', async () => {
  const { push } = await pushingShop()
  const username = unique('amal')
  const data = { username, email: `${username}@example.com`, password: 'abc' }
  const { errors } = await push([{ entity: 'user', action: 'create', local_id: username, data }])
  // The list has to match in length too, so the password is the only thing complained about.
  expect(errors).toMatchObject([{ error: 'The password must have at least 6 characters.' }])
})

/** Hears what each statement of a transaction is given and what it finds. */
function watchStatements(database: Database, hear: (params: unknown[], rows: unknown[]) => void) {
  // Bound before the spy replaces the method. Calling database.transaction inside the replacement
  // would call the replacement again.
  const untouched = database.transaction.bind(database)
  const transaction = vi.spyOn(database, 'transaction').mockImplementation(work =>
    untouched(tx => {
      const query = async <Row>(sql: string, params: unknown[] = []) => {
        const rows = await tx.query<Row>(sql, params)
        // Heard only once the statement has succeeded. One that throws is not reported, nor is one
        // run outside a transaction.
        hear(params, rows)
        return rows
      }
      return work({ ...tx, query })
    }),
  )
  // The caller has to call this, or later transactions are still heard.
  return () => transaction.mockRestore()
}

test('bills of thousands of lines are put into words one by one, also in one batch', async () => {
  const { server, push, stored } = await pushingShop()
  const bill = (batch: object): Sent => {
    const { local_id, ...rest } = sale(0, 1)
    const items = many(1500, at => ({ local_id: `${local_id}-${at}`, product_name: 'Tea', quantity: 1 }))
    return { ...rest, local_id, data: { ...rest.data, items }, ...batch }
  }
  let most = 0
  // Counts the sale lines in the first parameter of a statement: splitting at the mark gives one
  // piece more than there are marks. The largest count is kept.
  const stop = watchStatements(server.database, ([first]) => {
    most = Math.max(most, String(first).split('"kind":"sale_items"').length - 1)
  })
  await push(many(3, () => bill({})))
  await push(many(3, () => bill({ ledger_batch_id: 'one' })))
  stop()
  expect(await stored('sale_items')).toHaveLength(9000)
  // Without this lower bound the test would also pass if the lines were sent in another form and
  // none were counted.
  expect(most).toBeGreaterThan(1000)
  // One bill has 1500 lines, so two of them in one statement would already make 3000.
  expect(most).toBeLessThanOrEqual(2000)
})

test('what a change looks for among a thousand alike is found by the database', async () => {
  const { server, businessId, branchId, push } = await pushingShop()
  const phone = '0771234567'
  const create = (entity: string, data: Record<string, unknown>): Sent => {
    const local_id = unique(entity)
    return { entity, action: 'create', local_id, data }
  }
  const day = { work_date: '2026-01-05', clock_in: '2026-01-05T03:00:00Z', clock_out: '2026-01-05T04:00:00Z' }
  const card = { employee_id: 5, status: 'clocked_out', total_hours: 1, ...day }
  // 100 letters of notes in each of a thousand copies make 100,000, so reading all of them would
  // break the limit below.
  const paid = { employee_id: 5, loan_id: 7, repayment_id: 'first', notes: 'x'.repeat(100) }
  const credit = { payment_method: 'credit_sale', payments: [], customer_phone: phone }
  // The record in the middle is copied a thousand times. The change behind it then makes the
  // server look among the copies, by day, repayment, name, phone or sale number.
  const cases: [kind: string, known: Sent, change: Sent][] = [
    ['timecards', create('timecard', card), create('timecard', card)],
    [
      'salary_payments',
      create('salary_payment', { ...paid, advance_payment: 5 }),
      create('salary_payment', { ...paid, advance_payment: 6 }),
    ],
    [
      'categories',
      create('category', { category_name: 'Tea' }),
      create('category', { category_name: 'Rice' }),
    ],
    ['customers', create('customer', { customer_name: 'Nimal', phone }), sale(0, 1, credit)],
    [
      'sales',
      sale(0, 1, { sale_number: 'SAME' }),
      { entity: 'sale', action: 'update', data: { sale_number: 'SAME', notes: 'x' } },
    ],
  ]
  const read: Record<string, number> = {}
  for (const [kind, known, change] of cases) {
    await push([known])
    // The copies differ from the record only in their local_id, which gets a number from 1 to 1000
    // at its end.
    await server.database.query(
      `insert into records (kind, business_id, branch_id, local_id, created_at, updated_at, created_no, change_no,
                            changed_at, data)
       select kind, business_id, branch_id, local_id || n, created_at, updated_at, created_no, change_no, changed_at, data
         from records, generate_series(1, 1000) n
        where kind = $1 and business_id = $2 and branch_id = $3 and local_id = $4`,
      [kind, businessId, branchId, known.local_id],
    )
    // Watching starts after the copies are made, so only what the change itself reads is counted.
    const stop = watchStatements(server.database, (_params, rows) => {
      read[kind] = (read[kind] ?? 0) + JSON.stringify(rows).length
    })
    await push([change])
    stop()
  }
  // A kind for which no statement was heard would have no entry and slip through the limit below.
  expect(Object.keys(read)).toHaveLength(cases.length)
  expect(Object.entries(read).filter(([, letters]) => letters > 100_000)).toEqual([])
})

test('pages of notes on the bills of a drawer, or of a customer, are not read where their sums are', async () => {
  const { server, push, stored } = await pushingShop()
  const drawer: Sent = {
    entity: 'cash_register',
    action: 'create',
    local_id: 'REG-1',
    data: { opening_balance: 0 },
  }
  const asha: Sent = {
    entity: 'customer',
    action: 'create',
    local_id: 'asha',
    data: { customer_name: 'Asha' },
  }
  const on = { cash_register_id: 'REG-1', customer_local_id: 'asha', payment_method: 'credit_sale' }
  // Numbers in base 36 give 1500 different words, the same in each run, which do not shrink like
  // one repeated word would.
  const notes = Array.from({ length: 1500 }, (_, n) => (n * 7919).toString(36)).join(' ')
  await push([drawer, asha, ...many(20, () => sale(0, 1, { ...on, notes }))])
  let read = 0
  const stop = watchStatements(server.database, (_params, rows) => {
    read += JSON.stringify(rows).length
  })
  const closed = { status: 'closed', closed_at: new Date().toISOString(), closing_cash: 0 }
  // One push gives the customer another bill and closes the drawer, so both kinds of sums are made
  // while the statements are watched.
  await push([sale(0, 1, on), { ...drawer, action: 'update', data: closed }])
  stop()
  // The bound is what reading the notes of all twenty bills just once would take.
  expect(read).toBeLessThan(20 * notes.length)
  expect(await stored('customers')).toMatchObject([{ current_balance: 21 * 150 }])
  expect(await stored('cash_registers')).toMatchObject([{ total_credit_sales: 20 * 150 }])
})

test('whoever changes long records over and over does so for a part of the day, and others all day', async () => {
  const { owner, push, place, server } = await pushingShop()
  const staff = await hire(server, place.business_id, place.branch_id, 'admin')
  // Makes the owner the founder of this member of staff, whose rewriting then counts under two
  // names, as person and by founder.
  await server.database.query('update people set founder_id = $2 where id = $1', [
    staff.person.id,
    owner.person.id,
  ])
  const addSupplier = async (bytes: number) => {
    const local_id = unique('supplier')
    // Each byte becomes two hex digits, so half as many bytes give the wanted length.
    const documents = [randomBytes(bytes / 2).toString('hex')]
    const answer = await push([
      { entity: 'supplier', action: 'create', local_id, data: { supplier_name: 'Lanka Oils', documents } },
    ])
    return answer.new_ids[local_id] as number
  }
  const [short, long] = [await addSupplier(10), await addSupplier(900_000)]
  const edit = async (by: Caller, entity_id: number, notes: string) =>
    (await push([{ entity: 'supplier', action: 'update', entity_id, data: { notes } }], { by })).applied_count

  const askers = [`person ${staff.person.id}`, `founder ${owner.person.id}`]
  // Puts 1,999,200,000 on both accounts beforehand. The 800,000 left up to two thousand million
  // are less than the long supplier takes.
  askFor(askers, () => requireRewriting()(2_000_000_000 - 800_000))
  expect(await edit(staff, short, 'Calls on Mondays')).toBe(1)
  // Still allowed, because something was left when it began. What it wrote, over 900,000, uses up
  // the rest.
  expect(await edit(staff, long, 'Calls on Mondays')).toBe(1)
  // Now even the short record is refused, and the answer has no applied_count at all.
  expect(await edit(staff, short, 'Calls on Tuesdays')).toBeUndefined()
  // What was refused is sent round anew, which writes it as well.
  const records = [{ kind: 'suppliers', id: long, local_id: null, is_cancelled: true }]
  const again = await staff.call('POST', '/api/v1/sync/records', { business_id: place.business_id, records })
  expect(again.status).toBe(429)
  // The owner changes the same long record without hindrance: what his staff has used up does not
  // stop him.
  expect(await edit(owner, long, 'Calls on Tuesdays')).toBe(1)
})
