/*
 * Tries what a member of staff may write and read, mostly as a cashier whose rights are changed
 * between the tries. `openShop` gives him two live connections, `grant` sets his rights, `plant`
 * puts a record in place without asking for them, and `tryBoth` sends one change by relay and then
 * by push and tells which got through. Two tests work through tables, one of kinds and actions and
 * one of edited fields. The others deal with foreign branches, a whole working day, the names of
 * makers and the records that a device may fetch.
 */
import { expect, test } from 'vitest'
import { isToldByServer, KINDS, type Kind, kindNamed } from '../../../common/records/kinds'
import { acceptInvitation, type Caller, hire, newShop } from '../../accounts/testing'
import { writeRecords } from '../../records/write'
import { unique } from '../../testing'
import { catchUp, emptyCopy } from '../stream/testing'
import { pushingShop, type Sent, sale } from './testing'

/** A shop with a cashier who has no right at all, and a second device of his that hears what he relays. */
async function openShop() {
  const shop = await pushingShop()
  const { server, businessId, branchId, push, place } = shop
  const cashier = await hire(server, businessId, branchId, 'cashier')
  // A change of rights is addressed to the membership in the business, not to the person, so its
  // id is looked up first.
  const membership = (await shop.stored('business_users')).find(one => one.user_id === cashier.person.id)
  // The list sent here replaces the one before. The tests count on that: `grant()` without a right
  // takes back what was granted earlier.
  const grant = (...rights: string[]) => {
    const items = rights
      .map(right => right.split('.'))
      .map(([module, action]) => ({ module, action, is_granted: true }))
    return push([{ entity: 'user_permission', action: 'update', entity_id: membership?.id, data: { items } }])
  }
  // He starts without rights, before his devices connect.
  await grant()
  const address = await server.listen()
  const connect = (caller: Caller) =>
    catchUp(address, caller, { ...emptyCopy(), since: '2026-01-01T00:00:00' })
  // Both connections are his own. What `till` sends is looked for at `peer`.
  const [till, peer] = [await connect(cashier), await connect(cashier)]

  /** Relays keep their order, so a mark that everybody may send shows that the one before it was dropped. */
  const isRelayed = async ({ entity_id, local_id, data, ...change }: Sent) => {
    const type = 'relay_change'
    till.send({ type, ...change, entity_id: entity_id ?? local_id, data: { ...place, ...data } })
    // `held_bill` serves as the mark because no right is needed for it. It has to follow the
    // change at once, or a dropped change would leave the peer waiting.
    till.send({ type, entity: 'held_bill', action: 'update', entity_id: 1, data: place, relay_id: 'mark' })
    // If the mark comes first, the change was dropped. Otherwise the mark is still on its way and
    // has to be taken too, or the next call would read it as the answer to its own change.
    if ((await peer.next(type)).relay_id === 'mark') return false
    await peer.next(type)
    return true
  }
  /** Other refusals come after the right was asked, and are the matter of other tests. */
  const tryBoth = async (change: Sent) => {
    // The relay goes first, since a push that succeeds may change or delete the record that the
    // relay names.
    const relay = await isRelayed(change)
    const { errors } = await push([change], { by: cashier })
    // `push: true` means that no error spoke of a right or of a page of its own. It does not mean
    // that the change was stored.
    return {
      relay,
      push: !errors.some(({ error }) => /do not have the right|its own page/.test(String(error))),
    }
  }
  // Writes through `writeRecords` and not through a push, so no right is asked and states can be
  // set up that the cashier could not bring about. `fields` come last and can replace the branch
  // and the `local_id`.
  const plant = async (kind: Kind, fields: object = {}) => {
    const row = { kind, ...place, local_id: unique('planted'), ...fields }
    const [record] = await writeRecords(server.database, businessId, records => records.createAll([row]))
    return record
  }
  return { ...shop, cashier, grant, isRelayed, tryBoth, plant }
}

