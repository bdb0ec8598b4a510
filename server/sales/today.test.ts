/*
 * These tests ask both sales routes through a real test server and database. They hold the sums of
 * the query against the shared classification code, check who sees which branches, and find the
 * limit of branches in a business. Each test builds its own shop with pushingShop, so none depends
 * on another.
 */
import { expect, test } from 'vitest'
import { isCountedSale, summarizeSalesTotals } from '../../common/sale/classification'
import type { StoredSale } from '../../common/sale/records'
import { hire } from '../accounts/testing'
import { writeRecords } from '../records/write'
import { pushingShop, sale } from '../sync/push/testing'

const ALL = '/api/v1/sales/today-all-branches'
const OWN = '/api/v1/sales/today-summary'

test('the sums of today follow the same rules as those of the devices', async () => {
  const { push, addProduct, stored, owner, branchId } = await pushingShop()
  const product = await addProduct()
  const yesterday = new Date(Date.now() - 86_400_000).toISOString()
  await push([
    sale(product, 1),
    sale(product, 2, { status: 'Completed', total_amount: 310.25 }),
    sale(product, 1, { status: 'refunded' }),
    sale(product, 1, { is_refund: true, total_amount: -150 }),
    sale(product, 1, { status: 'pending' }),
    sale(product, 1, { created_at: yesterday, total_amount: 9_000 }),
  ])
  // ISO times of one form sort as text in the order of time, so comparing strings is enough here.
  const today = ((await stored('sales')) as unknown as StoredSale[]).filter(
    ({ created_at }) => String(created_at) > new Date(Date.now() - 3_600_000).toISOString(),
  )
  // Six sales went in; the one from yesterday drops out, and its 9,000 would show at once in a
  // wrong sum.
  expect(today).toHaveLength(5)
  const expected = {
    total_sales: summarizeSalesTotals(today).totalSales,
    bill_count: today.filter(isCountedSale).length,
    last_bill_at: expect.stringMatching(/Z$/),
  }
  // The refunded sale keeps its amount and the refund of 150 takes as much off, while the pending
  // one adds nothing: 150 + 310.25 + 150 - 150 = 460.25.
  expect(expected.total_sales).toBe(460.25)
  expect((await owner.call('GET', OWN)).body).toEqual({ has_permission: true, ...expected })
  expect((await owner.call('GET', ALL)).body.branches).toMatchObject([{ branch_id: branchId, ...expected }])
})

test('whoever may not see sales sees none, and staff see only their branches', async () => {
  const { server, businessId, branchId, owner } = await pushingShop()
  const other = await owner.call('POST', '/api/v1/branches/branches', {
    business_id: businessId,
    branch_name: 'Other',
  })
  const cashier = await hire(server, businessId, branchId, 'cashier')
  // The permissions are stored under the id of the membership row, which is looked up here by the
  // role.
  const member = await server.database.query<{ id: number }>(
    `select id from business_users where business_id = $1 and data->>'role' = 'cashier'`,
    [businessId],
  )
  const setRights = (is_granted: boolean) =>
    writeRecords(server.database, businessId, records =>
      records.update(
        'user_permissions',
        { business_id: businessId, id: member[0]?.id ?? 0 },
        { items: [{ module: 'reports', action: 'view_sales', is_granted }] },
      ),
    )
  await setRights(false)
  // The same missing right gives a refusal on one route and an ordinary answer with zeros on the
  // other.
  expect((await cashier.call('GET', ALL)).status).toBe(403)
  expect((await cashier.call('GET', OWN)).body).toMatchObject({ has_permission: false, total_sales: 0 })
  await setRights(true)
  // The business has two branches by now, but the cashier was hired for the first alone. The owner
  // sees both.
  expect((await cashier.call('GET', ALL)).body.branches).toMatchObject([{ branch_id: branchId }])
  expect((await owner.call('GET', ALL)).body.branches).toMatchObject([
    { branch_id: branchId },
    { branch_id: other.body.data.id },
  ])
})

test('a business has as many branches as one question can add up', async () => {
  const { server, owner, businessId } = await pushingShop()
  // With the branch that the shop began with, 499 more make exactly 500; the next one is refused
  // with 409.
  await writeRecords(server.database, businessId, records =>
    records.createAll(
      Array.from({ length: 499 }, (_, number) => ({
        kind: 'branches',
        business_id: businessId,
        branch_name: `Kiosk ${number}`,
        is_active: true,
      })),
    ),
  )
  expect((await owner.call('GET', ALL)).body.branches).toHaveLength(500)
  const one = { business_id: businessId, branch_name: 'One more' }
  expect((await owner.call('POST', '/api/v1/branches/branches', one)).status).toBe(409)
})
