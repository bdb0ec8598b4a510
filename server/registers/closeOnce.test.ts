/*
 * These tests play tills and an owner against a test server and check how the money of a cash
 * register ends up on the shop's account. A test sets up its own shop with pushingShop, pushes
 * changes as devices would, sometimes twice, late or from another device, and calls the
 * cash-registry routes to recall a drawer or correct its count. It then reads back the stored
 * registers, transactions and accounts. Two things tie a close to its bookings: closed_stretch,
 * which stretchOf derives from the register, and close_postings, the sums a close declares as
 * booked under each key. The balances asserted at the end show whether a sum was booked once,
 * twice or not at all.
 */
import { expect, test } from 'vitest'
import { readCents, toRupees } from '../../common/money'
import type { ShopRecord } from '../../common/records/kinds'
import { floatCents } from '../../common/register/planClose'
import { stretchOf } from '../../common/register/posting'
import { completeBranches } from '../accounts/firstRecords'
import { pushingShop, type Sent, sale } from '../sync/push/testing'

const register_number = 'REG-1'

test('a branch starts with its methods and an account, and an older one gets what it lacks', async () => {
  const { server, businessId, storedWithFirst: stored } = await pushingShop()
  // Reads the store anew on each call, so the same helper shows the codes before and after the
  // deletion. The order counts too, because toEqual compares the lists position by position.
  const codes = async () => (await stored('pos_v3_payment_methods')).map(method => method.method_code)
  expect(await codes()).toEqual(['cash', 'card', 'credit_sale'])
  // Takes the account and the cash method away together, which leaves a branch that lacks both.
  // The card and credit_sale methods stay, so the next check also shows that existing methods are
  // not added a second time.
  await server.database.query(
    `delete from records where business_id = $1 and (kind = 'accounts' or data->>'method_code' = 'cash')`,
    [businessId],
  )
  // Runs twice because completing a branch has to be repeatable: the second run finds nothing
  // lacking and must add neither another cash method nor another account.
  for (const _start of [1, 2]) await completeBranches(server.database)
  // Cash now comes last, since it was created anew while the two others kept their places.
  expect(await codes()).toEqual(['card', 'credit_sale', 'cash'])
  // The rest of the list is compared with an empty one, so a second account would fail the test
  // even if the first looked right.
  const [account, ...others] = await stored('accounts')
  expect([account, others]).toMatchObject([
    { account_name: 'Cash', current_balance: 0, status: 'active' },
    [],
  ])
  // What the drawer takes lies there, without anybody having to link them.
  const cash = (await stored('pos_v3_payment_methods')).find(method => method.method_code === 'cash')
  expect(cash).toMatchObject({ ledger_account_id: account?.id })
})

test('each stretch of a register is booked by one close, however late another one arrives', async () => {
  const { owner, push, storedWithFirst: stored } = await pushingShop()
  const [account] = await stored('accounts')
  const opening = { register_number, opened_at: '2026-03-01T04:00:00.000Z', status: 'open' }
  const { new_ids } = await push([
    { entity: 'cash_registers', action: 'create', local_id: 'reg', data: opening },
  ])

  // Sends the register's update and its income rows in one push, as one device closing at the
  // given hour. Without recalled_at the label is that of the first stretch; with it, that of the
  // stretch which began with that recall. The device is part of each local_id, so rows of two
  // devices for the same amount are different records, while a repeat by the same device is the
  // same record.
  async function close(device: string, hour: number, amounts: number[], recalled_at?: string) {
    const closed_at = `2026-03-01T${hour}:00:00.000Z`
    const closed_stretch = stretchOf({ register_number, recalled_at })
    const income = { type: 'Income', date: '2026-03-01', status: 'Completed', to_account_id: account?.id }
    const changes: Sent[] = [
      {
        entity: 'cash_registers',
        action: 'update',
        entity_id: new_ids.reg,
        data: { status: 'closed', closed_at, closed_stretch, closing_cash: hour },
      },
      ...amounts.map(
        (amount): Sent => ({
          entity: 'transaction',
          action: 'create',
          local_id: `${device}-${amount}`,
          ledger_batch_id: `${device}-${hour}`,
          data: { ...income, amount, register_number, closed_stretch, register_closed_at: closed_at },
        }),
      ),
    ]
    // A close that comes too late for its stretch must still be accepted without an error. That
    // its rows were left out shows only in the stored transactions below.
    expect((await push(changes, { device })).errors).toEqual([])
  }

  for (const _lostAnswer of [1, 2]) await close('a', 12, [100, 20])
  // Another device closes the same stretch with an earlier hour and other sums. The stretch is
  // already booked by the first close, so neither 90 nor a second 20 may appear, although 11 lies
  // before 12.
  await close('b', 11, [90, 20])
  const recall = { cash_count: 100, opened_device_id: 'a', opened_device_name: 'Till' }
  await owner.call('POST', `/api/v1/cash-registry/${new_ids.reg}/recall`, recall)
  // This close carries no recalled_at, so it speaks of the stretch before the recall. It must
  // neither book its 80 nor shut the drawer that has been opened again.
  await close('c', 13, [80])
  const [recalled] = await stored('cash_registers')
  expect(recalled).toMatchObject({ status: 'open' })
  // Uses the recall time that the server stored, because the label has to match the stretch that
  // is open now. That is why these 3 are booked where the 80 were not.
  await close('a', 14, [3], String(recalled?.recalled_at))

  // Without a compare function sort orders numbers as text, so 100 comes before 20 and 20 before
  // 3.
  expect((await stored('transactions')).map(row => row.amount).sort()).toEqual([100, 20, 3])
  // 100 + 20 from the first stretch and 3 from the second make 123.
  expect(await stored('accounts')).toMatchObject([{ current_balance: 123 }])
})

