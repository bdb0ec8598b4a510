/*
 * Sets up a shop, puts gift vouchers through its sync push and voucher routes, and checks what
 * they are worth afterwards. Each test builds its own shop with voucherShop, has vouchers made
 * there, and mostly pushes bills that sell or spend them by code. A claim about a voucher that
 * cannot be met comes back among the conflicts of the push, while the errors stay empty and the
 * bill is still taken. Results are read back by lookup, by history or from the stored records.
 * Expected balances count down from the face value of 1000 that generate gives.
 */
import { expect, test } from 'vitest'
import { voucherDigest } from '../../common/vouchers/codes'
import type { GiftVoucher } from '../../common/vouchers/voucher'
import { hire, newShop } from '../accounts/testing'
import { writeRecords } from '../records/write'
import { pushingShop, sale } from '../sync/push/testing'
import { VOUCHERS } from './access'

/**
 * Adds voucher helpers to a shop that can push. `get` hands back just the body, while `post` hands
 * back the whole answer, so that a test can also check the status of a refusal.
 */
async function voucherShop() {
  const shop = await pushingShop()
  const get = async (path: string) => (await shop.owner.call('GET', VOUCHERS + path)).body
  const post = (path: string, body?: object) => shop.owner.call('POST', VOUCHERS + path, body)
  // The return type promises at least one voucher, so tests can take `[{ code }]` apart without a
  // check. A second one may be undefined to the compiler, which is why some tests write
  // `sold?.code`.
  const generate = async (quantity: number): Promise<[GiftVoucher, ...GiftVoucher[]]> =>
    (await post('/bulk', { quantity, value: 1000 })).body.vouchers
  const lookUp = async (code: string) => (await get(`/lookup/${code}`)).voucher
  return { ...shop, get, post, generate, lookUp }
}

/** Beside the soap on the bill. */
const selling = (code: string, terms = {}, fields = {}) =>
  sale(0, 1, {
    gift_voucher_sales: [{ code, amount: 1000, ...terms }],
    total_amount: 1150,
    payments: [{ method: 'cash', amount: 1150 }],
    ...fields,
  })
/**
 * A voucher is spent under gift_vouchers and sold under gift_voucher_sales. One bill may carry
 * both lists, with different codes, when one voucher helps to pay for another.
 */
const spending = (code: string, amount: number) => sale(0, 1, { gift_vouchers: [{ code, amount }] })

// The bills name their drawer by the register number, which is also the local_id under which
// `open` pushes it. Only REG-1 is open when the bills come in.
test('a bill whose cash lies in no drawer sells no voucher and fits no exchange token, until its drawer arrives', async () => {
  const { server, businessId, branchId, push, generate, lookUp, stored, addProduct } = await voucherShop()
  const colleague = await hire(server, businessId, branchId, 'cashier')
  const open = (register_number: string) => {
    const data = { register_number, opened_at: new Date().toISOString(), opening_balance: 100 }
    const drawer = { entity: 'cash_registers', action: 'create', local_id: register_number, data } as const
    return push([drawer], { by: colleague })
  }
  await open('REG-1')
  const soap = await addProduct()
  // Pushes a bill that sells a voucher, a sale of soap, and a token for that soap, then returns a
  // function that reads the outcome anew at each call. The token takes the voucher's code as its
  // id, so one code finds both. The token counts as fitted once it has a sale_id.
  const sell = async (drawer: object) => {
    const [{ code }] = await generate(1)
    const bill = selling(code, {}, { ...drawer, names_no_register: false })
    const bought = sale(soap, 1, { ...drawer, names_no_register: false })
    const sale_item_local_id = `${bought.local_id}-item-0`
    const products = [{ sale_item_local_id, product_id: soap, quantity: 1, line_total: 150 }]
    const token = { token_id: code, amount: 150, local_sale_id: bought.local_id, products }
    await push([bill, bought, { entity: 'exchange_tokens', action: 'create', local_id: code, data: token }])
    return async () => {
      const fitted = (await stored('exchange_tokens')).find(({ token_id }) => token_id === code)
      return [(await lookUp(code)).balance, Boolean(fitted?.sale_id)]
    }
  }
  // The elements are awaited one after the other, so the four pushes do not overlap. With
  // names_no_register set to false, a bill that names no drawer at all sells nothing either, and
  // neither does one with an unknown session.
  const [inDrawer, late, inNone, unknown] = [
    await sell({ cash_register_id: 'REG-1' }),
    await sell({ cash_register_id: 'REG-2' }),
    await sell({}),
    await sell({ session_id: '5' }),
  ]
  const worth = () => Promise.all([inDrawer(), late(), inNone(), unknown()])
  expect(await worth()).toEqual([
    [1000, true],
    [0, false],
    [0, false],
    [0, false],
  ])
  // Only the late pair changes, from [0, false] to [1000, true], and its bills are not sent again.
  // The arrival of the drawer alone has to settle what was waiting for it.
  await open('REG-2')
  expect(await worth()).toEqual([
    [1000, true],
    [1000, true],
    [0, false],
    [0, false],
  ])
})

