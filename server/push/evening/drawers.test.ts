import { expect, test } from 'vitest'
import { type Caller, hire } from '../../accounts/testing'
import { isUnpaidOrder } from '../../records/effects/intoDrawers'
import { pushingShop, type Sent, sale } from '../../sync/push/testing'
import { eveningNotices } from './eveningNotices'

const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString()

async function shopWithDrawer() {
  const shop = await pushingShop()
  const { server, businessId, branchId } = shop
  const by = await hire(server, businessId, branchId, 'cashier')
  const pushBy = (sender: Caller, ...changes: Sent[]) => shop.push(changes, { by: sender })
  const push = (...changes: Sent[]) => pushBy(by, ...changes)
  const drawer = (action: 'create' | 'update', number: string, data: object): Sent => ({
    ...{ entity: 'cash_register', action, local_id: number, data: { ...data } },
  })
  const open = (number: string, data = {}) =>
    push(
      drawer('create', number, {
        ...{ register_number: number, opened_at: inHours(-2), opening_balance: 1000, ...data },
      }),
    )
  const change = (number: string, data: object) => push(drawer('update', number, data))
  const close = (number = 'REG-1', data = {}) =>
    change(number, {
      ...{ status: 'closed', closed_at: inHours(0), closing_cash: 1000, close_postings: {} },
      ...data,
    })
  /** Its cash goes into a pocket. */
  const sell = (sale_number: string, data = {}) => {
    const items = [{ product_name: 'TV', quantity: 1, unit_price: 85_000, line_total: 85_000 }]
    const paid = { total_amount: 85_000, payment_method: 'cash', cash_register_id: 'REG-1' }
    return push(sale(0, 1, { sale_number, ...paid, created_at: inHours(-0.5), items, ...data }))
  }
  /** Counted with all that it should hold. */
  const closeWithTakings = async (data = {}) => {
    await sell('A1')
    await close('REG-1', { closing_cash: 86_000, ...data })
  }
  /** Tills say when. */
  const edit = async (sale_number: string, total_amount: number, hours?: number) => {
    const bill = (await shop.stored('sales')).find(one => one.sale_number === sale_number)
    const client_timestamp = inHours(hours ?? 0)
    const told = hours !== undefined && { original_bill_data: { edited_at: client_timestamp } }
    const data = { total_amount, ...told }
    return push({ entity: 'sale', action: 'update', entity_id: bill?.id, client_timestamp, data })
  }
  const entry = (local_id: string, reason: string, hours = -0.5) => ({
    ...{ local_id, reason, amount: 85_000, created_at: inHours(hours) },
  })
  /** The changes at which the evening looks. */
  const day = { afterNo: 0, untilNo: 1e9 }
  const lastNo = async () => {
    const [counter] = await server.database.query<{ last_no: number }>(
      'select last_no from change_counters where business_id = $1',
      [businessId],
    )
    return Number(counter?.last_no)
  }
  const evening = () => eveningNotices(server.database, businessId, day.afterNo, day.untilNo)
  await open('REG-1')
  const pushAsOwner = (change: Sent) => shop.push([change])
  const openAsOwner = () =>
    pushAsOwner(
      drawer('create', 'REG-2', {
        ...{ register_number: 'REG-2', opened_at: inHours(-2), opening_balance: 1000 },
      }),
    )
  const closeAsOwner = () =>
    pushAsOwner(drawer('update', 'REG-2', { status: 'closed', closed_at: inHours(0), closing_cash: 1000 }))
  /** By the routes of the office, which new staff may use. */
  const recount = async (person: Caller, path: '' | '/recall' | '/recalled-cash', cash_count: number) => {
    const [register] = await shop.stored('cash_registers')
    const url = `/api/v1/cash-registry/${register?.id}${path}`
    expect((await person.call(path === '/recall' ? 'POST' : 'PATCH', url, { cash_count })).status).toBe(200)
  }
  /** The drawer is taken up again with its float, and closed with what it has taken since. */
  const sellAgain = async (data = {}) => {
    await recount(by, '/recall', 1000)
    await sell('A2')
    await close('REG-1', { closed_at: inHours(0.001), closing_cash: 86_000, ...data })
  }
  return {
    ...{ ...shop, by, push, pushBy, pushAsOwner, openAsOwner, closeAsOwner, recount, sellAgain },
    ...{ open, change, close, closeWithTakings, sell, edit, entry, day, lastNo, evening },
  }
}
type Shop = Awaited<ReturnType<typeof shopWithDrawer>>

/** What a close finds stays in the drawer: no account gets it. */
const keepInDrawer = ({ server, businessId }: Shop) =>
  server.database.query(
    `update pos_v3_payment_methods set data = data - 'ledger_account_id' where business_id = $1`,
    [businessId],
  )

/** An account of the owner's. */
async function makeBox({ pushAsOwner }: Shop): Promise<number> {
  const data = { account_name: 'Box', account_type: 'Cash', status: 'active', opening_balance: 0 }
  const { new_ids } = await pushAsOwner({ entity: 'account', action: 'create', local_id: 'box', data })
  return Number(new_ids.box)
}

/** By the owner. Answers where its money went before. */
async function linkMethod({ storedWithFirst, pushAsOwner }: Shop, code: string, ledger_account_id: unknown) {
  const entity = 'pos_v3_payment_methods'
  const method = (await storedWithFirst(entity)).find(one => one.method_code === code)
  await pushAsOwner({ entity, action: 'update', entity_id: method?.id, data: { ledger_account_id } })
  return method?.ledger_account_id
}

/** Its cash of 85,000 goes into this account. */
async function closeInto(shop: Shop, to_account_id: unknown, from_account_id?: unknown) {
  const closed_at = inHours(0)
  const sums = { closing_cash: 86_000, total_sales_count: 1, close_postings: { 'cash:1': 85_000 } }
  await shop.close('REG-1', { closed_at, ...sums })
  await bookClose(shop, { to_account_id, from_account_id }, closed_at)
}

async function bookClose({ push }: Shop, accounts: object, closed_at: string) {
  const mark = { register_number: 'REG-1', closed_stretch: 'REG-1@opening', register_closed_at: closed_at }
  const cash = {
    type: 'Income',
    amount: 85_000,
    posting_key: `cash:${Object(accounts).to_account_id}`,
    ...accounts,
  }
  const data = { ...mark, ...cash, date: closed_at.slice(0, 10), status: 'completed' }
  const answer = await push({ entity: 'transaction', action: 'create', local_id: data.posting_key, data })
  expect(answer.errors).toEqual([])
}

const ASHA: Sent = {
  ...{ entity: 'customer', action: 'create', local_id: 'asha', data: { customer_name: 'Asha' } },
}
const PART = 'Paid on a bill not finished here'

/** Its bill has the number O1. Gives what edits that at a till. */
async function orderOnline({ server, businessId, push, stored }: Shop, payment_method = 'cash on delivery') {
  const [order] = await server.database.query<{ id: number }>(
    `insert into shop_orders (business_id, order_number, order_source, agreed) values ($1, 1, 'web', '{}') returning id`,
    [businessId],
  )
  const bill = sale(0, 1, { sale_number: 'O1', total_amount: 85_000, payment_method })
  await push({ ...bill, local_id: `shop-order-${order?.id}-1` })
  const [{ id } = { id: 0 }] = await stored('sales')
  const bills = JSON.stringify([{ id }])
  await server.database.query('update shop_orders set bills = $2 where id = $1', [order?.id, bills])
  await server.database.query(
    `update sales set data = data - 'names_no_register' || '{"is_undelivered":true}' where id = $1`,
    [id],
  )
  return (data: object) => push({ entity: 'sale', action: 'update', entity_id: id, data: { ...data } })
}

/** Out of a drawer, after this edit. */
async function giveBackForOrder(shop: Shop, payment_method: string, changes?: object) {
  const edit = await orderOnline(shop, payment_method)
  if (changes) await edit(changes)
  await shop.change('REG-1', { cash_outs: [shop.entry('o', 'Edited bill #O1')] })
  await shop.close()
}

/** Its code, once somebody has bought it. */
async function buyVoucher({ owner, push }: Shop, amount: number, terms = {}, data = {}): Promise<string> {
  const made = await owner.call('POST', '/api/v1/gift-vouchers/bulk', { quantity: 1, value: amount })
  const { code } = made.body.vouchers[0]
  const paid = { total_amount: amount, payment_method: 'cash', cash_register_id: 'REG-1', ...data }
  const gift_voucher_sales = [{ code, amount, ...terms }]
  await push(sale(0, 1, { sale_number: 'V1', ...paid, items: [], gift_voucher_sales }))
  return code
}

