/*
 * Sends changes to a test server the way devices do and checks the errors and ids that come back,
 * and mostly also the records that are stored afterwards. Each test makes its own shop with
 * pushingShop, so the numbers of stored records it expects count only its own work. A create
 * carries a local_id that its sender chose, and the answer's new_ids maps it to the server's id,
 * which later changes use as entity_id; creates therefore have to be pushed and answered first.
 * Changes in one push stand in the order in which they are meant to count. Pushes with a "by" come
 * from another person than the default one, which is how the staff, device and branch rules are
 * tried.
 */
import { expect, test } from 'vitest'
import type { Kind } from '../../../common/records/kinds'
import { sealCard } from '../../../common/staff/cardCodes'
import { blockDevice } from '../../accounts/devices'
import { acceptInvitation, hire, newShop } from '../../accounts/testing'
import { unique } from '../../testing'
import { pushingShop, type Sent } from './testing'

type Data = Record<string, unknown>

/** A record, the changes that reach the server one after the other, and what is stored in the end. */
const lateChanges: [string, string, Kind, Data, Data[], Data][] = [
  [
    'a bill has one total, whatever its device calls it',
    'sale',
    'sales',
    { sale_number: '7', total: 7500, items: [] },
    [{ grand_total: 8000 }],
    { total_amount: 8000 },
  ],
  [
    'a register is closed once, and what was paid out before still counts',
    'cash_register',
    'cash_registers',
    { register_number: 'REG-7', opened_at: '2026-01-02T03:04:05.000Z', status: 'open' },
    [
      { cash_outs: [{ local_id: 'a', amount: 5 }], expected_balance: 95 },
      { status: 'closed', closed_at: '2026-01-02T13:00:00.000Z', closing_cash: 90 },
      { status: 'closed', closed_at: '2026-01-02T13:05:00.000Z', closing_cash: 80 },
      { cash_outs: [{ local_id: 'b', amount: 7 }], expected_balance: 1 },
    ],
    { closing_cash: 90, expected_balance: 88, cash_outs: [{ local_id: 'a' }, { local_id: 'b' }] },
  ],
  [
    'an exchange token is spent by a bill, not by what a device says',
    'exchange_token',
    'exchange_tokens',
    { token_id: 'T1', status: 'pending', amount: 100 },
    [
      { status: 'completed', new_bill_number: 'AAA' },
      { status: 'cancelled' },
      { token_id: 'T2', spent_on: 'another' },
    ],
    { token_id: 'T1', status: 'pending' },
  ],
  [
    'an open drawer stays with whoever opened it',
    'cash_register',
    'cash_registers',
    { register_number: 'REG-7', opened_at: '2026-01-02T03:04:05.000Z', cashier_id: 7 },
    [{ cashier_id: 8, cashier_name: 'The owner', employee_id: 9, notes: 'Late' }],
    { cashier_id: 7, notes: 'Late' },
  ],
  [
    'money that a customer paid is taken off what he owes, by its newest amount',
    'customer',
    'customers',
    { customer_name: 'Nimal', opening_balance: 50 },
    [{ current_balance: 1000 }, { opening_balance: 80 }],
    { current_balance: 80 },
  ],
  [
    'an employee keeps his first valid code, and his PIN is never stored',
    'employees',
    'employees',
    { name: 'Asha', pos_cashier_pin: '1234' },
    [{ qr_code: 'no code' }, { qr_code: `&${'A'.repeat(19)}` }, { qr_code: `&${'B'.repeat(19)}` }],
    { ...sealCard(`&${'A'.repeat(19)}`), pos_cashier_pin_hash: expect.stringMatching(/^\$2/) },
  ],
]