const wallet = { method_code: 'wallet', method_name: 'Wallet' }

// Each row gives the record that is missing at first and how the bill refers to it. The second row
// finds the customer by phone although the bill writes the number in its local form and the record
// has the country code.
test.each([
  ['customer', 'credit_sale', { customer_local_id: 'asha' }, { customer_name: 'Asha' }],
  ['customer', 'credit_sale', { customer_phone: '077 123 4567' }, { phone: '+94771234567' }],
  ['employee', 'credit_sale', { employee_id: 'asha' }, { employee_name: 'Asha' }],
  ['pos_v3_payment_method', 'Wallet', {}, wallet],
])('a voucher is sold once the %s is here that pays for it by %s', async (entity, method, payer, data) => {
  const { generate, push, lookUp } = await voucherShop()
  const [{ code }] = await generate(1)
  const [{ code: card }] = await generate(1)
  // The bill of 1150 is paid with 300 from another voucher and 850 by the tested method. The empty
  // payments list replaces the cash that `selling` would otherwise put there, which would pay for
  // the voucher at once.
  const payments = { payment_method: { gift_voucher: 300, [method]: 850 }, payments: [] }
  const bill = selling(code, {}, { ...payer, ...payments, gift_vouchers: [{ code: card, amount: 300 }] })
  const isSold = async () => [(await lookUp(code)).status, (await lookUp(card)).balance]
  // Waiting for a payer is no conflict, so nothing is reported here. The card is charged straight
  // away all the same: 1000 - 300 = 700, while the new voucher is still unsold.
  expect(await push([selling(card), bill])).toMatchObject({ errors: [], conflicts: [] })
  expect(await isSold()).toEqual(['unsold', 700])
  await push([{ entity, action: 'create', local_id: 'asha', data }])
  // The bill is sent a second time on purpose. The voucher has to be active by now, and the card
  // must still hold 700 and not 400.
  expect(await push([bill])).toMatchObject({ errors: [], conflicts: [] })
  expect(await isSold()).toEqual(['active', 700])
})

// The bill first waits for a customer and is changed within the same push. A deleted bill must not
// come back to life when the customer arrives, and one that was turned into a cash bill must not
// wait for the customer any longer.
test.each([
  ['deleted', { action: 'delete' as const }, 'unsold'],
  ['paid in cash', { action: 'update' as const, data: { payment_method: 'cash' } }, 'active'],
])('the voucher of a bill that is %s stays so when its customer comes', async (_, change, status) => {
  const { generate, push, lookUp } = await voucherShop()
  const [{ code }] = await generate(1)
  const bill = selling(code, {}, { payment_method: 'credit_sale', payments: [], customer_local_id: 'asha' })
  const customer = {
    entity: 'customer',
    action: 'create' as const,
    local_id: 'asha',
    data: { city: 'Galle' },
  }
  // The status is checked after both rounds, so it has to be right before the customer comes and
  // must not move afterwards. For the deletion `data` stays empty; for the update the spread of
  // `change` puts the new payment method there.
  for (const changes of [[bill, { ...bill, data: {}, ...change }], [customer]]) {
    await push(changes)
    expect(await lookUp(code)).toMatchObject({ status })
  }
})

// The pushes give the method its history in order: created as wallet, renamed to purse, deleted.
// The bill comes last and still names wallet, as a till does that has not heard of the changes.
test('a till sells a voucher by a method that was renamed and deleted since', async () => {
  const { generate, push, lookUp } = await voucherShop()
  const [{ code }] = await generate(1)
  const method = { entity: 'pos_v3_payment_method', action: 'create', local_id: 'wallet' } as const
  await push([{ ...method, data: wallet }])
  await push([{ ...method, action: 'update', data: { method_code: 'purse', method_name: 'Purse' } }])
  await push([{ ...method, action: 'delete' }])
  await push([selling(code, {}, { payment_method: 'wallet' })])
  expect(await lookUp(code)).toMatchObject({ status: 'active' })
})