test.each<[string, string, (shop: Shop) => Promise<unknown>]>([
  [
    'a cash-out after the time of a count that comes with it',
    'Rs. 85,000 for "Milk"',
    async ({ close, sell, entry }) => {
      await sell('A1')
      await close('REG-1', { closed_at: inHours(-0.7), cash_outs: [entry('o', 'Milk', -0.3)] })
    },
  ],
  [
    'the same of a drawer that arrives closed',
    'Rs. 85,000 for "Milk"',
    async ({ open, sell, entry }) => {
      const close = { status: 'closed', closed_at: inHours(-0.7), closing_cash: 1000 }
      await open('REG-2', { ...close, cash_outs: [entry('o', 'Milk', -0.3)] })
      await sell('A1', { cash_register_id: 'REG-2' })
    },
  ],
  [
    'a cash-out whose other half is a part payment that has ended',
    'Rs. 85,000 for "Bank"',
    async ({ open, change, close, sell, entry }) => {
      await close()
      await sell('A1')
      await open('REG-2', { cash_ins: [entry('k', PART)], ended_parts: [entry('k-ended', 'Sold')] })
      await change('REG-1', { cash_outs: [entry('k-ended', 'Bank')] })
    },
  ],
  [
    'a cash-out whose other half lies in a drawer that nobody has counted',
    'Rs. 85,000 for "Part payment taken at another drawer"',
    async ({ open, change, close, sell, entry }) => {
      await close()
      await sell('A1')
      await open('REG-2', { cash_ins: [entry('k', PART)] })
      await change('REG-1', { cash_outs: [entry('k', 'Part payment taken at another drawer')] })
    },
  ],
  [
    'a cash-out whose other half lies in a drawer that was closed without a sum',
    'Rs. 85,000 for "Edited bill #A1"',
    async ({ open, change, close, sell, entry }) => {
      await open('REG-2', { cash_ins: [entry('x', 'Edited bill #A1')] })
      await close('REG-2', { closing_cash: undefined })
      await close()
      await sell('A1')
      await change('REG-1', { cash_outs: [entry('y', 'Edited bill #A1')] })
    },
  ],
  [
    'a cash-out that money of an old drawer explains, which was never there',
    'Rs. 85,000 for "Edited bill #A1"',
    async ({ open, change, close, sell, entry }) => {
      await open('REG-0')
      for (const number of ['REG-0', 'REG-1']) await close(number)
      await sell('A1')
      await change('REG-0', { cash_ins: [entry('x', 'Edited bill #A1')] })
      await change('REG-1', { cash_outs: [entry('y', 'Edited bill #A1')] })
    },
  ],
  [
    'a cash-out that what came after the count explains',
    'Rs. 85,000 for "Edited bill #7"',
    async ({ change, close, sell, entry }) => {
      await close()
      await sell('A1')
      await change('REG-1', {
        cash_ins: [entry('i', 'Edited bill #7', 0)],
        cash_outs: [entry('o', 'Edited bill #7')],
      })
    },
  ],
  [
    'what was sold on a bill of a closed drawer after it was edited to nothing',
    'Rs. 85,000 for "Edited bill #A1 at two tills"',
    async ({ push, stored, closeWithTakings }) => {
      await closeWithTakings({ total_sales_count: 1 })
      const entity_id = (await stored('sales'))[0]?.id
      for (const total_amount of [0, 170_000]) {
        const data = { total_amount, original_bill_data: { edited_at: inHours(-0.3 + total_amount / 1e6) } }
        await push({ entity: 'sale', action: 'update', entity_id, data })
      }
    },
  ],
  [
    'a bill of a drawer that was closed without a count',
    'Rs. 85,000 · REG-1 · sent by',
    async ({ close, sell }) => {
      await close('REG-1', { closed_uncounted: true })
      await sell('A1')
    },
  ],
  [
    'a bill of a drawer that was closed without a sum',
    'Rs. 85,000 · REG-1 · sent by',
    async ({ close, sell }) => {
      await close('REG-1', { closing_cash: undefined })
      await sell('A1')
    },
  ],
  [
    'a bill that a recall should have counted',
    'Rs. 85,000 · REG-1 · sent by',
    async ({ owner, close, sell, stored, businessId, branchId }) => {
      await sell('A0', { payment_method: 'card' })
      await close('REG-1', { total_sales_count: 1, refunds_count: 0 })
      const [drawer] = await stored('cash_registers')
      const place = `business_id=${businessId}&branch_id=${branchId}`
      const count = { cash_count: 1000, note: '' }
      const path = `/api/v1/cash-registry/${drawer?.id}/recall?${place}`
      expect((await owner.call('POST', path, count)).status).toBe(200)
      await sell('A1')
      await close('REG-1', { closed_at: inHours(0.001), total_sales_count: 2 })
    },
  ],
  [
    'a debt of somebody who was deleted',
    'Bill A1 on credit of somebody deleted',
    async ({ push, close, sell }) => {
      const asha = { entity: 'customer', local_id: 'asha', data: { customer_name: 'Asha' } }
      const { new_ids } = await push({ ...asha, action: 'create' })
      await push({ ...asha, action: 'delete' })
      await sell('A1', { payment_method: 'credit_sale', customer_id: new_ids.asha })
      await close()
    },
  ],
  [
    'what is paid by a voucher that is worth less',
    'Rs. 84,900 · sent by',
    async shop => {
      const gift_vouchers = [{ code: await buyVoucher(shop, 100), amount: 100 }]
      await shop.sell('A1', { payment_method: 'gift_voucher', gift_vouchers })
    },
  ],
  [
    'the same on bills that no device has given an id',
    'Rs. 84,901 · sent by',
    async shop => {
      const code = await buyVoucher(shop, 100)
      for (const amount of [1, 85_000]) {
        const paid = { payment_method: 'gift_voucher', gift_vouchers: [{ code, amount }] }
        const bill = sale(0, 1, { total_amount: amount, items: [], ...paid })
        await shop.push({ ...bill, local_id: undefined })
      }
    },
  ],
  [
    'what a bill has not taken from its voucher, since it names too many others',
    'Rs. 84,999.99 · sent by',
    async shop => {
      const gift_vouchers = [
        { code: await buyVoucher(shop, 85_000), amount: 0.01 },
        { code: await buyVoucher(shop, 85_000), amount: 84_999.99 },
      ]
      const gift_voucher_sales = Array(999).fill({ code: 'A' })
      await shop.sell('A1', { payment_method: 'gift_voucher', gift_vouchers, gift_voucher_sales })
    },
  ],
  [
    'what an edit says that a bill has taken from its voucher',
    'Rs. 84,999 · sent by',
    async shop => {
      const code = await buyVoucher(shop, 85_000)
      const paid = (amount: number) => ({
        ...{ total_amount: amount, payment_method: 'gift_voucher', gift_vouchers: [{ code, amount }] },
      })
      await shop.sell('A1', { ...paid(1), items: [] })
      const entity_id = (await shop.stored('sales')).at(-1)?.id
      await shop.push({ entity: 'sale', action: 'update', entity_id, data: paid(85_000) })
    },
  ],
  [
    'what is paid by a voucher that had expired',
    'Bill A1 paid by "gift voucher"',
    async shop => {
      const terms = { expiry_unit: 'month', expiry_count: 1 }
      const longAgo = { cash_register_id: 'REG-0', created_at: inHours(-24 * 40) }
      await shop.open('REG-0', { opened_at: inHours(-24 * 41) })
      const code = await buyVoucher(shop, 85_000, terms, longAgo)
      const gift_vouchers = [{ code, amount: 85_000 }]
      await shop.sell('A1', { payment_method: 'gift_voucher', gift_vouchers })
    },
  ],
  [
    'a voucher that was sold for the money of other goods',
    'Paid by a voucher whose sale has not come',
    async ({ owner, sell }) => {
      const made = await owner.call('POST', '/api/v1/gift-vouchers/bulk', { quantity: 1, value: 85_000 })
      const { code } = made.body.vouchers[0]
      const tv = { product_name: 'TV', quantity: 1, unit_price: 85_000, line_total: 85_000 }
      const sold = { gift_voucher_sales: [{ code, amount: 85_000 }] }
      await sell('A1', { ...sold, items: [{ ...tv, gift_voucher_code: code }] })
      await sell('A2', { payment_method: 'gift_voucher', gift_vouchers: [{ code, amount: 85_000 }] })
    },
  ],
  [
    'a deposit that the close left out',
    'Drawer REG-1 "Paid on a bill not finished here"',
    async ({ push, close, entry }) => {
      await close()
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-1' }
      const held = { entity: 'held_bill', local_id: 'held' }
      await push({ ...held, action: 'create', data: { cart: [], payments: { partial_payments: [part] } } })
      await push({ ...held, action: 'update', data: { payments: {} } })
    },
  ],
  [
    'a deposit that the end of its bill is the first to tell',
    'Drawer REG-1 "Paid on a bill not finished here"',
    async ({ push, close, entry }) => {
      await close()
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-1' }
      const held = { entity: 'held_bill', local_id: 'held' }
      await push({ ...held, action: 'create', data: { cart: [] } })
      const data = { status: 'deleted', payments: { partial_payments: [part] } }
      await push({ ...held, action: 'update', data })
    },
  ],
  [
    'a debt that an opening balance takes away',
    'Rs. 85,000 · sent by',
    async ({ push, sell }) => {
      const data = { customer_name: 'Asha', opening_balance: -85_000 }
      const { new_ids } = await push({ entity: 'customer', action: 'create', local_id: 'asha', data })
      await sell('A1', { payment_method: 'credit_sale', customer_id: new_ids.asha })
    },
  ],
  [
    'a drawer that was taken up again with less than its close had counted',
    'Rs. 85,000 · counted by',
    async shop => {
      const { server, close, recount, businessId, branchId, closeWithTakings } = shop
      await keepInDrawer(shop)
      await closeWithTakings()
      await recount(await hire(server, businessId, branchId, 'manager'), '/recall', 1000)
      await close('REG-1', { closed_at: inHours(0.001) })
    },
  ],
  [
    'a drawer whose count is corrected to less when it was taken up again',
    'Rs. 85,000 · counted by',
    async shop => {
      const { by, close, recount, closeWithTakings } = shop
      await keepInDrawer(shop)
      await closeWithTakings()
      await recount(by, '/recall', 86_000)
      await recount(by, '/recalled-cash', 1000)
      await close('REG-1', { closed_at: inHours(0.001) })
    },
  ],
  [
    'whoever raises the count of a closed drawer, so that nobody misses what comes to it',
    'Rs. 85,000 · counted by',
    async ({ by, sell, close, recount }) => {
      await close()
      await sell('A1')
      await recount(by, '', 86_000)
      await recount(by, '/recall', 1000)
      await close('REG-1', { closed_at: inHours(0.001) })
    },
  ],
  [
    'whoever raises the count with which a colleague has taken a drawer up again',
    'then by cashier',
    async ({ owner, by, close, recount }) => {
      await close()
      await recount(owner, '/recall', 1000)
      await recount(by, '/recalled-cash', 86_000)
      await close('REG-1', { closed_at: inHours(0.001) })
    },
  ],
  [
    'a drawer that is taken up again with less, though its close says that it has booked nothing',
    'with less than before',
    async ({ by, recount, closeWithTakings }) => {
      await closeWithTakings({ close_postings: { 'cash:1': 0 } })
      await recount(by, '/recall', 1000)
    },
  ],
  [
    'takings that no account has got, also where the drawer is taken up again',
    'Not in the accounts',
    async ({ by, close, recount, closeWithTakings }) => {
      await closeWithTakings({ close_postings: undefined })
      await recount(by, '/recall', 86_000)
      await close('REG-1', { closed_at: inHours(0.001), closing_cash: 86_000, close_postings: undefined })
    },
  ],
  [
    'takings that no account has got, though the key for cash has another picture since',
    'Not in the accounts',
    async ({ push, storedWithFirst, closeWithTakings }) => {
      await closeWithTakings({ close_postings: undefined })
      const [cash] = await storedWithFirst('pos_v3_payment_methods')
      const data = { method_icon: 'x' }
      await push({ entity: 'pos_v3_payment_methods', action: 'update', entity_id: cash?.id, data })
    },
  ],
  [
    'takings that no account has got, whatever ways to pay were added and deleted that day',
    'Not in the accounts',
    async ({ server, businessId, branchId, closeWithTakings }) => {
      await server.database.query(
        `insert into records (kind, business_id, id, branch_id, created_at, updated_at, changed_at, created_no, change_no, deleted_at, data)
         select 'pos_v3_payment_methods', $1, 1e9 + n, $2, now(), now(), now(), 1, 1, now(), jsonb_build_object(
                'method_code', n, 'former_terms', jsonb_build_array(jsonb_build_object('no', 2, 'until', now(), 'deleted_at', null)))
           from generate_series(1, 4000) n`,
        [businessId, branchId],
      )
      await closeWithTakings({ close_postings: undefined })
    },
  ],
  [
    'takings that their close has booked into another account',
    'Not in the accounts',
    async shop => {
      await shop.sell('A1')
      await closeInto(shop, await makeBox(shop))
    },
  ],
  [
    'takings that their close has taken out of the account which gets them',
    'Not in the accounts',
    async shop => {
      const [account] = await shop.storedWithFirst('accounts')
      await shop.sell('A1')
      await closeInto(shop, account?.id, account?.id)
    },
  ],
  [
    'takings that their close has booked into a former account, which was put to rest',
    'Not in the accounts',
    async shop => {
      const box = await makeBox(shop)
      await linkMethod(shop, 'cash', await linkMethod(shop, 'cash', box))
      const data = { status: 'inactive' }
      await shop.pushAsOwner({ entity: 'account', action: 'update', entity_id: box, data })
      await shop.sell('A1')
      await closeInto(shop, box)
    },
  ],
  [
    'takings that an account has paid to a supplier and never got, though their drawer was taken up again',
    'Not in the accounts',
    async shop => {
      const { by, close, recount, closeWithTakings, storedWithFirst } = shop
      const closed_at = inHours(0)
      await closeWithTakings({ closed_at })
      const [account] = await storedWithFirst('accounts')
      const paid = { type: 'Payment', posting_key: 'exp:mills', supplier_id: 7 }
      await bookClose(shop, { ...paid, from_account_id: account?.id }, closed_at)
      await recount(by, '/recall', 86_000)
      await close('REG-1', { closed_at: inHours(0.001), closing_cash: 86_000 })
    },
  ],
  [
    'takings of a drawer that was taken up again, where another entry says that they were booked before',
    'Not in the accounts',
    async shop => {
      const { close, sell, closeWithTakings, recount, by } = shop
      const box = await makeBox(shop)
      await linkMethod(shop, 'card', (await shop.storedWithFirst('accounts'))[0]?.id)
      await closeWithTakings()
      await recount(by, '/recall', 86_000)
      await sell('C1', { payment_method: 'card' })
      const earlier = { posting_key: 'income:card', closed_stretch: 'REG-1' }
      await bookClose(shop, { ...earlier, to_account_id: box }, inHours(-1))
      const close_postings = { 'income:card': 85_000 }
      await close('REG-1', { closed_at: inHours(0.001), closing_cash: 86_000, close_postings })
    },
  ],
  [
    'cash that its close has booked where the money of cards goes',
    'Not in the accounts',
    async shop => {
      const box = await makeBox(shop)
      await linkMethod(shop, 'card', box)
      await shop.sell('A1')
      await closeInto(shop, box)
    },
  ],
  [
    'a drawer whose count is corrected to less after its close',
    'Rs. 85,000 · counted by',
    async ({ by, recount, closeWithTakings }) => {
      await closeWithTakings()
      await recount(by, '', 1000)
    },
  ],
  [
    'a bill that came between two recalls, neither of which has shown that its cash was missing',
    'Bill A1',
    async ({ by, sell, close, recount }) => {
      await close('REG-1', { total_sales_count: 0 })
      await recount(by, '/recall', 1000)
      await sell('A1')
      await close('REG-1', { closed_at: inHours(0.001), total_sales_count: 1 })
      await recount(by, '/recall', 1000)
      await close('REG-1', { closed_at: inHours(0.002), total_sales_count: 1 })
    },
  ],
  [
    "a bill that was put into a colleague's drawer without its cash, whatever else is said to lie there",
    'Rs. 85,000 by cashier',
    async ({ push, openAsOwner, closeAsOwner, sell, entry }) => {
      await openAsOwner()
      await sell('A1', { cash_register_id: 'REG-2' })
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-2', amount: 900_000 }
      const data = { cart: [], payments: { partial_payments: [part] } }
      await push({ entity: 'held_bill', action: 'create', local_id: 'held', data })
      await closeAsOwner()
    },
  ],
  [
    'a count that is corrected to less once more and then by a little when the drawer is taken up again',
    'Rs. 85,000 · counted by',
    async ({ by, close, recount, closeWithTakings }) => {
      await closeWithTakings()
      await recount(by, '', 1000)
      await recount(by, '/recall', 1000)
      await recount(by, '/recalled-cash', 1001)
      await close('REG-1', { closed_at: inHours(0.001), closing_cash: 1001 })
    },
  ],
  [
    'a late bill that neither the recall nor the next close has shown',
    'Bill A1',
    async ({ by, sell, close, recount }) => {
      await close('REG-1', { total_sales_count: 0 })
      await sell('A1')
      await recount(by, '/recall', 1000)
      await close('REG-1', { closed_at: inHours(0.001), total_sales_count: 1 })
    },
  ],
  [
    'whoever has closed a drawer before a colleague could tell what lay there',
    ', closed by cashier',
    async ({ owner, pushAsOwner, close, recount, stored }) => {
      await close()
      await recount(owner, '/recall', 1000)
      const data = { status: 'closed', closed_at: inHours(0.001), closing_cash: 1000 }
      const entity_id = (await stored('cash_registers'))[0]?.id
      await pushAsOwner({ entity: 'cash_register', action: 'update', entity_id, data })
      const paid = { total_amount: 85_000, payment_method: 'cash', cash_register_id: 'REG-1' }
      await pushAsOwner(sale(0, 1, { sale_number: 'A1', ...paid, created_at: inHours(-0.5), items: [] }))
    },
  ],
  [
    "a cash-out that comes with the opening of its drawer in a colleague's name",
    'told by cashier',
    async ({ owner, open, close, sell, entry }) => {
      await sell('A1')
      const moved = { ...entry('o', 'Edited bill #A1'), created_by: owner.person.id }
      await open('REG-2', { opening_balance: 86_000, cash_outs: [moved] })
      await close('REG-2')
    },
  ],
  [
    "a deposit that is said to lie in a colleague's drawer, and is taken off its bill",
    'Rs. 85,000 by cashier',
    async ({ push, openAsOwner, closeAsOwner, entry }) => {
      await openAsOwner()
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-2' }
      const held = { entity: 'held_bill', local_id: 'held' }
      await push({ ...held, action: 'create', data: { cart: [], payments: { partial_payments: [part] } } })
      await push({ ...held, action: 'update', data: { payments: {} } })
      await closeAsOwner()
    },
  ],
  [
    "a deposit that is said to lie in a colleague's drawer, though that is taken up again with what was there",
    'Rs. 85,000 by cashier',
    async ({ owner, push, openAsOwner, closeAsOwner, stored, entry }) => {
      await openAsOwner()
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-2' }
      const held = { entity: 'held_bill', local_id: 'held' }
      await push({ ...held, action: 'create', data: { cart: [], payments: { partial_payments: [part] } } })
      await push({ ...held, action: 'update', data: { status: 'retrieved' } })
      await closeAsOwner()
      const path = `/api/v1/cash-registry/${(await stored('cash_registers'))[1]?.id}/recall`
      await owner.call('POST', path, { cash_count: 1000 })
      await closeAsOwner()
    },
  ],
  [
    "a colleague's deposit of another drawer that is put into the one of today",
    'Rs. 85,000 by cashier',
    async ({ pushAsOwner, openAsOwner, closeAsOwner, change, entry }) => {
      await openAsOwner()
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-0' }
      const data = { cart: [], payments: { partial_payments: [part] } }
      await pushAsOwner({ entity: 'held_bill', action: 'create', local_id: 'held', data })
      await change('REG-2', { cash_ins: [entry('k', PART)] })
      await closeAsOwner()
    },
  ],
  [
    'goods that an edit says it has put back',
    'Bill A1 with goods of Rs. 85,100 for Rs. 100',
    async ({ push, addProduct }) => {
      const tv = await addProduct({ selling_price: 85_000 })
      const paid = { total_amount: 100, payment_method: 'cash', cash_register_id: 'REG-1' }
      const line = { product_id: tv, quantity: 1, unit_price: 100, line_total: 100 }
      const bill = sale(tv, 1, { sale_number: 'A1', ...paid, items: [line] })
      await push(bill)
      const items = [
        { local_id: 'soap', product_name: 'Soap', quantity: 1, unit_price: 100, line_total: 100 },
      ]
      await push({ ...bill, action: 'update', data: { items, moved_stock: { [tv]: -1 } } })
    },
  ],
  [
    'goods that an edit takes off a bill which has sold them at a lowered price',
    'Bill A1 with goods of Rs. 85,000 for Rs. 100',
    async ({ push, addProduct }) => {
      const tv = await addProduct({ selling_price: 85_000, created_at: inHours(-48) })
      await push({ entity: 'product', action: 'update', entity_id: tv, data: { selling_price: 100 } })
      const paid = { total_amount: 100, payment_method: 'cash', cash_register_id: 'REG-1' }
      const line = { product_id: tv, quantity: 1, unit_price: 100, line_total: 100 }
      const bill = sale(tv, 1, {
        sale_number: 'A1',
        ...paid,
        items: [line, { product_id: 'new', quantity: 1 }],
      })
      await push(bill)
      await push({ ...bill, action: 'update', data: { items: [] } })
    },
  ],
  [
    'goods for next to nothing that an edit calls refunded',
    'Bill A1 with goods of Rs. 85,000 for Rs. 100',
    async ({ push, addProduct }) => {
      const tv = await addProduct({ selling_price: 85_000 })
      const line = { local_id: 'tv', product_id: tv, quantity: 1, unit_price: 100, line_total: 100 }
      const paid = { total_amount: 100, payment_method: 'cash', cash_register_id: 'REG-1' }
      const bill = sale(tv, 1, { sale_number: 'A1', ...paid, items: [line] })
      await push(bill)
      await push({ ...bill, action: 'update', data: { items: [{ ...line, is_refund: true }] } })
    },
  ],
  [
    'a debt that an empty customer takes away',
    'Bill A1 on credit that nobody owes',
    ({ sell }) => sell('A1', { payment_method: 'credit_sale', customer_id: 0 }),
  ],
  [
    'somebody deleted who has bought on credit',
    'Saman who bought on credit',
    async ({ push, sell }) => {
      const saman = { entity: 'employee', local_id: 'saman', data: { full_name: 'Saman' } }
      const { new_ids } = await push({ ...saman, action: 'create' })
      await sell('A1', { payment_method: 'credit_sale', employee_id: new_ids.saman })
      await push({ ...saman, action: 'delete' })
    },
  ],
  [
    'a drawer that nobody has counted for a day',
    'Drawer REG-2 still open',
    ({ open }) => open('REG-2', { created_at: inHours(-30) }),
  ],
  [
    'half of what came late and is missing',
    'Rs. 85,000 · REG-1 · sent by',
    async ({ close, sell }) => {
      await close('REG-1', { closing_cash: 86_000 })
      for (const name of ['A1', 'A2']) await sell(name)
    },
  ],
  [
    'cash that an edit of another day brings onto a bill of no drawer',
    'Rs. 84,900 · sent by',
    async ({ push, sell, stored, day, lastNo }) => {
      await sell('A1', { cash_register_id: 'REG-9', total_amount: 100 })
      day.afterNo = await lastNo()
      const data = { total_amount: 85_000 }
      await push({ entity: 'sale', action: 'update', entity_id: (await stored('sales'))[0]?.id, data })
    },
  ],
  [
    'what a payment into no account is raised by on another day',
    'Rs. 84,900 · sent by',
    async ({ push, day, lastNo }) => {
      const { new_ids } = await push(ASHA)
      const payment = { entity: 'transactions', local_id: 'paid' }
      const paid = { type: 'Income', status: 'Completed', date: inHours(0), to_account_local_id: 'none' }
      const data = { ...paid, customer_id: new_ids.asha, amount: 100 }
      await push({ ...payment, action: 'create', data })
      day.afterNo = await lastNo()
      await push({ ...payment, action: 'update', data: { amount: 85_000 } })
    },
  ],
  [
    'a payment that is raised on another day by a method that no drawer expects',
    'Rs. 85,000 · sent by',
    async ({ push, day, lastNo }) => {
      const { new_ids } = await push(ASHA)
      const payment = { entity: 'customer_payment', local_id: 'paid' }
      const paid = { customer_id: new_ids.asha, payment_method: 'Cash', cash_register_id: 'REG-1' }
      await push({ ...payment, action: 'create', data: { ...paid, amount: 100 } })
      day.afterNo = await lastNo()
      await push({ ...payment, action: 'update', data: { amount: 85_000, payment_method: 'Goodwill' } })
    },
  ],
  [
    'a bill that an edit says was paid by a voucher that nobody has bought',
    'Rs. 85,000 · sent by',
    async ({ owner, push, sell, stored, day, lastNo }) => {
      const made = await owner.call('POST', '/api/v1/gift-vouchers/bulk', { quantity: 1, value: 85_000 })
      const gift_vouchers = [{ code: made.body.vouchers[0].code, amount: 85_000 }]
      await sell('A1')
      day.afterNo = await lastNo()
      const data = { payment_method: 'gift_voucher', gift_vouchers }
      await push({ entity: 'sale', action: 'update', entity_id: (await stored('sales'))[0]?.id, data })
    },
  ],
  [
    'a drawer that was taken up again and left open, whatever still comes into it',
    'Drawer REG-2 still open',
    async ({ server, businessId, owner, open, change, close, entry, stored, day, lastNo, evening }) => {
      await open('REG-2', { created_at: inHours(-50) })
      await close('REG-2')
      day.afterNo = await lastNo()
      const path = `/api/v1/cash-registry/${(await stored('cash_registers'))[1]?.id}/recall`
      await owner.call('POST', path, { cash_count: 1000 })
      day.untilNo = await lastNo()
      expect(await evening()).toEqual([])
      await server.database.query(
        `update cash_registers set data = jsonb_set(data, '{count_changes,0,at}', to_jsonb($2::text))
          where business_id = $1 and data ? 'count_changes'`,
        [businessId, inHours(-30)],
      )
      await change('REG-2', { cash_ins: [entry('later', 'Change')] })
    },
  ],
  [
    'a cash-out that a part payment explains, which has ended where it was taken',
    'Rs. 85,000 for "Bank"',
    async ({ open, change, close, sell, entry }) => {
      await close()
      await sell('A1')
      const cash_ins = [{ ...entry('k-ended', PART), notes: 'k' }]
      await open('REG-2', { cash_ins, ended_parts: [entry('k-ended-ended', 'Sold')] })
      await close('REG-2')
      await change('REG-1', { cash_outs: [entry('k', 'Bank')] })
    },
  ],
  [
    'two cash-outs of which one cash-in explains only one',
    'Rs. 85,000 for "Bank"',
    async ({ open, change, close, sell, entry }) => {
      await open('REG-2', { cash_ins: [{ ...entry('k-ended', 'Change'), notes: 'k' }] })
      await close('REG-2', { closing_cash: 86_000 })
      await open('REG-3')
      for (const [number, name] of [
        ['REG-1', 'k'],
        ['REG-3', 'k-ended-ended'],
      ] as const) {
        await close(number)
        await sell(`A${number}`, { cash_register_id: number })
        await change(number, { cash_outs: [entry(name, 'Bank')] })
      }
    },
  ],
  [
    'a part payment that lies in no drawer, though another one has lacked it',
    'Rs. 85,000 · told by',
    async ({ push, open, close, entry }) => {
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-7' }
      const held = { entity: 'held_bill', local_id: 'held' }
      await push({ ...held, action: 'create', data: { cart: [], payments: { partial_payments: [part] } } })
      const lacking = entry('k-ended', 'Part payment taken at another drawer')
      await open('REG-2', { opening_balance: 86_000, cash_outs: [lacking] })
      await close('REG-2')
    },
  ],
  [
    'a deposit that names no drawer, whatever is made of its sum later',
    'Rs. 85,000 · REG-1 · sent by',
    async ({ push, close, entry }) => {
      const held = { entity: 'held_bill', local_id: 'held' }
      const paying = (amount: number) => {
        const part = { ...entry('k', PART), method: 'cash', amount }
        return { cart: [], payments: { partial_payments: [part] } }
      }
      await push({ ...held, action: 'create', data: paying(85_000) })
      await close()
      await push({ ...held, action: 'update', data: paying(1) })
      await push({ ...held, action: 'update', data: { status: 'retrieved' } })
    },
  ],
  [
    "a deposit that is said to lie in a colleague's drawer",
    'Rs. 85,000 by cashier',
    async ({ push, openAsOwner, closeAsOwner, entry }) => {
      await openAsOwner()
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-2' }
      const held = { entity: 'held_bill', local_id: 'held' }
      await push({ ...held, action: 'create', data: { cart: [], payments: { partial_payments: [part] } } })
      await push({ ...held, action: 'update', data: { status: 'retrieved' } })
      await closeAsOwner()
    },
  ],
  [
    'the end of a part payment that another drawer has ended already',
    'Taken at another drawer, but in none',
    async ({ open, change, close, sell, entry }) => {
      await open('REG-2', { opening_balance: 86_000, cash_ins: [entry('k', PART)] })
      await change('REG-1', { cash_outs: [entry('k-ended', 'Part payment taken at another drawer')] })
      await close('REG-2', { closing_cash: 171_000 })
      await sell('A1', { cash_register_id: 'REG-2' })
      await change('REG-2', { ended_parts: [entry('k-ended', 'Sold')] })
    },
  ],
  [
    'a part payment that is said to be the change which somebody has put in',
    'Taken at another drawer, but in none',
    async ({ change, close, sell, entry }) => {
      await change('REG-1', { cash_ins: [entry('k', 'Change from the safe')] })
      await sell('A1')
      await change('REG-1', { cash_outs: [entry('k-ended', 'Part payment taken at another drawer')] })
      await close('REG-1', { closing_cash: 86_000 })
    },
  ],
  [
    'takings of a drawer that was taken up again, whose next close books nothing',
    'Not in the accounts',
    async ({ closeWithTakings, sellAgain }) => {
      await closeWithTakings()
      await sellAgain()
    },
  ],
  [
    'a part payment that is said to be sold after its drawer has closed by itself',
    'Cash out told after a close',
    async ({ change, close, entry }) => {
      await change('REG-1', { cash_ins: [entry('k', PART)] })
      await close('REG-1', { closed_uncounted: true })
      await change('REG-1', { ended_parts: [entry('k-ended', 'Part payment taken at another drawer')] })
    },
  ],
  [
    'takings of a close that says it was made long ago',
    'Not in the accounts',
    async ({ closeWithTakings }) => {
      const sums = { expected_balance: 86_000, total_sales_amount: 85_000, close_postings: undefined }
      await closeWithTakings({ closed_at: inHours(-2000), ...sums })
    },
  ],
  [
    'takings of two closes of one time, of which the books have one late',
    'Not in the accounts',
    async shop => {
      const { closeWithTakings, sellAgain, storedWithFirst } = shop
      const closed_at = inHours(0)
      await closeWithTakings({ closed_at })
      await sellAgain({ closed_at })
      const [account] = await storedWithFirst('accounts')
      await bookClose(shop, { to_account_id: account?.id }, closed_at)
    },
  ],
  [
    'takings that the close of an admin brings into no account',
    'Not in the accounts',
    async ({ server, businessId, branchId, pushBy, sell }) => {
      const admin = await hire(server, businessId, branchId, 'admin')
      await sell('A1')
      const data = { status: 'closed', closed_at: inHours(0), closing_cash: 86_000 }
      await pushBy(admin, { entity: 'cash_register', action: 'update', local_id: 'REG-1', data })
    },
  ],
  [
    'takings of a drawer that comes closed, at no time',
    'Not in the accounts',
    async ({ sell, open }) => {
      await sell('A1', { cash_register_id: 'REG-2' })
      await open('REG-2', { status: 'closed', closing_cash: 86_000 })
    },
  ],
  [
    'the largest of what is wrong with a bill',
    'paid by "credit", which no drawer expects',
    async ({ pushAsOwner, sell }) => {
      const { new_ids } = await pushAsOwner(ASHA)
      const parts = { payment_method: 'credit', partial_payments: [{ method: 'credit_sale', amount: 1 }] }
      await sell('C1', { ...parts, customer_id: new_ids.asha, customer_name: 'Ben' })
    },
  ],
  [
    'takings of a second close that names the time of the first',
    'Not in the accounts',
    async ({ closeWithTakings, sellAgain }) => {
      const closed_at = inHours(0)
      await closeWithTakings({ closed_at })
      await sellAgain({ closed_at })
    },
  ],
  [
    'takings between two recalls that no account has got',
    'Not in the accounts',
    async ({ by, recount, closeWithTakings, sellAgain, close }) => {
      await closeWithTakings()
      await sellAgain()
      await recount(by, '/recall', 86_000)
      await close('REG-1', { closed_at: inHours(0.002), closing_cash: 86_000 })
    },
  ],
  [
    'takings of a close that nobody has counted, though it names a small sum',
    'Not in the accounts',
    async ({ sell, change }) => {
      await sell('A1')
      const data = { closed_uncounted: true, closing_cash: 1000, close_postings: undefined }
      await change('REG-1', { status: 'closed', closed_at: inHours(0), ...data })
    },
  ],
  [
    'what a customer gets back who takes less than he had paid for',
    'Given back of a part payment',
    async ({ push, sell, change, close, entry }) => {
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-1' }
      const held = { entity: 'held_bill', local_id: 'held' }
      await push({ ...held, action: 'create', data: { cart: [], payments: { partial_payments: [part] } } })
      await push({ ...held, action: 'update', data: { status: 'retrieved' } })
      await sell('A1', { total_amount: 80_000 })
      await change('REG-1', { ended_parts: [entry('k-ended', 'Part payment taken at another drawer')] })
      await close()
    },
  ],
  [
    'takings of a close that names another count and no time',
    'Not in the accounts',
    async ({ sell, change }) => {
      await sell('A1')
      await change('REG-1', { status: 'closed', actual_cash: 86_000, close_postings: undefined })
    },
  ],
  [
    'takings of a close that names no sum',
    'Not in the accounts',
    async ({ sell, change }) => {
      await sell('A1')
      await change('REG-1', { status: 'closed', closed_at: inHours(0) })
    },
  ],
  [
    'cash that leaves a drawer after a close without a count',
    'Cash out told after a close',
    async ({ close, change, entry }) => {
      await close('REG-1', { closed_uncounted: true })
      await change('REG-1', { cash_outs: [entry('o', 'Bank')] })
    },
  ],
  [
    'a part payment that is said to be sold at another drawer, where nothing was',
    'Part payment ended without a sale',
    async ({ push, openAsOwner, sell, change, close, entry }) => {
      await openAsOwner()
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-2' }
      const held = { entity: 'held_bill', local_id: 'held' }
      await push({ ...held, action: 'create', data: { cart: [], payments: { partial_payments: [part] } } })
      await push({ ...held, action: 'update', data: { status: 'retrieved' } })
      // No bill has this time either.
      const end = { ...entry('k-ended', 'Part payment taken at another drawer'), created_at: 'x' }
      await sell('A1')
      await change('REG-1', { cash_outs: [end] })
      await close('REG-1', { closed_uncounted: true })
    },
  ],
  [
    'a part payment that another drawer is said to have taken, though it has no name',
    'Taken at another drawer, but in none',
    async ({ change, close, entry }) => {
      const { local_id, ...nameless } = entry('', 'Part payment taken at another drawer')
      await change('REG-1', { cash_outs: [nameless] })
      await close()
    },
  ],
  [
    'what went out for an edit of a small bill that no drawer has sold',
    'Drawer REG-1 "Edited bill #R7"',
    async ({ sell, change, close, entry }) => {
      await sell('R7', { total_amount: 10, payment_method: 'card', cash_register_id: null })
      await change('REG-1', { cash_outs: [entry('o', 'Edited bill #R7')] })
      await close()
    },
  ],
  [
    'what went out for an online order that nobody has edited',
    'Drawer REG-1 "Edited bill #O1"',
    shop => giveBackForOrder(shop, 'cash on delivery'),
  ],
  [
    'what went out for an online order that was lowered before anybody had paid for it',
    'Drawer REG-1 "Edited bill #O1"',
    shop => giveBackForOrder(shop, 'cash on delivery', { total_amount: 0 }),
  ],
  [
    'what was given back for an online order that was to be paid by bank',
    'Given back for an online order',
    shop => giveBackForOrder(shop, 'bank transfer', { total_amount: 0 }),
  ],
  [
    'what came in for an online order and went out again, by bank as its drawer says',
    'Bill O1 by an edit',
    async shop => {
      const edit = await orderOnline(shop)
      await edit({ payment_method: 'cash' })
      const [cash_in, cash_out] = ['i', 'o'].map(name => shop.entry(name, 'Edited bill #O1'))
      await shop.change('REG-1', { cash_ins: [cash_in], cash_outs: [{ ...cash_out, method: 'bank' }] })
      await shop.close()
    },
  ],
  [
    'cash for an online order that stands where no count expects it',
    'Bill O1 by an edit',
    async shop => {
      const edit = await orderOnline(shop)
      await edit({ payment_method: 'cash' })
      await shop.change('REG-1', { other_takings: [shop.entry('i', 'Edited bill #O1')] })
      await shop.close()
    },
  ],
  [
    'a part payment that has ended in its own drawer, where nothing was sold',
    'Part payment ended without a sale',
    async ({ change, close, entry }) => {
      await change('REG-1', { cash_ins: [entry('k', PART)] })
      await change('REG-1', { ended_parts: [{ local_id: 'k-ended', created_at: inHours(-0.2) }] })
      await close()
    },
  ],
  [
    'what came in for an online order and goes out again on another day',
    'Drawer REG-2 "Edited bill #O1"',
    async shop => {
      const edit = await orderOnline(shop)
      await edit({ payment_method: 'cash' })
      await shop.change('REG-1', { cash_ins: [shop.entry('i', 'Edited bill #O1')] })
      await shop.close('REG-1', { closing_cash: 86_000 })
      shop.day.afterNo = await shop.lastNo()
      await shop.open('REG-2')
      await shop.change('REG-2', { cash_outs: [shop.entry('o', 'Edited bill #O1')] })
      await shop.close('REG-2')
    },
  ],
  [
    'what went out for a new bill of no drawer that was edited to nothing',
    'Drawer REG-1 "Edited bill #R7"',
    async ({ push, sell, stored, change, close, entry }) => {
      await sell('R7', { cash_register_id: null, created_at: inHours(-40) })
      const data = { total_amount: 0, items: [] }
      await push({ entity: 'sale', action: 'update', entity_id: (await stored('sales'))[0]?.id, data })
      await change('REG-1', { cash_outs: [entry('o', 'Edited bill #R7')] })
      await close()
    },
  ],
  [
    'what went out for a bill of no drawer that was raised first and lowered again',
    'Drawer REG-1 "Edited bill #R7"',
    async ({ push, sell, stored, day, lastNo, change, close, entry }) => {
      await sell('R7', { total_amount: 10, cash_register_id: null, created_at: inHours(-40) })
      day.afterNo = await lastNo()
      const [bill] = await stored('sales')
      for (const total_amount of [85_010, 10])
        await push({ entity: 'sale', action: 'update', entity_id: bill?.id, data: { total_amount } })
      await change('REG-1', { cash_outs: [entry('o', 'Edited bill #R7')] })
      await close()
    },
  ],
  [
    'whoever hides what went out behind a thousand other moves, which balance',
    'more was moved than can be looked through',
    async ({ change, close, entry }) => {
      const moves = (list: string) =>
        Array.from({ length: 1000 }, (_, i) => entry(`${list}${i}`, `Edited bill #Z${i}`))
      const cash_outs = [...moves('o'), entry('x', 'Edited bill #NONE')]
      await change('REG-1', { cash_ins: moves('i'), cash_outs })
      await close()
    },
  ],
  [
    'a drawer in which long entries leave no room for what others have put in',
    'more cash put in or out than it can list',
    async ({ change, close, entry }) => {
      const notes = 'x'.repeat(1700)
      const cash_ins = Array.from({ length: 300 }, (_, i) => ({ ...entry(`i${i}`, 'Change'), notes }))
      await change('REG-1', { cash_ins })
      await close()
    },
  ],
  [
    'card takings that no account has got, though their drawer comes closed and says that they were booked',
    'Not in the accounts',
    async shop => {
      await linkMethod(shop, 'card', await makeBox(shop))
      await shop.sell('A1', { payment_method: 'card', cash_register_id: 'REG-2' })
      const closed = { status: 'closed', closed_at: inHours(0), closing_cash: 1000 }
      await shop.open('REG-2', { ...closed, booked_from: inHours(1) })
    },
  ],
  [
    'cash that goes from one open drawer into the next, for bills that nobody has edited',
    'Drawer REG-1 "Edited bill #A1"',
    async ({ sell, open, change, close, entry }) => {
      await sell('A1')
      await change('REG-1', { cash_outs: [entry('o', 'Edited bill #A1')] })
      await open('REG-2', { cash_ins: [entry('o', 'Edited bill #A1')] })
      await close()
    },
  ],
  [
    'what an edit is said to have brought into another drawer, which lists none of it',
    'Drawer REG-1 "Edited bill #A1"',
    async ({ sell, change, close, entry }) => {
      await sell('A1')
      await change('REG-1', { cash_outs: [entry('o', 'Edited bill #A1')] })
      await close()
    },
  ],
])('the evening names %s', async (_, told, steal) => {
  const shop = await shopWithDrawer()
  await steal(shop)
  expect((await shop.evening()).flatMap(({ title, body }) => [title, body]).join('\n')).toContain(told)
})

