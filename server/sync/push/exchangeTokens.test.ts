/*
 * Pushes bills, exchange tokens and later edits to a shop's server as its tills would, and checks
 * what is then stored of each. A token that its bill bears out has a numeric `sale_id`; one that
 * it does not is stored all the same, with `sale_id` null and mostly without an error, so the
 * tests read the stored rows. The builders at the top make what is sent. The tables hold cases as
 * functions that get fresh goods and return either the requests in their order or the terms of a
 * bill. That order is part of a case, since a token may come before what proves it.
 */
import { expect, test } from 'vitest'
import { RARE_METHODS, USUAL_METHODS } from '../../../common/register/methodAccounts'
import { hire } from '../../accounts/testing'
import { unique } from '../../testing'
import { bringing, pushingShop, type Sent, sale } from './testing'

interface Goods {
  quantity: number
  /**
   * For the whole quantity, not for one piece: `lineOf` divides it by `quantity` to get the unit
   * price, so 2 pieces for 300 cost 150 each.
   */
  line_total: number
}

/**
 * Two calls for equal goods make two different lines, as each call takes a new local id. A
 * returned line has both numbers negative, and its unit price stays positive: -300 / -2 is 150.
 * The quantity must not be zero.
 */
const lineOf = (product_id: number, quantity: number, line_total: number) => ({
  ...{ local_id: unique('line'), product_id, product_name: 'Soap', quantity, line_total },
  unit_price: line_total / quantity,
})

/** As the till makes it of all of this line. */
const tokenFor = (bill: Sent, line: Goods & { local_id: string }, fields: Sent['data'] = {}): Sent => {
  // The local id of the line moves to `sale_item_local_id`, by which the token names the line it
  // takes back. What stays in `goods` is the product, the quantity and the unit price.
  const { local_id: sale_item_local_id, line_total: amount, ...goods } = line
  // One id serves as `token_id` and as local id. A case that gives another `token_id` in `fields`
  // leaves the local id as it is, so the two then differ.
  const token_id = unique('EXCH')
  const products = [{ ...goods, sale_item_local_id, line_total: amount }]
  // By default the money paid is the same as the worth of the goods, without tax. `fields` are
  // spread last, so a case can replace any of these, such as `paid_amount` with 330 or
  // `local_sale_id` with null.
  const data = { token_id, local_sale_id: bill.local_id, products, amount, exchange_value: amount }
  return {
    ...{ entity: 'exchange_token', action: 'create', local_id: token_id },
    data: { status: 'pending', paid_amount: amount, ...data, ...fields },
  }
}

/**
 * Keeps the entity and the local id, by which the server finds the record, but replaces the data
 * as a whole: fields that are not named here are not sent again.
 */
const edit = (bill: Sent, data: Sent['data']): Sent => ({ ...bill, action: 'update', data })

/** Bills of two pieces for Rs. 300. */
function shopping(product: number) {
  const line = lineOf(product, 2, 300)
  // Bills made by one call of `shopping` share the same line with the same local id, unless
  // `fields` brings other items.
  const bill = (fields: Sent['data'] = {}) => sale(product, 2, { items: [line], ...fields })
  // The goods cost 300 and the tax is 30, so a token for both pieces is worth 300 in goods and 330
  // in money.
  const taxed = bill({ total_amount: 330 })
  return { line, bill, taxed }
}
type Shopping = ReturnType<typeof shopping>

