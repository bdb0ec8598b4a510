/*
 * Checks what cash the server expects in a shop's drawer once sales, payments, expenses and
 * movements reach it from several tills, in differing orders and by differing clocks. A test
 * starts a shop, through openDrawer where a drawer of 100 is wanted, pushes changes as its devices
 * would, and reads the stored drawer back. For a closed drawer, expected_balance is what should
 * have lain there at the count, difference is closing_cash less that, and cash_after_close is what
 * has moved since. The stored balance of an open drawer leaves sales out, so those tests run
 * summarizeRegister over the stored sales. The order of pushes matters, above all whether a bill
 * comes before or after the close.
 */
import { expect, test } from 'vitest'
import { planClose } from '../../common/register/planClose'
import { PART_PAYMENT } from '../../common/register/registerCash'
import { summarizeRegister } from '../../common/register/registerSummary'
import { joinBusiness, lockPerson } from '../accounts/people'
import { hire, newShop } from '../accounts/testing'
import { writeRecords } from '../records/write'
import { pushingShop, type Sent, sale } from '../sync/push/testing'

const opened_at = '2026-03-01T04:00:00.000Z'
/**
 * The 100 of opening balance is the first term of the sums below: a drawer with one cash sale of
 * 300 expects 400.
 */
const opening = {
  register_number: 'REG-1',
  opened_at,
  status: 'open',
  opening_balance: 100,
  expected_balance: 100,
}
/**
 * A negative number gives a time ahead of now, which is how the tests play a till with a fast
 * clock: minutesAgo(-60) is an hour from now.
 */
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
/**
 * Without created_at, so a test that cares when the movement was made has to add it.
 */
const out = (local_id: string, amount: number) => ({ local_id, amount })

/**
 * Gives a test its own shop with REG-1 open in it, together with two shortcuts: update pushes a
 * change to that drawer as a given device, and register reads its stored state anew at each call.
 */
async function openDrawer() {
  const shop = await pushingShop()
  const create = { entity: 'cash_registers', action: 'create', local_id: 'reg', data: opening } as const
  // The server answers with its own id for the device's local_id 'reg'. Later updates address the
  // drawer by that id, so a device that did not create it can change it too.
  const { new_ids } = await shop.push([create])
  const entity_id = new_ids.reg as number
  // Leaving out sent_at sends no clock reading of the device. Tests with a wrong clock pass it, so
  // that the server can tell how far that clock is off.
  const update = (device: string, data: object, sent_at?: string) =>
    shop.push([{ entity: 'cash_registers', action: 'update', entity_id, data: { ...data } }], {
      device,
      sent_at,
    })
  // Takes the first stored drawer, which is REG-1 as long as a test reads it from here. Tests with
  // several drawers search the stored list themselves where they need another one.
  const register = async () => (await shop.stored('cash_registers'))[0]
  return { ...shop, id: entity_id, update, register }
}

// The payment is edited to 1 by card before it is deleted and the expense is not edited. Both must
// be listed with the 700 in cash that they were entered with, or an edit could hide how much was
// removed.
test.each([
  [
    'customer_payment',
    { customer_name: 'Sunil' },
    'Payment of Sunil',
    [{ amount: 1, payment_method: 'Card' }],
  ],
  ['expense', { category: 'Lunch' }, 'Lunch', []],
])(
  'a drawer lists the %s that was deleted, as it was first, and expects no money for it',
  async (entity, about, reason, edits) => {
    const { server, businessId, branchId, push, register, update } = await openDrawer()
    const by = await hire(server, businessId, branchId, 'cashier')
    const first = { amount: 700, payment_method: 'Cash', cash_register_id: 'REG-1' }
    const paid = { entity, local_id: 'paid', data: { ...about, ...first } }
    await push([{ ...paid, action: 'create' }])
    for (const data of edits) await push([{ ...paid, action: 'update', data }], { by })
    const deletion = { ...paid, action: 'delete', data: {} } as const
    // The second round repeats the deletion as a device does that got no answer. It must raise no
    // error and add no second entry, which the one-element list below checks.
    for (const _time of [1, 2]) expect((await push([deletion], { by })).errors).toEqual([])
    // A till that sends an empty list must not wipe what the server has noted about deletions.
    await update('a', { deleted_entries: [] })
    const notes = `Deleted by ${by.person.username}`
    const entry = { amount: 700, method: 'Cash', reason, notes, created_at: expect.any(String) }
    // The 700 is listed but not expected: the balance is back at the opening 100. The array has to
    // match in length as well, so a duplicate entry would fail here.
    expect(await register()).toMatchObject({ expected_balance: 100, deleted_entries: [entry] })
  },
)

test('two tills at one drawer: the server expects what both of them left in it', async () => {
  const { push, update, register, addProduct, stored } = await openDrawer()
  // A piece costs 150 in these tests: two make the 300 and three the 450 in the sums that follow.
  const soap = await addProduct()
  // Each of them was offline and knows only what it did itself.
  await push([sale(soap, 2, { cash_register_id: 'REG-1', payment_method: 'cash' })], { device: 'a' })
  // The balance that a till sends is its own view and is not taken over. The movements are merged
  // by local_id instead: 100 - 30.1 = 69.9 after this step.
  await update('a', { cash_outs: [out('a', 30.1)], expected_balance: 69.9 })
  await push([sale(soap, 1, { cash_register_id: 'REG-1', payment_method: 'cash' })], { device: 'b' })
  await update('b', { cash_ins: [out('b', 5)], expected_balance: 105 })
  // This one names no movement but a change of -20, which is added to what the server has: 69.9 +
  // 5 - 20 = 54.9. The 85 beside it is again just the view of this till.
  await update('b', { expected_balance: 85, expected_balance_change: -20 })
  // Entry 'a' is sent a second time and must not be taken off twice. Just the new 0.2 counts,
  // which leaves 54.7.
  await update('a', { cash_outs: [out('a', 30.1), out('c', 0.2)], expected_balance: 69.7 })

  const drawer = await register()
  expect(drawer).toMatchObject({ expected_balance: 54.7 })
  // The change is an instruction to the server. Were it stored with the drawer, it could be
  // applied again.
  expect(drawer).not.toHaveProperty('expected_balance_change')
  const sales = await stored('sales')
  // The summary is built from the single movements and the sales, not from the stored balance: 100
  // - 30.1 - 0.2 + 5 + 450 = 524.7. The change of -20 has no movement of its own and so is not in
  // it.
  expect(summarizeRegister({ ...drawer }, { sales }).expectedBalance).toBe(524.7)
})

const at = (hour: string) => `2026-03-01T${hour}:00.000Z`