// Each row runs the same way: create the record, push all its edits in one go, compare, then push
// the same edits again. In the register row the first edit sets expected_balance to 95, the second
// closing is passed over so closing_cash stays 90, and the late cash-out of 7 gives 95 - 7 = 88,
// while the balance of 1 that its device sent is not taken.
test.each(lateChanges)('%s', async (_name, entity, kind, created, changes, expected) => {
  const { push, stored } = await pushingShop()
  const local_id = unique(entity)
  const { new_ids, errors } = await push([{ entity, action: 'create', local_id, data: created }])
  expect(errors).toEqual([])
  // The times start a second in the past and rise by at least a millisecond per edit, so the list
  // order is also the order of the clocks and no edit lies in the future. Rows in which the newest
  // value wins, such as the balance of 80 after 1000, depend on that.
  const edits = changes.map(
    (data, index): Sent => ({
      entity,
      action: 'update',
      entity_id: new_ids[local_id],
      client_timestamp: new Date(Date.now() - 1000 + index).toISOString(),
      data,
    }),
  )
  // An edit that a rule overrides is still no error: the second closing of a register or the
  // made-up token status is accepted and simply leaves the record as it was.
  expect((await push(edits)).errors).toEqual([])
  const [record] = await stored(kind)
  // Only the named fields are compared, but a list inside them must match in length, so the
  // register must end with exactly the two cash-outs a and b.
  expect(record).toMatchObject(expected)
  expect(record).not.toHaveProperty('pos_cashier_pin')
  // A device that got no answer sends the same changes again, so a repeat must neither fail nor
  // count twice. If the cash-out of 7 were taken off once more, the register would show 81 instead
  // of 88, and the next comparison would fail.
  expect((await push(edits)).errors).toEqual([])
  expect(await stored(kind)).toEqual([record])
})

// Payments are tied together by their shared ledger_batch_id, and one bad member refuses the whole
// batch.
test('a batch of the ledger is stored whole or not at all', async () => {
  const { push, stored } = await pushingShop()
  const payment = (data: Data): Sent => ({
    entity: 'transaction',
    action: 'create',
    local_id: unique('transaction'),
    ledger_batch_id: 'rent',
    data,
  })
  const rent = { type: 'Expense', date: '2026-01-02', status: 'Pending', from_account_local_id: 'cash' }
  const good = payment({ ...rent, amount: 500 })
  // Two errors for one bad payment: the good one is refused along with the empty one, and the
  // sender hears about both.
  expect((await push([good, payment({})])).errors).toHaveLength(2)
  expect(await stored('transactions')).toEqual([])
  // The good payment goes again under its old local_id. The refused attempt must not have marked
  // that id as done, or this push would not count two applied changes.
  expect((await push([good, payment({ ...rent, amount: 300 })])).applied_count).toBe(2)
})

test.each(['account', 'payment-method'])(
  'what a branch begins with (%s) is not taken before there is one',
  async name => {
    const { push, place } = await pushingShop()
    // The two creates differ only in the branch number inside their local_id, so that number alone
    // decides which one is refused.
    const create = (branchId: number): Sent => {
      const entity = name === 'account' ? 'account' : 'pos_v3_payment_methods'
      return { entity, action: 'create', local_id: `${name}-${branchId}-cash`, data: { method_code: 'cash' } }
    }
    const { errors } = await push([create(place.branch_id), create(place.branch_id + 1)])
    // The list must match in length too, so exactly one error is allowed and the create for the
    // existing branch has to pass.
    expect(errors).toMatchObject([{ local_id: `${name}-${place.branch_id + 1}-cash` }])
  },
)

test('a held bill is closed for good, whoever changes it later', async () => {
  const { push, stored, server, businessId } = await pushingShop()
  const bill: Sent = { entity: 'held_bill', action: 'create', local_id: unique('held'), data: { total: 5 } }
  const { new_ids } = await push([bill])
  const change = { entity: 'held_bill', entity_id: new_ids[bill.local_id ?? ''] }
  // The delete brings data along, and this data is still written: the total goes from 5 to 6 and
  // the status becomes retrieved. The late update and the repeated create that follow it must
  // neither reopen the bill nor bring back the total of 5.
  const close: Sent = { ...change, action: 'delete', data: { status: 'retrieved', total: 6 } }
  const late: Sent[] = [close, { ...change, action: 'update', data: { status: 'held' } }, bill]
  expect((await push(late)).errors).toEqual([])
  expect(await stored('held_bills')).toEqual([])
  // The closed bill no longer appears in what stored returns, yet its row remains, so the table is
  // read directly to see its final data.
  const [row] = await server.database.query('select data from held_bills where business_id = $1', [
    businessId,
  ])
  expect(row).toMatchObject({ data: { status: 'retrieved', total: 6 } })
})

