/*
 * Plays out a shop's day against a test server, step by step, and checks which notices the evening
 * search then gives. Sales, counts and edits are sent in the order in which the server should
 * learn of them, which often differs from the times they carry, so moving a step changes what a
 * case proves. The sums mostly rest on a drawer that opens with 1000 and a cash bill of 85,000:
 * 86,000 is then a full count, and 1000 means that the bill's cash is gone. The first table
 * expects a notice, the second silence or an exact list, and the single tests trace corrections,
 * late arrivals and consecutive evenings.
 */
import { expect, test } from 'vitest'
import { hire } from '../../accounts/testing'
import { type Sent, sale } from '../../sync/push/testing'
import { eveningNotices } from './eveningNotices'
import { editOf, expectOnly, expectTold, inHours, PART, type Shop, shopWithDrawer } from './testing'

/** What a close finds stays in the drawer: no account gets it. */
const keepInDrawer = ({ server, businessId }: Shop) =>
  server.database.query(
    `update pos_v3_payment_methods set data = data - 'ledger_account_id' where business_id = $1`,
    [businessId],
  )

// A row holds the end of the test's name, a piece of text that the evening has to tell, and the
// steps that lead to it.
test.each<[string, string, (shop: Shop) => Promise<unknown>]>([
  [
    'a bill of a drawer that was closed without a count',
    'Rs. 85,000 · REG-1 · sent by',
    async ({ close, sell }) => {
      // The close goes first, so A1 reaches a drawer that is already closed, with no count that
      // could have missed its cash.
      await close('REG-1', { closed_uncounted: true })
      await sell('A1')
    },
  ],
  [
    'a bill of a drawer that was closed without a sum',
    'Rs. 85,000 · REG-1 · sent by',
    async ({ close, sell }) => {
      // JSON has no undefined, so the close arrives without a closing_cash rather than with a sum
      // of zero.
      await close('REG-1', { closing_cash: undefined })
      await sell('A1')
    },
  ],
  [
    'a bill that a recall should have counted',
    'Rs. 85,000 · REG-1 · sent by',
    async ({ owner, close, sell, stored, businessId, branchId }) => {
      // A card sale raises the number of bills but puts no cash into the drawer. The first close
      // can thus rightly say 1 sale before A1 is known.
      await sell('A0', { payment_method: 'card' })
      await close('REG-1', { total_sales_count: 1, refunds_count: 0 })
      const [drawer] = await stored('cash_registers')
      const place = `business_id=${businessId}&branch_id=${branchId}`
      const count = { cash_count: 1000, note: '' }
      const path = `/api/v1/cash-registry/${drawer?.id}/recall?${place}`
      // A refused recall would leave the drawer closed, and the case would then prove something
      // else without anybody noticing.
      expect((await owner.call('POST', path, count)).status).toBe(200)
      await sell('A1')
      // 0.001 hours are 3.6 seconds, enough to give this close a time of its own. It claims 2
      // sales, A0 and A1, so it knows of the bill that came after the recall.
      await close('REG-1', { closed_at: inHours(0.001), total_sales_count: 2 })
    },
  ],
  [
    'a drawer that was taken up again with less than its close had counted',
    'Rs. 85,000 · counted by',
    async shop => {
      const { server, close, recount, businessId, branchId, closeWithTakings } = shop
      // Has to come before the close: once the takings are booked to an account, cash that is gone
      // at the recall is no longer missing.
      await keepInDrawer(shop)
      await closeWithTakings()
      // 86,000 were counted at the close and 1000 at the recall, which makes the 85,000 of the
      // notice. A hired manager recalls, so that the two counts come from different people.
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
      // The recall itself agrees with the close. The loss appears only when '/recalled-cash'
      // corrects the recall's count from 86,000 to 1000.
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
      // The empty path corrects the count of a drawer that stays closed. With 86,000 the late A1
      // seems to be counted, and the recall with 1000 then takes the same 85,000 away again.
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
      // The owner found 1000 and the cashier makes it 86,000. The notice has to name the cashier
      // as the later of the two, since the raise is what hides the gap.
      await recount(by, '/recalled-cash', 86_000)
      await close('REG-1', { closed_at: inHours(0.001) })
    },
  ],
  [
    'a drawer that is taken up again with less, though its close says that it has booked nothing',
    'with less than before',
    async ({ by, recount, closeWithTakings }) => {
      // The close states a posting of 0 for its cash, which must not keep the recall with 1000
      // from being told. No second close is needed for that.
      await closeWithTakings({ close_postings: { 'cash:1': 0 } })
      await recount(by, '/recall', 1000)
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
      // The close says 0 sales, so it does not know of A1. The next one says 1, yet the recalls
      // before and after both find 1000: compared with each other, they show no loss.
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
      // The held bill claims 900,000 in cash for REG-2, over ten times the 85,000 of A1. Such a
      // claim must not cover the cash that the colleague's drawer lacks.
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
      // The fall from 86,000 to 1000 lies two steps back. Since then the counts go 1000, 1000,
      // 1001, so whoever compares just the latest ones sees a small gain.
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
      // Unlike the case with two recalls, A1 is here before the recall. The count of 1000 could
      // have shown that its cash is missing, but says nothing of it.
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
      // The second close and the late bill both come from the owner, who thereby reports on a
      // drawer that the cashier had closed first. The notice must still name that first close.
      const data = { status: 'closed', closed_at: inHours(0.001), closing_cash: 1000 }
      const entity_id = (await stored('cash_registers'))[0]?.id
      await pushAsOwner({ entity: 'cash_register', action: 'update', entity_id, data })
      const paid = { total_amount: 85_000, payment_method: 'cash', cash_register_id: 'REG-1' }
      await pushAsOwner(sale(0, 1, { sale_number: 'A1', ...paid, created_at: inHours(-0.5), items: [] }))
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
      // Two bills and the opening make 171,000, of which 86,000 are counted. The missing 85,000
      // are the cash of one bill, so the notice must not give the sum of both.
      await close('REG-1', { closing_cash: 86_000 })
      for (const name of ['A1', 'A2']) await sell(name)
    },
  ],
  [
    'a drawer that was taken up again and left open, whatever still comes into it',
    'Drawer REG-2 still open',
    async ({ server, businessId, owner, open, change, close, entry, stored, day, lastNo, evening }) => {
      await open('REG-2', { created_at: inHours(-50) })
      await close('REG-2')
      // The span starts after the first close, so that the recall is what this evening looks at.
      day.afterNo = await lastNo()
      const path = `/api/v1/cash-registry/${(await stored('cash_registers'))[1]?.id}/recall`
      await owner.call('POST', path, { cash_count: 1000 })
      day.untilNo = await lastNo()
      // The recall is moments old, and a drawer just counted is not yet one left open, though it
      // was opened 50 hours ago.
      expect(await evening()).toEqual([])
      // Moves the recall's time back by 30 hours, past a day without a count. The condition on
      // count_changes leaves drawers without such a list alone.
      await server.database.query(
        `update cash_registers set data = jsonb_set(data, '{count_changes,0,at}', to_jsonb($2::text))
          where business_id = $1 and data ? 'count_changes'`,
        [businessId, inHours(-30)],
      )
      // Cash put in later is no count, so it must not make the drawer look freshly counted.
      await change('REG-2', { cash_ins: [entry('later', 'Change')] })
    },
  ],
  [
    'a drawer in which long entries leave no room for what others have put in',
    'more cash put in or out than it can list',
    async ({ change, close, entry }) => {
      const notes = 'x'.repeat(1700)
      // 300 entries with notes of 1700 characters come to 510,000 characters of notes alone, more
      // than the drawer's list has room for.
      const cash_ins = Array.from({ length: 300 }, (_, i) => ({ ...entry(`i${i}`, 'Change'), notes }))
      await change('REG-1', { cash_ins })
      await close()
    },
  ],
])('the evening names %s', (_, told, steal) => expectTold(told, steal))

