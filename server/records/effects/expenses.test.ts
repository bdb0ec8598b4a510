/*
 * Sends changes as tills would through `push` and compares the rows that are stored afterwards.
 * The cases follow an expense through its whole life: the salary payment it names, the sum a
 * colleague changed, and the transactions and `close_postings` that a register close has booked
 * for it. The constants below share local ids, so an edit, a deletion and a `temp-` reference in
 * different pushes all meet the same record. Most of what is tested is order: which change comes
 * first, from which device, and what must be left at the end.
 */
import { expect, test } from 'vitest'
import { hire } from '../../accounts/testing'
import { pushingShop, type Sent } from '../../sync/push/testing'

/**
 * The entity doubles as the local id, so a second record of one kind needs a `local_id` spread
 * over the result, or it would pass for the first.
 */
const create = (entity: string, data: Sent['data']): Sent => ({
  entity,
  action: 'create',
  local_id: entity,
  data,
})
const employee = create('employee', { name: 'Asha' })
const payment = create('salary_payment', { employee_local_id: 'employee', advance_payment: 500 })
/**
 * `temp-` and the local id of the payment is how a till names a record that has no server id yet.
 */
const expense = create('expense', {
  category: 'Salary',
  amount: 500,
  salary_payment_ref: 'temp-salary_payment',
})
/**
 * `data` replaces that of the expense instead of adding to it, so only the fields given here are
 * sent.
 */
const edit = (data: Sent['data']): Sent => ({ ...expense, action: 'update', data })
const deletion: Sent = { ...expense, action: 'delete', data: {} }

test('a salary finds its payment and its employee, all made without a network', async () => {
  const { push, stored } = await pushingShop()
  const { new_ids } = await push([employee, payment, expense])
  // The expense itself names no employee: the id can only have come from the payment.
  expect(await stored('expenses')).toMatchObject([
    { salary_payment_ref: new_ids.salary_payment, employee_id: new_ids.employee },
  ])
})

test('an expense that turns out to have come out of a drawer came out of one', async () => {
  const { push, stored } = await pushingShop()
  await push([create('expense', { category: 'Tea', amount: 500 })])
  // The three names disagree on purpose. What `cash_register_id` says must end up in `register_id`
  // too, in place of REG-2.
  await push([edit({ cash_register_id: 'REG-1', register_id: 'REG-2', register_number: 'REG-1' })])
  expect(await stored('expenses')).toMatchObject([{ cash_register_id: 'REG-1', register_id: 'REG-1' }])
})

// The number is how many payments are left once all changes are in.
test.each<[string, Sent[], number]>([
  ['stays through an edit', [payment, expense, edit({ amount: 600 })], 1],
  ['stays when it comes after the expense', [expense, payment], 1],
  ['goes with the expense', [expense, payment, deletion], 0],
  ['goes when it comes after the deletion', [expense, deletion, payment], 0],
  ['goes when the expense is no salary any more', [payment, expense, edit({ salary_payment_ref: null })], 0],
])('the payment %s', async (_, changes, left) => {
  const { push, stored } = await pushingShop()
  // Each change goes in a push of its own, so a reference may name a payment that the server has
  // not seen yet, or one whose expense is already deleted.
  for (const change of changes) expect((await push([change])).errors).toEqual([])
  expect(await stored('salary_payments')).toHaveLength(left)
})

/**
 * The payment comes before the edit that names it, both in one push. Its own local id keeps the
 * payments of two tills apart.
 */
const toSalary = (local_id: string): Sent[] => [
  { ...payment, local_id },
  edit({ category: 'Salary', salary_payment_ref: `temp-${local_id}` }),
]