// Each row holds the edit made at the first till, what it did to the cash there, when the second
// till edited, the edit that then stands, and the cash that the second till took in its own
// drawer. A bill of 450 in an opening of 100 gives 550, so 150 given back leaves 400 to be
// counted. The optional last value splits the bill into 200 in cash and 250 of another kind.
test.each([
  ['150 given back', { total_amount: 300 }, -150, at('06:00'), { total_amount: 470 }, 20],
  ['all and 100 more given back', { total_amount: -100 }, -550, at('06:00'), { total_amount: 470 }, 20],
  ['50 collected', { total_amount: 500 }, 50, at('06:00'), { total_amount: 470 }, 20],
  ['150 given back', { total_amount: 300 }, -150, at('09:00'), { total_amount: 470 }, 20],
  ['"cash" put right', { payment_method: 'card' }, -450, at('06:00'), { total_amount: 470 }, 20],
  ['the same', { payment_method: 'card' }, -450, at('06:00'), { payment_method: 'card' }, 0],
  // Of a bill of 200 in cash and 250 by card, or owed.
  [
    'the 200 given back',
    { payment_method: 'card' },
    -450,
    at('06:00'),
    { payment_method: 'card' },
    -200,
    'card',
  ],
  [
    'the method put right',
    { payment_method: 'bank', total_amount: 200 },
    -450,
    at('06:00'),
    { payment_method: 'bank', total_amount: 200 },
    0,
    'credit_sale',
  ],
  ['the 250 collected', {}, 0, at('06:00'), {}, 250, 'credit_sale'],
])(
  'the drawer of a bill expects what lies there after %s, though another edit has replaced that: %j',
  async (_, replaced, rupees, editedAt, standing, takenElsewhere, other = '') => {
    const { push, update, register, addProduct } = await openDrawer()
    const paid = { cash_register_id: 'REG-1', payment_method: 'cash' }
    // With a split bill just 200 of the 450 went into the drawer. That is why 'the 200 given back'
    // also has -450: 550 - 450 = 100, the opening balance alone.
    const sold = other ? { ...paid, payment_method: { cash: 200, [other]: 250 } } : paid
    const bill = sale(await addProduct(), 3, { ...sold, created_at: at('05:00') })
    await push([bill])
    // Whoever means to edit it knows what that will be called in the drawer.
    const named = [{ local_id: `${bill.local_id}-${at('07:00')}`, amount: 0, reason: 'Change' }]
    // Entries with the name of the coming edit and an amount of 0 are planted first. If the server
    // took them for the edit's own movement, the cash of that edit would drop out of the drawer.
    await update('a', { cash_ins: named, cash_outs: named })
    // The time of the edit is given twice, as client_timestamp and inside original_bill_data. The
    // defaults restate the bill as 450 in cash, so a row lists just what its edit changes.
    const edit = (changes: object, edited_at: string): Sent => ({
      ...{ entity: 'sales', action: 'update', local_id: bill.local_id, client_timestamp: edited_at },
      data: {
        ...{ total_amount: 450, payment_method: 'cash', ...changes },
        original_bill_data: { edited_at },
      },
    })
    await push([edit(replaced, at('07:00'))], { device: 'a' })
    // Sets the count to what really lies there after the first edit, so a difference of 0 proves
    // that the server reckoned the same.
    const closing = { closing_cash: 550 + rupees, total_sales_count: 1 }
    await update('a', { status: 'closed', closed_at: at('08:00'), ...closing })
    expect(await register()).toMatchObject({ difference: 0 })

    // By the other till, whose drawer is another one.
    const moved = {
      ...out('b', Math.abs(takenElsewhere)),
      reason: `Edited bill #${bill.data?.sale_number}`,
      created_at: editedAt,
    }
    // The edit of the second till and its movement are sent twice, since a repeated delivery must
    // change nothing.
    for (const _time of [1, 2]) {
      // The standing edit raises the bill by cash that lies in another drawer, so the movement
      // takes that out of this one: 20 taken elsewhere is a cash_out of 20. Where the other drawer
      // gave back 200, it is a cash_in of 200.
      await update('b', { [takenElsewhere < 0 ? 'cash_ins' : 'cash_outs']: [moved] })
      await push([edit(standing, editedAt)], { device: 'b' })
      // The first till's edit no longer stands in the bill, yet its cash did move here. The count
      // must still fit and nothing may seem to have moved after the close.
      expect(await register()).toMatchObject({ ...closing, difference: 0, cash_after_close: 0 })
    }
  },
)

// The cashier has an open drawer, REG-2, and a closed one, REG-3, while REG-1 stands open beside
// them. Each case pairs a change without a drawer with the number that the server should write
// into it, or null for none.
test('cash that names no drawer lies in that of whoever took it: the one of its time, or else the open one', async () => {
  const { server, businessId, branchId, owner, push, stored } = await openDrawer()
  const by = await hire(server, businessId, branchId, 'cashier')
  // Empties the permission items in the whole business, so what follows does not rest on special
  // rights of the cashier.
  await server.database.query(
    `update user_permissions set data = data || '{"items": []}' where business_id = $1`,
    [businessId],
  )
  // Puts a web order into the database directly, so that a bill can carry the id of an order that
  // really exists.
  const [waiting] = await server.database.query<{ id: number }>(
    `insert into shop_orders (business_id, order_number, order_source, agreed) values ($1, 1, 'web', '{}') returning id`,
    [businessId],
  )
  const data = { ...opening, register_number: 'REG-2', opened_at: minutesAgo(60) }
  const own = { entity: 'cash_registers', action: 'create', local_id: 'own', data } as const
  // REG-3 was open from 900 to 600 minutes ago. The bill dated 700 minutes ago falls into that
  // span and belongs there, although REG-2 is the open one now.
  const closed = { opened_at: minutesAgo(900), closed_at: minutesAgo(600), status: 'closed' }
  // The closed drawer is created ahead of the open one, and both by the cashier, as the search
  // goes by who took the cash.
  await push([{ ...own, local_id: 'closed', data: { ...data, ...closed, register_number: 'REG-3' } }, own], {
    by,
  })
  const payment = (local_id: string, fields = {}) => {
    const paid = { amount: 20, total_amount: 0, payment_method: 'cash', created_at: minutesAgo(5), ...fields }
    return { entity: 'customer_payment', action: 'create', local_id, data: paid } as const
  }
  const bill = (total_amount: number, fields = {}) =>
    sale(0, 1, { total_amount, payment_method: 'cash', ...fields })
  const refund = { items: [], refund_original_sale_number: '1' }
  // Drawers are given to cash alone, so the card bill has none. An id like shop-order-987654321-1
  // that fits no order is treated as an ordinary bill, or a made-up name would keep its cash out
  // of the drawer. A payment that claims the owner in created_by still lies with the cashier who
  // sent it.
  const cases: [Sent, string | null][] = [
    [bill(1000), 'REG-2'],
    [bill(3, { payment_method: 'card' }), null],
    [bill(-50, refund), 'REG-2'],
    [bill(800, { created_at: minutesAgo(700) }), 'REG-3'],
    // Given back by a device, of years without drawers and of an online order.
    [bill(7, { created_at: '2020-01-01T04:00:00.000Z' }), null],
    [{ ...bill(9), local_id: `shop-order-${waiting?.id}-1` }, null],
    [{ ...bill(5), local_id: 'shop-order-987654321-1' }, 'REG-2'],
    [payment('till'), 'REG-2'],
    [payment('in the name of the owner', { created_by: owner.person.id }), 'REG-2'],
  ]
  const sent = cases.map(([change]) => change)
  expect((await push(sent, { by })).errors).toEqual([])
  await push([payment('office')], { by: owner })
  // Sales are read before payments, so the cases must list the bills first and the payments after
  // them. The payment of the owner comes last and gets no drawer.
  const taken = [...(await stored('sales')), ...(await stored('customer_payments'))]
  expect(taken.map(({ register_number }) => register_number ?? null)).toEqual([
    ...cases.map(([, drawer]) => drawer),
    null,
  ])
  const close = { status: 'closed', closed_at: minutesAgo(0), closing_cash: 100, total_sales_count: 0 }
  await push([{ ...own, action: 'update', data: close }], { by })
  const drawer = (await stored('cash_registers')).find(({ local_id }) => local_id === 'own')
  // The cash given to REG-2 adds up as 100 + 1000 - 50 + 5 + 20 + 20 = 1095, and 100 counted
  // against it leaves -995. The bills of 800, 7, 9 and 3 are not in it.
  expect(drawer).toMatchObject({ expected_balance: 1095, difference: -995 })
})

// Tries to shrink an open drawer by a smaller opening, a float set to 0, another number and a
// later opening time. Each try is answered without an error, so that the device does not get stuck
// on it, but none of them takes effect.
test('nobody makes an open drawer expect less than was counted, sold and put in', async () => {
  const { update, register, push, addProduct, stored } = await openDrawer()
  await push([sale(await addProduct(), 2, { cash_register_id: 'REG-1', payment_method: 'cash' })])
  const float = { local_id: 'float', amount: 5000, reason: 'Float' }
  await update('b', { cash_ins: [float] })
  for (const smaller of [
    { opening_balance: 40, opening_cash: 40 },
    { cash_ins: [{ ...float, amount: 0 }] },
    { register_number: 'REG-2' },
    { opened_at: '2100-01-01T04:00:00.000Z' },
  ])
    expect((await update('a', smaller)).errors).toEqual([])
  // The float keeps its 5000 although the same local_id came again with 0: 100 + 5000 = 5100. The
  // two pieces sold add 300 in the summary, which makes 5400.
  expect(await register()).toMatchObject({ ...opening, expected_balance: 5100, cash_ins: [float] })
  const sales = await stored('sales')
  expect(summarizeRegister({ ...(await register()) }, { sales }).expectedBalance).toBe(5400)
})