// The second column holds patterns for the notices that may come; an empty list asks for none.
test.each<[string, RegExp[], (shop: Shop) => Promise<unknown>]>([
  [
    'a drawer that was short at its close is taken up again with just that',
    [],
    async ({ by, close, recount }) => {
      await close('REG-1', { closing_cash: 84_000, total_sales_count: 1 })
      // Recall and closes agree on 84,000. What was short at the first close has not become less
      // since, so the recall is no new loss.
      await recount(by, '/recall', 84_000)
      await close('REG-1', { closed_at: inHours(0.001), closing_cash: 84_000, total_sales_count: 1 })
    },
  ],
  [
    'an excess is gone when it is taken up again',
    [],
    async ({ by, close, recount }) => {
      await close('REG-1', { closing_cash: 90_000, total_sales_count: 1 })
      // From 90,000 to 86,000 the count falls by 4000, which is just what lay there beyond the
      // opening and the takings.
      await recount(by, '/recall', 86_000)
    },
  ],
  [
    'takings that the close has booked are gone',
    [],
    async ({ by, close, recount }) => {
      await close('REG-1', { closing_cash: 86_000, total_sales_count: 1 })
      // The same fall of 85,000 as in the next case, but here the close has booked the takings out
      // of the drawer, so 1000 is what should be left.
      await recount(by, '/recall', 1000)
      await close('REG-1', { closed_at: inHours(0.001), total_sales_count: 1 })
    },
  ],
  [
    'takings that no close has booked are gone',
    [/^Rs. 85,000 · counted by cashier\S*, then by manager\S* · Drawer REG-1 with less than before$/],
    async shop => {
      const { server, businessId, branchId, close, recount } = shop
      // This step alone turns the silence of the case before into a notice: with no account to
      // book to, the 85,000 ought still to lie in the drawer at the recall.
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
      // What is missing is weighed against what the drawer has had, not against the little left
      // after the bank. Measured by the latter, a small gap would look large.
      await close('REG-1', { closing_cash: 900, total_sales_count: 1 })
    },
  ],
])('the evening accuses nobody where %s', (_, told, count) => expectOnly(told, count))

