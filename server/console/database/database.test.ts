/*
 * Calls the console's table routes as a platform owner and compares the answers with what is
 * stored. The helper browser() lays the ground: a server, an admin, a shop and one employee whose
 * fields hold the same secret in several shapes. Where goods have to come in as from a till,
 * pushingShop() takes its place. Writes go through the admin's calls, while stored() and direct
 * queries look past the console, so that a mask cannot hide a wrong write. Steps within a test
 * build on one another, such as deleting a record, bringing it back and comparing the balance each
 * time.
 */
import { expect, inject, test } from 'vitest'
import type { Kind } from '../../../common/records/kinds'
import { setPassword } from '../../accounts/passwords'
import { newShop } from '../../accounts/testing'
import type { Config } from '../../config'
import { findRecord } from '../../records/read'
import { writeRecords } from '../../records/write'
import { pushingShop, type Sent, sale } from '../../sync/push/testing'
import { testServer, unique } from '../../testing'
import { newPlatformOwner } from '../testing'

async function browser(settings: Partial<Config> = {}) {
  const server = await testServer(settings)
  const admin = await newPlatformOwner(server)
  const shop = await newShop(server)
  const secret = unique('s3cret')
  // The quotes stand escaped in the stored JSON, so a search for this name must match the escaped
  // form as well as the plain value.
  const name = unique('Nimal "N"')
  // The secret sits under a top-level name, inside a list of objects, and in JSON kept as plain
  // text. Masking has to reach into each of these forms.
  const fields = {
    name,
    rate: 5,
    pos_cashier_pin_hash: secret,
    more: [{ apiKey: secret }],
    text: `{"token":"${secret}"}`,
  }
  const [record] = await writeRecords(server.database, shop.businessId, records =>
    records.createAll([
      { kind: 'employees', business_id: shop.businessId, branch_id: shop.branchId, ...fields },
    ]),
  )
  const id = Number(record?.id)
  const at = (table: string) => `/api/v1/admin-db/tables/${encodeURIComponent(table)}/rows`
  return {
    ...{ server, admin, shop, secret, name, id, at },
    rows: (table: string, query: Record<string, string>) =>
      admin.call('GET', `${at(table)}?${new URLSearchParams(query)}`),
    // The key goes into the path as given, so a caller with odd characters must encode it first.
    // The table name is encoded by at().
    edit: (values: object, table = 'employees', key: unknown = id) =>
      admin.call('PATCH', `${at(table)}/${key}`, { values }),
    stored: () => findRecord(server.database, 'employees', shop.businessId, id),
  }
}

test('no secret is shown, searched or written', { timeout: 60_000 }, async () => {
  const { server, admin, shop, secret, name, rows, edit, stored } = await browser()
  await setPassword(server.database, shop.owner.person.id, secret)
  await server.database.query('insert into ai_settings values ($1, $2, $3)', [
    shop.businessId,
    shop.branchId,
    { sealed: secret },
  ])
  // Here the secret is an element of an array column, which has to be masked and searched as
  // carefully as JSON.
  await server.database.query(`insert into field_edits values ($1, 0, '{}', array[$2])`, [
    shop.businessId,
    secret,
  ])
  // The list comes from the server itself, so a table added later is tested without a change here.
  // The search has to miss as well, since a hit would confirm a guessed secret.
  for (const { name: table } of (await admin.call('GET', '/api/v1/admin-db/tables')).body.tables) {
    const page = await rows(table, { limit: '50' })
    expect(page.status, table).toBe(200)
    expect(JSON.stringify(page.body), table).not.toContain(secret)
    expect((await rows(table, { search: secret })).body, table).toEqual({ rows: [], total: 0 })
  }
  // Sorting by a JSON field must work on its masked form too. In the list just the value of apiKey
  // is masked, while the text is masked as a whole.
  expect((await rows('employees', { search: name, order_by: 'more' })).body.rows).toMatchObject([
    { name, pos_cashier_pin_hash: '•••', more: [{ apiKey: '•••' }], text: '•••' },
  ])
  expect((await rows('sessions', {})).body.rows[0].token_digest).toBe('•••')

  // Comparing the record before and after shows that a refusal leaves nothing half written, which
  // the status alone would not tell.
  const before = await stored()
  for (const values of [
    { pos_cashier_pin_hash: 'mine' },
    { more: '[]' },
    { data: '{}' },
    { name: '{"pin":1}' },
  ])
    expect((await edit(values)).status, JSON.stringify(values)).toBe(422)
  expect(await stored()).toEqual(before)
  expect((await edit({ hash: 'mine' }, 'passwords', shop.owner.person.id)).status).toBe(422)
  // PostgreSQL can quote a failing row in the detail of its error, so the answer is checked for
  // the secret as well.
  const refused = await edit({ misses: null }, 'passwords', shop.owner.person.id)
  expect(refused).toMatchObject({ status: 422, body: { detail: expect.not.stringContaining(secret) } })
  // The value is sent as text and comes back as a number, and the row returned by an edit is
  // masked like one that was read.
  expect((await edit({ misses: '2' }, 'passwords', shop.owner.person.id)).body.row).toMatchObject({
    misses: 2,
    hash: '•••',
  })
})