/** What is sent in each request, and what goes back in money where the goods were worth more than those bought for them. */
const honest: [string, (one: Shopping, product: number) => Sent[][], number][] = [
  ['a taxed bill', ({ taxed, line }) => [[taxed, tokenFor(taxed, line, { paid_amount: 330 })]], 330],
  [
    'a bill that comes later',
    ({ taxed, line }) => [[tokenFor(taxed, line, { paid_amount: 330 })], [taxed]],
    330,
  ],
  [
    'a bill whose edit comes later',
    ({ bill, line }, product) => {
      // The bill starts with one other piece for 150. The line that the token names comes on it
      // only with the edit, which makes 150 + 300 = 450, so the token has to wait for the second
      // request.
      const bought = bill({ items: [lineOf(product, 1, 150)], total_amount: 150 })
      const edited = edit(bought, { items: [lineOf(product, 1, 150), line], total_amount: 450 })
      return [[bought, tokenFor(bought, line)], [edited]]
    },
    300,
  ],
  [
    'a taxed bill that another till has edited meanwhile',
    ({ taxed, line }, product) => [
      [taxed],
      [edit(taxed, { items: [lineOf(product, 3, 450)], total_amount: 495 })],
      [tokenFor(taxed, line, { paid_amount: 330 })],
    ],
    330,
  ],
  [
    'goods that were bought with a token of a taxed bill',
    ({ taxed, line, bill }, product) => {
      const first = tokenFor(taxed, line, { paid_amount: 330 })
      // The next bill takes goods for 300 and gives back 300 by the first token, so its total is 0
      // and it has no payments. A token for these goods must still be worth 330, which is what had
      // been paid for the first ones.
      const [goods, { local_id, ...back }] = [lineOf(product, 2, 300), lineOf(product, -2, -300)]
      const items = [goods, { ...back, is_exchange_return: true, exchange_token_id: first.local_id }]
      const next = bill({ items, total_amount: 0, payments: [] })
      return [[taxed, first, next], [tokenFor(next, goods, { paid_amount: 330 })]]
    },
    330,
  ],
  [
    'a bill with a discount that is partly owed',
    ({ bill, line }) => {
      // The parts add up to what the bill costs after its discount: 70 + 200 = 300 - 30 = 270.
      // That is also what may go back in money, though 200 of it is still owed.
      const payments = [
        { method: 'points', amount: 70 },
        { method: 'credit_sale', amount: 200 },
      ]
      const payment_method = { points: 70, credit_sale: 200 }
      // The bill writes the phone number with spaces and the customer has it without. The two must
      // be matched, or the debt would be one of nobody and the token would get no bill.
      const terms = { total_amount: 270, discount_amount: 30, customer_phone: '077 123 4567' }
      const bought = bill({ ...terms, payments, payment_method })
      const data = { customer_name: 'Nimal', phone: '0771234567' }
      const customer = { entity: 'customer', action: 'create', local_id: unique('customer'), data } as const
      return [[customer, bought], [tokenFor(bought, line, { paid_amount: 270 })]]
    },
    270,
  ],
  [
    'a debt of an employee who is still on the way',
    ({ bill, line }) => {
      // The bill names the employee by a local id that the server learns only in the second
      // request. Until then nobody is known to owe the money.
      const employee_id = unique('employee')
      const bought = bill({ payment_method: 'credit_sale', payments: [], employee_id })
      const data = { employee_name: 'Asha' }
      const employee = { entity: 'employee', action: 'create', local_id: employee_id, data } as const
      return [[bought, tokenFor(bought, line)], [employee]]
    },
    300,
  ],
]

test.each(honest)('tills take a token for goods of %s', async (_, send, paid_amount) => {
  const { push, stored, addProduct } = await pushingShop()
  const product = await addProduct()
  // One request after the other: sending them at the same time would lose the order that the cases
  // are about.
  for (const changes of send(shopping(product), product))
    expect(await push(changes)).toMatchObject({ success: true, errors: [] })
  // Where a case has two tokens, the one in question is sent last.
  const token = (await stored('exchange_tokens')).at(-1)
  expect(token).toMatchObject({ status: 'pending', sale_id: expect.any(Number), amount: 300, paid_amount })
})

/**
 * All three sums are raised together, for goods that cost 300, or 330 with tax.
 */
const dear = { amount: 50_000, exchange_value: 50_000, paid_amount: 50_000 }
const madeUp: [string, (one: Shopping, product: number) => Sent[][]][] = [
  ['more than its goods had cost', ({ taxed, line }) => [[taxed, tokenFor(taxed, line, dear)]]],
  ['the same, sent before its bill', ({ taxed, line }) => [[tokenFor(taxed, line, dear)], [taxed]]],
  [
    'the same, with another status and changed later',
    ({ taxed, line }) => {
      // The edit brings `amount` down to the true 300 and sets the usual status, but does not send
      // the other two sums again. The token must not get its bill by such a detour.
      const token = tokenFor(taxed, line, { ...dear, status: 'open' })
      return [
        [taxed, token],
        [edit(token, { status: 'pending', local_sale_id: taxed.local_id, amount: 300 })],
      ]
    },
  ],
  ['no bill', ({ taxed, line }) => [[taxed, tokenFor(taxed, line, { local_sale_id: null })]]],
  [
    'goods that an edit has taken off their bill, before or after',
    ({ bill, line }, product) => {
      // The first token is sent while its line is still on the bill, the second after the edit has
      // taken it off. Both must end without a bill, so what an earlier token was granted does not
      // outlast the edit.
      const bought = bill()
      const without = edit(bought, { items: [lineOf(product, 1, 100)], total_amount: 100 })
      return [[bought, tokenFor(bought, line), without, tokenFor(bought, line)]]
    },
  ],
  ...[
    ['a voided bill', { status: 'voided' }],
    ['a draft', { status: 'draft' }],
    ['a debt of nobody', { payment_method: 'credit_sale', payments: [] }],
    [
      'a debt of somebody who never comes',
      { payment_method: 'credit_sale', payments: [], customer_phone: '0779999999' },
    ],
  ].map(([name, fields]): [string, (one: Shopping) => Sent[][]] => [
    String(name),
    ({ bill, line }) => {
      // The table mixes names and fields, so the type of `fields` includes strings; `Object` hands
      // an object through unchanged and satisfies the compiler.
      const free = bill(Object(fields))
      return [[free, tokenFor(free, line)]]
    },
  ]),
]