/** A drawer that is open since then, and what its cards take lies on the shop's account. */
async function openDrawer(openedMs: number, commission_percent = 0) {
  const { push, addProduct, storedWithFirst: stored } = await pushingShop()
  const product = await addProduct()
  const [account] = await stored('accounts')
  const card = (await stored('pos_v3_payment_methods')).find(method => method.method_code === 'card')
  const opening = { register_number, opened_at: new Date(openedMs).toISOString(), status: 'open' }
  // Opens the register and links the card method to the account in one push. The tests that use
  // this helper rely on that link: card takings can only be expected on the account because the
  // method names it.
  const { new_ids } = await push([
    { entity: 'cash_registers', action: 'create', local_id: 'reg', data: opening },
    {
      entity: 'pos_v3_payment_methods',
      action: 'update',
      entity_id: card?.id,
      data: { ledger_account_id: account?.id, commission_percent },
    },
  ])
  // The product costs 150, so bill(1) comes to 150 and bill(2) to 300. The sums that the tests
  // expect below follow from this price.
  const bill = (quantity: number) =>
    sale(product, quantity, { cash_register_id: register_number, payment_method: 'card' })
  return { push, stored, account, bill, entity_id: new_ids.reg }
}

test('a card bill that arrives after its register was closed still reaches the account, once', async () => {
  // The clock of its till runs an hour ahead.
  const { push, stored, account, bill, entity_id } = await openDrawer(Date.now() + 3_600_000, 10)
  const [known, late] = [bill(2), bill(1)]
  const data = {
    status: 'closed',
    closed_at: '2026-03-01T12:00:00.000Z',
    closed_stretch: stretchOf({ register_number }),
    // Its device has booked this bill, though the till that made it has not sent it yet.
    close_postings: { 'income:card': 270, 'income:card:commission': 30 },
  }
  // This close sends no transaction rows of its own. Whatever is found in the transactions
  // afterwards was therefore booked by the server when a bill arrived.
  await push([{ entity: 'cash_registers', action: 'update', entity_id, data }])
  // The known bill is 300, less 10% commission 270, which close_postings already covers, so it
  // adds nothing. The late one raises the net card takings to 405, and only the missing 135 is
  // booked. Its repeat finds 405 already posted and adds nothing.
  for (const one of [known, late, late]) await push([one], { device: 'b' })
  expect(await stored('transactions')).toMatchObject([
    {
      ...{ type: 'Income', amount: 135, to_account_id: account?.id, date: '2026-03-01' },
      notes: '(01/03/2026) — Total Card · Commission 10% (Rs 15.00)',
    },
  ])
  // The posting has to grow with the booking, from 270 to 405. It is what a later arrival is
  // measured against, so if it stayed at 270 the same 135 would be booked again.
  expect(await stored('cash_registers')).toMatchObject([{ close_postings: { 'income:card': 405 } }])

  // It turns out to have been paid in cash, which was counted.
  await push([{ ...late, action: 'update', data: { payment_method: 'cash' } }])
  // The correction takes the 135 back out of the account. The 270 are not part of this balance,
  // because the row for them was declared in close_postings but not sent in this test.
  expect(await stored('accounts')).toMatchObject([{ current_balance: 0 }])
})

