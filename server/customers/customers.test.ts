/*
 * Pushes changes as a till would and checks what the server makes of them: the balance of a
 * customer, conflicts over deleted customers and employees, and the number of changes that a late
 * customer causes. The last test covers the customer types, which have routes of their own. Each
 * test starts with its own shop, while the pushes within a test build on one another.
 */
import { expect, test } from 'vitest'
import { hire } from '../accounts/testing'
import { pushingShop, type Sent } from '../sync/push/testing'

const create = (entity: string, local_id: string, data: Sent['data']): Sent => ({
  entity,
  action: 'create',
  local_id,
  data,
})
const edit = (entity: string, local_id: string, data: Sent['data']): Sent => ({
  entity,
  action: 'update',
  local_id,
  data,
})

test('what a customer owes follows his bills, edits, refunds and payments, also those that come before him', async () => {
  const { push, stored } = await pushingShop()
  const his = { customer_local_id: 'nimal' }
  // Only the credit part counts as debt, here 600 of 1000. The refund of 500 reuses this split and
  // takes off the same share, 300.
  const split = { ...his, payment_method: '{"cash":400,"credit_sale":600}' }
  // Names no customer, only a phone number, which has to match 0771234567 although it is written
  // differently.
  const old = { customer_phone: '+94 77 123 4567', payment_method: 'credit_sale' }
  // Each change stands with the balance expected right after it, undefined while there is no
  // customer. His arrival gives 50 + 600 - 100 = 550. Sending the same payment again changes
  // nothing, and the cheque of 200 counts only while it is cleared. Deleting the payment of 100
  // raises 255 to 355, and an opening balance of 0 instead of 50 lowers that to 305; the
  // current_balance sent along is ignored.
  const steps: [Sent, number | undefined][] = [
    [create('sale', 'bill', { ...split, total_amount: 1000 }), undefined],
    [create('customer_payment', 'cash', { ...his, amount: 100 }), undefined],
    [create('customer', 'nimal', { customer_name: 'Nimal', phone: '0771234567', opening_balance: 50 }), 550],
    [create('customer_payment', 'cash', { ...his, amount: 100 }), 550],
    [create('customer_payment', 'cheque', { ...his, amount: 200, cheq_status: 'Pending' }), 550],
    [edit('customer_payment', 'cheque', { cheq_status: 'Cleared' }), 350],
    [edit('customer_payment', 'cheque', { cheq_status: 'Cancelled' }), 550],
    [create('sale', 'refund', { ...split, total_amount: -500, is_refund: true }), 250],
    [create('sale', 'second', { ...his, payment_method: 'credit_sale', total_amount: 80 }), 330],
    [edit('sale', 'second', { total_amount: 90 }), 340],
    [edit('sale', 'second', { payment_method: 'cash' }), 250],
    [create('sale', 'old', { ...old, total_amount: 5 }), 255],
    [{ entity: 'customer_payment', action: 'delete', local_id: 'cash' }, 355],
    [edit('customer', 'nimal', { opening_balance: 0, current_balance: 1 }), 305],
    // Bills without a customer stay with whoever had their number.
    [edit('customer', 'nimal', { phone: '0719999999' }), 305],
    [create('customer', 'sunil', { customer_name: 'Sunil', phone: '0771234567' }), 305],
    [create('sale', 'his', { ...old, total_amount: 7 }), 305],
    [edit('customer', 'nimal', { phone: '0771234567' }), 305],
  ]
  // One push for each change, since a single push of them all would show only the last balance.
  for (const [change, due] of steps) {
    expect((await push([change])).errors).toEqual([])
    expect((await stored('customers'))[0]?.current_balance, JSON.stringify(change)).toBe(due)
  }
})

test.each([
  ['customer', 'customer_name', 'customer_id'],
  ['employee', 'full_name', 'employee_id'],
])('a till that sells on the credit of a deleted %s is told so', async (entity, name, field) => {
  const { push } = await pushingShop()
  const { new_ids } = await push([create(entity, 'nimal', { [name]: 'Nimal' })])
  const owed = { [field]: new_ids.nimal, payment_method: 'credit_sale', total_amount: 10 }
  expect((await push([create('sale', 'before', owed)])).conflicts).toEqual([])
  await push([{ entity, action: 'delete', local_id: 'nimal' }])
  // Both sales name the deleted person, but only the one on credit may be reported: the match
  // below also fixes the number of conflicts at one.
  const { conflicts } = await push([
    create('sale', 'after', owed),
    create('sale', 'paid', { ...owed, payment_method: 'cash' }),
  ])
  expect(conflicts).toMatchObject([{ message: expect.stringContaining('Nimal was deleted') }])
})

test('all that has waited for a new customer is added up once', async () => {
  const { server, businessId, push, stored } = await pushingShop()
  const owed = { customer_local_id: 'nimal', payment_method: 'credit_sale', total_amount: 10 }
  // The customer is not known yet, so these bills are stored first and wait for him.
  await push(Array.from({ length: 5 }, (_, at) => create('sale', `bill-${at}`, owed)))
  // The difference between two readings of this counter tells how many changes were written in
  // between.
  const changes = async () => {
    const [row] = await server.database.query<{ last_no: number }>(
      'select last_no from change_counters where business_id = $1',
      [businessId],
    )
    return row?.last_no ?? 0
  }
  // Read after the bills, so that only the customer's arrival is measured. A balance written anew
  // for each of the five bills would give 11 changes instead of 7.
  const before = await changes()
  await push([create('customer', 'nimal', { customer_name: 'Nimal' })])
  expect(await stored('customers')).toMatchObject([{ current_balance: 50 }])
  // The new customer, his bills, and what he owes.
  expect((await changes()) - before).toBe(1 + 5 + 1)
})

test('types are added once by their name, deleted, and come back; who has no right only reads them', async () => {
  const shop = await pushingShop()
  const path = (key = '') => `/api/v1/customers/types${key}?business_id=${shop.businessId}`
  const add = async (name: string) => (await shop.owner.call('POST', path(), { name })).body
  expect((await add(' Gold  Club ')).created_key).toBe('gold-club')
  // This name has no Latin letters to build a key from, so it gets a numbered one.
  expect((await add('රන්')).created_key).toBe('type-1')
  const { body } = await shop.owner.call('DELETE', path('/gold-club'))
  // The first three types were there before the test added any. A deleted type stays in the list
  // with a mark.
  expect(body.types.slice(3)).toMatchObject([{ name: 'Gold Club', deleted: true }, { name: 'රන්' }])
  // The same name in small letters brings the old type back with its first spelling, and adds no
  // second one.
  expect((await add('gold club')).types.slice(3)).toMatchObject([{ name: 'Gold Club', deleted: false }, {}])
  expect((await shop.owner.call('DELETE', path('/regular'))).status).toBe(400)

  const cashier = await hire(shop.server, shop.businessId, shop.branchId, 'cashier')
  // The || replaces items in the stored permissions and leaves their other keys as they are.
  await shop.server.database.query(
    `update user_permissions set data = data || '{"items": []}' where business_id = $1`,
    [shop.businessId],
  )
  expect((await cashier.call('GET', path())).body.types).toHaveLength(5)
  expect((await cashier.call('POST', path(), { name: 'Mine' })).status).toBe(403)
  expect((await cashier.call('DELETE', path('/vip'))).status).toBe(403)
})