test.each(madeUp)('no till takes a token for %s', async (_, send) => {
  const { push, stored, addProduct } = await pushingShop()
  const product = await addProduct()
  // A token that is not borne out is no error for the till: the push succeeds, and the row is kept
  // as pending with no sale.
  for (const changes of send(shopping(product), product)) expect((await push(changes)).errors).toEqual([])
  for (const token of await stored('exchange_tokens'))
    expect(token).toMatchObject({ status: 'pending', sale_id: null })
})

test('goods that a cashier sells by whatever the till offers every shop have their token at once', async () => {
  const { push, stored, addProduct, server, businessId, branchId } = await pushingShop()
  const by = await hire(server, businessId, branchId, 'cashier')
  const { bill, line } = shopping(await addProduct())
  const methods = [...USUAL_METHODS, ...RARE_METHODS].map(({ method_code }) => method_code)
  // A debt needs somebody who owes it, and these bills name nobody, so `credit_sale` would fail
  // for another reason. With `payments` empty, `payment_method` alone says how each bill was paid.
  for (const payment_method of methods.filter(method => method !== 'credit_sale')) {
    const bought = bill({ payment_method, payments: [] })
    await push([bought, tokenFor(bought, line)], { by })
  }
  expect((await stored('exchange_tokens')).map(({ sale_id }) => typeof sale_id)).toEqual(
    Array(methods.length - 1).fill('number'),
  )
})

// Each case gives the terms of a bill and, where there is one, what makes them good later. The two
// flags tell whether a token has its bill in the end: first for a bill created with these terms,
// then for one that got them by an edit.
test.each<[string, (code: string) => [terms: Sent['data'], payment?: Sent], boolean[]]>([
  [
    'a method that no shop list has',
    () => [
      { payment_method: { cash: 1, wallet: 299 } },
      { entity: 'pos_v3_payment_method', action: 'create', local_id: 'w', data: { method_code: 'Wallet' } },
    ],
    [true, true],
  ],
  [
    'a voucher that nobody has bought',
    code => [
      { payment_method: 'gift_voucher', gift_vouchers: [{ code, amount: 300 }] },
      sale(0, 1, { total_amount: 1000, items: [], gift_voucher_sales: [{ code, amount: 1000 }] }),
    ],
    // An edit spends none.
    [true, false],
  ],
  ['a voucher that the bill does not name', () => [{ payment_method: 'gift_voucher' }], [false, false]],
  [
    'a debt that is hardly booked',
    () => [{ payment_method: 'credit_sale', payments: [{ method: 'credit_sale', amount: 1 }] }],
    [false, false],
  ],
])('goods that a cashier sells for %s have a token only once that is here', async (_, paying, once) => {
  const { push, stored, addProduct, server, owner, businessId, branchId } = await pushingShop()
  const by = await hire(server, businessId, branchId, 'cashier')
  const made = await owner.call('POST', '/api/v1/gift-vouchers/bulk', { quantity: 1, value: 1000 })
  const [terms, payment] = paying(made.body.vouchers[0].code)
  const { bill, line } = shopping(await addProduct())
  const customer_phone = '077 123 4567'
  // The customer exists beforehand, so the debt in the last case has a debtor and fails for its
  // sum alone: 1 is booked of 300.
  await push([{ entity: 'customer', action: 'create', local_id: 'asha', data: { phone: customer_phone } }])
  const paid = { payments: [], customer_phone, ...terms }
  // The second bill starts with ordinary terms and takes on the doubtful ones by an edit, after
  // its token has been sent.
  const [bought, edited] = [bill(paid), bill()]
  const good = async () => (await stored('exchange_tokens')).map(({ sale_id }) => Boolean(sale_id))
  await push([bought, tokenFor(bought, line), edited, tokenFor(edited, line)], { by })
  await push([edit(edited, paid)], { by })
  // Checked before the missing part is sent: otherwise a token that had its bill too early would
  // pass unnoticed.
  expect(await good()).toEqual([false, false])
  if (payment) await push([payment], { by })
  expect(await good()).toEqual(once)
})