test('a booking with the time of another close does not keep the true takings of a drawer away', async () => {
  const { push, stored, account, entity_id } = await openDrawer(Date.now())
  const closed_at = new Date().toISOString()
  const closed_stretch = stretchOf({ register_number })
  const book = (amount: number, register_closed_at: string): Sent => ({
    ...{ entity: 'transaction', action: 'create', local_id: `booked-${amount}` },
    data: {
      ...{ type: 'Income', amount, to_account_id: account?.id, date: '2026-03-01', status: 'Completed' },
      ...{ register_number, closed_stretch, register_closed_at },
    },
  })
  const close = { status: 'closed', closed_at, closed_stretch }
  await push([{ entity: 'cash_registers', action: 'update', entity_id, data: close }])
  // Carries the right stretch but a register_closed_at that differs from the closed_at of the
  // stored close, and it comes first. It must not use up the place of the real booking that
  // follows.
  await push([book(1, '2026-03-01T12:00:00.000Z')], { device: 'b' })
  await push([book(500, closed_at)])
  // Only the presence of the 500 is checked. The test leaves open what becomes of the row with 1.
  expect((await stored('transactions')).map(row => row.amount)).toContain(500)
})

test('a card bill that another till corrected or deleted leaves the account, though the close did not know of that', async () => {
  const { push, stored, account, bill, entity_id } = await openDrawer(Date.now())
  // The four bills are 150, 300, 450 and 600, together the 1500 that the close posts below.
  const [kept, inCash, deleted, late] = [bill(1), bill(2), bill(3), bill(4)] as const
  await push([kept, inCash, deleted])
  // Both changes reach the server before the close, but the close still counts these bills as card
  // takings. The account has to lose 300 + 450 at some point, though no later change of these
  // bills will trigger it.
  await push([
    { ...inCash, action: 'update', data: { payment_method: 'cash' } },
    { ...deleted, action: 'delete', data: {} },
  ])
  const register_closed_at = new Date().toISOString()
  const close = { register_number, closed_stretch: stretchOf({ register_number }), register_closed_at }
  const close_postings = { 'income:card': 1500 }
  // A count of 4 tells the server that the close saw one bill more than the three it has been
  // sent. As long as one is lacking, the difference between its own sum and the 1500 cannot be put
  // down to corrections.
  const closed = { status: 'closed', closed_at: register_closed_at, total_sales_count: 4, close_postings }
  const income = { type: 'Income', amount: 1500, to_account_id: account?.id, status: 'Completed' }
  await push([
    { entity: 'cash_registers', action: 'update', entity_id, data: { ...close, ...closed } },
    {
      ...{ entity: 'transaction', action: 'create', local_id: 'card', ledger_batch_id: 'close' },
      data: { ...close, ...income, date: '2026-03-01', posting_key: 'income:card' },
    },
  ])
  // One of the bills that it counted is still on its way.
  expect(await stored('accounts')).toMatchObject([{ current_balance: 1500 }])
  await push([late])
  // With the last bill all four are known. Card takings are now 150 + 600 = 750, so the other 750
  // of the posted 1500 leave the account again.
  expect(await stored('accounts')).toMatchObject([{ current_balance: 750 }])
})

test('what a till takes by card for an online order reaches the account once, also when the drawer was closed elsewhere', async () => {
  const { push, storedWithFirst: stored } = await pushingShop()
  const [account] = await stored('accounts')
  const card = (await stored('pos_v3_payment_methods')).find(method => method.method_code === 'card')
  const opening = { register_number, opened_at: '2026-03-01T04:00:00.000Z', status: 'open' }
  const { new_ids } = await push([
    { entity: 'cash_registers', action: 'create', local_id: 'reg', data: opening },
    {
      entity: 'pos_v3_payment_methods',
      action: 'update',
      entity_id: card?.id,
      data: { ledger_account_id: account?.id },
    },
  ])
  const update = (data: Sent['data']): Sent => ({
    ...{ entity: 'cash_registers', action: 'update', entity_id: new_ids.reg },
    data,
  })
  const taken = (local_id: string, amount: number) => ({ local_id, amount, method: 'card' })
  await push([update({ other_takings: [taken('known', 300)] })])
  const closed_stretch = stretchOf({ register_number })
  const close = { status: 'closed', closed_at: '2026-03-01T12:00:00.000Z', closed_stretch }
  // The 300 are covered by close_postings, so the server books nothing for them. The till's own
  // row is not sent here, which is why the transactions stay empty and the balances below start
  // from zero.
  await push([update({ ...close, close_postings: { 'income:card': 300 } })])
  expect(await stored('transactions')).toEqual([])

  // The second entry is negative, money given back, and has to lower the balance in the same way:
  // 1000 - 200 = 800.
  for (const [amount, balance] of [
    [1000, 1000],
    [-200, 800],
  ] as const) {
    // Each update lists only the one new taking, yet the earlier ones must still count. Were the
    // list replaced, the first round would give 1000 - 300 = 700 instead of 300 + 1000 - 300 =
    // 1000.
    const late = update({ other_takings: [taken(`late ${amount}`, amount)] })
    for (const _lostAnswer of [1, 2]) await push([late], { device: 'b' })
    expect(await stored('accounts')).toMatchObject([{ current_balance: balance }])
  }
})