const ALL = ''
const NOBODY = null
/**
 * An entry is ALL, NOBODY or the name of the one right that the action needs.
 */
type Needs = [create: string | null, update: string | null, remove: string | null]
const OPEN: Needs = [ALL, ALL, ALL]
const SOLD: Needs = [ALL, ALL, NOBODY]
const RETURNED: Needs = [ALL, NOBODY, NOBODY]
const CLOSED: Needs = [NOBODY, NOBODY, NOBODY]
const STAFF: Needs = ['staff.add', 'staff.edit', 'staff.edit']

/**
 * Holds what is expected of kinds that do not follow the fallback in the test below. A right that
 * changes on the server has to be changed here as well.
 */
const NEEDS: Partial<Record<Kind, Needs>> = {
  users: STAFF,
  business_users: STAFF,
  user_permissions: ['staff.edit', 'staff.edit', 'staff.edit'],
  employees: STAFF,
  categories: [ALL, 'categories.edit', 'categories.delete'],
  suppliers: ['suppliers.add', 'suppliers.edit', 'suppliers.delete'],
  supplier_bills: [ALL, ALL, 'suppliers.view'],
  products: [ALL, 'products.edit', 'products.delete'],
  stock_movements: [ALL, 'pos.adjust_stock', 'products.delete'],
  sales: SOLD,
  sale_items: SOLD,
  refunds: RETURNED,
  refund_items: RETURNED,
  exchange_tokens: [ALL, ALL, NOBODY],
  cash_registers: SOLD,
  customers: [ALL, 'customers.edit', 'customers.delete'],
  customer_payments: [ALL, 'customers.edit_payment', 'customers.delete_payment'],
}
const PEOPLE = ['users', 'business_users', 'user_permissions']

test('every kind and action, with and without its right, by push and by relay', async () => {
  const { grant, tryBoth, plant, cashier } = await openShop()
  for (const [entity, { pushedAs }] of Object.entries(KINDS)) {
    const kind = entity as Kind // a key of the table
    // A kind without an entry counts as OPEN if it has `pushedAs` and as CLOSED if not. A new kind
    // is therefore tried at once, and fails here when its rights differ from that.
    const [create, update, remove] = NEEDS[kind] ?? (pushedAs ? OPEN : CLOSED)
    const isOfPeople = PEOPLE.includes(kind)
    // Some kinds, such as `pos_v3_printers`, are closed to whoever does not own the record. With
    // the cashier as owner in both fields, the outcome depends on the right alone.
    const own = { user_id: cashier.person.id, created_by: cashier.person.id }
    // For people no record is planted. Id 1 will do, because an error that does not speak of a
    // right counts as let through.
    const target = async () => (isOfPeople ? 1 : (await plant(kind, own))?.id)
    const data = { notes: 'changed', ...own, role: 'cashier', username: 'x', email: 'x@example.com' }
    // Setting `deleted_at` by an update is judged like a delete, so both take `remove`. Each case
    // that names a planted record has one to itself, as an earlier case may have deleted its own.
    const cases: [string | null, Sent][] = [
      [create, { entity, action: 'create', local_id: unique('new'), data }],
      [update, { entity, action: 'update', entity_id: await target(), data }],
      [remove, { entity, action: 'delete', entity_id: await target() }],
      [remove, { entity, action: 'update', entity_id: await target(), data: { deleted_at: '2026-01-01' } }],
    ]
    for (const [right, change] of cases) {
      // The first field of the data tells the two updates apart in a failure: `products update
      // notes` and `products update deleted_at`.
      const name = `${entity} ${change.action} ${Object.keys(change.data ?? {})[0]}`
      // A create is not expected at the peer here, nor is a kind that the server tells of itself,
      // whatever rights the sender has.
      const isTold = change.action !== 'create' && !isToldByServer(kind)
      // For an update of `products` this expects false twice, as it needs `products.edit`. For an
      // update of `supplier_bills`, which is open, the push is let through without a right.
      expect(await tryBoth(change), name).toEqual({
        push: right === ALL,
        relay: right === ALL && isTold,
      })
      // What NOBODY may do has no right that could be granted, so there is no second try.
      if (!right) continue
      await grant(right)
      // With the right granted the push is let through, but a change of people is still not
      // relayed.
      expect(await tryBoth(change), `${name} with ${right}`).toEqual({
        push: true,
        relay: !isOfPeople && isTold,
      })
      // Without this the next case would begin with the right of this one.
      await grant()
    }
  }
}, 120_000)

