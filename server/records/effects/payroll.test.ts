/*
 * Pushes loans, salary payments and days off through the sync endpoint of a test shop and checks
 * what ends up stored. The tests share one schedule of three installments and small builders for
 * the changes a device sends. Within a push the order of changes matters, because a payment or
 * employee may come before or after the loan that names it. Most expectations rest on how payments
 * and loans find each other, by local id first and by server id later.
 */
import { expect, test } from 'vitest'
import { buildInstallmentSchedule, lowerInstallment } from '../../../common/payroll/loans'
import { hire, newShop } from '../../accounts/testing'
import { pushingShop, type Sent } from '../../sync/push/testing'

/**
 * 900 over 3 installments makes 300 each. The 300 of `payment` and the sums expected below depend
 * on that.
 */
const terms = { principal_amount: 900, total_amount: 900, installment_count: 3, due_date: '2025-03-15' }
const rows = buildInstallmentSchedule(terms)
/**
 * The payment's name doubles as `paid_at`, so two devices that paid the same installment differ
 * there, which is what counts as a clash. The `temp-` reference is a local id that the server
 * swaps for its own once the payment is stored.
 */
const paidBy = (payment: string) =>
  rows.map(row =>
    row.seq > 1 ? row : { ...row, status: 'paid', paid_at: payment, advance_payment_ref: `temp-${payment}` },
  )
const create = (entity: string, local_id: string, data: Sent['data']): Sent => ({
  entity,
  action: 'create',
  local_id,
  data,
})
const payment = (local_id: string) =>
  create('salary_payment', local_id, { advance_payment: 300, loan_local_id: 'loan', repayment_id: 'inst1' })
/** Made long before it arrives. */
const edit = (entity: string, local_id: string, data: Sent['data']): Sent => ({
  ...{ entity, action: 'update', local_id, data },
  client_timestamp: '2025-03-20T08:00:00.000Z',
})
const editLoan = (data: Sent['data']) => edit('employee_loan', 'loan', data)

// The second payment is for the same installment and the same 300, so it gets the first one's id
// instead of a row of its own. The late edit still says `amount_edits: 0` and `active`, yet
// neither the lowered amounts nor the cancellation are undone: 300 + 100 + 500 is still 900.
test('an installment stays paid, is deducted once, and a cancelled loan stays cancelled', async () => {
  const { push, stored } = await pushingShop()
  await push([create('employee_loan', 'loan', { ...terms, status: 'active', repayments: rows })])
  const first = await push([payment('first'), editLoan({ repayments: paidBy('first'), amount_edits: 0 })])
  const repayments = lowerInstallment(rows, 'inst2', 100)
  await push([editLoan({ repayments, amount_edits: 1 }), editLoan({ status: 'cancelled' })], {
    device: 'office',
  })
  const late = editLoan({ repayments: paidBy('second'), amount_edits: 0, status: 'active' })
  const second = await push([payment('second'), late], { device: 'till-2' })

  expect(second.new_ids.second).toBe(first.new_ids.first)
  expect(JSON.stringify(second)).toContain('already paid on another device')
  expect(await stored('salary_payments')).toHaveLength(1)
  expect(await stored('employee_loans')).toMatchObject([
    {
      ...{ status: 'cancelled', paid_amount: 300, outstanding_amount: 600 },
      repayments: [
        { status: 'paid', advance_payment_ref: first.new_ids.first },
        { amount: 100 },
        { amount: 500 },
      ],
    },
  ])
})

// The limit holds for the merged schedule. The ids `a…` and `b…` differ, so 2000 stored and 2000
// sent would make 4000, though each push alone is below 3,000.
test('a loan with more installments than anybody pays is refused, at once or bit by bit', async () => {
  const { push, stored } = await pushingShop()
  const send = (action: 'create' | 'update', local_id: string, name: string, count: number) => {
    const repayments = Array.from({ length: count }, (_, at) => ({ id: `${name}${at}`, status: 'paid' }))
    const data = { employee_id: 1, principal_amount: 1, repayments }
    return push([{ entity: 'employee_loan', action, local_id, data }])
  }
  const refused = [{ error: 'A loan can have at most 3,000 installments.' }]
  expect(await send('create', 'long', 'a', 3001)).toMatchObject({ errors: refused })
  expect(await send('create', 'loan', 'a', 2000)).toMatchObject({ errors: [] })
  expect(await send('update', 'loan', 'b', 2000)).toMatchObject({ errors: refused })
  expect(await stored('employee_loans')).toMatchObject([{ repayments: { length: 2000 } }])
})