test('what others sold and paid in a drawer is booked also when its close did not know of it', async () => {
  const { push, stored, account, bill, entity_id } = await openDrawer(Date.now())
  const pay = (local_id: string, amount: number): Sent => ({
    ...{ entity: 'expense', action: 'create', local_id },
    data: {
      ...{ category: 'Supplier Payment', supplier_id: 7, vendor_name: 'Mills', payment_method: 'cash' },
      ...{ amount, cash_register_id: register_number },
    },
  })
  await push([bill(2), pay('known', 90), pay('unknown', 400)])
  const register_closed_at = new Date().toISOString()
  const closed_stretch = stretchOf({ register_number })
  const close = { status: 'closed', closed_at: register_closed_at, closed_stretch }
  // Builds a row that names its expense only at the end of its notes, with no posting_key. The
  // side argument decides whether the account receives or gives. A supplier payment needs both
  // rows: the cash comes out of the drawer into the account and is paid from there, so the pair
  // leaves the balance unchanged.
  const row = (type: string, side: string): Sent => ({
    ...{ entity: 'transaction', action: 'create', local_id: type, ledger_batch_id: 'close' },
    data: {
      ...{ type, amount: 70, [side]: account?.id, date: '2026-03-01', status: 'Completed', supplier_id: 7 },
      ...{ register_number, closed_stretch, register_closed_at, notes: '(01/03/2026) — Paid · exp:known' },
    },
  })
  // The close knows the payment with 70, while the expense on the server says 90, and it knows
  // neither the payment of 400 nor the card bill of 300.
  const { errors } = await push([
    {
      ...{ entity: 'cash_registers', action: 'update', entity_id },
      data: { ...close, close_postings: { 'exp:known': 70, 'taken:exp:known': 70 } },
    },
    row('Income', 'to_account_id'),
    row('Payment', 'from_account_id'),
  ])
  expect(errors).toEqual([])
  const booked = (await stored('transactions')).map(({ type, amount }) => `${type} ${amount}`)
  // The 70 have become 90 on both sides, and the two unknown sums were added by the server. The
  // sort goes by text, which puts 90 after 400.
  expect(booked.sort()).toEqual(['Income 300', 'Income 400', 'Income 90', 'Payment 400', 'Payment 90'])
  // Both payments cancel out, 490 in and 490 out, so only the card bill of 300 remains.
  expect(await stored('accounts')).toMatchObject([{ current_balance: 300 }])
})