test('a sale gives the face value from its own business day, once, and in whatever order the bills come', async () => {
  const { generate, push, lookUp, get } = await voucherShop()
  const [{ code, id }] = await generate(1)
  // The bill claims a discount of 100 percent although the voucher was paid in full. The stored
  // voucher is expected to say 0 percent and a sold_amount of 1000.
  const terms = { expiry_unit: 'month', expiry_count: 1, discount_percent: 100 }
  // In Colombo this is the 31st.
  const sold = selling(code.toLowerCase(), terms, { created_at: '2025-01-30T20:00:00.000Z' })
  const spent = spending(code, 300.5)
  // The spending arrives before the sale, and both arrive twice. The balance must come to 1000 -
  // 300.5 = 699.5, and the history to two entries. One month after 31 January ends on 28 February,
  // as there is no 31st in that month.
  for (const bill of [spent, sold, spent, sold]) expect((await push([bill])).conflicts).toEqual([])
  const voucher = { balance: 699.5, sold_amount: 1000, discount_percent: 0, expiry_date: '2025-02-28' }
  expect(await lookUp(code.replaceAll('-', ''))).toMatchObject({
    ...voucher,
    status: 'expired',
    usable: false,
  })
  expect((await get(`/${id}/history`)).history).toHaveLength(2)
  // An expired voucher is no longer listed as active, and its 699.5 no longer counts as
  // outstanding. The search text is an encoded #1, which finds the voucher by its serial number.
  expect((await get('?status=active')).total).toBe(0)
  expect(await get('?status=expired&q=%231')).toMatchObject({ total: 1, summary: { outstanding_balance: 0 } })

  // A different bill that sells the same code is a conflict, and it must leave balance, sold
  // amount and expiry date as the first sale set them.
  expect((await push([selling(code)])).conflicts[0]?.message).toContain('had already been sold')
  expect(await lookUp(code)).toMatchObject(voucher)

  // Tills without a network send it late, and a bill may have been held overnight.
  const days = ['2025-02-28', '2025-03-01', '2025-03-02']
  // The voucher runs until 28 February. Bills of that day and of the day after pass, and only the
  // one of 2 March is reported, so there is one day of grace, counted by the date of the bill and
  // not by its arrival.
  const late = days.map(day =>
    sale(0, 1, { gift_vouchers: [{ code, amount: 1 }], created_at: `${day}T09:00Z` }),
  )
  expect((await push(late)).conflicts).toEqual([
    expect.objectContaining({ message: expect.stringContaining('had expired') }),
  ])
})

test('of a voucher that was changed thousands of times its history shows the newest', async () => {
  const { server, businessId, generate, get } = await voucherShop()
  const [{ id }] = await generate(1)
  // All 1500 rows get the same created_at, because now() does not move within a statement. The
  // time alone therefore cannot order them, and the history still has to begin with the row that
  // was added last, the one with amount 1500.
  await server.database.query(
    `insert into gift_voucher_movements (business_id, voucher_id, type, amount, balance_after, created_at)
     select $1, $2, 'adjust', number, 0, now() from generate_series(1, 1500) number`,
    [businessId, id],
  )
  const { history } = await get(`/${id}/history`)
  expect(history).toHaveLength(1000)
  expect(history[0].amount).toBe(1500)
})

test('a bill with a diary for a note keeps it and takes from the voucher', async () => {
  const { generate, push, lookUp, stored } = await voucherShop()
  const [{ code }] = await generate(1)
  // The line has 49 characters, so 300 of them make a note of 14,700, which must be stored
  // unchanged. The doubled note of 29,400 further down is only required to keep more than 15,000.
  const notes = '[05.03.2026] phoned, promised Rs. 1000 by Friday\n'.repeat(300)
  const bill = spending(code, 700)
  await push([selling(code), { ...bill, data: { ...Object(bill.data), notes } }])
  expect(await lookUp(code)).toMatchObject({ balance: 300 })
  // Index 0 is the bill that sold the voucher, so the bill with the note is at index 1 and the
  // longer one at index 2.
  expect((await stored('sales'))[1]).toMatchObject({ notes })
  const longer = spending(code, 100)
  await push([{ ...longer, data: { ...Object(longer.data), notes: notes.repeat(2) } }])
  expect(await lookUp(code)).toMatchObject({ balance: 200 })
  expect(String((await stored('sales'))[2]?.notes).length).toBeGreaterThan(15_000)
})

