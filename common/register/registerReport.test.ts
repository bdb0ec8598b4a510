/*
 * Checks how stored registers become a printable report and how the age of an open one is judged.
 * Hand-made records, with numbers as text and counts as JSON, go straight into the functions, and
 * the current time is passed in, so no result depends on the clock.
 */
import { expect, test } from 'vitest'
import { analyzeCashRegisterDateMismatch } from './registerAge'
import {
  buildXReportPayload,
  countLinesOf,
  getSessionNotesBreakdown,
  otherTakingsOf,
  storedCashOf,
} from './registerReport'

// An empty text is no figure: it leaves the difference unknown or lets the next name answer, while
// a stored 0 stands. The fourth row needs sums in cents, as 0.3 - 0.2 in floating point falls just
// short of 0.1.
test.each([
  [
    { opening_cash: '100', expected_balance: '' },
    { opening: 100, expected: null, difference: null },
  ],
  [{ difference: '', cash_difference: -5 }, { difference: -5 }],
  [{ difference: 0, cash_difference: -5 }, { difference: 0 }],
  [
    { opening_balance: 0.1, expected_cash: 0.2, closing_cash: 0.3 },
    { difference: 0.1, inHand: 0.2 },
  ],
  [{ cash_in_hand: 7 }, { counted: null, inHand: 7 }],
])('the drawer of %o', (register, cash) => {
  expect(storedCashOf(register)).toMatchObject(cash)
})

// Lines without pieces or value drop out, leaving 500 × 1 and 20 × 3. That makes 560, so a closing
// sum of 540 discards the whole count.
test.each([
  [{ cash_breakdown: '{"20":3,"500":"1","50":0,"0":4}' }, [500, 60]],
  [{ cash_breakdown: { 500: 1, 20: 3 }, closing_cash: 560 }, [500, 60]],
  [{ cash_breakdown: { 500: 1, 20: 3 }, closing_cash: 540 }, []],
  [{ notes_breakdown: '{broken' }, []],
  [{ opening_notes_breakdown: { 20: 1 } }, []],
])('the closing count of %o', (register, amounts) => {
  expect(countLinesOf(getSessionNotesBreakdown(register, 'closing')).map(line => line.amount)).toEqual(
    amounts,
  )
})

test('a voucher is no card, and has its name', () => {
  const takings = (paymentMethodsBreakdown: Record<string, number>) =>
    otherTakingsOf({ paymentMethodsBreakdown, totalCardSales: 1200 }).map(({ label, amount }) => [
      label,
      amount,
    ])
  expect(takings({ cash: 50, gift_voucher: 1200 })).toEqual([['3. Gift voucher Sales', 1200]])
  // Only an empty breakdown falls back to the card total; above, the same 1200 is ignored because
  // the methods are known.
  expect(takings({})).toEqual([['3. Card Sales', 1200]])
  const { paymentMethodsBreakdown } = buildXReportPayload({ sales_by_method: '{"cash":50,"qr_pay":3250}' })
  expect(takings(paymentMethodsBreakdown)).toEqual([['3. Qr pay Sales', 3250]])
})

test('a reprint lists what was taken out before the count, and a drawer that was taken up again all of it', () => {
  const [closed_at, later] = ['2026-03-01T12:00:00.000Z', '2026-03-01T12:30:00.000Z']
  const cash_outs = [
    { amount: 1, created_at: later, made_at: closed_at },
    { amount: 2, created_at: later },
  ]
  // A null closing time lifts the limit, so the entry made after the count is listed too.
  const linesOf = (closed: string | null) =>
    buildXReportPayload({ cash_outs, counted_at: closed_at, closed_at: closed }).cashOutLines
  expect([linesOf(closed_at), linesOf(null)]).toEqual([cash_outs.slice(0, 1), cash_outs])
})

const dayOld = { opened_at: '2026-03-01T04:00:00.000Z' }

test.each([
  ['of yesterday, but young', { opened_at: '2026-03-01T04:00:00.001Z' }, null, undefined],
  ['a day old', dayOld, null, 'open_over_24h'],
  ['the server agrees', dayOld, dayOld, 'open_over_24h'],
  ['the server has another day', dayOld, { opened_at: '2026-02-27T04:00:00.000Z' }, 'local_vs_server'],
  ['just taken up again', { ...dayOld, recalled_at: '2026-03-02T03:00:00.000Z' }, null, undefined],
  ['without a readable time', { opened_at: 'soon' }, dayOld, undefined],
])('the age of a register: %s', (_, local, server, reason) => {
  // Exactly 24 hours after `dayOld`, which already counts as too old; the first row is one
  // millisecond younger.
  const now = Date.parse('2026-03-02T04:00:00.000Z')
  expect(analyzeCashRegisterDateMismatch(local, server, now)?.reason).toBe(reason)
})