test('what a drawer paid goes to whom its expense names, also when its close did not know of that', async () => {
  const { push, stored, account, entity_id } = await openDrawer(Date.now())
  const cash = (await stored('pos_v3_payment_methods')).find(method => method.method_code === 'cash')
  const method: Sent = { entity: 'pos_v3_payment_methods', action: 'update', entity_id: cash?.id }
  await push([{ ...method, data: { primary_deduct_salary: true } }])
  const register_closed_at = new Date().toISOString()
  const close = { closed_stretch: stretchOf({ register_number }), register_number, register_closed_at }
  const toSupplier = { category: 'Supplier Payment', supplier_id: 7, vendor_name: 'Mills' }
  const toEmployee = { category: 'Salary', employee_id: 5, employee_name: 'Asha' }
  // Each payment is created first and then changed, or deleted where it has no change. The close
  // below still posts all five as they were at first, so the server has to bring its rows in line
  // with the expenses as they stand now.
  const payments: { amount: number; paid: Sent['data']; change?: Sent['data'] }[] = [
    { amount: 10, paid: toSupplier, change: { supplier_id: 8, vendor_name: 'Oils' } },
    { amount: 20, paid: toSupplier, change: { category: 'Shop Expense' } },
    { amount: 40, paid: toSupplier, change: { ...toEmployee, amount: 50 } },
    { amount: 80, paid: toSupplier },
    { amount: 160, paid: toEmployee },
  ]
  for (const { amount, paid, change } of payments) {
    const expense = { entity: 'expense', local_id: `paid-${amount}` }
    const data = { ...paid, amount, payment_method: 'cash', cash_register_id: register_number }
    await push([{ ...expense, action: 'create', data }])
    await push([{ ...expense, action: change ? 'update' : 'delete', data: change }])
  }

  // Builds the close's rows from the original payments. A supplier payment gives two, the income
  // under taken:exp:… and the payment under exp:…; a salary gives only one, which leaves the
  // account with no income beside it.
  const rows = payments.flatMap(({ amount, paid }) => {
    const row = (type: string, posting_key: string, fields: Sent['data']): Sent => ({
      ...{ entity: 'transaction', action: 'create', local_id: `${type}-${amount}`, ledger_batch_id: 'close' },
      data: { ...close, type, amount, posting_key, date: '2026-03-01', status: 'Completed', ...fields },
    })
    const [key, from] = [`exp:paid-${amount}`, { from_account_id: account?.id }]
    return paid === toEmployee
      ? [row('Salary', key, { ...from, employee_id: 5 })]
      : [
          row('Income', `taken:${key}`, { to_account_id: account?.id }),
          row('Payment', key, { ...from, supplier_id: 7 }),
        ]
  })
  // Declares exactly the sums of the rows under their posting keys, so the postings and the
  // transactions of this close agree with each other and differ only from the changed expenses.
  const close_postings = Object.fromEntries(rows.map(({ data }) => [data?.posting_key, data?.amount]))
  const data = { ...close, status: 'closed', closed_at: register_closed_at, close_postings }
  const { errors } = await push([{ entity: 'cash_registers', action: 'update', entity_id, data }, ...rows])
  expect(errors).toEqual([])
  const paid = (await stored('transactions')).filter(({ type }) => type !== 'Income')
  // The 10 keep their type but go to the new supplier, and the 40 turn into a salary of 50. The 20
  // became a shop expense and the last two were deleted, so no payment row of theirs may be left.
  expect(paid.map(row => [row.type, row.amount, row.supplier_name ?? row.employee_name])).toEqual([
    ['Payment', 10, 'Oils'],
    ['Salary', 50, 'Asha'],
  ])
  // The payment of 10 is matched by its income. The salary of 50 has none, so it alone brings the
  // balance to -50.
  expect(await stored('accounts')).toMatchObject([{ current_balance: -50 }])
})

test('the cash of a till that does not know its account yet reaches it all the same, once', async () => {
  const { owner, push, storedWithFirst: stored } = await pushingShop()
  const opening = { register_number, opened_at: '2026-03-01T04:00:00.000Z', opening_balance: 1000 }
  const closed = { status: 'closed', closed_at: '2026-03-01T12:00:00.000Z', closing_cash: 1340 }
  const register: Sent = { entity: 'cash_registers', action: 'create', local_id: 'reg', data: opening }
  const { new_ids } = await push([register])
  // Names the register by its local_id, as the creation did, and not by the id the server gave.
  // The empty close_postings say that this till has booked no cash anywhere; later changes
  // override these defaults.
  const close = (changes: object) =>
    push([{ ...register, action: 'update', data: { ...closed, close_postings: {}, ...changes } }])
  // The server books the cash itself: 1340 counted less the 1000 the drawer opened with is 340.
  // The repeated close must not make it 680.
  for (const _lostAnswer of [1, 2]) await close({})
  expect(await stored('accounts')).toMatchObject([{ current_balance: 340 }])

  await owner.call('POST', `/api/v1/cash-registry/${new_ids.reg}/recall`, { cash_count: 1340 })
  const [recalled] = await stored('cash_registers')
  const again = { closed_at: new Date().toISOString(), closing_cash: 1500 }
  // Sends back the postings that the server stored, so the 340 count as booked. Of the new 1500 -
  // 1000 = 500 only 160 are still to be added.
  await close({ ...again, close_postings: recalled?.close_postings })
  expect(await stored('accounts')).toMatchObject([{ current_balance: 500 }])
})

test('what a recalled drawer pays to a supplier leaves the account of its cash once', async () => {
  const { owner, push, storedWithFirst: stored } = await pushingShop()
  const [account] = await stored('accounts')
  const opening = { register_number, opened_at: '2026-03-01T04:00:00.000Z', opening_balance: 1000 }
  const closed = { status: 'closed', closed_at: '2026-03-01T12:00:00.000Z', closing_cash: 1340 }
  const first = { [`cash:${account?.id}`]: 340 }
  const register: Sent = { entity: 'cash_registers', action: 'create', local_id: 'reg', data: opening }
  const { new_ids } = await push([register])
  await push([{ ...register, action: 'update', data: { ...closed, close_postings: first } }])
  await owner.call('POST', `/api/v1/cash-registry/${new_ids.reg}/recall`, { cash_count: 1340 })
  const again = { closed_at: new Date().toISOString(), closing_cash: 1300 }
  // The second count is 40 lower because 40 were paid out: 1300 + 40 - 1000 is still the 340
  // already posted. If the server also took the lower count for missing cash, those 40 would leave
  // the account twice, once here and once with the till's payment.
  const data = { ...closed, ...again, close_postings: { ...first, 'exp:mills': 40 } }
  await push([{ ...register, action: 'update', data }])
  // Its till sends the payment.
  expect(await stored('transactions')).toEqual([])
})