// Both bills ask for 700 of the same 1000. Whichever comes first takes 700, the other takes the
// 300 that are left and is reported as 400 short. Which device loses is left open, so the
// conflicts of both answers are joined before they are compared.
test('two tills that spend one voucher at once leave 0, and a refill counts from there', async () => {
  const { generate, push, lookUp, post, stored } = await voucherShop()
  const [{ code, id }] = await generate(1)
  await push([selling(code)])
  const answers = await Promise.all(['a', 'b'].map(device => push([spending(code, 700)], { device })))
  expect(answers.flatMap(({ conflicts }) => conflicts.map(({ message }) => message))).toEqual([
    expect.stringContaining('was Rs. 400.00 short'),
  ])
  // The bill that came up short is stored too: one sale of the voucher and two spendings make
  // three.
  expect(await stored('sales')).toHaveLength(3)
  expect(await lookUp(code)).toMatchObject({ balance: 0, status: 'redeemed' })

  // The same request_id is sent twice, as after a double press, and must add 250 just once. The
  // count starts from 0 and not from the 400 that could not be taken, or the balance would be
  // below zero.
  for (const _press of [1, 2]) await post(`/${id}/adjust`, { amount: 250, request_id: 'once' })
  expect(await lookUp(code)).toMatchObject({ balance: 250, usable: true })
  expect((await post(`/${id}/adjust`, { amount: -300 })).body.detail).toBe(
    'Only Rs. 250.00 is left on this voucher',
  )

  // Cancelling is final here: a later spending is a conflict, an adjustment is refused with 400,
  // and the status stays cancelled.
  await post(`/${id}/cancel`)
  expect((await push([spending(code, 10)])).conflicts[0]?.message).toContain('had been cancelled')
  expect((await post(`/${id}/adjust`, { amount: 5 })).status).toBe(400)
  expect(await lookUp(code)).toMatchObject({ status: 'cancelled' })
})

// Each row ends with the amount that the sale entry in the history must show as paid for the
// voucher. Goods come first: in the last row 1050 less 150 for the soap leaves 900, which is short
// of 1000, so the voucher stays unsold and no discount explains the gap.
test.each([
  ['nothing', { total_amount: 0, payments: [], items: [] }, 0],
  ['the goods beside it', { total_amount: 150, payments: [{ method: 'cash', amount: 150 }] }, 0],
  ['a bill that does not count', { status: 'voided' }, 0],
  ['money that is paid back', { refund_original_sale_number: '7', total_amount: -1150 }, 0],
  [
    'goods that nobody had bought',
    { total_amount: 0, payments: [], items: [{ quantity: -1, line_total: -1000 }] },
    0,
  ],
  ['a voucher that the bill does not name', { payment_method: 'gift_voucher' }, 0],
  [
    'a voucher that is not there',
    { payment_method: 'gift_voucher', gift_vouchers: [{ code: 'GV-AAAA-BBBB-CCCC', amount: 1150 }] },
    0,
  ],
  ['a debt of nobody', { payment_method: 'credit sale' }, 0],
  ['a debt of a customer who is not there', { payment_method: 'credit_sale', customer_id: 99_999_999 }, 0],
  ['a part of it', { total_amount: 1050, payments: [{ method: 'cash', amount: 1050 }] }, 900],
])('a voucher that is sold for %s stays unsold and pays for nothing', async (_, bill, amount) => {
  const { generate, push, lookUp, get } = await voucherShop()
  const [{ code, id }] = await generate(1)
  // The second bill tries to spend the voucher in the same push. Since the sale failed it gets
  // nothing and is short of the full 1,000, so two conflicts are expected, in the order of the
  // bills.
  const { conflicts, errors } = await push([selling(code, {}, bill), spending(code, 1000)])
  expect(errors).toEqual([])
  expect(conflicts.map(({ message }) => message)).toEqual([
    expect.stringContaining('stays unsold'),
    expect.stringContaining('was Rs. 1,000.00 short'),
  ])
  expect(await lookUp(code)).toMatchObject({ status: 'unsold', balance: 0 })
  // The history begins with the newest entry, so the last one is the oldest, which is the
  // attempted sale.
  expect((await get(`/${id}/history`)).history.at(-1)).toMatchObject({ type: 'sale', amount })
})

test('a voucher pays for another one only once somebody has bought it', async () => {
  const { generate, push, lookUp } = await voucherShop()
  const [first] = await generate(1)
  const [second] = await generate(1)
  const [third] = await generate(1)
  const paidBy = ({ code }: GiftVoucher) => ({
    ...{ items: [], total_amount: 1000, payment_method: 'gift_voucher' },
    gift_vouchers: [{ code, amount: 1000 }],
  })
  // The first voucher was generated but never sold, so it holds no money and cannot pay for the
  // second one.
  const { conflicts } = await push([selling(second.code, {}, paidBy(first))])
  expect(conflicts).toMatchObject([{ message: expect.stringContaining('stays unsold') }])
  expect(await lookUp(second.code)).toMatchObject({ status: 'unsold', balance: 0 })
  const [card] = await generate(1)
  // Here the card is sold by the first bill of the push and pays in the second. The changes take
  // effect in order, so the money is already on the card when the second bill needs it.
  expect((await push([selling(card.code), selling(third.code, {}, paidBy(card))])).conflicts).toEqual([])
  expect(await lookUp(third.code)).toMatchObject({ status: 'active', balance: 1000 })
})