// The last column has the local ids of the payments that may remain. The one called `late` is
// never among them.
test.each<[string, Sent[], string[]]>([
  ['made a salary of it too', toSalary('first'), ['first']],
  ['filed it elsewhere', [edit({ category: 'Others' })], []],
  ['deleted it', [deletion], []],
])('an expense becomes a salary without a network, while another till has %s', async (_, changes, left) => {
  const { push, stored } = await pushingShop()
  await push([create('expense', { category: 'Shop Expense', amount: 500 })])
  await push(changes)
  // A minute back, the edit of the second till is older than what the first has already pushed,
  // although it arrives after it.
  const client_timestamp = new Date(Date.now() - 60_000).toISOString()
  await push(
    toSalary('late').map(change => ({ ...change, client_timestamp })),
    { device: 'till-2' },
  )
  const payments = await stored('salary_payments')
  expect(payments.map(({ local_id }) => local_id)).toEqual(left)
  // Expenses that name no payment drop out here, so that no payment is left over and none is named
  // that is gone.
  const named = (await stored('expenses')).flatMap(({ salary_payment_ref }) => salary_payment_ref ?? [])
  expect(named).toEqual(payments.map(({ id }) => id))
})

// The second column is the expense as it was first entered, the third what the other till sends
// after the amount has become 400.
test.each<[string, Sent['data'], Sent[]]>([
  ['it becomes a salary', { category: 'Shop Expense', amount: 500 }, toSalary('late')],
  [
    'somebody else turns out to have got it',
    expense.data,
    [
      { ...payment, action: 'update', data: { employee_id: 2, advance_payment: 500 } },
      edit({ employee_id: 2 }),
    ],
  ],
])(
  'the advance is what was paid out, when one till corrects the amount and on another %s',
  async (_, data, changes) => {
    const { push, stored } = await pushingShop()
    await push([payment, create('expense', data)])
    // Only the expense is corrected. Both cases then send a payment that still says 500, and the
    // 400 must win.
    await push([edit({ amount: 400 })])
    await push(changes, { device: 'till-2' })
    const [salary] = await stored('expenses')
    // In the first case the expense never names the payment pushed at the start, so the right one
    // is picked by its id.
    const advances = (await stored('salary_payments')).filter(({ id }) => id === salary?.salary_payment_ref)
    expect(advances).toMatchObject([{ advance_payment: 400 }])
  },
)

test.each([
  ['expense', 'expenses'],
  ['transaction', 'transactions'],
  ['customer_payment', 'customer_payments'],
] as const)('the %s keeps what it said before a colleague changed its sum', async (entity, kind) => {
  const { push, stored, storedWithFirst, server, businessId, branchId } = await pushingShop()
  const [account] = await storedWithFirst('accounts')
  const colleague = await hire(server, businessId, branchId, 'cashier')
  // One set of fields serves all three kinds, so the same steps can run for each.
  const paid = { type: 'Expense', status: 'Completed', date: '2026-03-01', from_account_id: account?.id }
  const rent = create(entity, { ...paid, amount: 2000, payment_method: 'Cash' })
  await push([rent])
  const change = (data: Sent['data']) => push([{ ...rent, action: 'update', data }], { by: colleague })
  // Written differently, 2000.00 is still the same sum, and notes are no part of it: nothing is
  // kept yet.
  await change({ amount: '2000.00', notes: 'The shop' })
  expect(await stored(kind)).not.toMatchObject([{ first_sum: {} }])
  // Taking the method away counts as a change, so this step already stores 2000 and Cash as the
  // first sum.
  await change({ payment_method: null })
  // The second change must not replace what was kept with the state in between, which had no
  // method, nor may the `first_sum: null` sent along erase it.
  await change({ amount: 9000, payment_method: 'Cash', first_sum: null })
  const first_sum = { amount: 2000, payment_method: 'Cash', changed_by_name: colleague.person.username }
  expect(await stored(kind)).toMatchObject([{ amount: 9000, first_sum }])
})

test('a customer keeps what his opening balance was before a colleague changed it', async () => {
  const { push, stored, server, businessId, branchId } = await pushingShop()
  const by = await hire(server, businessId, branchId, 'cashier')
  const customer = create('customer', { customer_name: 'Priya', opening_balance: 0 })
  await push([customer])
  await push([{ ...customer, action: 'update', data: { opening_balance: -300 } }], { by })
  // The balance is kept under `amount`, and a first balance of 0 is kept like any other.
  const first_sum = { amount: 0, changed_by_name: by.person.username }
  expect(await stored('customers')).toMatchObject([{ opening_balance: -300, first_sum }])
})