test('an edit is judged by the fields that it changes', async () => {
  const { grant, tryBoth, plant, isRelayed, cashier } = await openShop()
  const soap = { product_name: 'Soap', selling_price: 150 }
  const [own, photo] = [
    { ...soap, created_by: cashier.person.id },
    { product_images: ['https://example.lk/a.jpg'] },
  ]
  // `others` is spread last, so `numbered('8001', { supplier_id: 8 })` is the same account number
  // under another supplier than 7.
  const numbered = (account_number: string, others = {}) => ({
    account_details: { bank_name: 'NDB Bank', account_number, supplier_id: 7, ...others },
  })
  const teaCo = numbered('8001')
  const nimal = { customer_name: 'Nimal', phone: '0112345678' }
  // A case holds the stored fields, the edit, whether it is let through and the right granted for
  // it. Where the same edit stands twice, the second line names the right that opens it; a right
  // on a refused line is not enough. Fields sent with their stored value do not count: `{ ...soap,
  // barcode_sticker_count: 3 }` repeats the price of 150 and passes, while a price of 1 beside the
  // same count is refused.
  const cases: [Kind, stored: object, Sent['data'], isAllowed: boolean, right?: string][] = [
    ['products', soap, { need_to_purchase: 'need' }, true],
    ['products', soap, { allow_sale_out_of_stock: true }, false],
    ['products', soap, { allow_sale_out_of_stock: true }, true, 'pos.allow_sale_out_of_stock'],
    ['products', soap, { ...soap, barcode_sticker_count: 3, barcode_last_print_count: 2 }, true],
    ['products', soap, { selling_price: 1, barcode_sticker_count: 3 }, false],
    ['products', soap, { barcode: '4790001' }, true],
    ['products', { ...soap, barcode: '4790002' }, { barcode: '4790001' }, false],
    ['products', { ...soap, barcode: '4790002' }, { barcode: '4790001' }, true, 'products.edit'],
    ['products', own, { shopfront_published: true }, false],
    ['products', own, { meta_catalog_published: true }, false],
    ['products', soap, photo, false],
    ['products', own, photo, true],
    ['products', { ...own, ...photo }, { product_images: [] }, false],
    ['products', soap, { average_cost: 1 }, false],
    ['products', soap, { average_cost: 1 }, true, 'pos.adjust_stock'],
    ['products', soap, { deleted_at: '2026-01-01', is_active: false }, false, 'products.edit'],
    ['stock_movements', {}, { stock_remove_return_status: 'returned' }, true],
    ['stock_movements', {}, { supplier_id: 7, supplier_local_id: null, bill_id: 8 }, true],
    ['stock_movements', {}, { cost: 1 }, false],
    ['customers', { opening_balance: 900 }, { customer_name: 'Nimal', phone: '0771234567' }, true],
    ['customers', { opening_balance: 900 }, { opening_balance: 0 }, false],
    ['customers', nimal, { customer_name: 'Nimal', phone: '0771234567' }, true],
    ['customers', nimal, { customer_name: 'Kamal' }, false],
    ['customers', { customer_name: '0771234567', phone: '0771234567' }, { customer_name: 'Kamal' }, true],
    ['customers', nimal, { customer_name: 'Kamal' }, true, 'customers.edit'],
    ['customers', { ...nimal, phone: '0771234567' }, { phone: '0777654321' }, false],
    ['suppliers', { phone: '0771234567' }, { phone: '0777654321' }, false],
    ['bank_account_profiles', teaCo, { bank_id: 1, ...numbered('8001 ') }, true],
    ['bank_account_profiles', teaCo, numbered('999'), false],
    ['bank_account_profiles', teaCo, numbered('999'), true, 'suppliers.edit'],
    ['bank_account_profiles', teaCo, numbered('8001', { supplier_id: 8 }), false],
    ['bank_account_profiles', teaCo, { deleted_at: '2026-01-01' }, false],
    ['bank_account_profiles', numbered('8001', { supplier_id: null }), teaCo, true],
    ['employees', {}, { qr_code: `&${'A'.repeat(19)}` }, false],
    ['employees', {}, { qr_code: `&${'A'.repeat(19)}` }, true, 'staff.edit'],
    ['employees', {}, { is_cashier_admin: 1 }, false, 'staff.edit'],
    ['employees', { is_cashier_admin: 1 }, { is_cashier_admin: 0 }, false, 'staff.edit'],
    ['employees', { is_cashier_admin: 1 }, { is_cashier_admin: 1, position: 'Cook' }, true, 'staff.edit'],
  ]
  for (const [entity, stored, data, isAllowed, right] of cases) {
    await grant(...(right ? [right] : []))
    // An edit that is let through changes its record, so each case plants a new one.
    const change = { entity, action: 'update', entity_id: (await plant(entity, stored))?.id, data } as const
    // Relay and push have to judge alike. They differ just for kinds that the server tells of
    // itself.
    expect(await tryBoth(change), JSON.stringify(data)).toEqual({
      push: isAllowed,
      relay: isAllowed && !isToldByServer(kindNamed(entity)),
    })
  }

  // Creating a customer is open to everybody, but not with an opening balance of -50,000 in his
  // favour: that takes `customers.add`.
  const credited = { customer_name: 'Nimal', opening_balance: -50_000 }
  const customer = { entity: 'customer', action: 'create', local_id: 'credited', data: credited } as const
  for (const [right, isAllowed] of [
    [[], false],
    [['customers.add'], true],
  ] as const) {
    await grant(...right)
    expect((await tryBoth(customer)).push).toBe(isAllowed)
  }
  // `customers.add` is taken back, so the refusals below are those of a cashier without rights.
  await grant()

  // Registers and sales may be created by everybody, so it is the extra field that is refused: an
  // adjustment or a recall on a new register, or a bill that is voided from the start.
  const register = { register_number: 'REG-9', opening_balance: 10_000 }
  for (const [entity, data] of [
    ['cash_registers', { ...register, recall_cash_adjustment: -9000 }],
    ['cash_registers', { ...register, recalled_at: '2099-01-01T00:00:00.000Z' }],
    ['cash_registers', { ...register, count_changes: [{ adjustment: -9000 }] }],
    ['sales', { total_amount: 900, status: 'voided' }],
  ] as const)
    expect(await tryBoth({ entity, action: 'create', local_id: 'new', data })).toEqual({
      push: false,
      relay: false,
    })

  // No device knows the id of a bill that the server has not heard of.
  const ghost = { id: 990_000_001, total_amount: 1_000_000, status: 'completed' }
  expect(await isRelayed({ entity: 'sale', action: 'create', local_id: 'ghost', data: ghost })).toBe(false)

  // A bill that counts no more, or as a refund, is as good as deleted.
  const receipt = { refund_original_sale_id: 7, total_amount: -900 }
  // The last case starts from a bill that is stored as a refund receipt. Its reference and its
  // total of -900 come back unchanged and just the note is new, so it passes, while the same
  // reference on an ordinary bill is refused.
  for (const [data, isAllowed, stored] of [
    [{ status: 'voided' }, false],
    [{ refund_original_sale_id: 7 }, false],
    [{ refund_original_sale_number: '7' }, false],
    [{ is_refund: true, refund_original_sale_id: null }, true],
    [{ ...receipt, notes: 'Whole' }, true, receipt],
  ] as const) {
    // `stored` comes last, so the receipt's -900 takes the place of the 900.
    const bill = await plant('sales', { status: 'completed', total_amount: 900, ...stored })
    const change = { entity: 'sale', action: 'update', entity_id: bill?.id, data } as const
    expect((await tryBoth(change)).push, JSON.stringify(data)).toBe(isAllowed)
  }

  // Peers would lay these over the product that is there.
  const { id, local_id } = (await plant('products', soap)) ?? {}
  // The create names the existing soap in three ways: by `entity_id`, by its `local_id`, and by a
  // `server_id` in the data under a `local_id` that is new.
  for (const name of [{ entity_id: id }, { local_id }, { local_id: 'new', data: { server_id: id } }]) {
    const data = { selling_price: 1, ...name.data }
    expect(await isRelayed({ entity: 'product', action: 'create', ...name, data })).toBe(false)
  }
})

