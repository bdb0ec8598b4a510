/*
 * Works through the account of a register session, from raw sales, expenses and payments to what
 * must be in the drawer, and through the cash entries that feed it. Most tests alter a shared
 * register with a float of 5000 and compare a few figures, in rupees. Others check that merging
 * entries from two devices settles on one list, that part payments never distort the balance, and
 * that large inputs stay fast.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { StoredSale } from '../sale/records'
import { floatCents } from './planClose'
import {
  countedEntries,
  GIVEN_BACK,
  mergeCashEntries,
  PART_PAYMENT,
  readCashEntries,
  withGivenBack,
} from './registerCash'
import { storedCashOf } from './registerReport'
import { cashAvailableToTakeOut, salesAfterCashOut, summarizeRegister } from './registerSummary'

/**
 * Cash in and out move this drawer by 500 - 1000 = -500. The 300 taken from the card is reported
 * apart and leaves the cash alone.
 */
const register = {
  register_number: 'REG-1',
  local_id: 'r',
  opening_balance: 5000,
  cash_ins: [{ local_id: 'in', amount: 500 }],
  cash_outs: [
    { local_id: 'out', amount: 1000 },
    { local_id: 'card', amount: 300, method: 'card' },
  ],
}
/**
 * Ties a record to the register above; sale X overrides it with another number and must vanish
 * from every figure.
 */
const own = { cash_register_id: 'REG-1' }
const sale = (sale_number: string, total_amount: number, payment_method: string, fields: object = {}) => ({
  local_id: sale_number,
  sale_number,
  total_amount,
  payment_method,
  ...own,
  ...fields,
})
/**
 * The total is stored below zero, yet the summary reports refunds as positive amounts.
 */
const refund = (of: string, amount: number, method = 'cash') =>
  sale(`R-${of}`, -amount, method, { is_refund: true, refund_original_sale_number: of })

const day = {
  sales: [
    sale('A', 1200, 'cash'),
    sale('B', 1000, '{"cash":600,"card":400}', { discount_amount: 50 }),
    sale('C', 2500, 'mobile_payment'),
    sale('D', 900, 'credit_sale'),
    sale('F', 300, 'cash', { status: 'refunded' }),
    refund('A', 200),
    refund('F', 300),
    { ...sale('X', 777, 'cash'), cash_register_id: 'REG-2' },
  ] satisfies StoredSale[],
  expenses: [
    { ...own, amount: 100, category: 'Salary', payment_method: 'Cash' },
    { ...own, amount: 50, category: 'Tea' },
    { ...own, amount: 999, payment_method: 'bank' },
  ],
  customerPayments: [
    { ...own, amount: 700, payment_method: 'Cash' },
    // With a letter of another alphabet.
    { ...own, amount: 50, payment_method: 'C\u0430sh' },
    { ...own, amount: 80 },
    { ...own, amount: 30, payment_method: 'Credit Card' },
    { ...own, amount: 20, payment_method: 'Credit Card' },
  ],
}

test('the account of a day in the shop', () => {
  const summary = summarizeRegister(register, day)
  // Sales are 5900 gross, less 500 refunded. Cash took 1200 + 600 + 300 = 2100, and F counts
  // although it was refunded, because its refund is subtracted separately. In hand are 5000 + 2100
  // + 750 - 150 - 500 = 7200, and the cash moved by hand brings that to 6700. The expense without
  // a method counts as cash, but the customer payment without one goes to "other".
  expect(summary).toMatchObject({
    grossSalesAmount: 5900,
    totalSalesAmount: 5400,
    totalSalesCount: 5,
    totalDiscount: 50,
    refundCount: 2,
    refundAmount: 500,
    cashRefundAmount: 500,
    cashFromSales: 2100,
    totalCardSales: 400,
    totalCreditSales: 900,
    creditSalesCount: 1,
    paymentMethodsBreakdown: { cash: 2100, card: 400, mobile: 2500, credit_sale: 900 },
    totalExpenses: 150,
    salaryExpenses: 100,
    customerCashPaymentsTotal: 750,
    otherCustomerPayments: [
      { method: 'other', amount: 80 },
      { method: 'card', amount: 50 },
    ],
    cashOut: 1000,
    cardOut: 300,
    cashInHand: 7200,
    expectedBalance: 6700,
  })
  // 2100 - 150 - 500 - 1000: the float, the cash put in and the customers' 750 are not on offer.
  expect(cashAvailableToTakeOut(summary)).toBe(450)
})

const split = '{"cash":400,"credit_sale":600}'
/**
 * Marked as refunded but still the bill itself, with a positive total, so it counts as a sale of
 * 1000.
 */