test.each([
  ['what was paid with tax', { total_amount: 330 }, 330],
  ['nothing of what was given away', { total_amount: 0, discount_amount: 300 }, 0],
])('of a token goes back in money %s', async (_, terms, paid_amount) => {
  const { push, stored, addProduct } = await pushingShop()
  const { bill, line } = shopping(await addProduct())
  const bought = bill(terms)
  // Only the money paid is overstated here, while the worth of the goods is true. Such a token
  // gets its bill, with the sum corrected to 330 or 0, unlike those with `dear`, which get none.
  await push([bought, tokenFor(bought, line, { paid_amount: 50_000 })])
  expect(await stored('exchange_tokens')).toMatchObject([{ sale_id: expect.any(Number), paid_amount }])
})

test('goods come back for one token only, and staff are told of the second', async () => {
  const { push, stored, addProduct } = await pushingShop()
  const { bill, line } = shopping(await addProduct())
  const bought = bill()
  // Both tokens claim the same two pieces, and the bill has no more of them. The first one sent
  // gets them.
  const { conflicts } = await push([bought, tokenFor(bought, line), tokenFor(bought, line)])
  expect(conflicts).toMatchObject([{ message: expect.stringContaining('More of Soap') }])
  const [first, second] = await stored('exchange_tokens')
  expect([first?.sale_id, second?.sale_id]).toEqual([expect.any(Number), null])
})

test('a piece pays for one exchange, also where its bill has cheap ones of the same goods and no line is named', async () => {
  const { push, stored, addProduct } = await pushingShop()
  const product = await addProduct()
  // Ten pieces of one product, of which one cost 10,000 and nine cost nothing. By quantity alone
  // all three tokens would fit; by price just one does.
  const [dear, cheap] = [lineOf(product, 1, 10_000), lineOf(product, 9, 0)]
  const bought = sale(product, 10, { items: [cheap, dear], total_amount: 10_000 })
  const { local_id, ...goods } = dear
  // A function, so that each token has an id of its own. Its products replace the usual ones and
  // name no line.
  const token = () => tokenFor(bought, dear, { products: [goods] })
  await push([bought, token(), token(), token()])
  expect((await stored('exchange_tokens')).filter(({ sale_id }) => sale_id)).toHaveLength(1)
})

test.each([
  ['the cheap one first', [1, 0]],
  ['the dear one first', [0, 1]],
])(
  'of two equal goods at two prices each has its token, also where no line is named: %s',
  async (_, order) => {
    const { push, stored, addProduct } = await pushingShop()
    const product = await addProduct()
    const items = [lineOf(product, 1, 100), lineOf(product, 1, 80)]
    const bought = sale(product, 2, { items, total_amount: 180 })
    // With the cheap one first, the token for 80 must take the line for 80. If it took the one for
    // 100, the other token would find too little left.
    const tokens = order.flatMap(at => {
      const { local_id, ...goods } = items[at] as (typeof items)[0]
      return tokenFor(bought, { local_id, ...goods }, { products: [goods] })
    })
    await push([bought, ...tokens])
    // Its lines are written anew.
    const edited = [...items.map(line => ({ ...line, local_id: unique('line') })), lineOf(product, 1, 10)]
    // The lines have new ids, but the pieces for 100 and 80 are spent already. What is left is
    // worth 10, so a third token for 100 gets no bill.
    await push([
      edit(bought, { items: edited, total_amount: 190 }),
      tokenFor(bought, lineOf(product, 1, 100)),
    ])
    const good = (await stored('exchange_tokens')).map(({ sale_id }) => Boolean(sale_id))
    expect(good).toEqual([true, true, false])
  },
)