test("a customer is every branch's to correct, a cashier's key his in each; a supplier or a payment is not", async () => {
  const { owner, businessId: business_id, push, cashier, grant, isRelayed, plant } = await openShop()
  const harbour = await owner.call('POST', '/api/v1/branches/branches', {
    business_id,
    branch_name: 'Harbour',
  })
  // With both rights in hand, the supplier and the payment can be refused for their branch alone.
  await grant('suppliers.edit', 'customers.edit_payment')
  // The records lie in Harbour, where the cashier does not work, but carry his `user_id`, which
  // makes the custom button his own.
  const place = { branch_id: harbour.body.data.id, user_id: cashier.person.id }
  for (const [entity, isAllowed] of [
    ['customers', true],
    ['pos_v3_custom_buttons', true],
    ['suppliers', false],
    ['customer_payments', false],
  ] as const) {
    const record = await plant(entity, place)
    const change = { entity, action: 'update', entity_id: record?.id, data: { phone: '1' } } as const
    // One expectation covers both ways, so a change that is relayed but not stored, or the
    // reverse, fails.
    const both = [await isRelayed(change), (await push([change], { by: cashier })).success]
    expect(both, entity).toEqual([isAllowed, isAllowed])
  }
})

test('who works in one branch learns and takes back nothing of another by its ids', async () => {
  const { server, owner, businessId: business_id, push, stored, addProduct } = await pushingShop()
  const answer = await owner.call('POST', '/api/v1/branches/branches', {
    business_id,
    branch_name: 'Harbour',
  })
  const place = { business_id, branch_id: answer.body.data.id }
  const by = await hire(server, business_id, place.branch_id, 'cashier')
  const product_id = await addProduct({ initial_stock: 37 })
  const bill = sale(product_id, 2)
  await push([bill])
  const [line] = await stored('sale_items')
  // Sends as the cashier of Harbour, with his own branch as the place of the record. What is
  // foreign is just the product, bill or line that the data names.
  const pushThere = (entity: string, data: object) =>
    push([{ entity, action: 'create', local_id: unique('there'), data: { ...place, ...data } }], { by })

  // Quantity and note fit the initial stock of 37, as a lucky guess would. The refusal must not
  // give away the name of the product either.
  const opening = { product_id, movement_type: 'in', quantity: 37, notes: 'Initial stock entry' }
  const guessed = await pushThere('stock_movement', opening)
  expect(guessed.errors).toMatchObject([{ error: expect.stringContaining('product of another branch') }])
  expect(JSON.stringify(guessed)).not.toContain('Soap')

  const products = [{ sale_item_id: line?.id, quantity: 2, line_total: 300 }]
  // The bill of the other branch is named once by the server's id and once by its local id, as
  // each could lead to it.
  for (const named of [{ sale_id: line?.sale_id }, { local_sale_id: bill.local_id }])
    await pushThere('exchange_token', { token_id: unique('EXCH'), amount: 300, products, ...named })
  // The `local_id` is that of the known bill, now with Harbour as its place and a total of 1. The
  // conflict says that another branch has it, but not that it comes to Rs. 300.
  const again = { ...bill, data: { ...bill.data, ...place, total_amount: 1 } }
  const known = await push([again], { by })
  expect(known.conflicts).toMatchObject([{ message: expect.stringContaining('Another branch') }])
  expect(JSON.stringify(known)).not.toContain('Rs. 300')
  // The refund itself is stored and gets an id, although it names a foreign bill. That id is
  // needed for the item below.
  const refund = await pushThere('refund', { amount: 0, sale_id: line?.sale_id })
  const [refund_id] = Object.values(refund.new_ids)
  const own = await push([
    { entity: 'refund', action: 'create', local_id: unique('own'), data: { amount: 0 } },
  ])
  const item = { sale_item_id: line?.id, quantity: 2, line_total: 0 }
  // The same foreign line is tried under two refunds. Under the one from Harbour the line cannot
  // be resolved; under the one pushed without `by`, the refund is what is not found.
  for (const [id, error] of [
    [refund_id, 'Could not resolve sale_item_id'],
    [Object.values(own.new_ids)[0], expect.stringContaining('not found')],
  ])
    expect((await pushThere('refund_item', { ...item, refund_id: id })).errors).toMatchObject([{ error }])
  // Both tokens were stored, but neither is tied to the bill nor has `paid_by`.
  expect((await stored('exchange_tokens')).map(({ sale_id, paid_by }) => [sale_id, paid_by])).toEqual([
    [null, undefined],
    [null, undefined],
  ])
  // Compared with the line as it was read after the sale: no token or refund item has left a mark
  // on it.
  expect(await stored('sale_items')).toEqual([line])
})

