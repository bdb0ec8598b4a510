/*
 * Plays small shop days against a test server and compares the evening's notices with how cash
 * left or entered a drawer. The long table pairs a series of steps with a piece of text that has
 * to be told. The tests after it largely turn this round: they build honest muddles, such as two
 * tills editing one bill, and expect no notice, or none of a certain kind. The steps work by their
 * order: whether a sale, an edit or a cash entry arrives before or after a close decides what the
 * count can have covered, so swapping two lines changes the case.
 */
import { expect, test } from 'vitest'
import { isUnpaidOrder } from '../../records/effects/intoDrawers'
import { type Sent, sale } from '../../sync/push/testing'
import { eveningNotices } from './eveningNotices'
import { editOf, expectTold, inHours, PART, type Shop, shopWithDrawer } from './testing'

/** Its bill has the number O1. Gives what edits that at a till. */
async function orderOnline({ server, businessId, push, stored }: Shop, payment_method = 'cash on delivery') {
  // The order is written straight into the table, because its id is needed to build the local id
  // of the bill that follows.
  const [order] = await server.database.query<{ id: number }>(
    `insert into shop_orders (business_id, order_number, order_source, agreed) values ($1, 1, 'web', '{}') returning id`,
    [businessId],
  )
  // The sum equals that of one drawer entry, so a single cash-out of 85,000 can claim to give back
  // the whole bill.
  const bill = sale(0, 1, { sale_number: 'O1', total_amount: 85_000, payment_method })
  await push({ ...bill, local_id: `shop-order-${order?.id}-1` })
  // Takes the first stored sale, so this helper has to run before the shop sells anything else.
  // The default of 0 is there for the case that nothing was stored.
  const [{ id } = { id: 0 }] = await stored('sales')
  // The bill carries the order's id in its local id, and here the order gets the bill's id in its
  // list, so that the two point at each other.
  const bills = JSON.stringify([{ id }])
  await server.database.query('update shop_orders set bills = $2 where id = $1', [order?.id, bills])
  // Postgres evaluates the minus before the ||, so the one key is removed first and the flag is
  // then merged into what remains. This goes past the push, so no edit of the bill is recorded
  // through it.
  await server.database.query(
    `update sales set data = data - 'names_no_register' || '{"is_undelivered":true}' where id = $1`,
    [id],
  )
  // Each call is an edit of its own, and sends just the fields given. The caller decides by the
  // order of calls whether it comes before or after the cash entry.
  return (data: object) => push({ entity: 'sale', action: 'update', entity_id: id, data: { ...data } })
}

/** Out of a drawer, after this edit. */
async function giveBackForOrder(shop: Shop, payment_method: string, changes?: object) {
  // The edit has to be sent before the cash-out, so that a lowered order is already known when the
  // drawer says it gave money back.
  const edit = await orderOnline(shop, payment_method)
  // Without changes no edit is sent at all, and the cash-out then names an edit that never
  // happened.
  if (changes) await edit(changes)
  await shop.change('REG-1', { cash_outs: [shop.entry('o', 'Edited bill #O1')] })
  await shop.close()
}