test('a sum that was mistyped when a drawer was taken up again takes nothing out of its account', async () => {
  const { owner, push, storedWithFirst: stored } = await pushingShop()
  const opening = { register_number, opened_at: '2026-03-01T04:00:00.000Z', opening_balance: 1000 }
  const register: Sent = { entity: 'cash_registers', action: 'create', local_id: 'reg', data: opening }
  const { new_ids } = await push([register])
  const paid = { total_amount: 400, payment_method: 'cash', cash_register_id: register_number }
  await push([sale(0, 1, { ...paid, created_at: '2026-03-01T05:00:00.000Z', items: [] })])
  const ask = (method: 'POST' | 'PATCH', path: string, cash_count: number) =>
    owner.call(method, `/api/v1/cash-registry/${new_ids.reg}${path}`, { cash_count })
  // Closes without any count, marked by closed_uncounted, and hands back the postings as stored.
  // Nobody has counted, so the account must stay at the 400 of the one cash bill, whatever sum was
  // typed at the recall.
  const closeAlone = async () => {
    const [drawer] = await stored('cash_registers')
    const close = { status: 'closed', closed_at: new Date().toISOString(), closed_uncounted: true }
    const data = { ...close, close_postings: drawer?.close_postings ?? {} }
    await push([{ ...register, action: 'update', data }])
    expect(await stored('accounts')).toMatchObject([{ current_balance: 400 }])
  }
  await closeAlone()
  // Ten times the 1400 that the drawer really holds. Neither the next close nor the later
  // correction to 1400 may turn the difference into a booking.
  await ask('POST', '/recall', 14_000)
  await closeAlone()
  await ask('PATCH', '', 1400)
  expect(await stored('accounts')).toMatchObject([{ current_balance: 400 }])

  // Nor does a count that is mistyped after that, once it is put right.
  await ask('POST', '/recall', 1400)
  const [{ close_postings } = { close_postings: {} }] = await stored('cash_registers')
  // This time there is a real count, a zero short. It lies below the float of 1000, so the cash
  // posting falls to 0 and not to -860, and the account drops from 400 to 0. The correction to
  // 1400 then brings the 400 back.
  const close = { status: 'closed', closed_at: new Date().toISOString(), closing_cash: 140 }
  await push([{ ...register, action: 'update', data: { ...close, close_postings } }])
  expect(await stored('accounts')).toMatchObject([{ current_balance: 0 }])
  await ask('PATCH', '', 1400)
  expect(await stored('accounts')).toMatchObject([{ current_balance: 400 }])
})

test('what a bill has really brought stays in the account, also when it is put right after a recall and a close', async () => {
  const { owner, push, storedWithFirst: stored } = await pushingShop()
  const opening = { register_number, opened_at: '2026-03-01T04:00:00.000Z', opening_balance: 1000 }
  const register: Sent = { entity: 'cash_registers', action: 'create', local_id: 'reg', data: opening }
  const { new_ids } = await push([register])
  const paid = { total_amount: 400, payment_method: 'card', cash_register_id: register_number }
  const bill = sale(0, 1, { ...paid, created_at: '2026-03-01T05:00:00.000Z', items: [] })
  await push([bill])
  const close = async (closing_cash: number) => {
    const [drawer] = await stored('cash_registers')
    const closed = {
      status: 'closed',
      closed_at: new Date().toISOString(),
      closing_cash,
      total_sales_count: 1,
    }
    const data = { ...closed, close_postings: drawer?.close_postings ?? {} }
    await push([{ ...register, action: 'update', data }])
  }
  // The bill was entered as card, but the drawer holds 1400 against a float of 1000, so its 400
  // come to the account as counted cash.
  await close(1400)
  await owner.call('POST', `/api/v1/cash-registry/${new_ids.reg}/recall`, { cash_count: 1000 })
  // The recall and this close both find just 1000. When the bill is then changed to cash, its 400
  // must neither be added a second time nor be lost.
  await close(1000)
  const original_bill_data = { ...paid, edited_at: new Date().toISOString() }
  await push([{ ...bill, action: 'update', data: { payment_method: 'cash', original_bill_data } }])
  expect(await stored('accounts')).toMatchObject([{ current_balance: 400 }])
})