test.each<[string, Kind, Data]>([
  ['category', 'categories', { category_name: ' Food' }],
  ['pos_v3_payment_methods', 'pos_v3_payment_methods', { method_code: 'Lanka_QR' }],
  ['cash_register', 'cash_registers', { register_number: 'REG-9' }],
  ['timecards', 'timecards', { employee_id: 7, work_date: '2026-01-02', clock_in: '2026-01-02 08:00' }],
])('two devices that make the same %s get one record', async (entity, kind, data) => {
  const { push, stored } = await pushingShop()
  const make = (): Sent => ({ entity, action: 'create', local_id: unique(entity), data })
  // Same data under two different local_ids, as when two devices make the record without knowing
  // of each other.
  const [one, other] = [make(), make()]
  const { new_ids } = await push([one, other])
  expect(new_ids[one.local_id ?? '']).toBe(new_ids[other.local_id ?? ''])
  // The edit names the record only by the second device's local_id. It reaches the shared record
  // only if that id was remembered as well, and not just the id of the create that came first.
  const edit: Sent = { entity, action: 'update', local_id: other.local_id, data: { notes: 'found' } }
  expect((await push([other, edit])).success).toBe(true)
  expect(await stored(kind)).toMatchObject([{ notes: 'found' }])
})

test('staff: a new member can work, and nobody raises himself', async () => {
  const { push, server, businessId, branchId, stored } = await pushingShop()
  const name = unique('kamal')
  const user: Sent = {
    entity: 'user',
    action: 'create',
    local_id: name,
    data: { username: name, email: `${name}@example.com`, password: 'kamal-secret' },
  }
  const { new_ids } = await push([user])
  const place: Sent = {
    entity: 'business_user',
    action: 'create',
    local_id: `${name}-place`,
    data: { user_id: new_ids[name], role: 'Manager' },
  }
  expect((await push([place])).errors).toEqual([])
  // A new local_id makes this a second create rather than a repeat of the first, so it runs into
  // the username that is already in use.
  expect((await push([{ ...user, local_id: 'again' }])).errors).toMatchObject([
    { error: 'This username is already used. Please change it before saving.' },
  ])

  const manager = await hire(server, businessId, branchId, 'manager')
  // Read after both the new member and the manager have joined; any earlier, idOf would find no
  // membership for them and the changes below would carry no entity_id.
  const members = await stored('business_users')
  const idOf = (userId: number) => members.find(member => member.user_id === userId)?.id
  const own = idOf(manager.person.id)
  const answer = await push(
    [
      { entity: 'business_user', action: 'update', entity_id: own, data: { role: 'admin' } },
      { entity: 'business_user', action: 'update', entity_id: members[0]?.id, data: { is_active: false } },
      {
        entity: 'user_permission',
        action: 'update',
        entity_id: own,
        data: { _replace_set: true, items: [] },
      },
      {
        entity: 'user_permission',
        action: 'update',
        entity_id: idOf(new_ids[name] as number),
        data: { _replace_set: true, items: [{ module: 'pos', action: 'view', is_granted: true }] },
      },
    ],
    { by: manager },
  )
  // Changes are judged one by one. The manager's own role, the first member's is_active and the
  // manager's own permissions are refused, while the change to the new member's permissions in the
  // same push goes through.
  expect(answer.errors).toHaveLength(3)
  // A record of user_permissions has the id of the membership it belongs to, which is why idOf
  // serves here as well.
  const grants = (await stored('user_permissions')).find(({ id }) => id === idOf(new_ids[name] as number))
  expect(grants?.items).toContainEqual({ module: 'pos', action: 'view', is_granted: true })
  expect(grants?.items).not.toContainEqual({ module: 'pos', action: 'refund', is_granted: true })
})