test.each<[string, RegExp[], (shop: Shop) => Promise<unknown>]>([
  [
    'a drawer that was short at its close is taken up again with just that',
    [],
    async ({ by, close, recount }) => {
      await close('REG-1', { closing_cash: 84_000, total_sales_count: 1 })
      await recount(by, '/recall', 84_000)
      await close('REG-1', { closed_at: inHours(0.001), closing_cash: 84_000, total_sales_count: 1 })
    },
  ],
  [
    'an excess is gone when it is taken up again',
    [],
    async ({ by, close, recount }) => {
      await close('REG-1', { closing_cash: 90_000, total_sales_count: 1 })
      await recount(by, '/recall', 86_000)
    },
  ],
  [
    'takings that the close has booked are gone',
    [],
    async ({ by, close, recount }) => {
      await close('REG-1', { closing_cash: 86_000, total_sales_count: 1 })
      await recount(by, '/recall', 1000)
      await close('REG-1', { closed_at: inHours(0.001), total_sales_count: 1 })
    },
  ],
  [
    'the owner has cash brought to another account after the close',
    [],
    async shop => {
      const box = await makeBox(shop)
      const former = await linkMethod(shop, 'cash', box)
      await closeInto(shop, box)
      await linkMethod(shop, 'cash', former)
    },
  ],
  [
    'a till has not heard yet that cash goes to another account',
    [],
    async shop => closeInto(shop, await linkMethod(shop, 'cash', await makeBox(shop))),
  ],
  [
    'a bill by card comes after the owner has had cards brought to another account',
    [],
    async shop => {
      const [cash] = await shop.storedWithFirst('accounts')
      await linkMethod(shop, 'card', await makeBox(shop))
      await shop.close('REG-1', { closing_cash: 86_000, total_sales_count: 1 })
      await linkMethod(shop, 'card', cash?.id)
      await shop.sell('C1', { payment_method: 'card' })
    },
  ],
  [
    'a way to pay gets another code after the close, and another one is new',
    [],
    async shop => {
      const { pushAsOwner, sell, close } = shop
      const method = { entity: 'pos_v3_payment_methods', local_id: 'qr' }
      const data = { method_code: 'qr', method_name: 'QR', ledger_account_id: await makeBox(shop) }
      await pushAsOwner({ ...method, action: 'create', data })
      await sell('Q1', { payment_method: 'qr' })
      await sell('Q2', { payment_method: 'bank_transfer' })
      await close('REG-1', { closing_cash: 86_000, total_sales_count: 3 })
      await pushAsOwner({ ...method, action: 'update', data: { method_code: 'lanka_qr' } })
      const added = { ...data, method_code: 'bank_transfer' }
      await pushAsOwner({ ...method, action: 'create', local_id: 'bank', data: added })
    },
  ],
  [
    'an extra account pays a salary of which the till had not heard',
    [/Expense Salary of somebody$/],
    async shop => {
      const [cash] = await shop.storedWithFirst('accounts')
      const [method] = await shop.storedWithFirst('pos_v3_payment_methods')
      const box = await makeBox(shop)
      const extra = { ledger_account_id: box, fixed_amount: 5000, deduct_salary: true }
      const data = { extra_ledger_accounts: [extra] }
      const entity = 'pos_v3_payment_methods'
      await shop.pushAsOwner({ entity, action: 'update', entity_id: method?.id, data })
      const salary = { category: 'Salary', amount: 3000, payment_method: 'cash', cash_register_id: 'REG-1' }
      await shop.pushAsOwner({ entity: 'expense', action: 'create', local_id: 'salary', data: salary })
      const closed_at = inHours(0)
      const close_postings = { [`cash:${box}`]: 5000, [`cash:${cash?.id}`]: 77_000 }
      await shop.close('REG-1', { closed_at, closing_cash: 83_000, total_sales_count: 1, close_postings })
      await bookClose(shop, { to_account_id: box, amount: 5000 }, closed_at)
      await bookClose(shop, { to_account_id: cash?.id, amount: 77_000 }, closed_at)
    },
  ],
  [
    'a supplier turns out to have got less out of a drawer that was taken up again',
    [/^Rs. 500 · REG-1 · changed after it by shop-owner/],
    async ({ by, push, pushAsOwner, storedWithFirst, close, recount }) => {
      const [method] = await storedWithFirst('pos_v3_payment_methods')
      const pays = { entity: 'pos_v3_payment_methods', action: 'update' as const, entity_id: method?.id }
      await pushAsOwner({ ...pays, data: { primary_deduct_supplier_payment: true } })
      await close('REG-1', { closing_cash: 86_000, total_sales_count: 1 })
      await recount(by, '/recall', 86_000)
      const mills = {
        category: 'Supplier Payment',
        supplier_id: 7,
        vendor_name: 'Mills',
        payment_method: 'cash',
      }
      const paid: Sent = {
        entity: 'expense',
        action: 'create',
        local_id: 'mills',
        data: { ...mills, amount: 2000, cash_register_id: 'REG-1' },
      }
      await push(paid)
      await close('REG-1', { closed_at: inHours(0.001), closing_cash: 84_000, total_sales_count: 1 })
      await pushAsOwner({ ...paid, action: 'update', data: { amount: 1500 } })
    },
  ],
  [
    'takings that no close has booked are gone',
    [/^Rs. 85,000 · counted by cashier\S*, then by manager\S* · Drawer REG-1 with less than before$/],
    async shop => {
      const { server, businessId, branchId, close, recount } = shop
      await keepInDrawer(shop)
      await close('REG-1', { closing_cash: 86_000, total_sales_count: 1 })
      await recount(await hire(server, businessId, branchId, 'manager'), '/recall', 1000)
      await close('REG-1', { closed_at: inHours(0.001), total_sales_count: 1 })
    },
  ],
  [
    'little is missing of what a drawer has had, though most of it was taken out',
    [],
    async ({ change, close, entry }) => {
      await change('REG-1', { cash_outs: [entry('o', 'Bank', -0.2)] })
      await close('REG-1', { closing_cash: 900, total_sales_count: 1 })
    },
  ],
])('the evening accuses nobody where %s', async (_, told, count) => {
  const shop = await shopWithDrawer()
  const paid = { total_amount: 85_000, payment_method: 'cash', cash_register_id: 'REG-1' }
  await shop.pushAsOwner(sale(0, 1, { sale_number: 'A1', ...paid, created_at: inHours(-0.5), items: [] }))
  await count(shop)
  const bodies = (await shop.evening()).map(({ body }) => body)
  expect(bodies).toEqual(told.map(words => expect.stringMatching(words)))
})