test('whoever corrects what a supplier got from the drawer corrects what its close has booked', async () => {
  const { push, storedWithFirst: stored } = await pushingShop()
  const [account] = await stored('accounts')
  const [mark, drawer] = [{ closed_stretch: 'REG-1@opening' }, { register_number: 'REG-1' }]
  const times = { opened_at: '2026-03-01T04:00:00.000Z', closed_at: '2026-03-01T12:00:00.000Z' }
  const closed = { ...mark, ...drawer, ...times, status: 'closed' }
  // The close has booked the expense twice, into the account as income and out of it as a payment,
  // so the two cancel out and the balance stays 0.
  const row = (type: string, side: string, more = {}): Sent => {
    // The notes end in `exp:expense`, the same key under which `close_postings` has the amount.
    const notes = '(01/03/2026) — Register close · Supplier payment · Mills · exp:expense'
    const data = { type, [side]: account?.id, amount: 500, date: '2026-03-01', status: 'Completed', notes }
    // Both rows are transactions, so the type serves as local id to tell them apart.
    return { ...create('transaction', { ...data, ...mark, ...drawer, ...more }), local_id: type }
  }
  const paid = { category: 'Supplier Payment', amount: 500, supplier_id: 7, cash_register_id: 'REG-1' }
  const { errors } = await push([
    create('cash_registers', { ...closed, close_postings: { 'exp:expense': 500, 'taken:exp:expense': 500 } }),
    create('expense', paid),
    row('Income', 'to_account_id'),
    row('Payment', 'from_account_id', { supplier_id: 7 }),
  ])
  expect(errors).toEqual([])

  const note = (local_id: unknown, notes: string): Sent => ({
    ...{ entity: 'transaction', action: 'update', local_id: String(local_id) },
    data: { notes },
  })
  // The new notes no longer contain `exp:expense`, yet the correction below must still reach this
  // row.
  await push([note('Payment', 'For the big tea chests')])
  // 500 becomes 50 and the supplier changes too: both rows take the amount, and the payment also
  // the supplier and his name.
  await push([edit({ amount: 50, supplier_id: 8, vendor_name: 'Oils' })])
  expect(await stored('transactions')).toMatchObject([
    { type: 'Income', amount: 50 },
    { type: 'Payment', amount: 50, supplier_id: 8, supplier_name: 'Oils' },
  ])
  expect(await stored('cash_registers')).toMatchObject([{ close_postings: { 'exp:expense': 50 } }])
  await push([deletion])
  // Both rows must go together: the income alone would leave 50 in the account.
  expect(await stored('transactions')).toEqual([])
  expect(await stored('accounts')).toMatchObject([{ current_balance: 0 }])
  // Entered late, or called something else at first, it is booked now.
  const late = { category: 'Shop Expense', amount: 300, cash_register_id: 'REG-1', payment_method: 'cash' }
  await push([{ ...create('expense', late), local_id: 'late' }])
  const changes = { category: 'Supplier Payment', supplier_id: 7, vendor_name: 'Mills' }
  // The expense leaves the category and comes back to it. In the end there must be one pair of
  // rows again, not two.
  for (const data of [changes, { category: 'Shop Expense' }, { category: 'Salary' }, changes])
    expect((await push([{ ...edit(data), local_id: 'late' }])).errors).toEqual([])
  expect(await stored('transactions')).toMatchObject([
    { type: 'Income', amount: 300 },
    { type: 'Payment', amount: 300, supplier_id: 7, supplier_name: 'Mills' },
  ])
  // Without a `vendor_name` the supplier is known by his id alone, and the payment is booked all
  // the same.
  const nameless = { ...late, category: 'Supplier Payment', supplier_id: 7, amount: 40 }
  await push([{ ...create('expense', nameless), local_id: 'nameless' }])
  // The two rows of `late` are still there, so only the last one is looked at.
  expect((await stored('transactions')).at(-1)).toMatchObject({ type: 'Payment', amount: 40, supplier_id: 7 })
  expect(await stored('accounts')).toMatchObject([{ current_balance: 0 }])
})

