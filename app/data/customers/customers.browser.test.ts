/*
 * Runs the customer functions against the browser's database and compares what they say about the
 * same people. Rows are either put straight into the `tables` store, to set up bills and branches
 * as needed, or made through the write functions, where the writing itself is under test. The
 * expected dues are sums that can be followed by hand from the rows of each test. Within a test
 * the steps build on each other, so their order matters.
 */
import { beforeEach, expect, test } from 'vitest'
import { signIn } from '../../auth/testing'
import { row, shop } from '../../storage/commits/testing'
import { writeTogether } from '../../storage/database/writeTogether'
import { createSale } from '../sales/createSale'
import { openShop, syncedSale } from '../sales/testing'
import { attachCustomerToCompletedSale } from './attachCustomer'
import { getCustomerAccountSummary, getCustomerDue, loadCustomerListStats, readDueBefore } from './balances'
import { createCustomerPayment, deleteCustomerPayment, updateCustomerPayment } from './customerPayments'
import { createCustomer, deleteCustomer, quickCreateCustomer, updateCustomer } from './customerWrites'
import { listCustomers, searchCustomers } from './findCustomers'

// Cleared after the shop is opened, so that each test sees only the rows it puts there itself.
beforeEach(async () => {
  await openShop()
  await writeTogether(['tables'], tx => tx.clear('tables'))
})

/**
 * Goes past `saveRecords`: rows land exactly as written, without its checks and without any
 * balance being moved.
 */
const store = (...rows: object[]) =>
  writeTogether(['tables'], tx => {
    for (const one of rows) tx.put('tables', one)
  })

/**
 * The id is also the day in March, so bill 3 is of 2026-03-03. It must stay a single digit for the
 * date to be valid.
 */
const onCredit = (id: number, total_amount: number, fields: object) =>
  syncedSale(id, {
    payment_method: 'credit_sale',
    total_amount,
    created_at: `2026-03-0${id}T09:30:00.000Z`,
    ...fields,
  })

/**
 * Keyed by name, so customers in one test need different names or the later one would hide the
 * earlier.
 */
async function listedDues() {
  const customers = await listCustomers()
  const balanceOf = await loadCustomerListStats(customers)
  return Object.fromEntries(customers.map(one => [one.customer_name, balanceOf(one).currentBalance]))
}

// Nimal owes 100 + 700 + 300 + 20 - 200 + 1 - 50 = 871. The second row of 700 is the same bill
// under a local key and counts once, while the bill of 300 counts although it shares the number
// SAME. Bill 4 carries his phone but names customer 2, and the id wins.
test('one account, the list of all and the due before a bill agree, whatever way a bill names its customer', async () => {
  const phone = '0771234567'
  const last = onCredit(6, 1, { customer_id: '1' })
  await store(
    row('customers', 1, { local_id: 'nimal', customer_name: 'Nimal', phone, opening_balance: 100 }),
    row('customers', 2, { customer_name: 'Twin', phone }),
    row('customers', 3, { customer_name: 'Far', branch_id: 99, current_balance: 70 }),
    onCredit(1, 700, { customer_id: 1, sale_number: 'SAME' }),
    {
      ...onCredit(1, 700, { customer_local_id: 'nimal' }),
      pk: 'sales:local:sale-1',
      id: null,
      server_id: null,
    },
    onCredit(2, 300, { customer_local_id: 'nimal', sale_number: 'SAME' }),
    onCredit(3, 20, { customer_phone: '+94 (77) 123-4567' }),
    onCredit(4, 9, { customer_id: 2, customer_phone: phone }),
    onCredit(5, -200, { customer_id: 1 }),
    last,
    row('transactions', 1, {
      type: 'Income',
      status: 'Completed',
      amount: 50,
      customer_id: 1,
      date: '2026-03-06',
      branch_id: 99, // he pays in any
    }),
  )
  expect(await Promise.all([1, 2, 3].map(getCustomerDue))).toEqual([871, 9, 70])
  expect(await listedDues()).toEqual({ Nimal: 871, Twin: 9, Far: 70 })
  // The sum before the last bill: 871 without its 1 is 870, and the payment of 50 is not yet taken
  // off, which gives 920.
  expect(await readDueBefore(last)).toBe(920)

  // The server adds up what another branch's customer owes: until it has heard of his payment, this device does.
  await createCustomerPayment({ customer_id: 3, amount: 20 })
  // 70 as stored, less the 20 just paid.
  expect(await getCustomerDue(3)).toBe(50)

  // Replaces the earlier row of bill 2, so its 300 moves to Twin: 9 + 300 = 309. Nimal loses 300
  // and gains 50 by the new opening balance: 871 - 300 + 50 = 621.
  await store(onCredit(2, 300, { customer_id: 2 }))
  await updateCustomer(1, { opening_balance: 150 })
  await deleteCustomer(3)
  expect(await listedDues()).toEqual({ Nimal: 621, Twin: 309 })
})