test('the evening names nobody for two mistyped sums that make up for each other, nor for a part payment that was given back', async () => {
  const { server, businessId, push, change, close, entry } = await shopWithDrawer()
  // The name serves as local_id too, so an update reaches the expense that the create with the
  // same name has made.
  const expense = (name: string, action: 'create' | 'update', amount: number): Sent => {
    const data = { amount, cash_register_id: 'REG-1', payment_method: 'cash', created_at: inHours(-1) }
    return { entity: 'expense', action, local_id: name, data: { category: name, ...data } }
  }
  await push(expense('Bulbs', 'create', 600), expense('Bus', 'create', 30))
  // 360 were paid, and 630 are expected to have been.
  await close('REG-1', { closing_cash: 640 })
  // Bus goes from 30 to 300 and Bulbs from 600 to 60, so together they fall from 630 to 360. The
  // drawer should then hold 1000 - 360 = 640, exactly what was counted. Taken alone, the raised
  // expense would look like 270 taken out.
  await push(expense('Bus', 'update', 300), expense('Bulbs', 'update', 60))
  await change('REG-1', {
    cash_ins: [entry('part', PART)],
    ended_parts: [entry('part-ended', 'Part payment given back')],
  })
  expect(await eveningNotices(server.database, businessId, 0, 1e9)).toEqual([])
})