// Floods the drawer with long texts from one device and then checks that another can still put
// cash in and close it.
test('whatever somebody writes into a drawer, it stays small, takes cash and is closed', async () => {
  const { update, register } = await openDrawer()
  const long = 'x'.repeat(19_900)
  // One call sends 12 rounds of 200 movements and 50 unknown fields with 19,900 characters each,
  // close to 60 million in total. The movements have an amount of 0, so whichever of them are
  // dropped, the balance stays right.
  const writeInto = async (fields: object = {}) => {
    for (let round = 0; round < 12; round++) {
      const cash_ins = Array.from({ length: 200 }, (_, index) => ({
        ...out(`${round}-${index}`, 0),
        reason: long,
      }))
      const junk = Array.from({ length: 50 }, (_, index) => [`junk_${round}_${index}`, long])
      await update('a', { cash_ins, ...Object.fromEntries(junk), closing_notes_breakdown: junk, ...fields })
    }
    // The bound is far below what was sent, so storing it unshortened would fail here.
    expect(JSON.stringify(await register()).length).toBeLessThan(2_000_000)
  }
  await writeInto()
  // Sent after the flood on purpose: a limit on the size must not shut out real cash. 100 + 5000
  // is the 5100 counted below.
  await update('b', { cash_ins: [out('float', 5000)] })
  const closed_at = new Date().toISOString()
  await update('b', { status: 'closed', closed_at, closing_cash: 5100 })
  const counted = { closed_at, expected_balance: 5100, difference: 0 }
  expect(await register()).toMatchObject(counted)
  // Floods the closed drawer again, now with a close of its own that is dated at the opening and
  // counts 1. The first count and its time must stand.
  await writeInto({ status: 'closed', closed_at: opened_at, closing_cash: 1 })
  expect(await register()).toMatchObject(counted)
})

// Each row closes the same drawer with other claims of the till. The server reckons 100 + 300 + 50
// - 30 = 420 from the bills, and the claims about balance, expenses, sales or difference do not
// move that. In the last row the till counts just 100, which shows as 100 - 420 = -320 although it
// claims 0.
test.each([
  ['as it was', { expected_balance: 420, total_expenses: 30 }, 420, 0],
  ['with an expense that nobody has entered', { expected_balance: 320, total_expenses: 130 }, 420, 0],
  ['without its sales', { expected_balance: 100, difference: 0, total_cash_sales: 0 }, 420, 0],
  ['without what is missing', { expected_balance: 420, closing_cash: 100, difference: 0 }, 420, -320],
])(
  'a drawer that is closed %s is held to the money of its bills',
  async (_name, close, expected, difference) => {
    const { update, register, push, addProduct } = await openDrawer()
    const created_at = '2026-03-01T11:00:00.000Z'
    const paid = { created_at, cash_register_id: 'REG-1', payment_method: 'cash' }
    await push([
      sale(await addProduct(), 2, paid),
      { entity: 'customer_payment', action: 'create', local_id: 'paid', data: { ...paid, amount: 50 } },
      { entity: 'expense', action: 'create', local_id: 'lunch', data: { ...paid, amount: 30 } },
    ])
    const closed_at = '2026-03-01T12:00:00.000Z'
    // The fields of the row are spread last, so they replace the count of 420 where a row has its
    // own closing_cash.
    await update('a', { status: 'closed', closed_at, closing_cash: 420, ...close })
    expect(await register()).toMatchObject({ expected_balance: expected, difference })
  },
)

/**
 * Carries no local_id, data or time; the tests that use it add what they need.
 */
const lunch = { entity: 'expense', action: 'create' } as const

// The same close and bills run in both orders of arrival and must end in the same figures.
test.each(['before', 'after'])(
  'a closed drawer expects the cash of bills that come %s its close, unless it was counted before them',
  async order => {
    const { update, register, push, addProduct } = await openDrawer()
    const soap = await addProduct()
    const closed_at = '2026-03-01T12:00:00.000Z'
    // The till says that it knew of no sale and expected 100. Bills dated before the close are
    // therefore ones that it had not heard of, and they have to raise what it should have found.
    const close = {
      status: 'closed',
      closed_at,
      closing_cash: 100,
      expected_balance: 100,
      total_sales_count: 0,
    }
    if (order === 'after') await update('a', close)
    const created_at = '2026-03-01T11:00:00.000Z'
    const paid = { created_at, cash_register_id: 'REG-1', payment_method: 'cash' }
    // At either time a sale of 300 and an expense of 50 are made. The pair of 11:00 lies before
    // the close at 12:00 and the pair of 13:00 after it.
    for (const created_at of ['2026-03-01T11:00:00.000Z', '2026-03-01T13:00:00.000Z']) {
      const data = { ...paid, created_at, amount: 50 }
      await push([sale(soap, 2, { ...paid, created_at }), { ...lunch, local_id: created_at, data }])
    }
    if (order === 'before') await update('a', close)
    // Before the close: 100 + 300 - 50 = 350, and 100 counted leaves -250. The later pair goes to
    // cash_after_close as 300 - 50 = 250 and leaves the difference alone.
    const figures = { expected_balance: 350, total_expenses: 50, difference: -250 }
    expect(await register()).toMatchObject({ ...figures, cash_after_close: 250 })
  },
)

test('what a closing till has counted lay in its count, whatever the clocks say', async () => {
  const { update, register, push, addProduct, server, businessId } = await openDrawer()
  // Both bills are dated five minutes after the close that counted them. By the dates alone they
  // would be looked for after the count.
  const paid = { created_at: '2026-03-01T12:05:00.000Z', cash_register_id: 'REG-1', payment_method: 'cash' }
  await push([
    sale(await addProduct(), 2, paid),
    { ...lunch, local_id: 'lunch', data: { ...paid, amount: 50 } },
  ])
  const close = { status: 'closed', closed_at: '2026-03-01T12:00:00.000Z', closing_cash: 350 }
  // One sale and 50 of expenses are named in the close, which shows that the till knew both bills:
  // 100 + 300 - 50 = 350. What it says it has counted outweighs the later dates.
  await update('a', { ...close, expected_balance: 350, total_expenses: 50, total_sales_count: 1 })
  expect(await register()).toMatchObject({ expected_balance: 350, difference: 0, cash_after_close: 0 })
  // Closes of long ago do not tell more.
  await server.database.query(`update records set data = data - 'counted_at' where business_id = $1`, [
    businessId,
  ])
  // Two expenses arrive in turn, so the figures are worked out twice without counted_at. Their 20
  // and 30 land after the close as -50, while the 350 stays.
  for (const amount of [20, 30]) {
    const data = { ...paid, created_at: '2026-03-01T12:09:00.000Z', amount }
    await push([{ ...lunch, local_id: `late-${amount}`, data }])
  }
  expect(await register()).toMatchObject({ expected_balance: 350, difference: 0, cash_after_close: -50 })
})

// Times in the year 2100 are planted as the making of a sale, of an edit and of a deletion. Taken
// at their word they would put the cash after the close; the server has to hold them to the time
// they arrived.
test('nothing was sold, edited or deleted later than it arrived', async () => {
  const { update, register, push, addProduct } = await openDrawer()
  const [soap, never] = [await addProduct(), '2100-01-01T00:00:00.000Z']
  const paid = { cash_register_id: 'REG-1', payment_method: 'cash' }
  const [late, edited] = [sale(soap, 2, { ...paid, made_at: never }), sale(soap, 1, paid)]
  const spent = { ...lunch, local_id: 'lunch', data: { ...paid, amount: 50, delete_made_at: never } }
  await push([late, edited, spent])
  const original_bill_data = { edited_at: never, total_amount: 150 }
  await push([
    { ...edited, action: 'update', data: { total_amount: 450, original_bill_data } },
    { ...spent, action: 'delete' },
  ])
  await update('a', { status: 'closed', closed_at: new Date().toISOString(), closing_cash: 100 })
  // All three had arrived before the close: 100 + 300 + 450 = 850, with the expense deleted.
  // Counting 100 leaves -750, and nothing is left for after the close.
  expect(await register()).toMatchObject({ expected_balance: 850, difference: -750, cash_after_close: 0 })
})