test.each(['x"; drop table logs; --', `' or 1=1 --`, '(select 1)', 'pg_authid', '%%', '\\\\$1'])(
  'neither as a name nor as a search does %s change the statement',
  async text => {
    const { server, shop, rows, edit, id } = await browser()
    const branch_id = String(shop.branchId)
    expect((await rows(text, {})).status).toBe(404)
    expect((await rows('employees', { pg_database: text })).status).toBe(404)
    expect((await rows('people', { order_by: text })).status).toBe(422)
    // To the search, percent signs are plain characters, so %% matches nothing instead of
    // everything. The branch keeps the employees of other shops out of the count.
    expect((await rows('employees', { search: text, branch_id })).body.total).toBe(0)
    expect((await edit({ [text]: 'x' }, 'people', shop.owner.person.id)).status).toBe(422)
    expect((await edit({ name: 'x' }, 'employees', encodeURIComponent(text))).status).toBe(422)

    // A device may call a field whatever it likes.
    await writeRecords(server.database, shop.businessId, records =>
      records.update('employees', { business_id: shop.businessId, id }, { [text]: 'odd' }),
    )
    // The field now occurs in a record, so the catalogue lists it as a column. The same text has
    // become a valid name, for editing and for sorting.
    expect((await edit({ [text]: text })).body.row[text]).toBe(text)
    expect((await rows('employees', { order_by: text, branch_id })).body.total).toBe(1)
  },
)

test('an edit of a record is a change like any other, of the named fields only, and is logged', async () => {
  const { server, admin, shop, secret, id, at, edit, stored } = await browser()
  const changeNo = async () =>
    (await server.database.query('select change_no from employees where id = $1', [id]))[0]?.change_no
  // Taken before the refused edits: if the number is just one higher after the accepted one, none
  // of the refused ones counted as a change.
  const before = Number(await changeNo())
  for (const values of [{ rate: 'much' }, { business_id: '1' }, { change_no: '1' }])
    expect((await edit(values)).status).toBe(422)
  expect((await edit({ rate: '7.5' })).body.row.rate).toBe(7.5)
  // The hash must survive although the console shows it as a mask, because the edit names nothing
  // but the rate.
  expect(await stored()).toMatchObject({ rate: 7.5, pos_cashier_pin_hash: secret })
  expect(await changeNo()).toBe(before + 1)
  expect(
    (await admin.call('GET', `/api/v1/logs?search=Edited employees.id = ${id}`)).body.logs,
  ).toMatchObject([{ user_id: admin.person.id, extra_data: { from: { rate: 5 }, to: { rate: 7.5 } } }])

  // Deletion marks the row and leaves it in the table, so the second attempt meets a row that is
  // already deleted and gets a conflict.
  expect((await admin.call('DELETE', `${at('employees')}/${id}`)).status).toBe(200)
  expect((await admin.call('DELETE', `${at('employees')}/${id}`)).status).toBe(409)
  expect((await stored())?.deleted_at).not.toBeNull()

  const personId = shop.owner.person.id
  // The name is changed on the person and then looked up on the shop's users record with the same
  // id, which has to follow.
  await edit({ full_name: 'Asha' }, 'people', personId)
  expect(await findRecord(server.database, 'users', shop.businessId, personId)).toMatchObject({
    full_name: 'Asha',
  })
})