test('goods that came back pay for one voucher, however many bills name their exchange token', async () => {
  const { generate, push, lookUp } = await voucherShop()
  const vouchers = await generate(4)
  const line = { local_id: 'radio', product_name: 'Radio', quantity: 2, line_total: 2000 }
  const sold = sale(0, 2, { total_amount: 2000, items: [line] })
  // By default a token names the bill on which the radio was bought. Passing an empty object
  // leaves that name out, which makes EXCH-2 a token without proof of payment. Each token stands
  // for one of the two radios, so for 1000 of the 2000.
  const tokenOf = (token_id: string, fields: object = { local_sale_id: sold.local_id }) => ({
    ...({ entity: 'exchange_token', action: 'create', local_id: token_id } as const),
    data: {
      ...{ token_id, amount: 1000, status: 'pending', ...fields },
      products: [{ sale_item_local_id: 'radio', quantity: 1 }],
    },
  })
  await push([sold, tokenOf('EXCH-1'), tokenOf('EXCH-2', {})])
  const back = {
    is_exchange_return: true,
    exchange_token_id: 'EXCH-1',
    quantity: -1,
    line_total: -1000,
  }
  const billOf = ({ code }: { code: string }, item: object) =>
    selling(code, {}, { total_amount: 0, payments: [], items: [item] })
  // It names no bill on which anybody had paid for the goods.
  const free = await push([billOf(vouchers[0], { ...back, exchange_token_id: 'EXCH-2' })])
  expect(free.conflicts).toHaveLength(1)
  const bills = vouchers.map(voucher => billOf(voucher, back))
  // The first round sends two bills and one goes unsold. The second round sends all four: the
  // first bill is a repeat of a good one, while the second is reported again together with the two
  // new ones, which makes three. The earlier failure with EXCH-2 does not keep the first voucher
  // from being sold.
  for (const [sent, unsold] of [
    [bills.slice(0, 2), 1],
    [bills, 3],
  ] as const) {
    const { errors, conflicts } = await push([...sent])
    expect([errors.length, conflicts.length]).toEqual([0, unsold])
  }
  const found = await Promise.all(vouchers.map(({ code }) => lookUp(code)))
  expect(found.map(({ status }) => status)).toEqual(['active', 'unsold', 'unsold', 'unsold'])
})

// In the first row both bills carry the same sale_number, which must not let the second pass as a
// repeat of the first. In the second row the token is cancelled before any bill uses it, so
// neither voucher is sold.
test.each([
  ['under the number of the first one', 'pending', { sale_number: 'same00' }, ['active', 'unsold']],
  ['when it was cancelled', 'cancelled', {}, ['unsold', 'unsold']],
])('a token pays for no further voucher %s', async (_, status, fields, ends) => {
  const { generate, push, lookUp } = await voucherShop()
  const vouchers = await generate(2)
  const line = { local_id: 'radio', product_name: 'Radio', quantity: 1, line_total: 1000 }
  const sold = sale(0, 1, { total_amount: 1000, items: [line] })
  const products = [{ sale_item_local_id: 'radio', quantity: 1 }]
  const data = { token_id: 'EXCH-1', local_sale_id: sold.local_id, amount: 1000, status, products }
  await push([sold, { entity: 'exchange_token', action: 'create', local_id: 'EXCH-1', data }])
  // The line total is text with a space in front. It has to be read as -1000 all the same, since
  // the first voucher of the first row ends up active.
  const back = { is_exchange_return: true, exchange_token_id: 'EXCH-1', quantity: -1, line_total: ' -1000' }
  for (const { code } of vouchers)
    await push([selling(code, {}, { ...fields, total_amount: 0, payments: [], items: [back] })])
  const found = await Promise.all(vouchers.map(({ code }) => lookUp(code)))
  expect(found.map(one => one.status)).toEqual(ends)
})