test('a deposit that its bill has used up lies in no drawer when another bill tells of it', async () => {
  const { push, change, close, entry, stored } = await shopWithDrawer()
  const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-1' }
  const data = { cart: [], payments: { partial_payments: [part] } }
  for (const local_id of ['first', 'again']) {
    const held = { entity: 'held_bill', local_id }
    await push({ ...held, action: 'create', data })
    await push({ ...held, action: 'update', data: { status: 'retrieved' } })
    await change('REG-1', { ended_parts: [entry('k-ended', 'Sold', -0.3)] })
  }
  await close()
  expect((await stored('cash_registers'))[0]).toMatchObject({ difference: 0 })
})

test('whoever holds a bill again has not taken its deposit, and is not named where that is missing', async () => {
  const { push, pushAsOwner, change, close, entry, evening } = await shopWithDrawer()
  const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-1' }
  const held = (local_id: string): Sent => {
    const data = { cart: [], payments: { partial_payments: [part] } }
    return { entity: 'held_bill', action: 'create', local_id, data }
  }
  await push(held('first'))
  await pushAsOwner({ ...held('first'), action: 'update', data: { status: 'retrieved' } })
  await pushAsOwner(held('again'))
  await change('REG-1', { cash_ins: [entry('k', PART)] })
  await close()
  expect(await evening()).toEqual([])
})