test('staff who may manage staff get nothing by it that they do not have', async () => {
  const boss = `${unique('boss')}@example.com`
  const { push, server, owner, businessId, branchId, stored } = await pushingShop({
    platformOwnerEmail: boss,
  })
  const form = { business_id: businessId, branch_name: 'Harbour' }
  const harbour = (await owner.call('POST', '/api/v1/branches/branches', form)).body.data.id
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const manager = await hire(server, businessId, branchId, 'manager')
  const membershipOf = async (userId?: number) =>
    (await stored('business_users')).find(({ user_id }) => user_id === userId)?.id
  const rights = ['add', 'edit'].map(action => ({ module: 'staff', action, is_granted: true }))
  const entity_id = await membershipOf(cashier.person.id)
  // From here on the cashier may add and edit staff, and this is the measure for everything he
  // hands out below.
  await push([{ entity: 'user_permission', action: 'update', entity_id, data: { items: rights } }])

  const name = unique('ruwan')
  const account = { username: name, email: `${name}@example.com`, password: 'ruwan-secret' }
  const { new_ids } = await push([{ entity: 'user', action: 'create', local_id: name, data: account }])
  const place = { entity: 'business_user', action: 'create', local_id: `${name}-place` } as const
  const user_id = new_ids[name]
  // The control character makes this address differ, as text, from the one the server was set up
  // with as the platform owner's. The create has to be refused all the same.
  const disguised = { ...account, username: `${name}2`, email: boss.replace('@', '\u0001@') }
  const refused: Sent[] = [
    {
      entity: 'business_user',
      action: 'update',
      entity_id,
      data: { permissions: { branch_ids: [harbour] } },
    },
    { entity: 'user', action: 'update', entity_id: manager.person.id, data: { password: 'known to me' } },
    { ...place, data: { user_id, role: 'manager' } },
    { ...place, data: { user_id, role: 'cashier', branch_id: harbour } },
    { entity: 'user', action: 'create', local_id: `${name}2`, data: disguised },
  ]
  // Pushed one at a time, so that each change has to earn its own refusal. In turn they try
  // another branch for himself, a manager's password, a higher role, a place in another branch,
  // and the platform owner's address.
  for (const change of refused) expect((await push([change], { by: cashier })).errors).toHaveLength(1)

  // The same local_id as in the two refused places, now with his own role and no other branch: a
  // refusal does not use up the id.
  expect((await push([{ ...place, data: { user_id, role: 'cashier' } }], { by: cashier })).errors).toEqual([])
  const grants = (await stored('user_permissions')).at(-1)
  // Makes sure that the last record really is the new member's before its items are compared.
  expect(grants?.business_user_id).toBe(await membershipOf(user_id))
  // Everybody has the last one.
  const view = { module: 'cash_registry', action: 'view_sales_summary', is_granted: true }
  // The whole list is compared, order included: the new cashier gets the two staff rights of the
  // one who took him on and the one that everybody has, and nothing more.
  expect(grants?.items).toEqual([...rights, view])
})

test('a device that is blocked in one business sends nothing there from another one', async () => {
  const { push, server, owner, businessId, place } = await pushingShop()
  const { owner: helper } = await newShop(server)
  const address = `/api/v1/branches/branches/${place.branch_id}/access/invite`
  await owner.call('POST', address, { query: helper.person.email })
  await acceptInvitation(helper, place.branch_id)
  const customer = (): Sent => ({
    entity: 'customer',
    action: 'create',
    local_id: unique('customer'),
    data: { customer_name: 'Nimal' },
  })
  // Must succeed before the block, or the refusal after it would prove nothing about the device.
  expect((await push([customer()], { by: helper })).errors).toEqual([])
  const block = { businessId, personId: helper.person.id, deviceId: 'till-1' }
  await blockDevice(server.database, { ...block, deviceLabel: null, blockedBy: owner.person.id })
  expect((await push([customer()], { by: helper })).errors).toHaveLength(1)
  // The bulk edit has its own route and gets the device from the body. The message is compared,
  // not just the failure, because product 1 is not created by this test and could be refused for
  // other reasons.
  const { body } = await helper.call('POST', '/api/v1/products/bulk-edit', {
    batch_id: 'one',
    origin_device_id: 'till-1',
    changes: [{ entity: 'product', action: 'update', entity_id: 1, data: { ...place, brand: 'Lux' } }],
  })
  expect(body.detail).toMatch(/^This device is blocked there/)
})

