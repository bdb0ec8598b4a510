/*
 * Checks the wording and the sums of the X report and cash-out slips as they stand on paper. Each
 * slip is laid out for a paper width, turned into printer bytes and read back by readEscPos, so
 * the expectations meet what a printer would print. The X report cases share one payload and
 * override single fields of it.
 */
import { expect, test } from 'vitest'
import { toBytes } from '../../app/printing/receipts/escpos/commands'
import { cashOutSlip } from '../../app/printing/slips/cashOutSlip'
import type { Slip } from '../../app/printing/slips/slip'
import { xReportSlip } from '../../app/printing/slips/xReportSlip'
import type { PaperWidth } from '../../common/receipt/paper'
import { buildXReportPayload } from '../../common/register/registerReport'
import { readEscPos } from './readEscPos'

function printed(slip: Slip, paper: PaperWidth = 80): string[] {
  const { slips, unknown, drawerPulses } = readEscPos(toBytes(slip.text(paper)))
  // Array lengths count in toMatchObject, so there must be exactly one slip, and it must end in a
  // cut.
  expect({ slips, unknown, drawerPulses }).toMatchObject({
    slips: [{ isCut: true }],
    unknown: [],
    drawerPulses: 0,
  })
  // Lines without a word character, such as rules and blanks, drop out, and padding shrinks to one
  // space, so column widths don't matter here.
  return String(slips[0]?.text)
    .split('\n')
    .filter(line => /\w/.test(line))
    .map(line => line.trim().replace(/ +/g, ' '))
}

/**
 * The notes hold a raw ESC before a p, which readEscPos would count as a drawer pulse (1b70); it
 * has to come out as a question mark. Counted 5,750 against expected 5,800 gives Short Rs.50.00.
 */
const report = buildXReportPayload({
  ...{ opening_balance: 5000, expected_balance: 5800, actual_balance: 5750, closing_notes: 'Torn\x1bp note' },
  ...{ total_sales_amount: 4700, cash_from_sales: 1800, total_card_sales: 2900, cash_out_total: 1000 },
  cash_outs: [{ amount: 1000 }, { amount: 300, method: 'CARD', reason: 'Other' }],
  notes_breakdown: { 50: 15, 5000: 1, 20: 0 },
})

test('the X report leaves out what is nothing and names the expected cash beside the counted', () => {
  expect(printed(xReportSlip(report)).join(' | ')).toBe(
    [
      'X-REPORT | End of Shift Summary | SESSION',
      'SUMMARY | 1. Total Sales Rs.4,700.00 | 2. Cash Sales Rs.1,800.00 | 3. Card Sales Rs.2,900.00',
      'CASH OUTS | 1. Cash out (Cash) Rs.1,000.00 | 2. Other (Card) Rs.300.00',
      'Cash out total Rs.1,000.00 | Card out total Rs.300.00 | Total cash outs Rs.1,300.00',
      'CASH RECONCILIATION | Opening Balance Rs.5,000.00 | Cash From Sales Rs.1,800.00',
      'Expected Balance Rs.5,800.00 | Actual Counted Rs.5,750.00 | Short Rs.50.00',
      'Cash in Hand Rs.750.00 | - Cash Out Rs.1,000.00',
      'CASH BREAKDOWN | Rs.5,000 x 1 Rs.5,000.00 | Rs.50 x 15 Rs.750.00 | Breakdown Total Rs.5,750.00',
      'NOTES: | Torn?p note',
    ].join(' | '),
  )
})

// Without the details, the cash outs come off the sales: 4,700 - 1,300 = 3,400 in total and 2,900
// - 300 = 2,600 by card.
test.each([
  [{ showCashOutDetails: false }, '1. Total Sales Rs.3,400.00'],
  [{ showCashOutDetails: false }, '3. Card Sales Rs.2,600.00'],
  [{ difference: 0 }, 'Excess Rs.0.00'],
  [{ customerCashPaymentsTotal: 12_345_678.9 }, 'Customer pa. Rs.12,345,678.90'],
])('with %o narrow paper says "%s"', (changes, line) => {
  expect(printed(xReportSlip({ ...report, ...changes }), 58)).toContain(line)
})

test('a cash out is added to the earlier ones', () => {
  const lines = printed(
    cashOutSlip({
      ...{ amount: 2500, method: 'card', reason: 'Other', notes: '', cashBreakdown: { 100: 0 } },
      ...{ createdAt: '', registerNumber: 'REG-1', employeeName: '' },
      previousCashOuts: [{ amount: 1000 }, { amount: 1000, reason: 'Expense' }],
    }),
  )
  // Earlier cash outs without a method count as cash, 1,000 + 1,000 = 2,000; with 2,500 by card
  // that makes 4,500.
  expect(lines.join(' | ')).toBe(
    'STORE | CASH OUT | Register REG-1 | PREVIOUS CASH OUTS | 1. Cash out Rs.1,000.00 | Cash | ' +
      '2. Expense Rs.1,000.00 | Cash | THIS CASH OUT | Reason Other | Pay from Card | Amount Rs.2,500.00 | ' +
      'Cash total Rs.2,000.00 | Card total Rs.2,500.00 | TOTAL Rs.4,500.00',
  )
})