test('an edit that takes back the money for a voucher is told, also in the history of the voucher', async () => {
  const { generate, push, lookUp, get } = await voucherShop()
  const [{ code, id }] = await generate(1)
  const bill = selling(code)
  // Sends only the fields that change, with a fresh client_timestamp for each edit, and returns
  // the messages of the conflicts.
  const edit = async (data: object) => {
    const client_timestamp = new Date().toISOString()
    const { conflicts } = await push([{ ...bill, action: 'update', client_timestamp, data: { ...data } }])
    return conflicts.map(({ message }) => message)
  }
  await push([bill])
  // The goods now come to 300, and 1300 - 300 still leaves the full 1000 for the voucher, so there
  // is nothing to tell.
  expect(await edit({ total_amount: 1300, items: [{ quantity: 2, line_total: 300 }] })).toEqual([])
  const told = 'pays Rs. 0.00 in place of Rs. 1,000.00'
  // Emptying the list does not undo the sale, and the money is still there, so this is silent. The
  // next edit takes the money away and is told. The edit of the notes after it must not repeat the
  // message.
  expect(await edit({ gift_voucher_sales: [] })).toEqual([])
  expect(await edit({ total_amount: 0, items: [] })).toEqual([expect.stringContaining(told)])
  expect(await edit({ notes: 'Later' })).toEqual([])
  expect(await lookUp(code)).toMatchObject({ status: 'active', balance: 1000 })
  const { history } = await get(`/${id}/history`)
  expect(history.filter(({ note }: { note: string | null }) => note?.includes(told))).toHaveLength(1)
})

// The rows take the money back in different ways: the bill is deleted, voided, turned into a debt
// of an unknown customer, or paid by a method that brings nothing for the voucher. The voucher
// stays active with 1000 in each case, since it may already be in somebody's hands.
test.each([
  ['deleted', { action: 'delete' as const }],
  ['edited', { data: { status: 'voided' } }],
  ['edited', { data: { payment_method: 'credit_sale', payments: [], customer_local_id: 'nobody' } }],
  ['edited', { data: { payment_method: 'loyalty', payments: [] } }],
])('a bill that is %s and leaves its voucher good is told, once', async (what, change) => {
  const { generate, push, lookUp, get } = await voucherShop()
  const [{ code, id }] = await generate(1)
  const bill = selling(code)
  await push([bill])
  // `change` is spread last so that it can replace the action or the data given above it. The
  // first row turns the update into a deletion in this way.
  const edit = {
    ...bill,
    action: 'update' as const,
    data: {},
    client_timestamp: new Date().toISOString(),
    ...change,
  }
  const { conflicts } = await push([edit])
  const told = expect.stringContaining(`was ${what} and pays Rs. 0.00 in place of Rs. 1,000.00`)
  expect(conflicts.map(({ message }) => message)).toEqual([told])
  expect(await lookUp(code)).toMatchObject({ status: 'active', balance: 1000 })
  const { history } = await get(`/${id}/history`)
  // Entries without a note are dropped, so this proves that the message was written to the history
  // exactly once.
  expect(history.map(({ note }: { note: string | null }) => note).filter(Boolean)).toEqual([told])
})

test('whoever sells a voucher that was spent before is told, and the customer with it', async () => {
  const { generate, push } = await voucherShop()
  const [{ code }] = await generate(1)
  const now = Date.now()
  const at = (ms: number) => ({ created_at: new Date(now + ms).toISOString() })
  // The spending is dated a minute before the sale. Nothing is reported when it arrives, since the
  // sale may simply be on its way. The conflict comes with the sale, whose date shows that the
  // voucher was used too early, and it names bill free1.
  const stolen = sale(0, 1, { gift_vouchers: [{ code, amount: 1000 }], sale_number: 'free1', ...at(-60_000) })
  expect((await push([stolen])).conflicts).toEqual([])
  expect((await push([selling(code, {}, at(0))])).conflicts[0]?.message).toContain(
    'had been spent on bill free1 before it was sold',
  )
})

// Both rows leave 900 paid for a face value of 1000. In the first the bill records a discount of
// 100. In the second the radio on the token was listed at 1000 but bought for 900. Unlike a plain
// shortfall, this sells the voucher at the lower worth.
test.each([
  ['an older till took a discount', { items: [], discount_amount: 100, total_amount: 900 }],
  [
    'a token has paid, for goods with a discount',
    { items: [{ exchange_token_id: 'EXCH-1', line_total: -1000 }], total_amount: 0, payments: [] },
  ],
])('a voucher for which %s is worth what the customer paid', async (_, reduced) => {
  const { generate, push, lookUp, get } = await voucherShop()
  const [{ code, id }] = await generate(1)
  const line = { local_id: 'radio', product_name: 'Radio', quantity: 1, line_total: 1000 }
  const radio = sale(0, 1, { discount_amount: 100, total_amount: 900, items: [line] })
  const token = {
    ...{ token_id: 'EXCH-1', amount: 1000, paid_amount: 900, local_sale_id: radio.local_id },
    products: [{ sale_item_local_id: 'radio', quantity: 1 }],
  }
  await push([radio, { entity: 'exchange_token', action: 'create', local_id: 'EXCH-1', data: token }])
  const { conflicts } = await push([selling(code, {}, reduced), spending(code, 400)])
  expect(conflicts).toEqual([
    expect.objectContaining({ message: expect.stringContaining('is worth Rs. 900.00') }),
  ])
  // 900 - 400 leaves 500, while initial_value keeps the face value of 1000. The spending causes no
  // conflict of its own.
  expect(await lookUp(code)).toMatchObject({ status: 'active', balance: 500, initial_value: 1000 })
  expect((await get(`/${id}/history`)).history.at(-1)).toMatchObject({ type: 'sale', amount: 900 })
})