test('a record of one branch moves no money of another', async () => {
  const { push, server, owner, businessId, branchId, stored } = await pushingShop()
  const form = { business_id: businessId, branch_name: 'Harbour' }
  const branch_id = (await owner.call('POST', '/api/v1/branches/branches', form)).body.data.id
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const create = (entity: string, data: Data): Sent => ({
    entity,
    action: 'create',
    local_id: `${entity}-1`,
    data,
  })
  // All three are made without the cashier; the account and the salary payment belong to the new
  // branch, where he was not hired.
  const { new_ids } = await push([
    create('account', { branch_id, opening_balance: 1000 }),
    create('salary_payment', { branch_id, amount: 10 }),
    create('customer', { customer_name: 'Nimal' }),
  ])
  const paid = { type: 'Income', status: 'Completed', amount: 700, customer_id: new_ids['customer-1'] }
  const expense = create('expense', { amount: 1, salary_payment_ref: new_ids['salary_payment-1'] })
  const answer = await push(
    [
      create('transaction', { ...paid, date: '2026-01-02', to_account_id: new_ids['account-1'] }),
      expense,
      { ...expense, action: 'delete', data: {} },
    ],
    { by: cashier },
  )
  // The cashier's changes are accepted as records of his own branch, and only their effect
  // elsewhere is withheld: the account stays at 1000 instead of rising to 1700, and deleting the
  // expense leaves the salary payment it refers to in place.
  expect(answer.errors).toEqual([])
  expect(await stored('accounts')).toMatchObject([{ current_balance: 1000 }])
  expect(await stored('salary_payments')).toHaveLength(1)
})

test.each(['before', 'after'])('opening stock finds its bill and supplier that come %s it', async order => {
  const { push, stored, addProduct } = await pushingShop()
  // The product names its supplier and bill by local_id only. When it comes first, neither exists
  // yet, and the stock movement has to be completed once they arrive.
  const addGoods = () => addProduct({ supplier_local_id: 's', supplier_bill_local_id: 'b' })
  if (order === 'after') await addGoods()
  const { new_ids } = await push([
    { entity: 'suppliers', action: 'create', local_id: 's', data: { supplier_name: 'Silva' } },
    { entity: 'supplier_bills', action: 'create', local_id: 'b', data: { supplier_local_id: 's' } },
  ])
  if (order === 'before') await addGoods()
  expect(await stored('stock_movements')).toMatchObject([{ supplier_id: new_ids.s, bill_id: new_ids.b }])
})

test('a record that was moved while it waited stays where it was moved to', async () => {
  const { push, stored } = await pushingShop()
  const supplier = (local_id: string) =>
    ({ entity: 'supplier', action: 'create', local_id, data: { supplier_name: local_id } }) as const
  // Where each bill is moved to: a supplier that exists, one that comes later, and none at all.
  const links = [{ supplier_local_id: 'known' }, { supplier_local_id: 'later' }, { supplier_local_id: null }]
  await push([supplier('known')])
  for (const [index, link] of links.entries()) {
    const bill = { entity: 'supplier_bill', local_id: `bill-${index}` }
    // No supplier has this local_id yet, so the bill waits for it until the next push moves it
    // elsewhere.
    await push([{ ...bill, action: 'create', data: { supplier_local_id: 'wrong' } }])
    await push([{ ...bill, action: 'update', data: { supplier_id: null, ...link } }])
  }
  await push([supplier('later')])
  // The supplier the bills first waited for arrives last. If a move left the old wait in place,
  // this push would pull the bills over to it, and even the one with no supplier would get one.
  await push([supplier('wrong')])
  const [known, later] = await stored('suppliers')
  expect((await stored('supplier_bills')).map(bill => bill.supplier_id)).toEqual([known?.id, later?.id, null])
})