test('who helps out from a shop of his own works in the branch that he was invited to, also where he names none', async () => {
  const { server, owner, businessId: business_id, branchId, stored } = await pushingShop()
  // The guest owns another business, so he has a place in two of them once he has accepted.
  const { owner: guest } = await newShop(server)
  const path = `/api/v1/branches/branches/${branchId}/access/invite`
  await owner.call('POST', path, { query: guest.person.username, role: 'staff' })
  await acceptInvitation(guest, branchId)
  // The data names the business but no `branch_id`. The server has to fill in the branch of his
  // invitation.
  const change = {
    entity: 'expense',
    action: 'create',
    local_id: unique('tea'),
    data: { business_id, amount: 9 },
  }
  const { body } = await guest.call('POST', '/api/v1/sync/push', { changes: [change] })
  expect(body.errors).toEqual([])
  expect(await stored('expenses')).toMatchObject([{ branch_id: branchId }])
})

test('a cashier without any right sells, refunds and closes; he edits no products in bulk', async () => {
  const { push, cashier, addProduct, stored, place } = await openShop()
  const soap = await addProduct()
  const bill = sale(soap, 2)
  const line = `${bill.local_id}-item-0`
  const create = (entity: string, local_id: string, data: Sent['data']): Sent => ({
    entity,
    action: 'create',
    local_id,
    data,
  })
  const update = (entity: string, local_id: Sent['local_id'], data: Sent['data']): Sent => ({
    entity,
    action: 'update',
    local_id,
    data,
  })
  // The order matters, as later changes name earlier ones by local id: the edit of the bill needs
  // 'nimal', the refund item needs 'back', and the drawer is closed after it was opened. Sent as
  // one push, the day also shows that these references work before the till has heard an id.
  const day = [
    create('cash_register', 'drawer', { register_number: 'R1', opened_at: '2026-01-01T08:00:00.000Z' }),
    create('product', 'tea', { product_name: 'Tea', selling_price: 50, initial_stock: 5 }),
    create('customer', 'nimal', { customer_name: 'Nimal' }),
    create('stock_movement', 'found', { product_id: soap, movement_type: 'in', quantity: 1 }),
    create('held_bill', 'held', { cart: [] }),
    { entity: 'held_bill', action: 'delete', local_id: 'held' } as const,
    bill,
    update('sales', bill.local_id, { customer_local_id: 'nimal', total_amount: 280 }),
    update('customer', 'nimal', { customer_name: 'Nimal Perera', phone: '0771234567' }),
    create('customer_payment', 'paid', { customer_local_id: 'nimal', amount: 100 }),
    create('refund', 'back', { local_sale_id: bill.local_id, amount: 150 }),
    create('refund_item', 'back-0', { local_refund_id: 'back', local_sale_item_id: line, quantity: 1 }),
    update('sale_item', line, { is_refund: false }),
    create('exchange_token', 'token', { token_id: 'T1', local_sale_id: bill.local_id }),
    update('exchange_token', 'token', { status: 'completed', new_bill_number: 'B2' }),
    create('expense', 'lunch', { amount: 300 }),
    update('cash_register', 'drawer', { status: 'closed', closed_at: '2026-01-01T18:00:00.000Z' }),
  ]
  expect((await push(day, { by: cashier })).errors).toEqual([])

  const changes = [
    { entity: 'product', action: 'update', entity_id: soap, data: { ...place, brand: 'Mine' } },
  ]
  const answer = await cashier.call('POST', '/api/v1/products/bulk-edit', { batch_id: 'one', changes })
  // The bulk edit is refused as a whole by its status, where a push would list an error for the
  // change.
  expect(answer.status).toBe(403)
  expect((await stored('products'))[0]?.brand).toBeUndefined()
})