// The digest is made from the id and the code together. The owner gets the plain code of the sold
// voucher, while for the unsold one even the owner's device gets only the digest.
test('a device knows a voucher only by a digest of its code while it is unsold, or its user may not see it', async () => {
  const { generate, push, get, server, businessId, branchId } = await voucherShop()
  const [unsold, sold] = await generate(2)
  await push([selling(sold?.code ?? '')])
  const { vouchers } = await get('/offline-snapshot')
  const codes = new Map(vouchers.map(({ id, code }: GiftVoucher) => [id, code]))
  expect(codes.get(sold?.id)).toBe(sold?.code)
  expect(codes.get(unsold.id)).toBe(voucherDigest(unsold.id, unsold.code))

  const clerk = await hire(server, businessId, branchId, 'cashier')
  // The `||` replaces the whole items list of the permissions with an empty one, so the clerk has
  // no voucher right left. Now the sold voucher must come as a digest too.
  await server.database.query(
    `update user_permissions set data = data || '{"items": []}' where business_id = $1`,
    [businessId],
  )
  const { body } = await clerk.call('GET', `${VOUCHERS}/offline-snapshot`)
  expect(body.vouchers.map(({ code }: GiftVoucher) => code).sort()).toEqual(
    [unsold, sold].map(one => voucherDigest(Number(one?.id), one?.code)).sort(),
  )
})

test('vouchers whose answer was lost are generated once', async () => {
  const { post, get } = await voucherShop()
  // The two paths use different request ids, so that the second is not answered with the voucher
  // of the first. The quantity in the first body is ignored, as a single voucher is made there. In
  // total 1 + 3 = 4 vouchers and one batch may exist.
  for (const [path, quantity] of [
    ['', 1],
    ['/bulk', 3],
  ] as const) {
    const body = { value: 500, quantity, request_id: `lost${path}` }
    const [first, again] = [await post(path, body), await post(path, body)]
    expect(first.status).toBe(200)
    expect(again.body).toEqual(first.body)
  }
  expect(await get('')).toMatchObject({ total: 4 })
  expect((await get('/batches')).batches).toHaveLength(1)
})

test('no bill is refused for what it says of vouchers', async () => {
  const { generate, push } = await voucherShop()
  const [{ code }] = await generate(1)
  // These entries have the wrong type, a code that is no text, an amount that overflows once it is
  // multiplied into cents, and an expiry beyond what a date can hold. The bills themselves must
  // still be applied.
  const odd = [null, 7, { code: {} }, { code, amount: 1e308, expiry_unit: 'year', expiry_count: 1e9 }]
  const answer = await push([
    sale(0, 1, { gift_vouchers: odd, gift_voucher_sales: odd }),
    sale(0, 1, { gift_vouchers: 'x' }),
  ])
  expect(answer).toMatchObject({ errors: [], applied_count: 2 })
})

test('a device pages through a batch and then hears only of what has changed', async () => {
  const { generate, get, post, server, owner } = await voucherShop()
  const vouchers = await generate(5000)
  const [{ id, batch_id, code }] = vouchers
  // Serial numbers run from 1 without a gap, in the order of the answer. The codes leave out I, O,
  // 0 and 1, which are easily mixed up when read aloud or typed.
  expect(
    vouchers.every(
      (one, place) => one.serial_no === place + 1 && /^GV(-[A-HJ-NP-Z2-9]{4}){3}$/.test(one.code),
    ),
  ).toBe(true)
  let cursor = ''
  // Follows the pages until has_more is false. The cursor outlives the call, so the next call asks
  // only for what changed since the last page. Both next_since and next_after_id have to be sent
  // back.
  async function readChanged(): Promise<GiftVoucher[]> {
    const page = await get(`/offline-snapshot?${cursor}`)
    cursor = `since=${page.next_since}&after_id=${page.next_after_id}`
    return [...page.vouchers, ...(page.has_more ? await readChanged() : [])]
  }
  expect(await readChanged()).toEqual(
    vouchers.map(one => ({ ...one, code: voucherDigest(one.id, one.code) })),
  )
  await post(`/${id}/cancel`)
  // One cancelled voucher out of 5000 comes back, which shows that the cursor skips what the
  // device already has.
  expect(await readChanged()).toMatchObject([{ id, status: 'cancelled' }])

  expect((await post('/mark-printed', { printed: true })).status).toBe(400)
  await post('/mark-printed', { batch_id })
  // The cancelled voucher counts neither in the quantity nor in the printed count, hence 4999. The
  // export below still lists it, with its status.
  expect((await get('/batches')).batches).toMatchObject([
    { quantity: 4999, printed_count: 4999, face_value: 1000 },
  ])
  const headers = { authorization: `Bearer ${owner.token}` }
  const csv = await server.app.inject({ url: `${VOUCHERS}/batches/${batch_id}/export`, headers })
  expect(csv.body.split('\r\n')[1]).toBe(`1,${code},1000.00,,0,cancelled`)
})