// When the 300 arrives, the installment is not yet paid and 0.01 is another amount, so the cent is
// no twin and both payments are stored.
test('a payment of one cent stands for no installment', async () => {
  const { push, stored } = await pushingShop()
  const cent = { loan_local_id: 'loan', repayment_id: 'inst1', advance_payment: 0.01 }
  await push([
    create('employee_loan', 'loan', { ...terms, repayments: rows }),
    create('salary_payment', 'cent', cent),
  ])
  await push([payment('first'), editLoan({ repayments: paidBy('first') })])
  const [, paid] = await stored('salary_payments')
  expect(paid).toMatchObject({ advance_payment: 300 })
  expect(await stored('employee_loans')).toMatchObject([
    { repayments: [{ advance_payment_ref: paid?.id }, {}, {}] },
  ])
})

// The new `repayment_id` is dropped, so the 300 still counts for `inst1`. Marking `inst2` paid
// then finds no payment for it, and its 300 goes to `paid_by_nobody`.
test('a payment has paid one installment, whichever it is said to have paid later', async () => {
  const { push, stored } = await pushingShop()
  await push([create('employee_loan', 'loan', { ...terms, repayments: rows }), payment('first')])
  await push([editLoan({ repayments: paidBy('first') })])
  await push([edit('salary_payment', 'first', { repayment_id: 'inst2' })])
  const paid = rows.map(row => (row.seq === 2 ? { ...row, status: 'paid' } : row))
  await push([editLoan({ repayments: paid })])
  expect(await stored('employee_loans')).toMatchObject([{ paid_amount: 600, paid_by_nobody: 300 }])
})

test('what comes off the pay of a colleague pays back no loan', async () => {
  const { push, stored } = await pushingShop()
  await push([create('employee_loan', 'loan', { ...terms, employee_id: 5, repayments: rows })])
  const first = payment('first')
  await push([
    { ...first, data: { ...first.data, employee_id: 6 } },
    editLoan({ repayments: paidBy('first') }),
  ])
  expect(await stored('employee_loans')).toMatchObject([{ paid_by_nobody: 300 }])
})

// Storing the payment is what rewrites the loan's `temp-first`, as the loan was created before
// that id existed.
test('a loan that arrives before its employee and its payment gets their ids', async () => {
  const { push, stored } = await pushingShop()
  const { new_ids } = await push([
    create('employee_loan', 'loan', { ...terms, employee_local_id: 'asha', repayments: paidBy('first') }),
    create('employee', 'asha', { name: 'Asha' }),
    payment('first'),
  ])
  expect(await stored('employee_loans')).toMatchObject([
    { employee_id: new_ids.asha, repayments: [{ advance_payment_ref: new_ids.first }, {}, {}] },
  ])
})

// Both orders are needed: the first tries to bring a cancelled day off back, the second cancels an
// approved one.
test.each([
  ['cancelled', 'approved'],
  ['approved', 'cancelled'],
])('a day off that is %s here and %s there is cancelled', async (here, there) => {
  const { push, stored } = await pushingShop()
  await push([
    create('employee_dayoff', 'off', { status: 'pending' }),
    edit('employee_dayoff', 'off', { status: here }),
  ])
  await push([edit('employee_dayoff', 'off', { status: there })], { device: 'office' })
  expect(await stored('employee_dayoffs')).toMatchObject([{ status: 'cancelled' }])
})

test('any member of the branch keeps records of pay, and nobody else', async () => {
  const { push, server, businessId, branchId } = await pushingShop()
  const changes = [
    create('employee_loan', 'loan', { ...terms, repayments: rows }),
    payment('first'),
    create('employee_dayoff', 'off', { status: 'pending' }),
  ]
  // One error for each of the three changes, so none slips through for the owner of another shop.
  expect((await push(changes, { by: (await newShop(server)).owner })).errors).toHaveLength(3)
  const viewer = await hire(server, businessId, branchId, 'viewer')
  expect((await push(changes, { by: viewer })).errors).toEqual([])
})