const whollyRefunded = sale('A', 1000, 'cash', { is_refund: true })

// A refund of 500 on the 400/600 split takes 200 from cash and 300 from credit, leaving 5000 + 400
// - 200 in the drawer. A refund without its bill here still lowers this register, even below zero:
// -1000 - 50 = -1050.
test.each<[string, StoredSale[], object]>([
  [
    'on a card lowers what the card took, and no cash',
    [sale('A', 500, 'card'), refund('A', 200, 'card'), sale('B', 100, 'cash')],
    { paymentMethodsBreakdown: { card: 300, cash: 100 }, totalCardSales: 300, expectedBalance: 5100 },
  ],
  [
    'on a split bill lowers each method by its share',
    [sale('A', 1000, split), refund('A', 500, split)],
    { totalSalesAmount: 500, cashRefundAmount: 200, totalCreditSales: 300, expectedBalance: 5200 },
  ],
  [
    'for a whole bill, less a deduction, leaves the deduction in the drawer',
    [whollyRefunded, refund('A', 800)],
    { totalSalesAmount: 200, expectedBalance: 5200 },
  ],
  [
    'at another drawer leaves this one alone',
    [whollyRefunded],
    { totalSalesAmount: 1000, expectedBalance: 6000 },
  ],
  [
    'for a bill of another drawer is taken from this one',
    [refund('X', 1000), refund('Y', 50, 'card')],
    { totalSalesAmount: -1050, totalCardSales: -50, expectedBalance: 4000 },
  ],
])('money back %s', (_, sales, figures) => {
  expect(summarizeRegister({ ...register, cash_ins: [], cash_outs: [] }, { sales })).toMatchObject(figures)
})

test('a hundred bills of a few cents leave no fraction behind', () => {
  // 0.1 + 0.2 is slightly more than 0.3; each bill is rounded to 30 cents before adding, which
  // gives 3000 cents exactly.
  const sales = Array.from({ length: 100 }, (_, index) => sale(`N${index}`, 0.1 + 0.2, 'cash'))
  expect(summarizeRegister({ register_number: 'REG-1' }, { sales }).expectedBalance).toBe(30)
})

test('two devices that moved cash at one drawer have the same list afterwards', () => {
  const [a, b] = [
    { local_id: 'a', amount: 1 },
    { amount: 2, created_at: 't', reason: 'Bank' },
  ]
  // The other device's list arrives as JSON text. Its version of `a` with amount 0 must not
  // replace the one held here, and `b` is kept although it has no id.
  expect(mergeCashEntries([a], JSON.stringify([b, { ...a, amount: 0 }]))).toEqual([a, b])
  // Told before its time, the end of a part payment would stand in place of the true one.
  const ends = ['t1', 't2'].map(created_at => ({ local_id: 'part-ended', amount: 1, created_at }))
  expect(mergeCashEntries(ends.slice(0, 1), ends)).toEqual(ends)
  expect(readCashEntries('[1, {"amount": 2}]')).toEqual([{ amount: 2 }])
  expect(readCashEntries('nothing')).toEqual([])
})

test('whatever somebody writes into a drawer, its list stays short and keeps the money that was moved', () => {
  const moved = { local_id: 'a', amount: 5000, reason: 'Change' }
  // Worthless entries, alternately one cent and minus a billion, whose reasons alone come to 60
  // million characters.
  const nothing = Array.from({ length: 3000 }, (_, index) => ({
    ...{ local_id: `n${index}`, amount: index % 2 ? 0.01 : -1e9, reason: 'x'.repeat(20_000) },
    ...{ notes: 'x', junk: { a: 'x'.repeat(1000) } },
  }))
  const merged = mergeCashEntries(mergeCashEntries([], nothing), [moved])
  expect(merged).toContainEqual(moved)
  expect(JSON.stringify(merged).length).toBeLessThan(500_100)
  // Merging the same flood again must change nothing, or devices that keep exchanging lists would
  // never settle.
  expect(mergeCashEntries(merged, nothing)).toEqual(merged)
})

test('what has left a drawer is listed and counts, whatever it is called', () => {
  const cash_outs = [{ local_id: 'part', amount: 700, reason: PART_PAYMENT }]
  // The matching end would cancel a part payment among the cash ins. Here the entry is a cash out,
  // so it still counts: 1000 - 700 = 300.
  const drawer = { opening_balance: 1000, cash_outs, ended_parts: [{ local_id: 'part-ended' }] }
  expect(countedEntries(drawer, 'cash_outs')).toEqual(cash_outs)
  expect(summarizeRegister(drawer, { sales: [] }).expectedBalance).toBe(300)
})