test("what somebody books in a colleague's name says who sent it, an edit does not change that, and a stranger has made nothing", async () => {
  const { push, cashier, owner, stored, addProduct, server } = await openShop()
  const soap = await addProduct()
  const [own, other] = [{ created_by: cashier.person.id }, { created_by: owner.person.id }]
  // The bill names the owner as its maker and also claims that he sent it. The second claim must
  // not hold, as the cashier sends it.
  const bill = sale(soap, 1, { ...other, sent_by: owner.person.id })
  const expense = {
    entity: 'expense',
    action: 'create',
    local_id: 'lunch',
    data: { amount: 300, ...other },
  } as const
  const payment = { amount: 300, created_by_name: 'Kamala' }
  // Two payments claim the name Kamala, one under the cashier's id and one under the owner's.
  const paid = [own, other].map(
    (maker): Sent => ({
      ...{ entity: 'customer_payment', action: 'create', local_id: unique('paid') },
      data: { ...payment, ...maker },
    }),
  )
  await push([sale(soap, 1, own), bill, expense, ...paid], { by: cashier })
  // The edit brings the name Kamala once more, so the check below covers creating and editing.
  await push([{ ...paid[0], action: 'update', data: payment } as Sent], { by: cashier })
  const { username } = cashier.person
  // The name follows from the ids and not from the text that was sent. The cashier's own payment
  // bears his username; the other bears a name that does not start with Kamala, followed by who
  // sent it.
  expect(await stored('customer_payments')).toMatchObject([
    { created_by_name: username },
    { created_by_name: expect.stringMatching(`^(?!Kamala).+, sent by ${username}$`) },
  ])
  // The edit tries to turn the two around, with the cashier as maker and the owner as sender. Just
  // the note may arrive.
  const edit = { created_by: cashier.person.id, sent_by: owner.person.id, notes: 'later' }
  await push([{ ...bill, action: 'update', data: edit }], { by: cashier })
  const named = { ...other, sent_by: cashier.person.id }
  expect(await stored('sales')).toMatchObject([own, { ...named, notes: 'later' }])
  // `sent_by` is kept where sender and maker differ, so the cashier's own bill has none.
  expect((await stored('sales'))[0]).not.toHaveProperty('sent_by')
  expect(await stored('expenses')).toMatchObject([named])

  const stranger = (await newShop(server)).owner.person.id
  // An id from another business and a text that is no id are treated alike: the expense is booked
  // under the cashier who sent it.
  for (const created_by of [stranger, 'somebody'])
    await push([{ ...expense, local_id: unique('lunch'), data: { amount: 1, created_by } }], { by: cashier })
  // The first expense is 'lunch' from above, so the two new ones begin after it.
  expect((await stored('expenses')).slice(1)).toMatchObject([own, own])
})