test('a salary whose drawer is open again turns into a payment of a supplier, which its close will book', async () => {
  const { push, storedWithFirst: stored } = await pushingShop()
  const [account] = await stored('accounts')
  const drawer = { register_number: 'REG-1', cash_register_id: 'REG-1' }
  // Here the row carries the key in `posting_key`, not in its notes.
  const booked = { ...drawer, closed_stretch: 'REG-1@opening', posting_key: 'exp:expense' }
  const salary = { type: 'Salary', amount: 500, date: '2026-03-01', status: 'Completed' }
  await push([
    create('cash_registers', {
      ...{ ...drawer, status: 'open', recalled_at: '2026-03-01T13:00:00.000Z' },
      close_postings: { 'exp:expense': 500 },
    }),
    create('expense', { ...drawer, category: 'Salary', amount: 500 }),
    create('transaction', { ...booked, ...salary, from_account_id: account?.id }),
  ])
  expect((await push([edit({ category: 'Supplier Payment', supplier_id: 7 })])).errors).toEqual([])
  expect(await stored('transactions')).toEqual([])
  // The key stays with 0 in place of 500, as the row that was booked for it is gone.
  expect(await stored('cash_registers')).toMatchObject([{ close_postings: { 'exp:expense': 0 } }])
})

// The rows of each case add up to the 400 that the close took out: 300 for the supplier leaves 100
// as a plain expense.
test.each<[string, Sent['data'][], object[]]>([
  ['is called something else', [{ category: 'Shop Expense' }], [{ type: 'Expense', amount: 400 }]],
  [
    'was less',
    [{ amount: 300 }],
    [
      { type: 'Payment', amount: 300, supplier_id: 7 },
      { type: 'Expense', amount: 100, supplier_id: null },
    ],
  ],
  [
    'was more, and then less',
    [{ amount: 500 }, { amount: 300 }],
    [
      { type: 'Payment', amount: 300 },
      { type: 'Expense', amount: 100 },
    ],
  ],
])(
  'what a recalled drawer has paid out is gone from its account, also when it %s',
  async (_, edits, rows) => {
    const { push, storedWithFirst: stored } = await pushingShop()
    const [account] = await stored('accounts')
    const [mark, drawer] = [{ closed_stretch: 'REG-1@later' }, { register_number: 'REG-1' }]
    // The register has been recalled and is closed again, and its `closed_stretch` is another than
    // that of the opening.
    const register = { ...mark, ...drawer, status: 'closed', recalled_at: '2026-03-01T13:00:00.000Z' }
    const notes = '(01/03/2026) — Register close · Supplier payment · Mills · exp:expense'
    const paid = { type: 'Payment', from_account_id: account?.id, supplier_id: 7, amount: 400, notes }
    await push([
      create('cash_registers', {
        ...register,
        opened_at: '2026-03-01T04:00:00.000Z',
        close_postings: { 'exp:expense': 400 },
      }),
      create('expense', {
        ...{ category: 'Supplier Payment', amount: 400, supplier_id: 7, cash_register_id: 'REG-1' },
      }),
      create('transaction', { ...paid, ...mark, ...drawer, date: '2026-03-01', status: 'Completed' }),
    ])
    // Pushed one by one, the 500 is really stored before the 300 arrives.
    for (const data of edits) expect((await push([edit(data)])).errors).toEqual([])
    expect(await stored('transactions')).toMatchObject(rows)
    // There is no income row to make up for the payment here, so the account stays at -400
    // whatever the expense is corrected to.
    expect(await stored('accounts')).toMatchObject([{ current_balance: -400 }])
  },
)