// A row holds the name of the case, the text to be told and the steps. The numbers rest on 1,000
// in a drawer at its opening and 85,000 for a bill or an entry unless a row sets its own: a count
// of 86,000 means the sale's cash is there, one of 1,000 means that it has gone.
test.each<[string, string, (shop: Shop) => Promise<unknown>]>([
  [
    'a cash-out after the time of a count that comes with it',
    'Rs. 85,000 for "Milk"',
    async ({ close, sell, entry }) => {
      await sell('A1')
      // Count and cash-out arrive in one push, so their own times have to tell them apart: counted
      // 0.7 hours ago, taken out 0.3 hours ago, which is 24 minutes after the count.
      await close('REG-1', { closed_at: inHours(-0.7), cash_outs: [entry('o', 'Milk', -0.3)] })
    },
  ],
  [
    'the same of a drawer that arrives closed',
    'Rs. 85,000 for "Milk"',
    async ({ open, sell, entry }) => {
      // The push that creates the drawer also closes it, so the server never sees it open. Again
      // the cash-out at -0.3 lies after the count at -0.7, and only the times show it.
      const close = { status: 'closed', closed_at: inHours(-0.7), closing_cash: 1000 }
      await open('REG-2', { ...close, cash_outs: [entry('o', 'Milk', -0.3)] })
      await sell('A1', { cash_register_id: 'REG-2' })
    },
  ],
  [
    'a cash-out whose other half is a part payment that has ended',
    'Rs. 85,000 for "Bank"',
    async ({ open, change, close, sell, entry }) => {
      // Closing first puts both the sale and the cash-out after the count of REG-1, so that count
      // cannot bear out either of them.
      await close()
      await sell('A1')
      // An end has the name of its part with "-ended" added. REG-2 did take k, but has ended it
      // itself, so the cash-in is used up and cannot be the other half of what leaves REG-1.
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
      // REG-2 stays open to the end of this row. Its cash-in fits the cash-out by name and sum,
      // but no count shows that the money is there.
      await open('REG-2', { cash_ins: [entry('k', PART)] })
      await change('REG-1', { cash_outs: [entry('k', 'Part payment taken at another drawer')] })
    },
  ],
  [
    'a cash-out whose other half lies in a drawer that was closed without a sum',
    'Rs. 85,000 for "Edited bill #A1"',
    async ({ open, change, close, sell, entry }) => {
      await open('REG-2', { cash_ins: [entry('x', 'Edited bill #A1')] })
      // The drawer is closed, yet the undefined sum leaves nothing to compare the cash-in with.
      // Being closed is therefore not enough to make the other half believable.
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
      // REG-0 was counted before this cash-in is told, so its count cannot include the money. The
      // two halves have different names, x and y, and have the bill number in common.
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
      // 85,000 in and 85,000 out cancel each other, so a look at the totals alone would find
      // nothing. Both come after the count, and the cash-out has to be told all the same.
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
      // The bill goes from 85,000 to 0 and then to 170,000. Compared with the counted bill that is
      // 85,000 more, which is the sum to be told.
      for (const total_amount of [0, 170_000]) {
        // Gives the edits rising times: -0.3 hours for the sum of 0, and -0.3 + 0.17 = -0.13 hours
        // for 170,000, about ten minutes later.
        const data = { total_amount, original_bill_data: { edited_at: inHours(-0.3 + total_amount / 1e6) } }
        await push({ entity: 'sale', action: 'update', entity_id, data })
      }
    },
  ],
  [
    'a deposit that the close left out',
    'Drawer REG-1 "Paid on a bill not finished here"',
    async ({ holdPaid, close }) => {
      // The close comes before the deposit is told, so the count went without it. The same steps
      // the other way round would be another case.
      await close()
      await holdPaid('REG-1', { payments: {} })
    },
  ],
  [
    'a deposit that the end of its bill is the first to tell',
    'Drawer REG-1 "Paid on a bill not finished here"',
    async ({ push, close, entry }) => {
      await close()
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-1' }
      const held = { entity: 'held_bill', local_id: 'held' }
      // The held bill starts without any payment. The deposit is first mentioned by the update
      // that deletes the bill, so whoever looks only at creations or at living bills would miss
      // it.
      await push({ ...held, action: 'create', data: { cart: [] } })
      const data = { status: 'deleted', payments: { partial_payments: [part] } }
      await push({ ...held, action: 'update', data })
    },
  ],
  [
    "a cash-out that comes with the opening of its drawer in a colleague's name",
    'told by cashier',
    async ({ owner, open, close, sell, entry }) => {
      await sell('A1')
      // The entry names the owner as its maker, while the cashier's till sends it. The notice has
      // to go by the sender.
      const moved = { ...entry('o', 'Edited bill #A1'), created_by: owner.person.id }
      // Opening with 86,000 leaves 1,000 after the cash-out, so the drawer can pay out the sum
      // without having sold anything.
      await open('REG-2', { opening_balance: 86_000, cash_outs: [moved] })
      await close('REG-2')
    },
  ],
  [
    "a deposit that is said to lie in a colleague's drawer, and is taken off its bill",
    'Rs. 85,000 by cashier',
    async ({ holdPaid, openAsOwner, closeAsOwner }) => {
      await openAsOwner()
      // The update empties the payments, so the deposit no longer stands on the bill when the
      // owner's drawer is counted. It has to be remembered from the earlier state of the bill.
      await holdPaid('REG-2', { payments: {} })
      await closeAsOwner()
    },
  ],
  [
    "a deposit that is said to lie in a colleague's drawer, though that is taken up again with what was there",
    'Rs. 85,000 by cashier',
    async ({ holdPaid, owner, openAsOwner, closeAsOwner, stored }) => {
      await openAsOwner()
      await holdPaid('REG-2', { status: 'retrieved' })
      await closeAsOwner()
      // The second stored drawer is the owner's, as REG-1 was there before it.
      const path = `/api/v1/cash-registry/${(await stored('cash_registers'))[1]?.id}/recall`
      // Recalled with 1,000, the opening money alone. Taking the drawer up again with that sum
      // must not pass for the missing 85,000 having turned up.
      await owner.call('POST', path, { cash_count: 1000 })
      await closeAsOwner()
    },
  ],
  [
    "a colleague's deposit of another drawer that is put into the one of today",
    'Rs. 85,000 by cashier',
    async ({ pushAsOwner, openAsOwner, closeAsOwner, change, entry }) => {
      await openAsOwner()
      // The owner's held bill puts the part into REG-0, a drawer that this row does not open.
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-0' }
      const data = { cart: [], payments: { partial_payments: [part] } }
      await pushAsOwner({ entity: 'held_bill', action: 'create', local_id: 'held', data })
      // The cashier's till is what lists the part in REG-2, against the bill's own word. That is
      // why the cashier is named, and not the owner who sent the bill.
      await change('REG-2', { cash_ins: [entry('k', PART)] })
      await closeAsOwner()
    },
  ],
  [
    'a cash-out that a part payment explains, which has ended where it was taken',
    'Rs. 85,000 for "Bank"',
    async ({ open, change, close, sell, entry }) => {
      await close()
      await sell('A1')
      // This cash-in is itself the continuation of an earlier part: its name is k-ended and its
      // notes point back to k. A cash-out named k can thus find it through the notes.
      const cash_ins = [{ ...entry('k-ended', PART), notes: 'k' }]
      // The continued part has ended as well, which adds the ending a second time. Its money is
      // used up, so it no longer explains the cash-out of REG-1.
      await open('REG-2', { cash_ins, ended_parts: [entry('k-ended-ended', 'Sold')] })
      await close('REG-2')
      await change('REG-1', { cash_outs: [entry('k', 'Bank')] })
    },
  ],
  [
    'two cash-outs of which one cash-in explains only one',
    'Rs. 85,000 for "Bank"',
    async ({ open, change, close, sell, entry }) => {
      // One cash-in that two cash-outs can claim: k through its notes, and k-ended-ended through
      // its own name with the ending added. It has to be used up by the first, since 85,000 cannot
      // cover 170,000.
      await open('REG-2', { cash_ins: [{ ...entry('k-ended', 'Change'), notes: 'k' }] })
      await close('REG-2', { closing_cash: 86_000 })
      await open('REG-3')
      for (const [number, name] of [
        ['REG-1', 'k'],
        ['REG-3', 'k-ended-ended'],
      ] as const) {
        // Closing before selling puts the sale and the cash-out of each drawer after its count, so
        // neither count explains them.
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
      // REG-7 is never opened here, so the deposit lies in no drawer that could be counted.
      const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-7' }
      const held = { entity: 'held_bill', local_id: 'held' }
      await push({ ...held, action: 'create', data: { cart: [], payments: { partial_payments: [part] } } })
      const lacking = entry('k-ended', 'Part payment taken at another drawer')
      // This cash-out shares the part's name with the ending added, but it took money out of
      // REG-2. It must not be read as a sign that the deposit was ever put in anywhere.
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
        // No register_number here, unlike the parts of other rows.
        const part = { ...entry('k', PART), method: 'cash', amount }
        return { cart: [], payments: { partial_payments: [part] } }
      }
      await push({ ...held, action: 'create', data: paying(85_000) })
      await close()
      // After the close the sum falls from 85,000 to 1. The notice still has to tell 85,000, so
      // the latest state of the bill is not what counts.
      await push({ ...held, action: 'update', data: paying(1) })
      await push({ ...held, action: 'update', data: { status: 'retrieved' } })
    },
  ],
  [
    "a deposit that is said to lie in a colleague's drawer",
    'Rs. 85,000 by cashier',
    async ({ holdPaid, openAsOwner, closeAsOwner }) => {
      await openAsOwner()
      await holdPaid('REG-2', { status: 'retrieved' })
      await closeAsOwner()
    },
  ],
  [
    'the end of a part payment that another drawer has ended already',
    'Taken at another drawer, but in none',
    async ({ open, change, close, sell, entry }) => {
      await open('REG-2', { opening_balance: 86_000, cash_ins: [entry('k', PART)] })
      await change('REG-1', { cash_outs: [entry('k-ended', 'Part payment taken at another drawer')] })
      // 171,000 is the opening 86,000 and the part of 85,000, so the count proves that k was there
      // and REG-1 never had it.
      await close('REG-2', { closing_cash: 171_000 })
      await sell('A1', { cash_register_id: 'REG-2' })
      // Both drawers now hold an end of the same name. A part can end once, and the sale at REG-2
      // is what used it, so the cash-out of REG-1 is left without a reason.
      await change('REG-2', { ended_parts: [entry('k-ended', 'Sold')] })
    },
  ],
  [
    'a part payment that is said to be the change which somebody has put in',
    'Taken at another drawer, but in none',
    async ({ change, close, sell, entry }) => {
      // The name k would fit the end told below, but the description is not that of a part
      // payment. A fitting name alone must not turn change into a deposit.
      await change('REG-1', { cash_ins: [entry('k', 'Change from the safe')] })
      await sell('A1')
      await change('REG-1', { cash_outs: [entry('k-ended', 'Part payment taken at another drawer')] })
      // The drawer balances: 1,000 + 85,000 change + 85,000 sale - 85,000 out = 86,000. The count
      // gives no hint, so the notice has to come from the entries.
      await close('REG-1', { closing_cash: 86_000 })
    },
  ],
  [
    'a part payment that is said to be sold after its drawer has closed by itself',
    'Cash out told after a close',
    async ({ change, close, entry }) => {
      await change('REG-1', { cash_ins: [entry('k', PART)] })
      await close('REG-1', { closed_uncounted: true })
      // Nobody counted at the close, so there is no sum against which the later end could be
      // checked.
      await change('REG-1', { ended_parts: [entry('k-ended', 'Part payment taken at another drawer')] })
    },
  ],
  [
    'what a customer gets back who takes less than he had paid for',
    'Given back of a part payment',
    async ({ holdPaid, sell, change, close, entry }) => {
      await holdPaid('REG-1', { status: 'retrieved' })
      // 85,000 was paid and 80,000 is sold, so 5,000 goes back to the customer. The end of the
      // part would otherwise hide that difference.
      await sell('A1', { total_amount: 80_000 })
      await change('REG-1', { ended_parts: [entry('k-ended', 'Part payment taken at another drawer')] })
      await close()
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
    async ({ holdPaid, openAsOwner, sell, change, close, entry }) => {
      await openAsOwner()
      await holdPaid('REG-2', { status: 'retrieved' })
      // No bill has this time either.
      const end = { ...entry('k-ended', 'Part payment taken at another drawer'), created_at: 'x' }
      // A sale does exist, but not at the drawer where the part is said to be sold. It must not
      // serve as the reason for the cash-out.
      await sell('A1')
      await change('REG-1', { cash_outs: [end] })
      await close('REG-1', { closed_uncounted: true })
    },
  ],
  [
    'a part payment that another drawer is said to have taken, though it has no name',
    'Taken at another drawer, but in none',
    async ({ change, close, entry }) => {
      // Taking local_id out leaves an entry that lacks the field altogether, which is different
      // from one with an empty name.
      const { local_id, ...nameless } = entry('', 'Part payment taken at another drawer')
      await change('REG-1', { cash_outs: [nameless] })
      await close()
    },
  ],
  [
    'what went out for an edit of a small bill that no drawer has sold',
    'Drawer REG-1 "Edited bill #R7"',
    async ({ sell, change, close, entry }) => {
      // A bill of 10, paid by card and in no drawer, cannot be the reason for 85,000 in cash, even
      // though its number fits.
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
      // The sums cancel only for someone who ignores the method. The second half says bank, so it
      // does not take out again the cash that came in.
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
      // The entry has the right bill and sum but stands in other_takings and not in cash_ins, so
      // it must not count as cash paid for the order.
      await shop.change('REG-1', { other_takings: [shop.entry('i', 'Edited bill #O1')] })
      await shop.close()
    },
  ],
  [
    'a part payment that has ended in its own drawer, where nothing was sold',
    'Part payment ended without a sale',
    async ({ change, close, entry }) => {
      await change('REG-1', { cash_ins: [entry('k', PART)] })
      // An end with nothing but a name and a time, which has to be enough to find the part k.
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
      // Moves the start of the evening behind all that has been stored so far. The cash-in of
      // REG-1 belongs to a past evening, and the cash-out of REG-2 has to be judged in the next.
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
      // The bill is dated 40 hours back but arrives now, and names no drawer. Its age alone must
      // not make it an older bill whose cash may be given back.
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
      // The last step down, from 85,010 to 10, is exactly the 85,000 of the cash-out. Taken
      // together the two edits change nothing, so they give no reason to pay anything out.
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
      // A thousand pairs with the same bill numbers balance, and one cash-out for a bill that does
      // not exist is put behind them. When there is too much to look through, that itself has to
      // be told.
      const cash_outs = [...moves('o'), entry('x', 'Edited bill #NONE')]
      await change('REG-1', { cash_ins: moves('i'), cash_outs })
      await close()
    },
  ],
  [
    'cash that goes from one open drawer into the next, for bills that nobody has edited',
    'Drawer REG-1 "Edited bill #A1"',
    async ({ sell, open, change, close, entry }) => {
      await sell('A1')
      await change('REG-1', { cash_outs: [entry('o', 'Edited bill #A1')] })
      // Both halves have the same name and sum, so they match perfectly. The notice rests on the
      // missing edit of A1, which was sold and never changed.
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
])('the evening names %s', (_, told, steal) => expectTold(told, steal))

test('a deposit that its bill has used up lies in no drawer when another bill tells of it', async () => {
  const { push, change, close, entry, stored } = await shopWithDrawer()
  const part = { ...entry('k', PART), method: 'cash', register_number: 'REG-1' }
  const data = { cart: [], payments: { partial_payments: [part] } }
  // Both held bills tell of the same part k, and the second round sends its end under the same
  // name again. If either were counted twice, the drawer would no longer come to a difference of
  // 0.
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
  // The owner sends the same part k once more under another held bill. Telling of a deposit does
  // not make the owner the one who took it.
  await pushAsOwner(held('again'))
  await change('REG-1', { cash_ins: [entry('k', PART)] })
  await close()
  expect(await evening()).toEqual([])
})

test.each(['before', 'after'])(
  'a bill of which two tills made different ones %s its drawer was closed accuses nobody',
  async when => {
    const { server, businessId, by, push, pushAsOwner, open, change, close, sell, entry, stored } =
      await shopWithDrawer()
    await sell('A1')
    const [bill] = await stored('sales')
    const edit = editOf(bill)
    // Both halves of a move share one name, so that the cash-out of one drawer can be matched with
    // the cash-in of the other.
    const moved = (name: string, amount: number) => [{ ...entry(name, 'Edited bill #A1', -0.1), amount }]
    // -0.4 hours is 24 minutes ago. The edit at -28 minutes lies before that count and the one at
    // -20 after it, which is the whole difference between the two runs.
    const closing = { closed_at: inHours(-0.4), total_sales_count: 1 }
    if (when === 'before') await pushAsOwner(edit(84_000, -28))
    // With the early edit the drawer should hold 1,000 + 84,000 = 85,000, and without it 86,000.
    await close('REG-1', { ...closing, closing_cash: when === 'before' ? 85_000 : 86_000 })
    await open('REG-2')
    if (when === 'after') {
      await change('REG-2', { cash_outs: moved('less', 1000) })
      await change('REG-1', { cash_ins: moved('less', 1000) })
      await pushAsOwner(edit(84_000, -20))
    }
    await change('REG-2', { cash_ins: moved('more', 500) })
    await change('REG-1', { cash_outs: moved('more', 500) })
    // The edit function was made from the bill as first sold, so this goes from 85,000 to 85,500
    // and knows nothing of the 84,000. That fits the 500 moved for it.
    await push(edit(85_500, -10))
    // Before: 1,000 + 500 = 1,500. After: 1,000 - 1,000 + 500 = 500, as REG-2 had also given back
    // the 1,000.
    await close('REG-2', { closing_cash: when === 'before' ? 1500 : 500 })
    expect(await stored('cash_registers')).toMatchObject([{ difference: 0 }, { difference: 0 }])
    // The span starts at 0, so both edits fall into the one evening. The single notice is about
    // the 1,000 of the edit that was overwritten.
    const evening = await eveningNotices(server.database, businessId, 0, 1e9)
    expect(evening.map(({ body }) => body)).toEqual([
      expect.stringContaining(`Rs. 1,000 · last edited by ${by.person.username} · Drawer REG-1`),
    ])
  },
)

test.each(['was deleted before its edit came', 'a till has given back to a server that had lost it'])(
  'money that went from drawer to drawer for a bill that %s accuses nobody, once',
  async how => {
    const { push, pushAsOwner, open, change, close, sell, entry, stored, evening } = await shopWithDrawer()
    // The branch is read from the name of the case, so the word "lost" has to stay in that name
    // and out of the other.
    const isLost = how.includes('lost')
    // The recovered bill arrives with 80,000 already, so the server never sees it fall from
    // 85,000. The 5,000 moved has to be excused without an edit to show for it.
    await sell('A1', isLost ? { is_recovered: true, total_amount: 80_000 } : {})
    const entity_id = (await stored('sales'))[0]?.id
    if (!isLost) await pushAsOwner({ entity: 'sale', action: 'delete', entity_id })
    const moved = (name: string, amount: number) => ({ ...entry(name, 'Edited bill #A1', -0.1), amount })
    await change('REG-1', { cash_ins: [moved('less', 5000)] })
    await open('REG-2', { cash_outs: [moved('less', 5000)] })
    const data = { total_amount: 80_000 }
    if (!isLost) await push({ entity: 'sale', action: 'update', entity_id, data })
    // 1,000 - 5,000 = -4,000, so the count fits the entries and no shortage adds a notice of its
    // own.
    await close('REG-2', { closing_cash: -4000 })
    const isAccused = async () => (await evening()).some(({ title }) => title.startsWith('Taken at another'))
    expect(await isAccused()).toBe(false)

    // A second move for the same bill, now of 85,000. The excuse holds once, so this one has to be
    // told.
    await change('REG-1', { cash_ins: [moved('more', 85_000)] })
    await open('REG-3', { cash_outs: [moved('more', 85_000)] })
    await close('REG-3', { closing_cash: -84_000 })
    expect(await isAccused()).toBe(true)
  },
)

test('what two tills have each given back for one bill is told as that, and accuses neither of another thing', async () => {
  const { push, open, change, close, closeWithTakings, entry, stored, evening } = await shopWithDrawer()
  await closeWithTakings({ closed_at: inHours(-0.4), total_sales_count: 1 })
  const edit = editOf((await stored('sales'))[0])
  for (const [number, total_amount, minute] of [
    ['REG-2', 35_000, -20],
    ['REG-3', 25_000, -10],
  ] as const) {
    // The minutes become hours for the entry. Each till works from the 85,000 of the first bill:
    // REG-2 gives back 50,000 and REG-3 60,000, together more than the bill ever was.
    const moved = { ...entry(number, 'Edited bill #A1', minute / 60), amount: 85_000 - total_amount }
    await open(number, { opening_balance: 86_000, cash_outs: [moved] })
    await change('REG-1', { cash_ins: [moved] })
    await push(edit(total_amount, minute))
    await close(number, { closing_cash: 86_000 - moved.amount })
  }
  const titles = (await evening()).map(({ title }) => title.split(' · ')[0])
  expect(titles).toContain('Cash out for a bill that was edited at two tills')
  expect(titles).not.toContain('Taken at another drawer, but in none')
})

test('the edit of an older bill that is paid at a drawer which closes by itself accuses nobody', async () => {
  const { open, change, close, sell, entry, evening } = await shopWithDrawer()
  await sell('A1')
  await close('REG-1', { closing_cash: 86_000 })
  // Both halves have the name o. The money goes into the drawer that closes uncounted and does not
  // leave it, so that close must not lead to a notice about cash going out.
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
  // 1,000 + three cash-ins of 85,000 + the sale - two ended parts = 171,000. Of the two ends one
  // is covered by the sale of A1 and the other by the edit of A0.
  await close('REG-1', { closing_cash: 171_000 })
  expect(await evening()).toEqual([])
})

test('whoever is paid for what he adds to an online order that was paid by bank is not accused', async () => {
  const shop = await shopWithDrawer()
  const edit = await orderOnline(shop, 'bank transfer')
  // The bill doubles to 170,000, and the split leaves 85,000 with the bank. The cash-in has to be
  // weighed against the added 85,000, not against the whole bill.
  await edit({ total_amount: 170_000, payment_method: { 'bank transfer': 85_000, cash: 85_000 } })
  await shop.change('REG-1', { cash_ins: [shop.entry('i', 'Edited bill #O1')] })
  await shop.close('REG-1', { closing_cash: 86_000 })
  expect((await shop.evening()).filter(({ title }) => title.startsWith('Money'))).toEqual([])
})

test('a rupee in a drawer pays for no online order that was to be paid by bank', async () => {
  const shop = await shopWithDrawer()
  const edit = await orderOnline(shop, 'bank transfer')
  await edit({ discount_amount: 1 })
  // There is an edit and there is a cash entry for O1, but of 1 rupee. The sum has to matter, or a
  // token entry would make the whole order count as paid.
  await shop.change('REG-1', { cash_ins: [{ ...shop.entry('i', 'Edited bill #O1'), amount: 1 }] })
  const [bill] = await shop.stored('sales')
  expect(await isUnpaidOrder(shop.server.database, { ...bill })).toBe(true)
})

test('money in another drawer makes up for what was added to a bill after the count, and not for what is added next', async () => {
  const { push, open, change, close, sell, entry, stored, day, lastNo, evening } = await shopWithDrawer()
  await sell('A1')
  await close('REG-1', { closed_at: inHours(-0.4), closing_cash: 86_000, total_sales_count: 1 })
  // 5,000 is just what the first edit adds, from 85,000 to 90,000. Once that edit has used the
  // move, nothing is left for the step to 95,000.
  const moved = (name: string) => [{ ...entry(name, 'Edited bill #A1', -0.1), amount: 5000 }]
  await open('REG-2', { cash_ins: moved('in') })
  await close('REG-2', { closing_cash: 6000 })
  await change('REG-1', { cash_outs: moved('out') })
  const [bill] = await stored('sales')
  const eveningAfter = async (total_amount: number) => {
    await push({ entity: 'sale', action: 'update', entity_id: bill?.id, data: { total_amount } })
    const told = (await evening()).map(({ body }) => body)
    // Has to come after the notices are read: the next call then begins behind this edit and sees
    // only its own.
    day.afterNo = await lastNo()
    return told
  }
  // The two calls depend on their order, since the second finds the bill at 90,000 and the moved
  // money already spent.
  expect(await eveningAfter(90_000)).toEqual([])
  expect(await eveningAfter(95_000)).toEqual([
    expect.stringContaining('Rs. 5,000 · REG-1 · changed after it'),
  ])
})