test('a float is read under either of its names', () => {
  // The unreadable first name must fall through to the second in the summary, the close and the
  // report alike, or their balances would differ.
  const drawer = { opening_balance: 'x', opening_cash: 1000 }
  expect(summarizeRegister(drawer, { sales: [] }).expectedBalance).toBe(1000)
  expect([floatCents(drawer), storedCashOf(drawer).opening]).toEqual([100_000, 1000])
})

test('the reminder needs more than the limit', () => {
  expect(salesAfterCashOut(120_000, 80_000, 20_000)).toMatchObject({
    cashSalesAfter: 60_000,
    remindCashOut: true,
  })
  // 80,000 - 30,000 is exactly the limit, which does not yet remind.
  expect(salesAfterCashOut(120_000, 80_000, 30_000)).toMatchObject({
    cashSalesAfter: 50_000,
    remindCashOut: false,
  })
})

// The stated parts are negative, too small or zero; the total of the bill decides what came in,
// not their sum.
test.each(['{"cash":-500}', '{"cash":1}', { cash: 0 }])(
  'a bill of 500 brings 500 into the drawer, also with the parts %j',
  payment_method => {
    const sales = [{ total_amount: 500, payment_method, cash_register_id: 'REG-1' }]
    expect(summarizeRegister(register, { sales })).toMatchObject({ cashFromSales: 500 })
  },
)

const soldAt = '2026-03-01T09:30:00.000Z'
// Only a sale at the moment of the end, and large enough for the 5000, explains where the part
// payment went. An earlier sale or one of 100 does not, so the money is listed as taken out.
test.each([
  ['was given back', { reason: GIVEN_BACK }, [{ created_at: soldAt }], [5000]],
  ['no sale ended', { reason: 'Float' }, [{ created_at: '2026-03-01T09:00:00.000Z' }], [5000]],
  ['a sale ended', { reason: 'Float' }, [{ created_at: soldAt, total_amount: 5000 }], []],
  ['a smaller sale ended', { reason: 'Float' }, [{ created_at: soldAt, total_amount: 100 }], [5000]],
])('a part payment that %s is listed as taken out: %j', (_, end, sales, takenOut) => {
  const drawer = {
    ...{ register_number: 'REG-1', opening_balance: 1000 },
    cash_ins: [{ local_id: 'part', amount: 5000, reason: PART_PAYMENT }],
    ended_parts: [{ local_id: 'part-ended', amount: 1, created_at: soldAt, ...end }],
  }
  const shown = withGivenBack(drawer, sales)
  expect(readCashEntries(shown.cash_outs).map(({ amount }) => amount)).toEqual(takenOut)
  // The balance stays at the float before and after: a listed 5000 out has to be matched by the
  // 5000 that came in, not taken from the 1000.
  for (const one of [drawer, shown]) expect(summarizeRegister(one, { sales: [] }).expectedBalance).toBe(1000)
})

test('a drawer that sold very many vouchers is summed up in a moment', { timeout: 5000 }, () => {
  // Bills 50 apart carry the same codes, so 200,000 vouchers hold 100,000 different ones.
  // Searching a list for each code would overrun the time limit.
  const sold = (bill: number) =>
    Array.from({ length: 2000 }, (_, at) => ({ code: `GV-${(bill % 50) * 2000 + at}`, amount: 1 }))
  const sales = Array.from({ length: 100 }, (_, bill) => ({
    cash_register_id: 'REG-1',
    total_amount: 2000,
    gift_voucher_sales: sold(bill),
  }))
  expect(summarizeRegister({ register_number: 'REG-1' }, { sales }).giftVoucherSoldCount).toBe(100_000)
})

test('the time of each payment is read once, however many there are', () => {
  const readTime = vi.spyOn(Date, 'parse')
  onTestFinished(() => readTime.mockRestore())
  const customerPayments = Array.from({ length: 1000 }, (_, n) => ({
    ...own,
    amount: 1,
    payment_method: 'cash',
    created_at: new Date((n * 7919) % 1000).toISOString(),
  }))
  const { customerCashPayments } = summarizeRegister(register, { sales: [], customerPayments })
  expect(customerCashPayments.map(one => one.created_at)).toEqual(
    customerPayments.map(one => one.created_at).sort(),
  )
  // One reading per payment; parsing inside the sort's comparison would take several thousand.
  expect(readTime.mock.calls.length).toBeLessThanOrEqual(1000)
})