// Each row gives the number of the drawer, what the bill names in cash_register_id, further fields
// of the bill and, if need be, an opening time. A bill must find its drawer through small letters,
// a blank, an unseen sign or the device's own id, or its cash would be missing from the count.
test.each([
  ['by its number', 'REG-1', 'REG-1', {}],
  ['by a number that tills do not give', 'Odd2', 'Odd2', {}],
  ['by one that an id might be', '77', '77', {}],
  ['by the id that its device gave it', 'REG-1', 'drawer', {}],
  ['in another field', 'REG-1', undefined, { register_number: 'REG-1' }],
  ['in small letters', 'REG-1', 'reg-1', {}],
  ['with a sign that nobody sees', 'REG-1', 'REG-1\u200b', {}],
  ['with a blank before it', 'REG-1', ' REG-1', {}],
  ['beside a number that there is not', 'REG-1', 'REG-1', { register_number: 'REG-9' }],
  ['three days before its opening', 'REG-1', 'REG-1', { created_at: minutesAgo(3 * 1440) }],
  ['though its clock was ahead when it was opened', 'REG-1', 'REG-1', {}, '2100-01-01T00:00:00.000Z'],
])(
  'a drawer expects the cash of a bill that names it %s',
  async (_name, register_number, cash_register_id, time, opened_at = minutesAgo(0)) => {
    const { push, addProduct, stored } = await pushingShop()
    const drawer = { entity: 'cash_registers', local_id: 'drawer' } as const
    // The second drawer has 'REG-1' as its local_id but REG-5 as its number. A bill that names
    // REG-1 has to reach the drawer with that number and not the one that a device calls so.
    await push([
      { ...drawer, action: 'create', data: { ...opening, register_number, opened_at } },
      // Its device has called an older one so.
      {
        ...{ entity: 'cash_registers', action: 'create', local_id: 'REG-1' },
        data: { register_number: 'REG-5', opened_at: minutesAgo(9 * 1440), status: 'closed' },
      },
    ])
    const bill = sale(await addProduct(), 2, { ...time, cash_register_id, payment_method: 'cash' })
    // The bill comes in while the drawer is open; the edit that follows names a drawer that does
    // not exist and clears the number. The cash must stay where it was taken.
    await push([bill])
    // Nor does an edit take it out again.
    await push([{ ...bill, action: 'update', data: { cash_register_id: 'REG-9', register_number: null } }])
    const data = { status: 'closed', closed_at: new Date().toISOString(), closing_cash: 100 }
    await push([{ ...drawer, action: 'update', data }])
    const [register] = await stored('cash_registers')
    // 100 + 300 = 400 in each row, and nothing is left after the close, even with an opening dated
    // in 2100 or a bill dated three days earlier.
    expect(register).toMatchObject({ expected_balance: 400, difference: -300, cash_after_close: 0 })
    // Other devices look for it by the same rule.
    const sales = await stored('sales')
    expect(summarizeRegister({ ...register }, { sales }).expectedBalance).toBe(400)
    // The bill dated three days before the opening of its drawer is not kept at that date; it has
    // to end up within the last day.
    expect(Date.parse(String(sales[0]?.created_at))).toBeGreaterThan(Date.now() - 86_400_000)
  },
)

// Here the bill is sent before its drawer is known to the server. Its cash must be found again
// when the drawer arrives, though it is already closed. With 5000 minutes the bill is even older
// than the opening 60 minutes ago, and the name alone ties it to the drawer.
test.each([0, 5000])(
  'a drawer that arrives closed is held to the bills that came before it, dated %i minutes ago',
  async minutes => {
    const { push, addProduct, stored } = await pushingShop()
    const paid = { cash_register_id: 'REG-1', payment_method: 'cash', created_at: minutesAgo(minutes) }
    await push([sale(await addProduct(), 2, paid)])
    const closed = { status: 'closed', closed_at: new Date().toISOString(), closing_cash: 100, difference: 0 }
    const data = { ...opening, ...closed, register_number: 'REG-1', opened_at: minutesAgo(60) }
    await push([{ entity: 'cash_registers', action: 'create', local_id: 'drawer', data }])
    // The till sent a difference of 0; 100 + 300 = 400 against 100 counted makes it -300.
    expect(await stored('cash_registers')).toMatchObject([{ expected_balance: 400, difference: -300 }])
  },
)

test('an expense that is taken back after the count moves the drawer, whether its device says when or not', async () => {
  const { push, register, update, server, businessId, branchId } = await openDrawer()
  const by = await hire(server, businessId, branchId, 'cashier')
  const spent = {
    ...lunch,
    local_id: 'lunch',
    data: { cash_register_id: 'REG-1', amount: 50, payment_method: 'cash' },
  }
  await push([spent])
  // The 50 counted are the opening 100 less the expense, so the drawer is even before anything is
  // taken back.
  await update('a', { status: 'closed', closed_at: new Date().toISOString(), closing_cash: 50 })
  expect(await register()).toMatchObject({ difference: 0, cash_after_close: 0 })
  // The deletion has no client_timestamp. It must be placed after the count by other means, or the
  // 50 would turn into a shortage of a count that was right.
  await push([{ ...spent, action: 'delete' }], { by })
  // The count keeps its difference of 0, and the 50 that go back into the drawer appear as moved
  // since.
  expect(await register()).toMatchObject({ difference: 0, cash_after_close: 50 })
})

/**
 * asCounted stands for a correction that explains the count. The amount of 50 replaces a mistyped
 * 5 in the table that follows.
 */
const [asCounted, corrected] = [{ difference: 0, cash_after_close: 0 }, { amount: 50 }]

// Somebody typed 5 and counted as if it had been 50, or had not been paid. A correction dated
// after the count, 5 minutes ago against 10, changes the expected cash when it comes from the
// owner, and also from an admin for an entry that was not his own. From a cashier, or from the
// admin who typed it, it counts as cash moved since. Dated 15 minutes ago it lies before the count
// and holds for the cashier too.
test.each<[string, string, number, Sent['data'] | null, number, object]>([
  ['owner', 'expense', 5, corrected, 50, asCounted],
  ['admin', 'expense', 5, corrected, 50, asCounted],
  ['admin himself', 'expense', 5, corrected, 50, { difference: -45, cash_after_close: -45 }],
  ['cashier', 'expense', 5, corrected, 50, { difference: -45, cash_after_close: -45 }],
  ['cashier', 'expense', 15, corrected, 50, asCounted],
  ['owner', 'customer_payment', 5, corrected, 150, asCounted],
  ['owner', 'customer_payment', 5, null, 100, asCounted],
  ['cashier', 'customer_payment', 5, null, 100, { difference: -5, cash_after_close: -5 }],
])(
  'only the owner corrects what a count should have found, once it is done: %s, %s, %i minutes ago, %o',
  async (who, entity, minutes, data, closing_cash, figures) => {
    const { update, register, push, addProduct, owner, server, businessId, branchId } = await openDrawer()
    const role = who === 'cashier' ? 'cashier' : 'admin'
    const by = who === 'owner' ? owner : await hire(server, businessId, branchId, role)
    const paid = { created_at: minutesAgo(20), cash_register_id: 'REG-1', payment_method: 'cash' }
    const typed: Sent = { entity, action: 'create', local_id: 'typed', data: { ...paid, amount: 5 } }
    // Who typed the entry is half of the rule: in the row 'admin himself' the same person enters
    // and corrects it, in the others the owner has entered it.
    await push([typed], { by: who === 'admin himself' ? by : owner })
    await update('a', { status: 'closed', closed_at: minutesAgo(10), closing_cash, total_sales_count: 0 })
    const action = data ? 'update' : 'delete'
    await push([{ ...typed, action, data: data ?? {}, client_timestamp: minutesAgo(minutes) }], { by })
    // For the cashier the expense still weighs 5 at the count: 100 - 5 = 95, and 50 counted leaves
    // -45. The raise from 5 to 50 is the -45 after the close. For the owner the count is held to
    // 100 - 50 = 50.
    expect(await register()).toMatchObject(figures)
    // A bill that comes late has the drawer worked out anew.
    await push([sale(await addProduct(), 1, { ...paid, payment_method: 'card' })])
    expect(await register()).toMatchObject(figures)
  },
)

// The sale of 300 and the expense of 300 cancel out, so all bills together give 100, just what the
// till says it expected. Matching sums must not be taken as proof that the till had counted both.
test('what was sold before a count and paid out after it is missing from neither', async () => {
  const { update, register, push, addProduct } = await openDrawer()
  const at = (created_at: string) => ({ created_at, cash_register_id: 'REG-1', payment_method: 'cash' })
  await push([
    sale(await addProduct(), 2, at('2026-03-01T11:00:00.000Z')),
    { ...lunch, data: { ...at('2026-03-01T12:10:00.000Z'), amount: 300 } },
  ])
  const known = { expected_balance: 100, total_sales_count: 0, total_expenses: 0 }
  await update('a', { ...known, status: 'closed', closed_at: '2026-03-01T12:00:00.000Z', closing_cash: 400 })
  // The sale was made before the count and raises it to 100 + 300 = 400. The expense of 12:10 came
  // after it and stands as -300.
  expect(await register()).toMatchObject({ expected_balance: 400, difference: 0, cash_after_close: -300 })
})