test.each(['exchanged', 'refunded'])(
  'nor does an edit that gives goods that were %s another name bring them back once more',
  async way => {
    const { push, stored, addProduct } = await pushingShop()
    const { bill, line } = shopping(await addProduct())
    const bought = bill()
    // Same quantity and price, but another line id, no product and another name: nothing on the
    // line itself still tells that these goods have come back.
    const renamed = { ...line, local_id: unique('line'), product_id: null, product_name: 'Radio 17' }
    const spent = tokenFor(bought, line)
    const refund = unique('refund')
    const back = { local_refund_id: refund, local_sale_item_id: line.local_id, quantity: 2, line_total: 300 }
    // Both ways are built, but only the one under test is pushed. The refund names the bill, and
    // its item names the line, each by local id.
    const ways: Record<string, Sent[]> = {
      exchanged: [spent, bringing(String(spent.local_id), 'next')],
      refunded: [
        {
          entity: 'refund',
          action: 'create',
          local_id: refund,
          data: { local_sale_id: bought.local_id, amount: 300 },
        },
        { entity: 'refund_item', action: 'create', local_id: unique('back'), data: back },
      ],
    }
    expect((await push([bought, ...(ways[way] ?? [])])).errors).toEqual([])
    const again = tokenFor(bought, renamed)
    await push([edit(bought, { items: [renamed] }), again])
    expect((await stored('exchange_tokens')).at(-1)).toMatchObject({
      local_id: again.local_id,
      sale_id: null,
    })
  },
)

test('how the goods of a token were paid, and who owes them, is read from their bill', async () => {
  const { push, stored, addProduct } = await pushingShop()
  const { bill, line } = shopping(await addProduct())
  const customer_local_id = unique('customer')
  const owed = bill({ payment_method: 'credit_sale', payments: [], customer_local_id })
  // Sent with the token and once more in an edit. Neither may replace what the bill says: 300 on
  // credit, owed by its own customer.
  const invented = { paid_by: { cash: 300 }, debtors: [{ customer_id: 1 }] }
  const token = tokenFor(owed, line, invented)
  const data = { customer_name: 'Nimal' }
  await push([owed, token, { entity: 'customer', action: 'create', local_id: customer_local_id, data }])
  await push([edit(token, invented)])
  const debtors = [expect.objectContaining({ customer_local_id })]
  expect(await stored('exchange_tokens')).toMatchObject([{ paid_by: { credit_sale: 300 }, debtors }])
})

test('a bill that brings a token has spent it, whether its device says so or not', async () => {
  const { push, stored, addProduct } = await pushingShop()
  const product = await addProduct()
  const { bill, line } = shopping(product)
  const [first, second, edited] = [bill(), bill(), sale(product, 2)]
  // The space at the end is meant: the token must still be found and completed. As this id also
  // differs from the token's local id, the bill has to find it by `token_id`.
  const token_id = `${unique('EXCH')} `
  const tokens = [tokenFor(first, line, { token_id }), tokenFor(first, line)]
  const [back, later] = tokens.map(({ data }) => ({
    ...{ is_exchange_return: true, exchange_token_id: data?.token_id, quantity: -2, line_total: -300 },
  }))
  await push([first, ...tokens])
  Object.assign(second.data ?? {}, { items: [lineOf(product, 2, 300), back], total_amount: 0 })
  // One bill brings its token when it is created, the other by an edit. Both tokens must be
  // completed, though they claim the same two pieces.
  await push([second, edited, edit(edited, { items: [lineOf(product, 2, 300), later], total_amount: 0 })])
  const spentOn = [second, edited].map(({ data }) => ({
    ...{ status: 'completed', new_bill_number: data?.sale_number },
  }))
  expect(await stored('exchange_tokens')).toMatchObject(spentOn)
  const late = tokenFor(first, line)
  const early = bringing(String(late.local_id), 'early1')
  // By a till that had no network for days.
  const completed_at = new Date(Date.now() - 3 * 86_400_000).toISOString()
  Object.assign(early.data ?? {}, { created_at: completed_at })
  // The bill comes before the token it spends. The token must then be completed as of the time of
  // that bill, three days ago, and not as of its own arrival.
  await push([early, late])
  expect((await stored('exchange_tokens')).at(-1)).toMatchObject({ new_bill_number: 'early1', completed_at })
  // This token was spent on `second`. An edit that names another bill for it is answered with a
  // conflict, which staff can read.
  const { conflicts } = await push([
    edit(tokens[0] as Sent, { status: 'completed', new_bill_number: 'other1' }),
  ])
  expect(conflicts).toMatchObject([{ message: expect.stringMatching(/already paid for bill .* other1/) }])
})

