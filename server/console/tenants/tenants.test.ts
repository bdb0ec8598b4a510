/*
 * Deletes a whole business and then a single branch through the admin routes of a test server, and
 * looks at which rows are left and which sessions still work. A first check compares the tables
 * that findTenantTables can clear with those in the schema. The two longer tests each build a
 * shop, read the preview, delete, and expect the answer to equal that preview. Their steps build
 * on one another, so their order matters.
 */
import { expect, test } from 'vitest'
import { joinBusiness } from '../../accounts/people'
import { openSession } from '../../accounts/sessions'
import { callerOf, hire, newShop } from '../../accounts/testing'
import type { Database } from '../../database/database'
import { findRecord } from '../../records/read'
import { writeRecords } from '../../records/write'
import { pushingShop, sale } from '../../sync/push/testing'
import { testServer, unique } from '../../testing'
import { newPlatformOwner } from '../testing'
import { findTenantTables } from './tenantRows'

const TENANTS = '/api/v1/admin/tenants'

/** What belongs to the platform, or passes by itself within minutes. */
const OF_NO_BUSINESS = [
  'ai_clients',
  'ai_requests',
  'codes',
  'help_guides',
  'logs',
  'migrations',
  'misses',
  'platform_banks',
  'push_keys',
  'relays',
  'releases',
  'server_processes',
  'waiting_displays',
]

/**
 * Filters the catalogue just as readTables does, so that the two lists can be compared name by
 * name.
 */
const allTables = (database: Database) =>
  database.query<{ name: string }>(
    `select relname as name from pg_class where relkind = 'r' and relnamespace = current_schema()::regnamespace`,
  )

test('no table is left behind when a business is deleted', async () => {
  const { database } = await testServer()
  // With false the conditions are those of a whole business. A table for which no condition can be
  // built is missing from the map, and so turns up in the list below.
  const cleared = await findTenantTables(database, false)
  const left = (await allTables(database)).filter(
    ({ name }) => !cleared.has(name) && !OF_NO_BUSINESS.includes(name),
  )
  expect(
    left,
    'A table needs a business_id, a foreign key to one that has it, or a place in the list',
  ).toEqual([])
})

test('a business goes whole, as its preview says, and takes only its own people along', async () => {
  const { server, owner, businessId, branchId, push, addProduct } = await pushingShop()
  const { database } = server
  const [admin, neighbour] = [await newPlatformOwner(server), await newShop(server)]
  const [cashier, shared] = [
    await hire(server, businessId, branchId, 'cashier'),
    await hire(server, businessId, branchId, 'cashier'),
  ]
  // Being a member of a second business keeps this person out of personIds, so the account has to
  // outlive the shop.
  await writeRecords(database, neighbour.businessId, records =>
    joinBusiness(records, shared.person, {
      business_id: neighbour.businessId,
      branch_id: neighbour.branchId,
      role: 'staff',
    }),
  )
  await cashier.call('GET', '/api/v1/auth/me')
  await push([sale(await addProduct(), 2)])
  await database.query('insert into report_preferences values ($1)', [owner.person.id])
  // PostgreSQL runs the insert in the with clause to its end although nothing reads from it, so
  // one query fills both tables.
  await database.query(
    `with media as (insert into import_files values ($1, 'f', 'f', $2, 'list', '', 1, '{}'))
     insert into import_contents values ($1, 'f', 'photo', 'a', '')`,
    [businessId, branchId],
  )
  const path = `${TENANTS}/businesses/${businessId}`
  const ofNeighbour = async () =>
    (await admin.call('GET', `${TENANTS}/businesses/${neighbour.businessId}/delete-preview`)).body.tables
      .branches
  const confirm_name = (await findRecord(database, 'businesses', businessId, businessId))?.business_name

  expect((await owner.call('POST', `${path}/hard-delete`, { confirm_name })).status).toBe(403)
  // The right name in capitals is refused, while spaces around it are accepted further down.
  expect(
    (await admin.call('POST', `${path}/hard-delete`, { confirm_name: confirm_name?.toUpperCase() })).status,
  ).toBe(400)
  const { body: preview } = await admin.call('GET', `${path}/delete-preview`)
  // The two people are the owner and the first cashier; the one who also works for the neighbour
  // is not counted.
  expect(preview.tables).toMatchObject({ sales: 1, people: 2, report_preferences: 1, import_contents: 1 })
  // This session is opened in the business after the preview was taken. The counts still agree,
  // because wipeBusiness takes the platform owner's sessions out of the business before it deletes
  // any rows.
  const inside = callerOf(
    server,
    admin.person,
    await openSession(database, admin.person.id, { businessId, branchId }),
  )
  const { body: result } = await inside.call('POST', `${path}/hard-delete`, {
    confirm_name: ` ${confirm_name} `,
  })
  // Rows that a cascade took along would be missing from these counts, which is why tables that
  // refer to others are cleared first.
  expect(result).toEqual({ total_deleted: preview.total, deleted: preview.tables })

  // The pattern is tied to the end of the name only, so it also matches longer names such as
  // home_business_id, which the wipe empties for people who stay.
  const columns = await database.query<{ table_name: string; column_name: string }>(
    `select table_name, column_name from information_schema.columns
      where table_schema = current_schema() and column_name ~ '(business|branch|person)_id$' and data_type = 'bigint'`,
  )
  for (const { table_name, column_name } of columns) {
    const gone = [businessId, branchId, owner.person.id, cashier.person.id]
    // A select without columns still gives one empty object for each row found, so an empty array
    // means that no row is left.
    expect(
      await database.query(`select from ${table_name} where ${column_name} = any($1)`, [gone]),
      table_name,
    ).toEqual([])
  }
  const statuses = [owner, cashier, shared, inside].map(
    async one => (await one.call('GET', '/api/v1/auth/me')).status,
  )
  // The first two lost their accounts with the business. The shared cashier keeps his, and the
  // platform owner's session goes on without a business.
  expect(await Promise.all(statuses)).toEqual([401, 401, 200, 200])
  expect(await ofNeighbour()).toBe(1)
})