test('the evening names nobody for two mistyped sums that make up for each other, nor for a part payment that was given back', async () => {
  const { server, businessId, push, change, close, entry } = await shopWithDrawer()
  const expense = (name: string, action: 'create' | 'update', amount: number): Sent => {
    const data = { amount, cash_register_id: 'REG-1', payment_method: 'cash', created_at: inHours(-1) }
    return { entity: 'expense', action, local_id: name, data: { category: name, ...data } }
  }
  await push(expense('Bulbs', 'create', 600), expense('Bus', 'create', 30))
  // 360 were paid, and 630 are expected to have been.
  await close('REG-1', { closing_cash: 640 })
  await push(expense('Bus', 'update', 300), expense('Bulbs', 'update', 60))
  await change('REG-1', {
    cash_ins: [entry('part', PART)],
    ended_parts: [entry('part-ended', 'Part payment given back')],
  })
  expect(await eveningNotices(server.database, businessId, 0, 1e9)).toEqual([])
})

test.each(['before', 'after'])(
  'a bill of which two tills made different ones %s its drawer was closed accuses nobody',
  async when => {
    const { server, businessId, by, push, pushAsOwner, open, change, close, sell, entry, stored } =
      await shopWithDrawer()
    await sell('A1')
    const [bill] = await stored('sales')
    const edit = (total_amount: number, minute: number): Sent => {
      const client_timestamp = inHours(minute / 60)
      const data = { total_amount, original_bill_data: { edited_at: client_timestamp } }
      return { entity: 'sale', action: 'update', entity_id: bill?.id, client_timestamp, data }
    }
    const moved = (name: string, amount: number) => [{ ...entry(name, 'Edited bill #A1', -0.1), amount }]
    const closing = { closed_at: inHours(-0.4), total_sales_count: 1 }
    if (when === 'before') await pushAsOwner(edit(84_000, -28))
    await close('REG-1', { ...closing, closing_cash: when === 'before' ? 85_000 : 86_000 })
    await open('REG-2')
    if (when === 'after') {
      await change('REG-2', { cash_outs: moved('less', 1000) })
      await change('REG-1', { cash_ins: moved('less', 1000) })
      await pushAsOwner(edit(84_000, -20))
    }
    await change('REG-2', { cash_ins: moved('more', 500) })
    await change('REG-1', { cash_outs: moved('more', 500) })
    await push(edit(85_500, -10))
    await close('REG-2', { closing_cash: when === 'before' ? 1500 : 500 })
    expect(await stored('cash_registers')).toMatchObject([{ difference: 0 }, { difference: 0 }])
    const evening = await eveningNotices(server.database, businessId, 0, 1e9)
    expect(evening.map(({ body }) => body)).toEqual([
      expect.stringContaining(`Rs. 1,000 · last edited by ${by.person.username} · Drawer REG-1`),
    ])
  },
)