test('a corrected count of a closed drawer reaches the account of its cash', async () => {
  const { owner, push, storedWithFirst: stored } = await pushingShop()
  const [account] = await stored('accounts')
  const data = {
    ...{ register_number, opened_at: '2026-03-01T04:00:00.000Z', opening_balance: 1000 },
    ...{
      status: 'closed',
      closed_at: '2026-03-01T12:00:00.000Z',
      closing_cash: 1340,
      expected_balance: 1440,
    },
    close_postings: { [`cash:${account?.id}`]: 340 },
  }
  const { new_ids } = await push([{ entity: 'cash_registers', action: 'create', local_id: 'reg', data }])
  // The 340 were declared as posted but no row was sent, so the account starts at 0 and shows only
  // the corrections. A count of 1440 means 440 to be posted, 100 more than before; the same count
  // again changes nothing.
  for (const [cash_count, balance] of [
    [1440, 100],
    [1440, 100],
    // A zero too few: less than the float was never booked.
    [144, -340],
    [1300, -40],
  ]) {
    await owner.call('PATCH', `/api/v1/cash-registry/${new_ids.reg}`, { cash_count })
    expect(await stored('accounts')).toMatchObject([{ current_balance: balance }])
  }
  const booked = (await stored('transactions')).map(({ type, amount }) => `${type} ${amount}`)
  // Four corrections leave three rows, since the repeated one books nothing. From 440 down to 0
  // gives the expense of 440, and from 0 up to 300 the last income.
  expect(booked).toEqual(['Income 100', 'Expense 440', 'Income 300'])
})

// The number says how many late changes go before the close and the word only completes the title,
// which is why the test function takes just the position.
test.each([
  [0, 'first'],
  [3, 'between them'],
  [6, 'last'],
])(
  'what tills bring late is in a drawer that nobody counted, and in its account: the close arrives after %i of 6, %s',
  async position => {
    const { owner, push, addProduct, storedWithFirst: stored } = await pushingShop()
    const soap = await addProduct()
    const at = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
    const opening = { register_number, opened_at: at(60), status: 'open', opening_balance: 100 }
    const register: Sent = { entity: 'cash_registers', action: 'create', local_id: 'reg', data: opening }
    const { new_ids } = await push([register])
    const paid = (minutes: number) => ({
      ...{ cash_register_id: register_number, payment_method: 'cash', created_at: at(minutes) },
    })
    const [bill, mistake] = [sale(soap, 2, paid(50)), sale(soap, 1, paid(40))]
    const late: Sent[] = [
      bill,
      mistake,
      // Made after the close, by a till that had not heard of it.
      sale(soap, 4, paid(10)),
      sale(0, 1, { ...paid(35), total_amount: -90, items: [] }),
      {
        ...{ entity: 'expense', action: 'create', local_id: 'mills' },
        data: { ...paid(30), amount: 50, category: 'Supplier Payment', supplier_id: 7, vendor_name: 'Mills' },
      },
      { ...mistake, action: 'delete', data: {}, client_timestamp: at(5) },
    ]
    // Its till knows the first bill only.
    const [account] = await stored('accounts')
    const posting_key = `cash:${account?.id}`
    const closed_at = at(20)
    const mark = { register_number, closed_stretch: stretchOf({ register_number }) }
    const known = { closing_cash: 400, actual_balance: 400, expected_balance: 400, total_sales_count: 1 }
    const closed = { status: 'closed', closed_at, closed_uncounted: true, ...mark, ...known }
    const income = { type: 'Income', amount: 300, to_account_id: account?.id, status: 'Completed' }
    const close: Sent[] = [
      { ...register, action: 'update', data: { ...closed, close_postings: { [posting_key]: 300 } } },
      {
        ...{ entity: 'transaction', action: 'create', local_id: 'cash' },
        data: { ...income, ...mark, posting_key, register_closed_at: closed_at, date: '2026-03-01' },
      },
    ]
    for (const [index, change] of late.entries()) {
      // With position 6 the index does not get there, so the loop leaves the close out and the
      // push after it is the first one. For 0 and 3 that push is a repeat and must change nothing.
      if (index === position) await push(close)
      await push([change])
    }
    // Where it came before, its answer was lost.
    await push(close)
    // 100 float + 300 + 600 - 90 - 50 = 860, with the deleted bill of 150 left out. Nobody
    // counted, so closing_cash follows the expected sum, also for the bill made after the close.
    // The account gets 860 - 100 = 760.
    const holds = { closing_cash: 860, expected_balance: 860, difference: 0, cash_after_close: 0 }
    expect(await stored('cash_registers')).toMatchObject([holds])
    expect((await stored('cash_registers'))[0]).not.toHaveProperty('other_closes')
    expect(await stored('accounts')).toMatchObject([{ current_balance: 760 }])

    // From now on somebody has counted.
    await owner.call('PATCH', `/api/v1/cash-registry/${new_ids.reg}`, { cash_count: 800 })
    await push([sale(soap, 1, paid(45))])
    // A late bill of 150 still raises the expected sum, from 860 to 1010, but the count of 800
    // stands. So the difference becomes -210 and the account stays at 800 - 100 = 700.
    const counted = { closing_cash: 800, expected_balance: 1010, difference: -210, cash_after_close: 0 }
    expect(await stored('cash_registers')).toMatchObject([counted])
    expect(await stored('accounts')).toMatchObject([{ current_balance: 700 }])
  },
)

