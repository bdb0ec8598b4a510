/*
 * Checks the pure bill functions: how totals are derived, what a discount does when lines change,
 * and which discounts still need approval. Bills are built from the two helpers, passed through
 * one or two functions, and compared by totals or lines. Prices and payment amounts are in rupees,
 * while discounts, taxes and totals are in cents.
 */
import { expect, test } from 'vitest'
import {
  approveDiscounts,
  clearLineDiscount,
  computeBillTotals,
  emptyBill,
  maxUnapprovedDiscountPercent,
  removeLine,
  withLines,
} from './bill'
import { lineAtDiscount, toCartLine } from './line'

const line = (key: string, fields: object = {}) =>
  toCartLine({ cart_item_id: key, product_id: key, quantity: 1, unit_price: 100, ...fields })

/**
 * Fields spread over the result afterwards bypass the cap that `withLines` puts on a discount.
 */
const billOf = (...lines: ReturnType<typeof line>[]) => withLines(emptyBill(), lines)

test('the total is what the lines, the discount and the tax add up to', () => {
  const bill = {
    ...billOf(lineAtDiscount(line('a', { quantity: 3 }), 5000), line('b', { unit_price: 0.335 })),
    discountCents: 1000,
    taxCents: 150,
    partialPayments: [{ method: 'cash', amount: 500, amount_applied: 200 }],
  }
  // Line b rounds to 34 cents, so items are 30,034 - 5,000 = 25,034. Of the 500 tendered, only the
  // 200 applied counts as paid.
  expect(computeBillTotals(bill)).toEqual({
    subtotalCents: 30_034,
    lineDiscountsCents: 5000,
    itemsCents: 25_034,
    totalCents: 24_184,
    paidCents: 20_000,
    remainingCents: 4184,
    surplusCents: 0,
  })
})

test.each([
  ['cash', [{ method: 'cash', amount: 300 }], 200],
  ['a voucher', [{ method: 'gift_voucher', amount: 300, voucher_code: 'GV-1' }], 0],
  [
    'a voucher and cash',
    [
      { method: 'gift_voucher', amount: 150, voucher_code: 'GV-1' },
      { method: 'cash', amount: 150 },
    ],
    150,
  ],
])(
  'of a bill that shrinks to 100 after 300 were paid by %s, %o leaves %i to give back',
  (_, payments, back) => {
    const bill = { ...billOf(line('a')), partialPayments: payments }
    // With voucher and cash, 300 paid less the voucher's 150 leaves 150. The voucher already
    // covers the 100, so all the cash goes back.
    expect(computeBillTotals(bill).surplusCents).toBe(back * 100)
  },
)

test('a discount shrinks with the bill, and goes with the last line', () => {
  const bill = {
    ...billOf(line('a', { unit_price: 900 }), line('b')),
    discountCents: 50_000,
    approvedDiscountPct: 50,
  }
  const smaller = removeLine(bill, 'a')
  // The discount of 50,000 is cut to the 10,000 that remain, not below zero.
  expect(computeBillTotals(smaller).totalCents).toBe(0)
  expect(removeLine(smaller, 'b')).toMatchObject({
    discountCents: 0,
    approvedDiscountPct: 0,
    selectedLine: null,
  })
})

test('without its discount a line joins the others of its product and price', () => {
  const discounted = lineAtDiscount(line('a', { product_id: 7, quantity: 3, unit_price: 50 }), 1000)
  const twin = line('b', { product_id: 7, quantity: 2, unit_price: 50 })
  const dearer = line('c', { product_id: 7, unit_price: 60 })
  const bill = billOf(discounted, dearer, twin)
  const { lines } = clearLineDiscount(bill, discounted)
  expect(lines.map(({ quantity, line_total }) => [quantity, line_total])).toEqual([
    [1, 60],
    [5, 250],
  ])
  const selectedAfter = (selectedLine: string | null) =>
    clearLineDiscount({ ...bill, selectedLine }, discounted).selectedLine
  // The merged line keeps key a and goes last, so a selected twin b must move to a.
  expect(['a', 'b', 'c', null].map(selectedAfter)).toEqual(['a', 'a', 'c', null])
})

test('each discount is asked for once, as it stands', () => {
  const bill = { ...billOf(lineAtDiscount(line('a'), 2000), line('b')), discountCents: 1800 }
  expect(maxUnapprovedDiscountPercent(bill)).toBe(20)
  const approved = approveDiscounts(bill)
  expect(maxUnapprovedDiscountPercent(approved)).toBe(0)
  expect(approved.lines[1]?.discount_approved_pct).toBe(0)
  // 2,700 of 18,000 is 15%, above the approved 10%. Line a's own 20% stays approved.
  expect(maxUnapprovedDiscountPercent({ ...approved, discountCents: 2700 })).toBe(15)
})

test('a percentage that was allowed stays so where fewer goods make its round sum more of them', () => {
  const percentOff = { percent: 10, isOfGross: false, isRounded: true, baseCents: 20_000 }
  const approved = { approvedDiscountPct: 10, approvedDiscountCents: 2000 }
  const bill = { ...billOf(line('a', { unit_price: 150 }), line('b', { unit_price: 50 })), ...approved }
  const smaller = removeLine({ ...bill, discountCents: 2000, percentOff }, 'b')
  expect(computeBillTotals(smaller).totalCents).toBe(13_000)
  // 2,000 of 15,000 is about 13.3%, but the entered 10% caps what is compared, and the sum is
  // still within the approved 2,000.
  expect(maxUnapprovedDiscountPercent(smaller)).toBe(0)
})