test('what a bill pays out beyond the worth of its tokens is a refund, which reports and registers name', async () => {
  const { push, stored, addProduct } = await pushingShop()
  const product = await addProduct()
  const { bill, line } = shopping(product)
  const bought = bill()
  const token = tokenFor(bought, line)
  const back = (line_total: number, exchange_token_id?: string | null) => ({
    ...{ is_exchange_return: true, item_code: 'EXCH-RETURN', quantity: 1, line_total, exchange_token_id },
  })
  const paying = (total_amount: number, ...items: object[]) => bill({ total_amount, items, payments: [] })
  // The first bill is covered: goods for 100 less a token of 300 make -200. The others pay out
  // 9000 with a token worth 300 that is already spent, with none, with an unknown one, and for a
  // return of just 0.01.
  await push([
    ...[bought, token, paying(-200, lineOf(product, 1, 100), back(-300, token.local_id))],
    paying(-9000, back(-9000, token.local_id)),
    ...[paying(-9000, back(-9000)), paying(-9000, back(-9000, 'EXCH-NONE')), paying(-9000, back(-0.01))],
  ])
  const marks = (await stored('sales')).map(({ is_refund }) => Boolean(is_refund))
  expect(marks).toEqual([false, false, ...Array(4).fill(true)])
})

test('no token pays out more than was paid for its goods, whatever it says of itself', async () => {
  const { push, stored, addProduct } = await pushingShop()
  const product = await addProduct()
  const { bill, line } = shopping(product)
  // The token and the bill that spends it go in one request. The sale number says what the case is
  // about, and the check at the end finds the refunds by it.
  const spend = (token: Sent, amount: number, sale_number: string) => {
    const back = { is_exchange_return: true, item_code: 'EXCH-RETURN', exchange_token_id: token.local_id }
    const items = [{ ...back, quantity: -1, line_total: -amount }]
    return [token, bill({ sale_number, is_exchange: true, total_amount: -amount, items, payments: [] })]
  }
  const cheap = lineOf(product, 1, 1)
  // The last bill has a total of 9000, but its one line cost 1. A token for that line must not be
  // worth the whole bill.
  const [bought, renamed, dearer] = [bill(), bill(), bill({ items: [cheap], total_amount: 9000 })]
  // The token understates its goods at 1 but claims the 300 that were truly paid. That is covered
  // the first time and a refund the second, when the pieces are spent.
  const small = { amount: 1, paid_amount: 300 }
  const nothing = {
    ...{ local_sale_id: null, products: [], amount: 0, exchange_value: 0 },
    paid_amount: 9000,
  }
  // Takes the place of goods whose token has been spent, at the same quantity and price but under
  // another name, so that paying out for it would pay twice.
  const lamp = { ...lineOf(product, 2, 300), product_id: null, product_name: 'Lamp', item_code: 'QUICK' }
  const card = { ...lineOf(product, 1, 300), item_code: 'QUICK-ITEM', gift_voucher_code: 'GV-AAAA-BBBB-CCCC' }
  const voucher = bill({ items: [card] })
  await push([bought, renamed, dearer, voucher])
  for (const changes of [
    spend(tokenFor(bought, line, small), 300, 'goods'),
    spend(tokenFor(bought, line, small), 300, 'the same goods'),
    spend(tokenFor(bought, line, nothing), 9000, 'no goods'),
    spend(tokenFor(dearer, cheap, { paid_amount: 9000 }), 9000, 'cheap goods'),
    spend(tokenFor(renamed, line, small), 300, 'goods of a bill'),
    [edit(renamed, { items: [lamp], total_amount: 300 })],
    spend(tokenFor(renamed, lamp, small), 300, 'goods renamed since'),
    spend(tokenFor(voucher, card), 300, 'a gift voucher'),
  ])
    expect((await push(changes)).errors).toEqual([])
  const refunds = (await stored('sales')).filter(one => one.is_refund).map(one => one.sale_number)
  // `goods` and `goods of a bill` are not here: each pays out 300 for pieces that cost 300 and had
  // not come back before.
  expect(refunds).toEqual([
    'the same goods',
    'no goods',
    'cheap goods',
    'goods renamed since',
    'a gift voucher',
  ])
})