// The first bill is sold 40 minutes ago and the first close lies 20 minutes back. A late bill of
// 10 minutes ago thus falls between that close and the recall, one of 30 minutes ago before the
// close.
test.each([
  ['before the recall', 10, ['late', 'recall', 'close']],
  ['after it', 10, ['recall', 'late', 'close']],
  ['after the next close', 10, ['recall', 'close', 'late']],
  ['after it, though it was sold before the first close', 30, ['recall', 'late', 'close']],
])(
  'cash of another till that a recalled drawer held reaches its account once, if its bill arrives %s',
  async (_name, minutesAgo, order) => {
    const { owner, push, addProduct, storedWithFirst: stored } = await pushingShop()
    const [account] = await stored('accounts')
    const product = await addProduct()
    const at = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
    const opening = { register_number, opened_at: at(60), status: 'open', opening_balance: 100 }
    const { new_ids } = await push([
      { entity: 'cash_registers', action: 'create', local_id: 'reg', data: opening },
    ])
    const drawer = async () => (await stored('cash_registers'))[0] as ShopRecord
    const sell = (quantity: number, created_at: string) =>
      push([
        sale(product, quantity, { created_at, cash_register_id: register_number, payment_method: 'cash' }),
      ])
    /** By a till that knows of all bills but the late one. */
    async function close(register: ShopRecord, counted: number, expected: number, closed_at: string) {
      const mark = { closed_stretch: stretchOf(register), register_closed_at: closed_at, register_number }
      // What this close adds is its count less the float of the register as passed in, so the
      // caller has to hand over the drawer as it is stored at that moment. For the first close
      // that is 400 - 100 = 300.
      const amount = toRupees(readCents(counted) - floatCents(register))
      const posting_key = `cash:${account?.id}`
      // Adds to what earlier closes have posted under the same key. Object() turns missing
      // postings into an empty object, so the first close starts from 0.
      const booked = Number(Object(register.close_postings)[posting_key] ?? 0) + amount
      const figures = { closing_cash: counted, expected_balance: expected, total_sales_count: 1 }
      const row = { type: 'Income', amount, to_account_id: account?.id, status: 'Completed' }
      const transaction: Sent = { entity: 'transaction', action: 'create', local_id: closed_at }
      await push([
        {
          ...{ entity: 'cash_registers', action: 'update', entity_id: new_ids.reg },
          data: {
            status: 'closed',
            closed_at,
            ...mark,
            ...figures,
            close_postings: { [posting_key]: booked },
          },
        },
        ...(amount > 0
          ? [{ ...transaction, data: { ...row, ...mark, posting_key, date: '2026-03-01' } }]
          : []),
      ])
    }

    await sell(2, at(40))
    await close(await drawer(), 400, 400, at(20))
    // The steps are functions, so nothing is sent until the loop calls them in the order of the
    // case. The close reads the drawer only then, after the recall and perhaps the late bill have
    // changed it.
    const steps: Record<string, () => Promise<unknown>> = {
      late: () => sell(3, at(minutesAgo)),
      recall: () => owner.call('POST', `/api/v1/cash-registry/${new_ids.reg}/recall`, { cash_count: 850 }),
      close: async () => close(await drawer(), 850, 850, at(0)),
    }
    for (const step of order) await steps[step]?.()
    expect(await drawer()).toMatchObject({
      ...{ expected_balance: 850, difference: 0, recall_cash_adjustment: 0, cash_after_close: 0 },
    })
    // The late bill of 3 × 150 = 450 is the cash that the recall found above the 400. In every
    // order the account must end at 850 - 100 = 750, with those 450 in it once.
    expect(await stored('accounts')).toMatchObject([{ current_balance: 750 }])
  },
)