test('a till whose slow clock was put right, and one that deleted an expense before the count, leave no difference', async () => {
  const { update, register, push, addProduct } = await openDrawer()
  const at = (time: string) => ({
    ...{ created_at: `2026-03-01T${time}:00.000Z`, cash_register_id: 'REG-1', payment_method: 'cash' },
  })
  const soap = await addProduct()
  const known = { ...lunch, local_id: 'known', data: { ...at('12:04'), amount: 20 } }
  const mistake = { ...lunch, local_id: 'mistake', data: { ...at('11:00'), amount: 50 } }
  await push([sale(soap, 2, at('11:30')), known, mistake, sale(soap, 1, at('12:08'))])
  // Counted at 12:06, by a clock that was at 11:56 then.
  const said = { expected_balance: 330, total_sales_count: 1, total_expenses: 70, difference: 50 }
  await update('a', { ...said, status: 'closed', closed_at: '2026-03-01T11:56:00.000Z', closing_cash: 380 })
  // The 50 too many are real at this point, as the mistaken expense is still held against the
  // drawer. The 150 are the later sale.
  expect(await register()).toMatchObject({ expected_balance: 330, difference: 50, cash_after_close: 150 })
  // The till deleted the expense at 11:40, before it counted, but tells of it now. Once it is
  // gone, 330 + 50 = 380 is what was counted.
  await push([{ ...mistake, action: 'delete', client_timestamp: '2026-03-01T11:40:00.000Z' }])
  expect(await register()).toMatchObject({ expected_balance: 380, difference: 0, cash_after_close: 150 })
})

// Each row is another order in which the same four events reach the server. What really happened
// is the same, so the result has to be as well.
test.each([
  ['last', ['known', 'unheard', 'late', 'close']],
  ['before bills that it did not know', ['known', 'close', 'unheard', 'late']],
  ['first', ['close', 'late', 'unheard', 'known']],
])(
  'a drawer that a till with a slow clock has counted expects what lay in it, though its close arrives %s',
  async (_name, order) => {
    const { update, register, push, addProduct } = await openDrawer()
    const soap = await addProduct()
    const sell = (quantity: number, created_at: string, sent_at?: string) =>
      push([sale(soap, quantity, { created_at, cash_register_id: 'REG-1', payment_method: 'cash' })], {
        device: 'b',
        sent_at,
      })
    const figures = { closing_cash: 550, expected_balance: 400, difference: 150, total_sales_count: 1 }
    const steps: Record<string, () => Promise<unknown>> = {
      // Corrected two minutes later, at a till whose clock is an hour ahead.
      async known() {
        const bill = sale(soap, 4, {
          ...{ created_at: minutesAgo(30), cash_register_id: 'REG-1', payment_method: 'cash' },
        })
        await push([bill])
        // The clock is an hour ahead, as sent_at shows: 32 minutes from now means 28 minutes ago.
        // The bill of 600 was thus lowered to 300 before the count, although its date lies in the
        // future.
        const client_timestamp = minutesAgo(-32)
        const data = { total_amount: 300, original_bill_data: { edited_at: client_timestamp } }
        await push([{ ...bill, action: 'update', client_timestamp, data }], { sent_at: minutesAgo(-60) })
      },
      unheard: () => sell(1, minutesAgo(25)),
      // Counted 20 minutes ago.
      close: () => update('a', { status: 'closed', closed_at: minutesAgo(35), ...figures }, minutesAgo(15)),
      // Sold 10 minutes ago, at a till whose clock is slower still.
      late: () => sell(2, minutesAgo(40), minutesAgo(30)),
    }
    for (const step of order) await steps[step]?.()
    // 100 + 300 for the corrected bill + 150 for the unheard sale = 550, which is what was
    // counted. The 300 of the late sale remain for after the close.
    expect(await register()).toMatchObject({ expected_balance: 550, difference: 0, cash_after_close: 300 })
  },
)

test('what a till sold before the count of another one lay in it, though its fast clock was put right before it was sent', async () => {
  const { update, register, push, addProduct } = await openDrawer()
  const soap = await addProduct()
  // The till counted 250 where it expected 100. The 150 too many are explained by the sale that
  // arrives next.
  await update('a', {
    ...{ status: 'closed', closed_at: minutesAgo(1), closing_cash: 250 },
    ...{ expected_balance: 100, difference: 150, total_sales_count: 0 },
  })
  // Sold two minutes ago.
  const paid = { created_at: minutesAgo(-1), cash_register_id: 'REG-1', payment_method: 'cash' }
  // The bill is dated one minute from now but notes that the clock was three minutes ahead when it
  // was made: two minutes ago, so before the count of one minute ago. The sent_at of the push is
  // right by then and would not reveal that.
  const sold = { ...sale(soap, 1, paid), clock_ahead_ms: 3 * 60_000 }
  await push([sold], { device: 'b', sent_at: minutesAgo(0) })
  expect(await register()).toMatchObject({ expected_balance: 250, difference: 0, cash_after_close: 0 })
})

// One device did everything with a clock three minutes ahead and sends it together, after the
// clock was put right. Opening, sales and close are dated 0, 1 and 2 minutes from now.
test('nothing has moved after the count of a till that opened, sold and closed by a clock that was put right since', async () => {
  const { push, addProduct, stored } = await pushingShop()
  const soap = await addProduct()
  const at = (minutes: number) => ({ created_at: minutesAgo(minutes), cash_register_id: 'REG-1' })
  const data = {
    ...{ ...opening, opened_at: minutesAgo(0), status: 'closed', closed_at: minutesAgo(-2) },
    ...{ closing_cash: 550, expected_balance: 550, difference: 0, total_sales_count: 2 },
  }
  const changes = [
    { entity: 'cash_registers', action: 'create', local_id: 'drawer', data } as const,
    sale(soap, 1, { ...at(-1), payment_method: 'cash' }),
    sale(soap, 2, { ...at(-1), payment_method: 'cash' }),
  ]
  // The same offset goes with the drawer and with both bills. Shifting just some of them would put
  // the sales outside the time the drawer was open.
  await push(changes.map(change => ({ ...change, clock_ahead_ms: 3 * 60_000 })))
  const [register] = await stored('cash_registers')
  // 100 + 150 + 300 = 550, as counted. If the future dates were cut to the time of arrival, the
  // order of sale and close would be lost.
  expect(register).toMatchObject({ expected_balance: 550, difference: 0, cash_after_close: 0 })
})

// The number of sales in a close shows what the till knew. Here it is absent or far too high, and
// the sums have to come from the stored bills instead.
test.each([
  ['no', undefined],
  ['too many', 999],
])(
  'the sums of a closed drawer are those of what is here, though its device has counted %s bills',
  async (_name, total_sales_count) => {
    const { update, register, push, addProduct } = await openDrawer()
    const paid = { cash_register_id: 'REG-1', payment_method: 'cash' }
    await push([
      sale(await addProduct(), 2, paid),
      sale(0, 1, { ...paid, total_amount: -90, items: [] }),
      { ...lunch, local_id: 'lunch', data: { ...paid, amount: 50 } },
    ])
    const closed_at = minutesAgo(0)
    await update('a', {
      status: 'closed',
      closed_at,
      closing_cash: 260,
      expected_balance: 260,
      total_sales_count,
    })
    // 100 + 300 - 90 - 50 = 260. The bill of -90 counts as a refund and not as a sale, so
    // sales_count is 1.
    const sums = { cash_from_sales: 300, sales_count: 1, cash_refund_amount: 90, total_expenses: 50 }
    expect(await register()).toMatchObject({ ...sums, expected_balance: 260, difference: 0 })
    // Dated a minute before the close, so it belongs into the count: expenses rise from 50 to 60
    // and the balance falls from 260 to 250.
    await push([{ ...lunch, local_id: 'late', data: { ...paid, created_at: minutesAgo(1), amount: 10 } }])
    expect(await register()).toMatchObject({ total_expenses: 60, expected_balance: 250 })
  },
)