test('a device gets the true records of its own branches, with what a change may have moved', async () => {
  const { push, cashier, owner, addProduct, businessId: business_id, server } = await openShop()
  const bill = sale(await addProduct(), 2)
  await push([bill])
  const harbour = await owner.call('POST', '/api/v1/branches/branches', {
    business_id,
    branch_name: 'Harbour',
  })
  const branch_id = harbour.body.data.id
  // This product belongs to Harbour. The cashier asks for it by its id and must not get it.
  const elsewhere = await addProduct({ branch_id })
  // Every branch hears what a customer has paid.
  const payment = { type: 'Income', date: '2026-01-02', status: 'Completed', amount: 50, customer_id: 7 }
  await push([
    {
      entity: 'transaction',
      action: 'create',
      local_id: 'paid',
      data: { ...payment, branch_id, to_account_local_id: 'safe' },
    },
  ])
  const records = [
    { kind: 'sales', id: null, local_id: bill.local_id },
    { kind: 'products', id: elsewhere, local_id: null },
    { kind: 'transactions', id: null, local_id: 'paid' },
  ]
  const ask = (by: Caller) => by.call('POST', '/api/v1/sync/records', { business_id, records })
  // An array must match in length too, so four rows prove that the product of Harbour was left
  // out. The bill brings its line and the soap along, whose stock of 8 is what remains after the 2
  // sold.
  expect((await ask(cashier)).body.rows).toMatchObject([
    { entity: 'sales' },
    { entity: 'transactions' },
    { entity: 'sale_items' },
    { entity: 'products', data: { stock: 8 } },
  ])
  // The owner of another business is turned away altogether, not answered with an empty list.
  expect((await ask((await newShop(server)).owner)).status).toBe(403)
})