test('balances and lines follow an edit, and what the server works out cannot be typed in', async () => {
  const { server, admin, shop, at, edit } = await browser()
  const place = { business_id: shop.businessId, branch_id: shop.branchId }
  const add = async (kind: Kind, fields: object) => {
    const [record] = await writeRecords(server.database, shop.businessId, records =>
      records.createAll([{ kind, ...place, ...fields }]),
    )
    return Number(record?.id)
  }
  const stored = (kind: Kind, id: number) => findRecord(server.database, kind, shop.businessId, id)

  // The account starts at 100 as if the income were already in it. Raising the income from 100 to
  // 250 adds the difference of 150, deletion takes the whole 250 away, and bringing the income
  // back adds 250 again.
  const to_account_id = await add('accounts', { current_balance: 100 })
  const income = { type: 'Income', status: 'Completed', date: '2026-01-01', amount: 100, to_account_id }
  const id = await add('transactions', income)
  await edit({ amount: '250' }, 'transactions', id)
  expect(await stored('accounts', to_account_id)).toMatchObject({ current_balance: 250 })
  await admin.call('DELETE', `${at('transactions')}/${id}`)
  expect(await stored('accounts', to_account_id)).toMatchObject({ current_balance: 0 })
  await edit({ deleted_at: null }, 'transactions', id)
  expect(await stored('accounts', to_account_id)).toMatchObject({ current_balance: 250 })

  const sale_id = await add('sales', {})
  const line = await add('sale_items', { sale_id })
  // The line is not named here and has to go along with its sale. That is why bringing the sale
  // back is among the refused edits below.
  await admin.call('DELETE', `${at('sales')}/${sale_id}`)
  expect((await stored('sale_items', line))?.deleted_at).not.toBeNull()

  const [session] = await server.database.query('select id from sessions where person_id = $1', [
    shop.owner.person.id,
  ])
  // Each entry holds the arguments of edit(): values, table and key. The sale is already deleted
  // at this point, so the first entry tries to bring it back.
  const refused: [object, string, unknown][] = [
    [{ deleted_at: null }, 'sales', sale_id],
    [{ deleted_at: '2026-01-01' }, 'branches', shop.branchId],
    [{ deleted_at: '2026-01-01' }, 'stock_movements', await add('stock_movements', {})],
    [{ amount: '-1' }, 'transactions', id],
    [{ current_balance: '1' }, 'accounts', to_account_id],
    [{ stock: '9' }, 'products', await add('products', { stock: 1 })],
    [{ person_id: String(admin.person.id) }, 'sessions', session?.id],
    [{ is_active: false }, 'people', admin.person.id],
  ]
  for (const one of refused) expect((await edit(...one)).status, one[1]).toBe(422)
})

test('the goods of a deleted bill are back in stock, but for what had come back before', async () => {
  const { server, push, addProduct, stored, stockOf } = await pushingShop()
  const admin = await newPlatformOwner(server)
  const product_id = await addProduct()
  const bill = sale(product_id, 3)
  const create = (entity: string, data: object): Sent => ({
    entity,
    action: 'create',
    local_id: unique(entity),
    data: { product_id, quantity: 1, ...data },
  })
  const refund = create('refund', { local_sale_id: bill.local_id, amount: 150 })
  // Local ids tie the pushed records together before the server's own ids are known to the sender.
  const line = { local_refund_id: refund.local_id, local_sale_item_id: `${bill.local_id}-item-0` }
  await push([bill, refund, create('refund_item', line), create('stock_movement', { movement_type: 'in' })])
  expect(await stockOf(product_id)).toBe(8)

  const [sold] = await stored('sales')
  expect((await admin.call('DELETE', `/api/v1/admin-db/tables/sales/rows/${sold?.id}`)).status).toBe(200)
  // Three were sold and one has come back, so deletion returns the other two: 8 + 2 = 10. Giving
  // back all three would make 11.
  expect(await stockOf(product_id)).toBe(10)
})

test('the replica is only read, and the primary never stands in for it', async () => {
  const path = '/api/v1/replica-admin-db'
  // Without a replicaUrl the path still answers, and says that there is no replica.
  expect((await (await browser()).admin.call('GET', `${path}/databases`)).status).toBe(503)
  const given = inject('testDatabase')
  // The replica is the test database itself, so the employee just written can be read there, and
  // the refusal at the end is not due to a missing row.
  const { admin, id } = await browser({
    replicaUrl:
      'host' in given
        ? `postgres://${given.user}@localhost/${given.database}?host=${encodeURIComponent(given.host)}`
        : given.connectionString,
  })
  expect((await admin.call('GET', `${path}/databases`)).body.databases).toMatchObject([{ read_only: true }])
  expect((await admin.call('GET', `${path}/tables/employees/rows`)).body.total).toBeGreaterThan(0)
  expect((await admin.call('DELETE', `${path}/tables/employees/rows/${id}`)).status).toBe(405)
})