test('what two tills have each given back for one bill is told as that, and accuses neither of another thing', async () => {
  const { push, open, change, close, closeWithTakings, entry, stored, evening } = await shopWithDrawer()
  await closeWithTakings({ closed_at: inHours(-0.4), total_sales_count: 1 })
  const entity_id = (await stored('sales'))[0]?.id
  for (const [number, total_amount, minute] of [
    ['REG-2', 35_000, -20],
    ['REG-3', 25_000, -10],
  ] as const) {
    const moved = { ...entry(number, 'Edited bill #A1', minute / 60), amount: 85_000 - total_amount }
    await open(number, { opening_balance: 86_000, cash_outs: [moved] })
    await change('REG-1', { cash_ins: [moved] })
    const client_timestamp = inHours(minute / 60)
    const data = { total_amount, original_bill_data: { edited_at: client_timestamp } }
    await push({ entity: 'sale', action: 'update', entity_id, client_timestamp, data })
    await close(number, { closing_cash: 86_000 - moved.amount })
  }
  const titles = (await evening()).map(({ title }) => title.split(' · ')[0])
  expect(titles).toContain('Cash out for a bill that was edited at two tills')
  expect(titles).not.toContain('Taken at another drawer, but in none')
})

test('a drawer that is taken up again and closed without a count takes nothing out of its account', async () => {
  const { by, recount, closeWithTakings, close, evening, storedWithFirst } = await shopWithDrawer()
  const cash = async () => (await storedWithFirst('accounts'))[0]?.current_balance
  await closeWithTakings()
  expect(await cash()).toBe(85_000)
  await recount(by, '/recall', 1000)
  const data = { closed_uncounted: true, closing_cash: undefined, close_postings: { 'cash:1': 85_000 } }
  await close('REG-1', { closed_at: inHours(0.001), ...data })
  expect([await cash(), await evening()]).toEqual([85_000, []])
})

