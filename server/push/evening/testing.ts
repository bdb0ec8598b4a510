/*
 * Builds a shop with a hired cashier and an open drawer, plays a day of trade into it as pushed
 * changes, and asks eveningNotices what the evening would say. The helpers that shopWithDrawer
 * returns close over one shop, so they act on the same data and their order matters: a bill has to
 * be stored before it is edited, a drawer closed before it is taken up again. The shared `day`
 * object sets which change numbers an evening covers. expectTold and expectOnly each start a fresh
 * shop, run the steps they are given and compare the notices.
 */
import { expect } from 'vitest'
import { type Caller, hire } from '../../accounts/testing'
import { pushingShop, type Sent, sale } from '../../sync/push/testing'
import { eveningNotices } from './eveningNotices'

export const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString()

export async function shopWithDrawer() {
  const shop = await pushingShop()
  const { server, businessId, branchId } = shop
  const by = await hire(server, businessId, branchId, 'cashier')
  const pushBy = (sender: Caller, ...changes: Sent[]) => shop.push(changes, { by: sender })
  const push = (...changes: Sent[]) => pushBy(by, ...changes)
  // The number of the drawer is its local_id too, so an update under the same number means the
  // drawer that the create made.
  const drawer = (action: 'create' | 'update', number: string, data: object): Sent => ({
    ...{ entity: 'cash_register', action, local_id: number, data: { ...data } },
  })
  // What the caller gives is spread last and wins over these defaults, here as in close and sell.
  const open = (number: string, data = {}) =>
    push(
      drawer('create', number, {
        ...{ register_number: number, opened_at: inHours(-2), opening_balance: 1000, ...data },
      }),
    )
  const change = (number: string, data: object) => push(drawer('update', number, data))
  // By default only the float of 1,000 is counted, so a plain close() after one cash sale of
  // 85,000 comes out 85,000 short.
  const close = (number = 'REG-1', data = {}) =>
    change(number, {
      ...{ status: 'closed', closed_at: inHours(0), closing_cash: 1000, close_postings: {} },
      ...data,
    })
  /** Its cash goes into a pocket. */
  const sell = (sale_number: string, data = {}) => {
    const items = [{ product_name: 'TV', quantity: 1, unit_price: 85_000, line_total: 85_000 }]
    const paid = { total_amount: 85_000, payment_method: 'cash', cash_register_id: 'REG-1' }
    // Half an hour ago lies between the opening two hours back and a close at this moment, so the
    // sale falls into the time of the drawer.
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
    // Without `hours` the bill itself says nothing of when it was edited. A given 0 still counts
    // as told, hence the comparison with undefined.
    const told = hours !== undefined && { original_bill_data: { edited_at: client_timestamp } }
    const data = { total_amount, ...told }
    return push({ entity: 'sale', action: 'update', entity_id: bill?.id, client_timestamp, data })
  }
  const entry = (local_id: string, reason: string, hours = -0.5) => ({
    ...{ local_id, reason, amount: 85_000, created_at: inHours(hours) },
  })
  /** A held bill on which this drawer is said to have taken cash, and what becomes of the bill. */
  const holdPaid = async (register_number: string | undefined, change: object) => {
    const part = { ...entry('k', PART), method: 'cash', register_number }
    const held = { entity: 'held_bill', local_id: 'held' }
    await push({ ...held, action: 'create', data: { cart: [], payments: { partial_payments: [part] } } })
    // A second push, so the change comes to a held bill that the first one has already brought.
    await push({ ...held, action: 'update', data: { ...change } })
  }
  /** The changes at which the evening looks. */
  const day = { afterNo: 0, untilNo: 1e9 }
  // Read between two evenings, this number can become the next `afterNo`, so that the later
  // evening starts after what the earlier one covered.
  const lastNo = async () => {
    const [counter] = await server.database.query<{ last_no: number }>(
      'select last_no from change_counters where business_id = $1',
      [businessId],
    )
    return Number(counter?.last_no)
  }
  // `day` is read at each call, not when the shop is made, so a test may change its fields between
  // evenings.
  const evening = () => eveningNotices(server.database, businessId, day.afterNo, day.untilNo)
  // REG-1 is open before a test gets the shop: sales name it by default, and close() needs it.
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
    // Takes the first stored drawer, whichever number it has, so it suits tests that have REG-1
    // alone.
    const [register] = await shop.stored('cash_registers')
    const url = `/api/v1/cash-registry/${register?.id}${path}`
    expect((await person.call(path === '/recall' ? 'POST' : 'PATCH', url, { cash_count })).status).toBe(200)
  }
  /** The drawer is taken up again with its float, and closed with what it has taken since. */
  const sellAgain = async (data = {}) => {
    // Needs a drawer that was closed before. The new close is dated 0.001 hours, or 3.6 seconds,
    // ahead, so it comes later than a first close dated at this moment. 86,000 is the float of
    // 1,000 and the 85,000 of A2.
    await recount(by, '/recall', 1000)
    await sell('A2')
    await close('REG-1', { closed_at: inHours(0.001), closing_cash: 86_000, ...data })
  }
  return {
    ...{ ...shop, by, push, pushBy, pushAsOwner, openAsOwner, closeAsOwner, recount, sellAgain },
    ...{ open, change, close, closeWithTakings, sell, edit, entry, holdPaid, day, lastNo, evening },
  }
}

/** Edits a bill as a till tells of it, so many minutes from now. */
export const editOf =
  (bill: { id: number } | undefined) =>
  (total_amount: number, minute: number): Sent => {
    // Minutes become hours: -30 gives -0.5, half an hour ago. The change is returned and not
    // pushed, so that several can go into one push.
    const client_timestamp = inHours(minute / 60)
    const data = { total_amount, original_bill_data: { edited_at: client_timestamp } }
    return { entity: 'sale', action: 'update', entity_id: bill?.id, client_timestamp, data }
  }

export type Shop = Awaited<ReturnType<typeof shopWithDrawer>>

export const PART = 'Paid on a bill not finished here'

/** Whoever takes so much away is told in the evening. */
export async function expectTold(told: string, steal: (shop: Shop) => Promise<unknown>) {
  const shop = await shopWithDrawer()
  await steal(shop)
  // Titles and bodies are joined by line breaks, so `told` has to stand within one of them. Other
  // notices do no harm here.
  expect((await shop.evening()).flatMap(({ title, body }) => [title, body]).join('\n')).toContain(told)
}

/** Of a day on which a bill of 85,000 is sold for cash. */
export async function expectOnly(told: RegExp[], count: (shop: Shop) => Promise<unknown>) {
  const shop = await shopWithDrawer()
  const paid = { total_amount: 85_000, payment_method: 'cash', cash_register_id: 'REG-1' }
  await shop.pushAsOwner(sale(0, 1, { sale_number: 'A1', ...paid, created_at: inHours(-0.5), items: [] }))
  await count(shop)
  const bodies = (await shop.evening()).map(({ body }) => body)
  // Number and order have to match as well: an empty `told` demands an evening without notices.
  expect(bodies).toEqual(told.map(words => expect.stringMatching(words)))
}