test('two edits from before a count that lacks a little accuse nobody when one arrives after it', async () => {
  const { server, businessId, push, open, change, close, sell, entry, stored } = await shopWithDrawer()
  await sell('A1')
  const [bill] = await stored('sales')
  const edit = editOf(bill)
  await push(edit(55_000, -28))
  // The count expects 1000 + 55,000 = 56,000 and finds 51,000, hence the difference of -5000
  // below.
  await close('REG-1', { closed_at: inHours(-0.4), closing_cash: 51_000, total_sales_count: 1 })
  // 15,000 is the step from 55,000 to 70,000. It leaves REG-2, whose 20,000 become the 5000
  // counted there, and enters REG-1 with the same entry.
  const moved = [{ ...entry('less', 'Edited bill #A1', -0.45), amount: 15_000 }]
  await open('REG-2', { opening_balance: 20_000, cash_outs: moved })
  await close('REG-2', { closing_cash: 5000 })
  await change('REG-1', { cash_ins: moved })
  // This edit was made before the count but is pushed after it. The recorded difference must stay
  // at -5000, and the 15,000 must not pass for money that came too late to be counted.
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
      // A bill of 0 gives the first evening nothing to tell. It has to be remembered all the same,
      // as its later edit brings 85,000 that the earlier count cannot contain.
      await sell('A1', { total_amount: 0 })
    },
    ({ edit }) => edit('A1', 85_000),
  ],
  [
    'a late bill, though another one was edited before the count and after it',
    async ({ edit, close, sell }) => {
      await sell('A0', { total_amount: 100 })
      // Made before the count, so the close with 86,100 already holds the 1000 of the opening and
      // these 85,100.
      await edit('A0', 85_100, -0.4)
      await close('REG-1', { closing_cash: 86_100 })
    },
    async ({ edit, sell }) => {
      await edit('A0', 85_099)
      // A0 falls by 1 and A1 brings 85,001, a net 85,000. The large edit of A0 is already counted
      // and must neither be told again nor hide A1.
      await sell('A1', { total_amount: 85_001 })
    },
  ],
])('the next evening tells %s', async (_, before, after) => {
  const shop = await shopWithDrawer()
  await before(shop)
  const { day, lastNo, evening } = shop
  const tell = async () =>
    (await evening()).filter(({ title }) => title.startsWith('Money in no count')).map(({ body }) => body)
  // The first evening has to be silent, or the notice below could not be laid to what happens
  // after it.
  expect(await tell()).toEqual([])
  // Starts the second evening where the first has ended, so earlier changes lie outside its span.
  day.afterNo = await lastNo()
  await after(shop)
  expect(await tell()).toEqual([expect.stringMatching(/^Rs. 85,000 · REG-1 .* Bill A1/)])
})

test('a late bill is told by itself, though a colleague has sold more on another one since', async () => {
  const { by, change, open, close, sell, edit, entry, day, lastNo, evening } = await shopWithDrawer()
  await sell('A1')
  await close('REG-1', { closing_cash: 86_000, total_sales_count: 1 })
  day.afterNo = await lastNo()
  await sell('A2')
  // Ends the span after A2. The edit of A1 to 90,000 and the two moves of 5000 come later and must
  // not alter the 85,000 told for A2.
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
  // 1000 - 600 leaves 400, and 670 are counted: 270 too much. With the expense corrected to 300
  // there should be 700, so that only 30 are missing.
  await close('REG-1', { closing_cash: 670 })
  await close('REG-2', { closing_cash: 100 })
  await push(expense('update', 'REG-1', 300), expense('update', 'REG-2', 900))
  const second = (await stored('cash_registers'))[1]
  // Recalls REG-2 with the 100 that its close had counted, hence the adjustment of 0. The expense
  // raised to 900 must not turn that into a loss.
  await owner.call('POST', `/api/v1/cash-registry/${second?.id}/recall`, { cash_count: 100 })
  expect(await stored('cash_registers')).toMatchObject([{ difference: 270 }, { recall_cash_adjustment: 0 }])
  expect(await evening()).toEqual([])
})

test('a day without a network that ends a little short accuses nobody: its close comes first', async () => {
  const shop = await shopWithDrawer()
  const { server, businessId, open, sell, edit, stored } = shop
  await keepInDrawer(shop)
  // The drawer arrives already closed, before its bill and the edit. Its own expected_balance of
  // 86,000 stands for what the server cannot know yet: 1000 and the 85,000 to which A1 is edited.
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
  // This list no longer holds the 500 put in before, yet they still count in the difference below.
  await change('REG-\u212a2', {
    cash_ins: many,
    ended_parts: many.map(({ local_id }) => ({ local_id: `${local_id}-ended` })),
  })
  await sell('A2', { cash_register_id: 'REG-\u212a2' })
  // Setting the opening to -85,000 after the sale would cancel out the 85,000 of A2. The expected
  // -85,500, which is 85,000 and the 500 put in, shows that it does not.
  await change('REG-\u212a2', { opened_at: inHours(0), opening_balance: -85_000 })
  await close('REG-\u212a2')
  expect((await stored('cash_registers'))[1]).toMatchObject({ difference: -85_500 })
})