test('the edit of an older bill that is paid at a drawer which closes by itself accuses nobody', async () => {
  const { open, change, close, sell, entry, evening } = await shopWithDrawer()
  await sell('A1')
  await close('REG-1', { closing_cash: 86_000 })
  await open('REG-2', { cash_ins: [entry('o', 'Edited bill #A1', -0.1)] })
  await change('REG-1', { cash_outs: [entry('o', 'Edited bill #A1', -0.1)] })
  await close('REG-2', { closed_uncounted: true, closing_cash: undefined })
  expect((await evening()).filter(({ title }) => title.startsWith('Cash out'))).toEqual([])
})

test('part payments that end in their own drawer with a sale, or with the edit of an older bill, accuse nobody', async () => {
  const { change, close, sell, entry, evening } = await shopWithDrawer()
  await change('REG-1', {
    cash_ins: [entry('k', PART, -1), entry('l', PART, -1), entry('e', 'Edited bill #A0')],
  })
  await sell('A1')
  const ended = (name: string) => entry(`${name}-ended`, 'Part payment taken at another drawer')
  await change('REG-1', { ended_parts: [ended('k'), ended('l')] })
  await close('REG-1', { closing_cash: 171_000 })
  expect(await evening()).toEqual([])
})

test('whoever is paid for what he adds to an online order that was paid by bank is not accused', async () => {
  const shop = await shopWithDrawer()
  const edit = await orderOnline(shop, 'bank transfer')
  await edit({ total_amount: 170_000, payment_method: { 'bank transfer': 85_000, cash: 85_000 } })
  await shop.change('REG-1', { cash_ins: [shop.entry('i', 'Edited bill #O1')] })
  await shop.close('REG-1', { closing_cash: 86_000 })
  expect((await shop.evening()).filter(({ title }) => title.startsWith('Money'))).toEqual([])
})

test('a rupee in a drawer pays for no online order that was to be paid by bank', async () => {
  const shop = await shopWithDrawer()
  const edit = await orderOnline(shop, 'bank transfer')
  await edit({ discount_amount: 1 })
  await shop.change('REG-1', { cash_ins: [{ ...shop.entry('i', 'Edited bill #O1'), amount: 1 }] })
  const [bill] = await shop.stored('sales')
  expect(await isUnpaidOrder(shop.server.database, { ...bill })).toBe(true)
})

test('two edits from before a count that lacks a little accuse nobody when one arrives after it', async () => {
  const { server, businessId, push, open, change, close, sell, entry, stored } = await shopWithDrawer()
  await sell('A1')
  const [bill] = await stored('sales')
  const edit = (total_amount: number, minute: number): Sent => {
    const client_timestamp = inHours(minute / 60)
    const data = { total_amount, original_bill_data: { edited_at: client_timestamp } }
    return { entity: 'sale', action: 'update', entity_id: bill?.id, client_timestamp, data }
  }
  await push(edit(55_000, -28))
  await close('REG-1', { closed_at: inHours(-0.4), closing_cash: 51_000, total_sales_count: 1 })
  const moved = [{ ...entry('less', 'Edited bill #A1', -0.45), amount: 15_000 }]
  await open('REG-2', { opening_balance: 20_000, cash_outs: moved })
  await close('REG-2', { closing_cash: 5000 })
  await change('REG-1', { cash_ins: moved })
  await push(edit(70_000, -26))
  expect((await stored('cash_registers'))[0]).toMatchObject({ difference: -5000 })
  const evening = await eveningNotices(server.database, businessId, 0, 1e9)
  expect(evening.map(({ title }) => title.split(' · ')[0])).not.toContain('Money in no count')
})

test.each<[string, (shop: Shop) => Promise<unknown>, (shop: Shop) => Promise<unknown>]>([
  [
    'a bill of nothing from after the count that is sold on',
    async ({ close, sell }) => {
      await close('REG-1', { closed_at: inHours(-0.7) })
      await sell('A1', { total_amount: 0 })
    },
    ({ edit }) => edit('A1', 85_000),
  ],
  [
    'a late bill, though another one was edited before the count and after it',
    async ({ edit, close, sell }) => {
      await sell('A0', { total_amount: 100 })
      await edit('A0', 85_100, -0.4)
      await close('REG-1', { closing_cash: 86_100 })
    },
    async ({ edit, sell }) => {
      await edit('A0', 85_099)
      await sell('A1', { total_amount: 85_001 })
    },
  ],
])('the next evening tells %s', async (_, before, after) => {
  const shop = await shopWithDrawer()
  await before(shop)
  const { day, lastNo, evening } = shop
  const tell = async () =>
    (await evening()).filter(({ title }) => title.startsWith('Money in no count')).map(({ body }) => body)
  expect(await tell()).toEqual([])
  day.afterNo = await lastNo()
  await after(shop)
  expect(await tell()).toEqual([expect.stringMatching(/^Rs. 85,000 · REG-1 .* Bill A1/)])
})

test('money in another drawer makes up for what was added to a bill after the count, and not for what is added next', async () => {
  const { push, open, change, close, sell, entry, stored, day, lastNo, evening } = await shopWithDrawer()
  await sell('A1')
  await close('REG-1', { closed_at: inHours(-0.4), closing_cash: 86_000, total_sales_count: 1 })
  const moved = (name: string) => [{ ...entry(name, 'Edited bill #A1', -0.1), amount: 5000 }]
  await open('REG-2', { cash_ins: moved('in') })
  await close('REG-2', { closing_cash: 6000 })
  await change('REG-1', { cash_outs: moved('out') })
  const [bill] = await stored('sales')
  const eveningAfter = async (total_amount: number) => {
    await push({ entity: 'sale', action: 'update', entity_id: bill?.id, data: { total_amount } })
    const told = (await evening()).map(({ body }) => body)
    day.afterNo = await lastNo()
    return told
  }
  expect(await eveningAfter(90_000)).toEqual([])
  expect(await eveningAfter(95_000)).toEqual([
    expect.stringContaining('Rs. 5,000 · REG-1 · changed after it'),
  ])
})

test('a late bill is told by itself, though a colleague has sold more on another one since', async () => {
  const { by, change, open, close, sell, edit, entry, day, lastNo, evening } = await shopWithDrawer()
  await sell('A1')
  await close('REG-1', { closing_cash: 86_000, total_sales_count: 1 })
  day.afterNo = await lastNo()
  await sell('A2')
  day.untilNo = await lastNo()
  const moved = (name: string) => [{ ...entry(name, 'Edited bill #A1', 0), amount: 5000 }]
  await open('REG-2', { cash_ins: moved('in') })
  await change('REG-1', { cash_outs: moved('out') })
  await edit('A1', 90_000, 0)
  expect((await evening()).map(({ body }) => body)).toEqual([
    `Rs. 85,000 · REG-1 · sent by ${by.person.username} · Bill A2`,
  ])
})

test('an expense that is put right after the count accuses nobody, though little was missing or the drawer is taken up again', async () => {
  const { owner, push, open, close, stored, evening } = await shopWithDrawer()
  await open('REG-2')
  const expense = (action: 'create' | 'update', register: string, amount: number): Sent => {
    const data = { amount, cash_register_id: register, payment_method: 'cash', created_at: inHours(-1) }
    return { entity: 'expense', action, local_id: register, data: { category: 'Bus', ...data } }
  }
  await push(expense('create', 'REG-1', 600), expense('create', 'REG-2', 100))
  await close('REG-1', { closing_cash: 670 })
  await close('REG-2', { closing_cash: 100 })
  await push(expense('update', 'REG-1', 300), expense('update', 'REG-2', 900))
  const second = (await stored('cash_registers'))[1]
  await owner.call('POST', `/api/v1/cash-registry/${second?.id}/recall`, { cash_count: 100 })
  expect(await stored('cash_registers')).toMatchObject([{ difference: 270 }, { recall_cash_adjustment: 0 }])
  expect(await evening()).toEqual([])
})

test('a day without a network that ends a little short accuses nobody: its close comes first', async () => {
  const shop = await shopWithDrawer()
  const { server, businessId, open, sell, edit, stored } = shop
  await keepInDrawer(shop)
  const close = { status: 'closed', closed_at: inHours(-0.2), expected_balance: 86_000, total_sales_count: 1 }
  await open('REG-2', { ...close, closing_cash: 76_000 })
  await sell('A1', { cash_register_id: 'REG-2', total_amount: 84_000 })
  await edit('A1', 85_000, -0.3)
  expect((await stored('cash_registers'))[1]).toMatchObject({ difference: -10_000 })
  expect(await eveningNotices(server.database, businessId, 0, 1e9)).toEqual([])
})

test('a drawer lacks what was sold there, whatever its number and opening, and whatever else its list holds', async () => {
  const { open, change, close, sell, stored, entry } = await shopWithDrawer()
  await open('REG-\u212a2', { opened_at: undefined })
  await change('REG-\u212a2', { cash_ins: [{ ...entry('own', 'Change'), amount: 500 }] })
  // More than there is room for, and none of it is in the drawer.
  const many = Array.from({ length: 700 }, (_, n) => ({ ...entry(`${n}`, PART), notes: 'x'.repeat(490) }))
  await change('REG-\u212a2', {
    cash_ins: many,
    ended_parts: many.map(({ local_id }) => ({ local_id: `${local_id}-ended` })),
  })
  await sell('A2', { cash_register_id: 'REG-\u212a2' })
  await change('REG-\u212a2', { opened_at: inHours(0), opening_balance: -85_000 })
  await close('REG-\u212a2')
  expect((await stored('cash_registers'))[1]).toMatchObject({ difference: -85_500 })
})

