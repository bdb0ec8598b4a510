/*
 * Checks the rules by which a customer's debt is worked out: how much of a bill was on credit, and
 * how bills and payments add up to a balance. Beside them stand the reading of mobile numbers and
 * the merging of saved customer types with the built-in ones. The balance test goes the way
 * callers do, from rows through `accountEntryOf` to `balanceOf`.
 */
import { expect, test } from 'vitest'
import { type AccountKind, accountEntryOf, balanceOf } from './balance'
import { getCreditAmountOnSale } from './credit'
import { normalizeCustomerTypes } from './customerTypes'
import { tenDigitMobile } from './mobile'

/**
 * The parts add up to 1000, so 60% is on credit. A refund of 500 in the table below therefore
 * takes 500 * 0.6 = 300 off the debt.
 */
const SPLIT = '{"cash":400,"credit_sale":600}'

// Credit shows up in several forms: the method alone, JSON as an object or a list, a sentence, or
// a separate list of parts. Where the method plainly says cash, parts left over from before no
// longer count.
test.each<[string, Record<string, unknown>, number]>([
  ['the whole bill', { payment_method: 'CREDIT SALE', total_amount: 1200 }, 1200],
  [
    'a part, as the till lists it',
    { partial_payments: [{ amount: 500 }, { method: 'credit_sale', amount_applied: 700 }] },
    700,
  ],
  ['a part, as the method names it', { payment_method: SPLIT, total_amount: 1000 }, 600],
  ['less than nothing', { payment_method: '{"cash":1,"credit_sale":-999}', total_amount: 1 }, 0],
  ['a list as text', { payment_method: '[{"method":"credit sale","amount":40}]' }, 40],
  ['a sentence', { payment_method: 'Cash 300 + Credit Sale 1,250.50' }, 1250.5],
  ['a credit card', { payment_method: 'credit_card', total_amount: 90 }, 0],
  ['a deleted bill', { payment_method: SPLIT, deleted_at: '2026-01-01' }, 0],
  ['the refund of a credit sale', { payment_method: 'credit_sale', total_amount: -500 }, -500],
  ['the refund of a split bill', { payment_method: SPLIT, total_amount: -500 }, -300],
  ['the bill that was refunded whole', { payment_method: SPLIT, total_amount: 1000, is_refund: true }, 600],
  [
    'a bill that another till has changed to cash',
    {
      payment_method: 'cash',
      payments: [{ amount: 9 }],
      partial_payments: [{ method: 'credit_sale', amount: 9 }],
    },
    0,
  ],
])('on credit: %s', (_, sale, credit) => {
  expect(getCreditAmountOnSale(sale)).toBe(credit)
})

// 100 + 700.10 + 300.20 - 250 = 850.30, and the pending cheque of 200 would bring it to 650.30.
// The income marked "paid" lowers nothing, since only "Completed" does. The cash bill and the
// staff bill add no debt but are still among the four bills.
test('only completed payments lower what is owed; a cheque stands apart until it clears', () => {
  const rows: [AccountKind, Record<string, unknown>][] = [
    ['sales', { payment_method: 'credit_sale', total_amount: 700.1 }],
    ['sales', { payment_method: 'credit_sale', total_amount: 300.2 }],
    ['sales', { payment_method: 'cash', total_amount: 55 }],
    // It comes off the pay of staff.
    ['sales', { payment_method: 'credit_sale', total_amount: 44, employee_id: 3, customer_id: 7 }],
    ['transactions', { type: 'Income', status: 'Completed', amount: 250 }],
    ['transactions', { type: 'Income', status: 'paid', amount: 500 }],
    ['transactions', { type: 'Expense', status: 'Completed', amount: 77 }],
    ['customer_payments', { cheq_status: 'Pending', amount: 200 }],
    ['customer_payments', { cheq_status: 'Bounced', amount: 999 }],
  ]
  // The expense yields null and drops out here, so it is missing from the payment count as well.
  // The bounced cheque keeps its entry, with 0 cents, and is counted.
  const entries = rows.flatMap(([kind, row]) => accountEntryOf(kind, row) ?? [])
  expect(balanceOf(100, entries)).toEqual({
    currentBalance: 850.3,
    pendingPayments: 200,
    balanceIfCompleted: 650.3,
    billCount: 4,
    paymentCount: 4,
  })
})

// Punctuation is ignored but letters are not: without its "a" the last number would have ten
// digits and pass. The international form is refused and not converted.
test.each([
  ['@(077) 123-4567', '0771234567'],
  ['+94771234567', null],
  ['077123456', null],
  ['077123456a7', null],
])('%s as a mobile number is %s', (typed, mobile) => {
  expect(tenDigitMobile(typed)).toBe(mobile)
})

// "regular" takes its new name but ignores its deletion, while "vip" stays in the list, marked as
// deleted. "1st" is dropped for its key, as its name would do.
test('the built-in types come first, the default one stays, and unusable ones are dropped', () => {
  const types = normalizeCustomerTypes([
    { key: 'club', name: ' Club ' },
    { key: '1st', name: 'First' },
    { key: 'regular', name: 'Usual', deleted: true },
    { key: 'vip', name: 'VIP', deleted: true },
  ])
  expect(types.map(({ name, deleted }) => (deleted ? '' : name))).toEqual(['Usual', '', 'Wholesale', 'Club'])
})