test('a branch goes with its own rows; the business keeps what all branches share', async () => {
  const { server, owner, businessId, branchId, push, addProduct, stored } = await pushingShop()
  const admin = await newPlatformOwner(server)
  const path = `${TENANTS}/branches/${branchId}`
  const wipe = () => admin.call('POST', `${path}/hard-delete`, { confirm_name: 'shop main branch' })
  expect((await admin.call('GET', `${path}/delete-preview`)).body.only_branch_of_business).toBe(true)
  // There is no other branch yet that could become the main one, so the wipe is refused.
  expect((await wipe()).status).toBe(409)

  const made = await owner.call('POST', '/api/v1/branches/branches', {
    business_id: businessId,
    branch_name: 'Galle',
  })
  const galle = made.body.data.id
  const [kept, local_id] = [await addProduct({ branch_id: galle }), unique('customer')]
  const { new_ids } = await push([
    { entity: 'customer', action: 'create', local_id, data: { customer_name: 'Nimal' } },
  ])
  const onCredit = {
    customer_id: new_ids[local_id],
    payment_method: 'credit_sale',
    payments: [{ method: 'credit_sale', amount: 150 }],
  }
  // Both the payment and the income below carry this amount, so the customer has paid 50 twice:
  // 150 - 50 - 50 leaves the 50 expected after the push.
  const payment = { customer_id: new_ids[local_id], amount: 50, payment_method: 'cash' }
  const income = { type: 'Income', status: 'Completed', date: '2026-03-01', to_account_local_id: 'cash' }
  await push([
    sale(await addProduct(), 1, onCredit),
    { entity: 'customer_payment', action: 'create', local_id: unique('payment'), data: payment },
    { entity: 'transaction', action: 'create', local_id: unique('income'), data: { ...payment, ...income } },
  ])
  expect(await stored('customers')).toMatchObject([{ current_balance: 50 }])

  const { body: preview } = await admin.call('GET', `${path}/delete-preview`)
  // Unlike the owner's session, this one is moved to the remaining branch before the sessions of
  // the wiped branch are ended.
  const inside = callerOf(
    server,
    admin.person,
    await openSession(server.database, admin.person.id, { businessId, branchId }),
  )
  let isWiping = true
  // Not awaited here, so that the loop below can send requests during the wipe. The flag is
  // cleared in finally, since the loop would never end if a failed wipe left it set.
  const wiping = wipe().finally(() => {
    isWiping = false
  })
  // The console goes on asking for its figures meanwhile.
  while (isWiping) expect((await inside.call('GET', '/api/v1/auth/me')).status).toBe(200)
  // The rows are deleted in two rounds, before and under the lock, and the payments after that;
  // the sums still have to equal the preview.
  expect((await wiping).body).toEqual({ total_deleted: preview.total, deleted: preview.tables })
  expect(await stored('products')).toMatchObject([{ id: kept }])
  expect(await stored('sales')).toEqual([])
  // Had only the bill gone, the two payments would leave him at -100.
  expect(await stored('customers')).toMatchObject([{ current_balance: 0 }])
  // As if it had broken off before the payments went: deleting the branch again ends it.
  await server.database.query('update transactions set deleted_at = null where business_id = $1', [
    businessId,
  ])
  expect((await wipe()).status).toBe(200)
  // Only so do the devices of other branches hear that it has gone.
  const left = await server.database.query('select deleted_at from transactions where business_id = $1', [
    businessId,
  ])
  expect(left).toMatchObject([{ deleted_at: expect.any(Date) }])
  // The wiped branch was the main one, so the remaining branch has taken over that role.
  expect(await stored('branches')).toMatchObject([{ id: galle, is_main_branch: true }])
  expect((await findRecord(server.database, 'branches', businessId, branchId))?.deleted_at).toBeTruthy()
  // The owner was signed in at the wiped branch, and wipeBranch ends the sessions there. His
  // account stays, so he can open a new one.
  expect((await owner.call('GET', '/api/v1/auth/me')).status).toBe(401)

  // A till that was away signs in again and sends what it sold in both branches.
  const by = callerOf(
    server,
    owner.person,
    await openSession(server.database, owner.person.id, { businessId, branchId: galle }),
  )
  const { errors } = await push([sale(kept, 1, onCredit), sale(kept, 1, { branch_id: galle })], { by })
  // Just the sale of the wiped branch is refused; the one for the remaining branch in the same
  // push is stored.
  expect(errors).toMatchObject([{ error: expect.stringContaining('has been deleted') }])
  expect(await stored('sales')).toMatchObject([{ branch_id: galle }])
})