test.each<[string, claims: Record<string, number>, rows: Record<string, number>, missing?: string]>([
  ['knew of no account', {}, {}],
  [
    'has sent it',
    { cash: 84_000, 'exp:mills': 1000, 'taken:exp:mills': 1000 },
    { cash: 84_000, 'exp:mills': 1000, 'taken:exp:mills': 1000 },
  ],
  [
    'keeps back what its account pays on to a supplier',
    { cash: 84_000, 'exp:mills': 1000, 'taken:exp:mills': 1000 },
    { cash: 84_000, 'exp:mills': 1000 },
    '1,000',
  ],
  ['says so and has sent nothing', { cash: 84_000, 'exp:mills': 1000 }, {}, '85,000'],
  ['says and sends less', { cash: 1, 'exp:mills': 1 }, { cash: 1 }, '84,999'],
  ['finds the account deleted', {}, {}, '85,000'],
])(
  'what a close has booked is in the accounts a day later, or the owner hears of it: its till %s',
  async (name, claims, rows, missing) => {
    const { push, change, close, sell, evening, storedWithFirst, by } = await shopWithDrawer()
    const [account] = await storedWithFirst('accounts')
    const named = (sums: Record<string, number>) =>
      Object.entries(sums).map(([key, sum]): [string, number] => [
        key === 'cash' ? `cash:${account?.id}` : key,
        sum,
      ])
    // Nobody else's close takes it for booked.
    await change('REG-1', { close_postings: { [`cash:${account?.id}`]: 500_000 } })
    await sell('A1')
    const mills = {
      category: 'Supplier Payment',
      supplier_id: 7,
      vendor_name: 'Mills',
      payment_method: 'cash',
    }
    await push({
      ...{ entity: 'expense', action: 'create', local_id: 'mills' },
      data: { ...mills, amount: 1000, cash_register_id: 'REG-1' },
    })
    if (name.endsWith('deleted')) await push({ entity: 'account', action: 'delete', entity_id: account?.id })
    const closed_at = inHours(0)
    await close('REG-1', {
      closed_at,
      closing_cash: 85_000,
      close_postings: Object.fromEntries(named(claims)),
    })
    const mark = { closed_stretch: 'REG-1@opening', register_number: 'REG-1', register_closed_at: closed_at }
    const entries = named(rows).map(([posting_key, amount]): Sent => {
      const paid = { type: 'Payment', from_account_id: account?.id, supplier_id: 7 }
      const income = { type: 'Income', to_account_id: account?.id }
      const data = { ...mark, posting_key, amount, date: closed_at.slice(0, 10), status: 'Completed' }
      return {
        ...{ entity: 'transaction', action: 'create', local_id: posting_key },
        data: { ...data, ...(posting_key.startsWith('exp:') ? paid : income) },
      }
    })
    expect((await push(...entries)).errors).toEqual([])
    // That the account is gone is told by itself.
    const ofDrawer = (await evening()).filter(({ title }) => !title.startsWith('Please check'))
    expect(ofDrawer).toMatchObject(
      missing ? [{ body: `Rs. ${missing} · closed by ${by.person.username} · Drawer REG-1` }] : [],
    )
  },
)

test('goods that were paid back are told until they are in stock again, whatever the refund says of them', async () => {
  const { push, pushAsOwner, addProduct, evening, day, lastNo, stored } = await shopWithDrawer()
  const [tv, soap, radio] = [
    await addProduct({ product_name: 'TV', selling_price: 10_000 }),
    await addProduct(),
    await addProduct({ product_name: 'Radio' }),
  ]
  const line = (
    local_id: string,
    product_id: number | null,
    unit_price: number,
    quantity = 1,
    more = {},
  ) => ({
    ...{ local_id, product_id, quantity, unit_price, line_total: unit_price * quantity },
    ...{ is_quick_item: !product_id, ...more },
  })
  const sell = (sale_number: string, ...items: ReturnType<typeof line>[]) => {
    const total_amount = items.reduce((sum, { line_total }) => sum + line_total, 0)
    return pushAsOwner(sale(0, 1, { sale_number, total_amount, payment_method: 'card', items }))
  }
  const create = (entity: string, local_id: string, data: object): Sent => ({
    ...{ entity, action: 'create', local_id, data: { ...data } },
  })
  const refund = (refund_number: string, amount: number) =>
    create('refund', refund_number, { refund_number, amount, payment_method: 'cash' })
  const item = (
    number: string,
    local_sale_item_id: string,
    product_id: number | null,
    quantity = 1,
    line_total = 10,
  ) =>
    create('refund_item', `${number}-${local_sale_item_id}`, {
      ...{ local_refund_id: number, local_sale_item_id, product_id, quantity, line_total },
    })
  const back = (notes: string, product_id: number, quantity = 1) =>
    create('stock_movement', `${notes} ${product_id}`, { product_id, movement_type: 'in', quantity, notes })
  await sell(
    'A',
    line('tv', tv, 10_000, 3),
    line('soap', soap, 150),
    line('wrap', null, 50, 1, { product_name: 'Wrapping' }),
    line('radio', radio, 150),
  )
  await pushAsOwner({ entity: 'product', action: 'delete', entity_id: radio })

  // What tills send, in whatever order it comes.
  await push(back('Refund #R1 - TV - Stock returned to inventory', tv), refund('R1', 10_300))
  await push(item('R1', 'tv', tv), item('R1', 'wrap', null), item('R1', 'radio', null))
  const free = { ...line('free', soap, 150), line_total: 0, discount_amount: 150 }
  const items = [line('paid', soap, 150), free]
  await push(sale(0, 1, { sale_number: 'F', total_amount: 150, discount_amount: 150, items }))
  await push(refund('R0', 150), back('Refund #R0', soap, 2))
  await push(item('R0', 'paid', soap, 1, 150), item('R0', 'free', soap, 1, 0))
  const products = [{ sale_item_local_id: 'tv', product_id: tv, quantity: 1, line_total: 10_000 }]
  const token = (token_number: string) =>
    create('exchange_token', token_number, { token_id: token_number, token_number, amount: 10_000, products })
  await push(token('#T1'), back('Exchange return - Token: #T1, Original Bill: A', tv))
  expect(await evening()).toEqual([])

  day.afterNo = await lastNo()
  await sell('B', line('cheap', tv, 1, 10))
  await push(
    item('R1', 'cheap', tv, 10),
    refund('R2', 10_000),
    item('R2', 'tv', soap),
    back('Refund #R2', soap),
  )
  const delivery = back('Delivery', tv)
  await pushAsOwner(delivery)
  await pushAsOwner({ ...delivery, action: 'update', data: { notes: 'Refund #R2' } })
  await push(refund('R3', 10_000), refund('R4', 10_000), item('R4', 'soap', soap), back('Refund #R4', soap))
  await push(
    token('#T2'),
    sale(0, 1, { sale_number: 'C', refund_original_sale_number: 'A', total_amount: -900, items: [] }),
  )
  await sell('T', line('sold', tv, 10_000))
  await push(refund('R6', 15_000), item('R6', 'sold', tv), back('Refund #R6', tv))
  // No shelf takes these back.
  await sell('V', line('card', null, 500, 1, { gift_voucher_code: 'GV-1' }))
  await push(refund('R5', 600), item('R5', 'card', null), item('R5', 'wrap', null, 2))
  for (const sale_number of ['D', 'E'])
    await push(sale(0, 1, { sale_number, refund_id: 'R5', total_amount: -600, items: [] }))
  // Nor does any line, or one that an edit has replaced.
  await push(refund('R7', 400), item('R7', '', radio, 2))
  const repair = (local_id: string) => line(local_id, null, 300, 1, { product_name: 'Repair' })
  await sell('W', repair('first'))
  await push(refund('R8', 300), item('R8', 'first', null))
  const entity_id = (await stored('sales')).find(({ sale_number }) => sale_number === 'W')?.id
  await push({ entity: 'sale', action: 'update', entity_id, data: { items: [repair('second')] } })
  await push(refund('R9', 300), item('R9', 'second', null))
  const [told, ...others] = await evening()
  expect(others).toEqual([])
  expect(told?.body.split(' · ').at(-1)?.split(', ')).toEqual([
    'Refund R1 for 10 × TV not back in stock',
    'Refund R2 for 1 × TV not back in stock',
    'Token #T2 for 1 × TV not back in stock',
    'Refund R3 for goods of Rs. 0',
    'Refund R4 for goods of Rs. 150',
    'Refund R6 for goods of Rs. 10,000',
    'Bill C with money back for no goods',
    'Bill E with money back for no goods',
    'Refund R5 for a gift voucher that stays good',
    'Refund R7 for goods of Rs. 0',
    'Refund R9 for 1 × Repair more than were sold',
    'Refund R5 for 2 × Wrapping more than were sold',
  ])
})

test('goods are paid back with their share of what was paid for the bill, whatever it calls itself', async () => {
  const { push, pushAsOwner, edit, evening } = await shopWithDrawer()
  const create = (entity: string, local_id: string, data: object): Sent => ({
    ...{ entity, action: 'create', local_id, data: { ...data } },
  })
  const repair = (local_id: string, price = 15_000) => ({
    ...{ local_id, product_name: local_id, is_quick_item: true, quantity: 1, unit_price: price },
    line_total: price,
  })
  const sell = (local_id: string, total_amount: number, items: object[], more = {}) =>
    push({ ...sale(0, 1, { sale_number: local_id, total_amount, items, ...more }), local_id })
  const refund = async (local_sale_item_id: string, amount: number) => {
    const refund_number = `of ${local_sale_item_id}`
    await push(create('refund', refund_number, { refund_number, amount, payment_method: 'cash' }))
    const item = { local_refund_id: refund_number, local_sale_item_id, quantity: 1, line_total: amount }
    await push(create('refund_item', `item ${refund_number}`, item))
  }
  /** Sells something with this discount, and gives the line that hands it in. */
  const tokenOf = async (sale_item_local_id: string, discount_amount = 0) => {
    const id = `token of ${sale_item_local_id}`
    const sold = `bill of ${sale_item_local_id}`
    await sell(sold, 10_000 - discount_amount, [repair(sale_item_local_id, 10_000)], { discount_amount })
    const products = [{ sale_item_local_id, quantity: 1, line_total: 10_000 }]
    const paid = { amount: 10_000, paid_amount: 10_000 - discount_amount }
    await push(create('exchange_token', id, { token_id: id, local_sale_id: sold, ...paid, products }))
    return { exchange_token_id: id, is_exchange_return: true, line_total: -10_000 }
  }
  await sell('A', 5000, [repair('watch'), await tokenOf('phone')], { is_exchange: true })
  await refund('watch', 15_000)
  await pushAsOwner({ entity: 'sale', action: 'delete', local_id: 'A' })
  await sell('B', 15_000, [repair('lamp'), repair('fan')], { discount_amount: 15_000 })
  await refund('lamp', 7500)
  await sell('C', -4000, [await tokenOf('pan', 5000), repair('lid', 2000)])
  expect(await evening()).toEqual([])

  await refund('fan', 15_000)
  await sell('D', 100, [repair('clock')], { discount_amount: 14_900, is_exchange: true })
  await refund('clock', 15_000)
  await sell('E', 15_000, [repair('radio')])
  await refund('radio', 15_000)
  await edit('E', 100)
  await sell('F', -8000, [await tokenOf('pot', 5000), repair('cover', 2000)])
  const told = (await evening()).flatMap(({ body }) => body.split(' · ').at(-1)?.split(', '))
  expect(told).toEqual([
    'Bill F which pays out Rs. 4,000 too much',
    'Refund of clock for goods of Rs. 100',
    'Refund of radio for goods of Rs. 100',
    'Refund of fan for goods of Rs. 7,500',
  ])
})