// The same bill is corrected twice after the close has arrived. The date of the correction decides
// which of them changes the count.
test('a correction that was made before the close counts also when it arrives after it, and a later one does not', async () => {
  const { update, register, push, addProduct } = await openDrawer()
  const created_at = '2026-03-01T10:00:00.000Z'
  const bill = sale(await addProduct(), 2, { created_at, cash_register_id: 'REG-1', payment_method: 'cash' })
  await push([bill])
  const close = { status: 'closed', closed_at: '2026-03-01T12:00:00.000Z', closing_cash: 100 }
  await update('a', { ...close, expected_balance: 400, total_sales_count: 1, difference: -300 })
  const edit = (edited_at: string, payment_method: string) => {
    // It names another drawer, as nobody's till does.
    const data = { payment_method, registerNumber: 'REG-9', original_bill_data: { edited_at } }
    return push([{ ...bill, action: 'update', client_timestamp: edited_at, data }])
  }
  // Made an hour before the close: the 300 were paid by card after all, so the drawer should have
  // held just 100, as counted.
  await edit('2026-03-01T11:00:00.000Z', 'card')
  const figures = { expected_balance: 100, difference: 0, total_card_sales: 300 }
  expect(await register()).toMatchObject(figures)
  // Made at another till, which knew only what was sold: no cash has come for it.
  await edit('2026-03-01T13:00:00.000Z', 'cash')
  expect(await register()).toMatchObject({ expected_balance: 100, difference: 0, cash_after_close: 0 })
})

test('nobody takes money out of a drawer by paying less than nothing, nor unseen by a bill that gives money for no goods', async () => {
  const { update, register, push, stored } = await openDrawer()
  // A bill with a negative total and no goods is accepted but marked as a refund, so that it shows
  // among the money given back.
  await push([sale(0, 1, { total_amount: -9000, items: [] })])
  expect(await stored('sales')).toMatchObject([{ is_refund: true }])
  const data = { cash_register_id: 'REG-1', payment_method: 'cash', amount: -50 }
  const { errors } = await push([{ entity: 'customer_payment', action: 'create', local_id: 'minus', data }])
  // A payment below zero would work as a withdrawal, so the server refuses it outright.
  expect(errors).toMatchObject([{ error: 'Payment amount must be greater than 0' }])
  const cash_ins = [{ local_id: 'minus', amount: -50, reason: 'Float' }]
  await update('a', { status: 'closed', closed_at: '2026-03-01T12:00:00.000Z', closing_cash: 50, cash_ins })
  // The negative cash_in does not lower what is expected. The drawer stays at 100, and the 50
  // counted leave -50 to be explained.
  expect(await register()).toMatchObject({ expected_balance: 100, difference: -50 })
})

test('what was moved before the close and arrives after it is kept, and the counts of close and recall stand', async () => {
  const { owner, id, update, register } = await openDrawer()
  const closed_at = '2026-03-01T12:00:00.000Z'
  await update('a', { status: 'closed', closed_at, closing_cash: 90, expected_balance: 100 })
  // The till took 10 out before the close but tells of it afterwards, and its own change of -1 is
  // left out of account: 100 - 10 = 90, so the count of 90 is now even.
  const late = await update('b', {
    cash_outs: [out('b', 10)],
    expected_balance: 90,
    expected_balance_change: -1,
  })
  expect(late.errors).toEqual([])
  expect(await register()).toMatchObject({
    closing_cash: 90,
    expected_balance: 90,
    difference: 0,
    cash_outs: [out('b', 10)],
  })
  // A second count from another till must not replace the first. It comes back as a conflict that
  // names the cash already counted, so the person there can see why.
  const second = { status: 'closed', closed_at: '2026-03-01T12:00:01.000Z', closing_cash: 80 }
  expect((await update('b', second)).conflicts).toMatchObject([
    { message: expect.stringContaining('closed already, with Rs. 90 counted') },
  ])
  // The first till repeats its own close with the same time and count, and that is no conflict.
  expect((await update('a', { ...second, closed_at, closing_cash: 90 })).conflicts).toEqual([])
  await owner.call('POST', `/api/v1/cash-registry/${id}/recall`, { cash_count: 85, expected_balance: 90 })
  // With no sales, what the recall counted is where the reopened drawer starts: 85, whatever stood
  // in it before.
  expect(summarizeRegister({ ...(await register()) }, { sales: [] }).expectedBalance).toBe(85)
})

// Runs with the movements before the close and after it. The till that closes knows of none of
// them and reports 51 as missing.
test.each([
  ['movement', 'close'],
  ['close', 'movement'],
])('what another till took out before the count was not there to be counted: %s, %s', async (...order) => {
  const { update, register } = await openDrawer()
  const cash_outs = [
    { ...out('bank', 50), created_at: minutesAgo(9) },
    { ...out('later', 20), created_at: minutesAgo(3) },
  ]
  // By a clock that is an hour ahead.
  const fast = cash_outs.map(entry => ({ ...entry, created_at: minutesAgo(-55) }))
  const steps: Record<string, () => Promise<unknown>> = {
    async movement() {
      await update('b', { cash_outs })
      // Dated 55 minutes from now by a clock an hour ahead, so it was made 5 minutes ago, before
      // the close of 4 minutes ago. Just the first entry of the shifted list is used, under its
      // own name and with an amount of 1.
      await update('c', { cash_outs: [{ ...fast[0], local_id: 'fast', amount: 1 }] }, minutesAgo(-60))
    },
    close: () =>
      update('a', {
        ...{ status: 'closed', closed_at: minutesAgo(4), closing_cash: 49, cash_outs: [] },
        ...{ expected_balance: 100, difference: -51, cash_out_total: 0, total_sales_count: 0 },
      }),
  }
  for (const step of order) await steps[step]?.()
  // 100 - 50 - 1 = 49, as counted. The 20 taken 3 minutes ago came after the close and stand as
  // -20.
  const figures = { expected_balance: 49, difference: 0, cash_out_total: 51, cash_after_close: -20 }
  expect(await register()).toMatchObject(figures)
})

// A till raises the bill from 150 to 310 after the count and puts the 160 into its own drawer. The
// edit adds 160 here and the movement takes 160 out, in whichever order the three arrive.
test.each([
  ['close', 'edit', 'movement'],
  ['close', 'movement', 'edit'],
  ['edit', 'movement', 'close'],
])(
  'what another drawer has taken for an edit after the count is not looked for in this one: %s, %s, %s',
  async (...order) => {
    const { owner, id, update, register, push, addProduct } = await openDrawer()
    const paid = { created_at: minutesAgo(9), cash_register_id: 'REG-1', payment_method: 'cash' }
    const bill = sale(await addProduct(), 1, paid)
    await push([bill])
    const edited_at = minutesAgo(2)
    // The old total of 150 goes along with the edit, which makes the raise 310 - 150 = 160, the
    // amount of the movement.
    const data = { total_amount: 310, original_bill_data: { edited_at, total_amount: 150 } }
    const steps: Record<string, () => Promise<unknown>> = {
      close: () =>
        update('a', {
          ...{ status: 'closed', closed_at: minutesAgo(5), closing_cash: 250 },
          ...{ expected_balance: 250, difference: 0, total_sales_count: 1, cash_from_sales: 150 },
        }),
      edit: () => push([{ ...bill, action: 'update', client_timestamp: edited_at, data }]),
      movement: () => update('b', { cash_outs: [{ ...out('edit', 160), created_at: edited_at }] }),
    }
    for (const step of order) await steps[step]?.()
    expect(await register()).toMatchObject({ expected_balance: 250, difference: 0, cash_after_close: 0 })
    await owner.call('POST', `/api/v1/cash-registry/${id}/recall`, { cash_count: 250 })
    // A recall that finds the same 250 needs no adjustment. If one half of the pair had been held
    // against the drawer, the other would show up here.
    expect(await register()).toMatchObject({ recall_cash_adjustment: 0 })
  },
)