test.each([
  ['pos_v3_custom_buttons', 'user_id'],
  ['pos_v3_printers', 'created_by'],
] as const)("a cashier writes his own %s, and nobody else's", async (entity, owner_id) => {
  const { server, businessId, branchId, owner, push, stored } = await pushingShop()
  const by = await hire(server, businessId, branchId, 'cashier')
  // The field that tells whose record it is differs by kind, so both owners are built with the
  // name from the table.
  const [his, owners] = [{ [owner_id]: by.person.id }, { [owner_id]: owner.person.id }]
  const key = (action: Sent['action'], local_id: string, data: Sent['data']) => [
    { entity, action, local_id, data },
  ]
  await push(key('create', 'owners', { value: '10%', ...owners }))
  // The tries run in order and build on each other: 'his' has to be created before it is edited,
  // and 'owners' was stored beforehand.
  const tries = [
    [key('create', 'his', { value: '5%', ...his }), true],
    [key('update', 'his', { value: '6%' }), true],
    // Taken, and of no effect: no edit changes who made a record.
    [key('update', 'his', owners), owner_id === 'created_by'],
    [key('create', 'planted', { value: '100%', ...owners }), false],
    [key('update', 'owners', { value: '100%', ...his }), false],
    [key('delete', 'owners', {}), false],
  ] as const
  for (const [changes, isTaken] of tries) expect((await push(changes, { by })).success).toBe(isTaken)
  // Two records remain, so 'planted' was not stored and 'owners' not deleted. Both still have
  // their first owner, and the value of 6% comes from the one edit that was allowed to count.
  expect(await stored(entity)).toMatchObject([
    { value: '10%', ...owners },
    { value: '6%', ...his },
  ])
})