test('each right opens its own routes and no others', async () => {
  const { generate, server, businessId, branchId, stored } = await voucherShop()
  const [{ id, batch_id, code }] = await generate(1)
  const clerk = await hire(server, businessId, branchId, 'cashier')
  // The first column is the right that a route needs, where an empty text means that none is
  // needed. Marking as printed needs view, and taking the mark away needs reprint.
  const routes = [
    ['', 'GET', `/lookup/${code}`],
    ['', 'GET', '/offline-snapshot'],
    ['view', 'GET', ''],
    ['view', 'GET', '/batches'],
    ['view', 'GET', `/${id}/history`],
    ['view', 'POST', '/mark-printed', { voucher_ids: [id] }],
    ['reprint', 'POST', '/mark-printed', { voucher_ids: [id], printed: false }],
    ['create', 'POST', '', { value: 5 }],
    ['create', 'POST', '/bulk', { value: 5, quantity: 1 }],
    ['export', 'GET', `/batches/${batch_id}/export`],
    ['cancel', 'POST', `/${id}/adjust`, { amount: 5 }],
    ['cancel', 'POST', `/${id}/cancel`],
  ] as const
  const member = (await stored('business_users')).find(({ user_id }) => user_id === clerk.person.id)
  const grants = { business_id: businessId, id: Number(member?.id) }
  const headers = { authorization: `Bearer ${clerk.token}` }
  // Each round replaces the previous grant, so the clerk holds one right at a time. The action
  // none matches no route and leaves open only those that need no right.
  for (const action of ['none', 'view', 'reprint', 'create', 'export', 'cancel']) {
    const items = [{ module: 'gift_vouchers', action, is_granted: true }]
    await writeRecords(server.database, businessId, records =>
      records.update('user_permissions', grants, { items }),
    )
    for (const [right, method, path, payload] of routes) {
      const { statusCode } = await server.app.inject({ method, url: VOUCHERS + path, payload, headers })
      // Only 403 counts as being kept out. A route may answer 400 or 404, such as for adjusting an
      // unsold voucher, and that still shows that the right was accepted.
      expect(statusCode !== 403, `${method} ${path} with ${action}`).toBe(right === '' || right === action)
    }
  }
})

test('another business and the public neither see nor touch a voucher', async () => {
  const { generate, push, server, lookUp, stored } = await voucherShop()
  const [{ id, batch_id, code }] = await generate(1)
  await push([
    selling(code, {}, { items: [{ product_name: `Gift Voucher ${code}`, quantity: 1, line_total: 900 }] }),
  ])
  const before = await lookUp(code)
  const other = await newShop(server)
  const headers = { authorization: `Bearer ${other.owner.token}` }
  const [bill] = await stored('sales')
  const reads = ['', `/lookup/${code}`, '/offline-snapshot', `/batches/${batch_id}/export`, `/${id}/history`]
  // A refusal is as good as an empty list here. What matters is that neither a code nor a movement
  // shows up in the answer.
  for (const url of reads.map(path => VOUCHERS + path))
    expect((await server.app.inject({ url, headers })).body, url).not.toMatch(/GV-|balance_after/)
  const page = await server.app.inject({ url: `/b/${bill?.sale_number}` })
  // The code is part of the item name on the bill, and the public page must mask its first two
  // groups wherever the name is shown.
  expect(page.body).toContain('Gift Voucher GV-XXXX-XXXX-')
  expect(page.body).not.toContain(code)

  for (const path of [`/${id}/cancel`, `/${id}/adjust`, '/mark-printed'])
    await other.owner.call('POST', VOUCHERS + path, { amount: -5, voucher_ids: [id] })
  const theft = await other.owner.call('POST', '/api/v1/sync/push', { changes: [spending(code, 500)] })
  expect(theft.body.conflicts[0].message).toContain('is not known')
  // The whole voucher is compared, so the cancelling, adjusting, marking and spending by the other
  // shop may not change a single field of it.
  expect(await lookUp(code)).toEqual(before)
})