// A held bill had 100 paid on it, so the drawer had 100 + 100 = 200. Finishing it books the whole
// 300 and ends the part of 100, a gain of 200. Done 7 minutes ago it precedes the close and the
// count is 400; done 2 minutes ago it follows, with 200 counted and 200 after.
test.each([
  [7, ['sale', 'end'], { expected_balance: 400, cash_after_close: 0 }],
  [7, ['end', 'sale'], { expected_balance: 400, cash_after_close: 0 }],
  [2, ['sale', 'end'], { expected_balance: 200, cash_after_close: 200 }],
])(
  'a held bill that a close has counted is finished %i minutes ago in that drawer, at a till without a network: %s',
  async (minutes, order, figures) => {
    const { update, register, push, addProduct } = await openDrawer()
    const part = { local_id: 'part', amount: 100, reason: PART_PAYMENT }
    const paid = { created_at: minutesAgo(minutes), cash_register_id: 'REG-1', payment_method: 'cash' }
    const bill = sale(await addProduct(), 2, paid)
    await update('a', {
      ...{ status: 'closed', closed_at: minutesAgo(5), closing_cash: figures.expected_balance },
      ...{ expected_balance: 200, total_sales_count: 0, cash_in_total: 100 },
      cash_ins: [{ ...part, created_at: minutesAgo(9) }],
    })
    // The end has the name of the part with '-ended' behind it and the same reason, which ties the
    // two together. It keeps the 100 from counting both as part and within the finished bill.
    const end = { ...part, local_id: 'part-ended', created_at: minutesAgo(minutes) }
    const steps: Record<string, () => Promise<unknown>> = {
      sale: () => push([bill]),
      end: () => update('b', { ended_parts: [end] }),
    }
    for (const step of order) await steps[step]?.()
    expect(await register()).toMatchObject({ ...figures, difference: 0 })
  },
)

const retrieved = { action: 'update', data: { status: 'retrieved' } } as const
const early = { amount: 100, reason: PART_PAYMENT, created_at: minutesAgo(8) }

// The 100 paid on the held bill reach the drawer from the bill itself, without a movement from a
// till. Deleting or retrieving the bill does not hand that cash back. What a till had told before,
// be it an early end or the same part with 0.01, must not cancel it either.
test.each([
  [{ action: 'delete' } as const, {}],
  [retrieved, {}],
  [retrieved, { ended_parts: [{ ...early, local_id: 'part-ended' }] }],
  [retrieved, { cash_ins: [{ ...early, local_id: 'part', amount: 0.01 }] }],
])(
  'what was paid on a held bill stays in its drawer after its %o, until a till says more, whatever was told before: %j',
  async (end, told) => {
    const { update, register, push } = await openDrawer()
    const part = { local_id: 'part', amount: 100, created_at: minutesAgo(9) }
    const partial_payments = [{ ...part, method: 'cash', register_number: 'REG-1' }]
    const held = { entity: 'held_bill', local_id: 'held' } as const
    await push([{ ...held, action: 'create', data: { total: 500, payments: { partial_payments } } }])
    await update('b', told)
    await push([{ ...held, ...end }])
    const expected = async () => summarizeRegister({ ...(await register()) }, { sales: [] }).expectedBalance
    // 100 + 100 = 200: the part still lies there although its bill is gone.
    expect(await expected()).toBe(200)
    const entry = { ...part, reason: PART_PAYMENT }
    const ended = { ...entry, local_id: 'part-ended', created_at: minutesAgo(0) }
    // Now a till reports the part and its end, made just now. That settles it, and the drawer is
    // back at 100.
    await update('a', { cash_ins: [entry], ended_parts: [ended] })
    expect(await expected()).toBe(100)
  },
)

// The movement and the part payment share the local_id 'safe' but are different money. Ending the
// part must not take the 100 from the safe with it.
test('a held bill whose payment has the name of other money takes none of that out of its drawer', async () => {
  const { update, register, push } = await openDrawer()
  const safe = { local_id: 'safe', amount: 100, created_at: minutesAgo(9) }
  await update('a', { cash_ins: [{ ...safe, reason: 'Change from the safe' }] })
  const partial_payments = [{ ...safe, amount: 150, method: 'cash', register_number: 'REG-1' }]
  const held = { entity: 'held_bill', local_id: 'held' } as const
  await push([{ ...held, action: 'create', data: { total: 500, payments: { partial_payments } } }])
  await push([{ ...held, ...retrieved }])
  const end = { ...safe, local_id: 'safe-ended', reason: PART_PAYMENT, created_at: minutesAgo(0) }
  await update('a', { ended_parts: [end] })
  // 100 + 100 from the safe = 200. The 150 of the payment are not added under a name that is
  // taken, and the end removes nothing.
  expect(summarizeRegister({ ...(await register()) }, { sales: [] }).expectedBalance).toBe(200)
})

// The cashier has a shop of his own and joins this business besides. An entry with branch_id null
// has to get the branch of his membership here, not one of his own shop.
test('what is taken without naming a branch lies in that of whoever took it, wherever he has signed in', async () => {
  const { server, businessId, branchId, push, stored } = await openDrawer()
  const { owner: by } = await newShop(server)
  // The first callback locks the person and names the business concerned before the second writes
  // the membership.
  await writeRecords(
    server.database,
    async tx => {
      await lockPerson(tx, by.person.id)
      return [businessId]
    },
    records =>
      joinBusiness(records, by.person, { business_id: businessId, branch_id: branchId, role: 'cashier' }),
  )
  const data = { branch_id: null, amount: 50, payment_method: 'cash', cash_register_id: 'REG-1' }
  for (const entity of ['customer_payment', 'expense'])
    expect((await push([{ entity, action: 'create', local_id: entity, data }], { by })).errors).toEqual([])
  const taken = [await stored('customer_payments'), await stored('expenses')].flat()
  expect(taken.map(({ branch_id }) => branch_id)).toEqual([branchId, branchId])
})

// Two tills are at work: one drawer is recalled with 90, and the 10 that were missing turn out to
// have been taken by the other till before that.
test('what another till took out before a recall was not there either when the drawer was taken up again', async () => {
  const { owner, id, update, register } = await openDrawer()
  const close = { status: 'closed', closing_cash: 100, expected_balance: 100, total_sales_count: 0 }
  await update('a', { ...close, closed_at: minutesAgo(5) })
  await owner.call('POST', `/api/v1/cash-registry/${id}/recall`, { cash_count: 90 })
  await update('b', { cash_outs: [{ ...out('b', 10), created_at: minutesAgo(3) }] })
  // The recall already found 90, so the 10 explain its shortage and are not taken off again: 90
  // and not 80.
  expect(summarizeRegister({ ...(await register()) }, { sales: [] }).expectedBalance).toBe(90)
})

// An expense of 6 was typed as 60, so the server expects 40 where 94 lie. The rows check that one
// or two recalls adjust alike, and that a count of 10 works as well as the right one.
test.each([
  [1, 94],
  [2, 94],
  [1, 10],
])(
  'a sum that was mistyped before %i recalls with %i and corrected after them leaves nobody short',
  async (recalls, cash_count) => {
    const { owner, id, push, update, register, server, businessId, branchId } = await openDrawer()
    const by = await hire(server, businessId, branchId, 'cashier')
    const bulbs = { entity: 'expense', local_id: 'bulbs' }
    const data = { amount: 60, cash_register_id: 'REG-1', payment_method: 'cash', created_at: minutesAgo(9) }
    await push([{ ...bulbs, action: 'create', data }])
    const close = { status: 'closed', closing_cash: 94, expected_balance: 40, total_sales_count: 0 }
    // The closes are dated 5 and 4 minutes ago, so the second is later than the first and is not
    // taken for a repetition of it.
    for (let n = 0; n < recalls; n++) {
      await update('a', { ...close, closed_at: minutesAgo(5 - n), closed_stretch: null })
      await owner.call('POST', `/api/v1/cash-registry/${id}/recall`, { cash_count })
    }
    // With 94 found the adjustment is 94 - 40 = 54, and with 10 it is -30.
    expect(await register()).toMatchObject({ recall_cash_adjustment: cash_count - 40 })
    await push([{ ...bulbs, action: 'update', data: { amount: 6 } }], { by })
    await update('a', { ...close, closing_cash: cash_count, closed_at: minutesAgo(0), closed_stretch: null })
    // After the correction the drawer should hold 100 - 6 = 94, so the adjustment shrinks by the
    // same 54: from 54 to 0, or from -30 to -84. What is expected stays at the count, or the
    // correction would make somebody 54 short.
    const right = { recall_cash_adjustment: cash_count - 94, expected_balance: cash_count, difference: 0 }
    expect(await register()).toMatchObject(right)
  },
)