test('a payment pressed twice is one, and a cheque counts once it is cleared or turns out to be cash', async () => {
  const customer = await createCustomer({ customer_name: 'Nimal', opening_balance: 1000 })
  const pay = (payment_method: string) =>
    createCustomerPayment({ customer_id: customer, amount: 100, payment_method })
  // Both are started before either has finished, as with a double press.
  const [first, second] = await Promise.all([pay('Cash'), pay('Cash')])
  expect(second).toEqual({ local_id: first.local_id, duplicate: true })
  const cheque = await pay('Check')
  // 1000 less one payment of 100; the cheque is only shown as pending.
  expect(await getCustomerAccountSummary(customer)).toMatchObject({
    currentBalance: 900,
    pendingPayments: 100,
  })
  // As cash it counts despite the status "Pending". With the first payment deleted, 1000 - 1500
  // leaves -500, a credit in his favour.
  await updateCustomerPayment(cheque, { payment_method: 'Cash', cheq_status: 'Pending', amount: 1500 })
  await deleteCustomerPayment(first)
  expect(await getCustomerDue(customer)).toBe(-500)
  const items = [{ is_charge: true, product_name: 'Delivery', quantity: 1, unit_price: 800, line_total: 800 }]
  const sale = await createSale({
    items,
    payment_method: 'credit_sale',
    customer_local_id: customer.local_id,
  })
  // The credit is used up by the bill: -500 + 800 = 300.
  expect([sale.customer_due_before, await getCustomerDue(customer)]).toEqual([-500, 300])
  await expect(createCustomerPayment({ customer_id: customer, amount: 0 })).rejects.toThrow('greater than 0')
})

test("the till finds its branch's active customers by word, code and number, and makes none twice", async () => {
  // The row for branch 99 keeps customer 6 out of the results: a customer whose branch has no row
  // would belong to all branches.
  await store(
    row('branches', 99),
    row('customers', 1, { customer_name: 'Ramble Cafe', phone: '077 123 45678' }),
    row('customers', 2, { customer_name: 'Blue  Ramp Stores', phone: '+94 77 123 4567' }),
    row('customers', 3, { customer_name: 'Zed', customer_code: 'RAM7', phone: '0771234567' }),
    row('customers', 4, { customer_name: 'Karam' }),
    row('customers', 5, { customer_name: 'Ram', is_active: false }),
    row('customers', 6, { customer_name: 'Ram', branch_id: 99 }),
    row('customers', 7, { customer_name: 'Ram' }),
  )
  const found = async (text: string, limit?: number) =>
    (await searchCustomers(text, limit)).map(({ id }) => id)
  // 7 comes first because the whole name matches. The others follow by name, Zed being found by
  // his code. Karam is missing since no word of his name begins with "ram", and 5 is inactive.
  expect(await found('ram')).toEqual([7, 2, 1, 3])
  // No text matches everybody, so the limit leaves the first two by name.
  expect(await found('', 2)).toEqual([2, 4])
  // 2 and 3 have exactly this number, once with the country's code; 1 merely begins with it, as
  // his has one digit more.
  expect(await found('077-123 4567')).toEqual([2, 3, 1])

  const scope = { id: 6, ...shop }
  const make = (customer_name?: string) => quickCreateCustomer({ customer_name, phone: '0710000001' }, scope)
  expect(await make()).toMatchObject({ already: false, customer: { customer_name: '0710000001' } })
  // One after the other: Sunil replaces the number that stood as the name, and then neither Kamal
  // nor an empty text replaces Sunil.
  for (const typed of ['Sunil', 'Kamal', ''])
    expect(await make(typed)).toMatchObject({ already: true, customer: { customer_name: 'Sunil' } })
})

test.each([
  ['cashier', 'Nimal'],
  ['owner', 'Nimal Perera'],
])('a %s gives a customer his first number, who is then called %s', async (role, customer_name) => {
  signIn({ id: 6, role })
  const stored = syncedSale(9, { customer_id: 1, customer_name: 'Nimal' })
  // Entered by user 5, while user 6 is signed in. Both roles may add the missing number, but only
  // the owner's longer name is taken over.
  await store(row('customers', 1, { customer_name: 'Nimal', created_by: 5 }), stored)
  const sale = { ...stored, items: [] }
  const contact = { name: 'Nimal Perera', mobile: '0771234567', picked: null }
  const link = await attachCustomerToCompletedSale(
    { sale, commitId: 'a', scope: { id: 6, ...shop } },
    contact,
  )
  expect(link).toMatchObject({ customer_id: 1, customer_name, customer_phone: '0771234567' })
  expect(await listCustomers()).toMatchObject([{ customer_name, phone: '0771234567' }])
})

test('a customer whose branch was deleted is found in every other one, and owes at once what he buys there', async () => {
  // No row for branch 99 is stored, which is how a deleted branch looks here.
  await store(row('customers', 3, { customer_name: 'Far', branch_id: 99, current_balance: 70 }))
  expect(await searchCustomers('far')).toMatchObject([{ id: 3 }])
  const items = [{ is_charge: true, product_name: 'Delivery', quantity: 1, unit_price: 30, line_total: 30 }]
  await createSale({ items, payment_method: 'credit_sale', customer_id: 3 })
  // The stored 70 and the new bill of 30, in the single account as in the list.
  expect([await getCustomerDue(3), await listedDues()]).toEqual([100, { Far: 100 }])
})