test('what a till has moved before it counted a drawer lay in its count, though it told of it by another clock', async () => {
  const { update, register } = await openDrawer()
  const own = { ...out('own', 10), created_at: minutesAgo(10) }
  // By a clock that has been set back since.
  await update('a', { cash_outs: [{ ...own, created_at: minutesAgo(2) }] })
  const close = { status: 'closed', closed_at: minutesAgo(9), closing_cash: 90, expected_balance: 90 }
  // Closed 9 minutes ago by a clock that sends at 5 minutes ago, so really 4 minutes ago. The
  // stored date of the movement would put it after that. As the close lists the movement itself,
  // the 10 were gone when the 90 were counted.
  await update('a', { ...close, cash_outs: [own] }, minutesAgo(5))
  expect(await register()).toMatchObject({ expected_balance: 90, difference: 0, cash_after_close: 0 })
})

test('what the server knows of a movement stays, where a slow clock closes the drawer before it', async () => {
  const { update, register } = await openDrawer()
  const own = { ...out('own', 10), created_at: minutesAgo(9) }
  await update('a', { cash_outs: [own] })
  const known = await register()
  const closed_at = minutesAgo(10)
  // The close repeats the movement with another made_at. Its clock is 2 minutes slow, so the count
  // really took place 8 minutes ago, after the movement.
  const close = { status: 'closed', closed_at, closing_cash: 90, cash_outs: [{ ...own, made_at: closed_at }] }
  await update('a', close, minutesAgo(2))
  // The stored entry must be the same as before the close: the first telling is kept and the later
  // one does not overwrite it.
  expect(await register()).toMatchObject({ difference: 0, cash_outs: known?.cash_outs })
})

// After a count of 100, a sale of 300 and an expense of 50 leave 250 more. Each row recalls the
// drawer with another count and lists the amounts that should then be booked.
test.each([
  ['all of it', 2, 350, [250]],
  ['some of it', 2, 200, [100]],
  ['none of it', 2, 100, []],
  ['less after an expense', 0, 50, [-50]],
])(
  'cash that was moved after a count reaches its account with the next one that holds %s',
  async (_name, quantity, cash_count, booked) => {
    const { owner, id, update, register, push, addProduct } = await openDrawer()
    const soap = await addProduct()
    const close = { status: 'closed', closing_cash: 100, expected_balance: 100, total_sales_count: 0 }
    await update('a', { ...close, closed_at: '2026-03-01T12:00:00.000Z' })
    const paid = { created_at: '2026-03-01T13:00:00.000Z', cash_register_id: 'REG-1', payment_method: 'cash' }
    const sold = quantity ? [sale(soap, quantity, paid)] : []
    await push([...sold, { ...lunch, local_id: 'lunch', data: { ...paid, amount: 50 } }])
    await owner.call('POST', `/api/v1/cash-registry/${id}/recall`, { cash_count })

    const method = { method_code: 'cash', method_name: 'Cash', ledger_account_id: 1 }
    const facts = {
      methods: [method],
      accountNames: new Map(),
      expectedCents: cash_count * 100,
      takings: {},
      salaries: [],
      supplierPayments: [],
    }
    // Marks 100 as booked already with the first close, so planClose has just the rest to post:
    // 350 - 100 = 250, 200 - 100 = 100, and nothing for 100.
    const recalled = { ...(await register()), close_postings: { 'cash:1': 100 } }
    const postings = planClose({ ...facts, register: recalled }, cash_count * 100)
    // Postings carry cents without a sign, and an expense is turned negative here. That is how 50
    // against the 100 booked reads as -50.
    expect(postings.map(({ type, cents }) => (type === 'Expense' ? -cents : cents) / 100)).toEqual(booked)
  },
)

// A recall finds 550 where 400 were expected, 150 too many. Then one old bill is deleted and
// another, made before the recall, arrives.
test('a recalled drawer expects less once a bill of before is deleted, also when another one of before arrives', async () => {
  const { owner, id, update, register, push, addProduct, stored } = await openDrawer()
  const soap = await addProduct()
  const paid = { cash_register_id: 'REG-1', payment_method: 'cash' }
  const known = sale(soap, 2, { ...paid, created_at: minutesAgo(9) })
  await push([known])
  const close = { status: 'closed', closing_cash: 400, expected_balance: 400, total_sales_count: 1 }
  await update('a', { ...close, closed_at: minutesAgo(5) })
  await owner.call('POST', `/api/v1/cash-registry/${id}/recall`, { cash_count: 550 })
  await push([{ ...known, action: 'delete', client_timestamp: minutesAgo(0) }])
  await push([sale(soap, 1, { ...paid, created_at: minutesAgo(3) })])
  const sales = await stored('sales')
  // The late sale of 150 explains the surplus and adds nothing to the 550. The deletion takes its
  // 300 away: 550 - 300 = 250, which is also 100 + 150 from the bills that remain.
  expect(summarizeRegister({ ...(await register()) }, { sales }).expectedBalance).toBe(250)
})

// Follows one drawer through close, recall, a corrected recall, a second close and a corrected
// count, and checks who may do what in which state.
test('a closed register is taken up again, corrected and closed', async () => {
  const { owner, id, update, register, businessId, branchId, server } = await openDrawer()
  const confirm = () => owner.call('GET', '/api/v1/sync/cash_registers/pos_confirm?cashier_id=9')
  expect((await confirm()).body).toMatchObject({
    cashier_session: null,
    registers: [{ id, opening_balance: 100 }],
  })
  await update('a', {
    ...{ status: 'closed', closed_at: '2026-03-01T12:00:00.000Z' },
    ...{ closing_cash: 6650, expected_balance: 6700 },
  })
  // A closed drawer is no longer offered to a till that asks which ones it could take up.
  expect((await confirm()).body.registers).toEqual([])

  const path = `/api/v1/cash-registry/${id}`
  const recall = { cash_count: 6600, note: ' Again ', opened_device_id: 'a', opened_device_name: 'Till' }
  const cashier = await hire(server, businessId, branchId, 'cashier')
  await server.database.query(
    `update user_permissions set data = data || '{"items": []}' where business_id = $1`,
    [businessId],
  )
  // The cashier has lost his permission items just before, so the recall is refused. The owner can
  // still do it.
  expect(await cashier.call('POST', `${path}/recall`, recall)).toMatchObject({ status: 403 })
  // The recall is sent twice with the same count. The adjustment of 6600 - 6700 = -100 must not be
  // applied a second time.
  for (const _time of [1, 2]) {
    const { body } = await owner.call('POST', `${path}/recall`, recall)
    expect(body.register).toMatchObject({
      status: 'open',
      recall_cash_adjustment: -100,
      expected_balance: 6600,
    })
  }
  // This route corrects the count of a closed drawer. The drawer is open again, so it answers with
  // a conflict, and the counted cash goes through recalled-cash instead.
  expect(await owner.call('PATCH', path, recall)).toMatchObject({ status: 409 })
  await owner.call('PATCH', `${path}/recalled-cash`, { cash_count: 6620 })
  // A device cannot set the adjustment itself or empty the list of changes. The -80 is 6620 -
  // 6700, from the owner's corrected count.
  await update('a', { recall_cash_adjustment: -5000, count_changes: [] })
  expect(await register()).toMatchObject({ recall_cash_adjustment: -80, expected_balance: 6620 })

  const counted = { closing_cash: 6650, expected_balance: 6620 }
  await update('a', { status: 'closed', closed_at: '2026-03-01T15:00:00.000Z', ...counted })
  const edited = await owner.call('PATCH', path, { cash_count: 6600.5, note: 'Found' })
  // 6600.5 - 6620 = -19.5, and without the opening 100 the cash in hand is 6500.5. The note is
  // stored as the closing note.
  expect(edited.body.register).toMatchObject({
    difference: -19.5,
    cash_in_hand: 6500.5,
    closing_notes: 'Found',
  })
  const { username: by_name } = owner.person
  // One entry each for the recall, its correction and the corrected count, which also keeps the
  // 6650 that it replaced. The repeated recall has left no entry, or the list would be longer.
  const changes = [{ by_name }, { by_name }, { by_name, before: { closing_cash: 6650 } }]
  expect(await register()).toMatchObject({ count_changes: changes })
  const missing = await owner.call('PATCH', '/api/v1/cash-registry/999999', { cash_count: 1 })
  expect(missing).toMatchObject({ status: 404, body: { detail: 'Cash register not found' } })
})
