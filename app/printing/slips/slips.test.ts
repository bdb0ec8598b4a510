/*
 * Checks the slips by the text they give for 58 mm paper, and the file name of a bill's PDF. No
 * printer is needed, since a slip is only a function from paper width to text.
 */
import { expect, test } from 'vitest'
import { toExchangeToken } from '../../data/returns/exchangeTokens'
import { buildBillPdfFileName } from '../bills/billPdf'
import { exchangeTokenSlip } from './exchangeTokenSlip'
import { salarySlip } from './salarySlip'

// The name holds an ESC in front of a "p", which a printer would take for a command. The value is
// 2 x 100 = 200, less 20 of discount, so 180.
test('a token slip names its goods and their value, and no name can give the printer a command', () => {
  const token = toExchangeToken({
    pk: 'token',
    token_id: 'EXCH-1-ABC',
    token_number: '#ABC234',
    original_bill_number: 'ab12cd',
    amount: 180,
    products: [
      { product_name: 'Soap\x1bp\x00ab', quantity: 2, unit_price: 100, discount_amount: 20, line_total: 180 },
    ],
  })
  const text = exchangeTokenSlip(token).text(58)
  expect(text).not.toContain('\x1bp')
  for (const line of ['#ABC234 | Bill: ab12cd', 'Qty: 2 x Rs. 100.00 = Rs. 200.00', '\x08Total: Rs. 180.00'])
    expect(text).toContain(line)
})

// The total of 500 is given on purpose: an allowance of 0 must still print no line.
test('a salary slip shows no days as 0, and leaves out what was not earned', () => {
  const slip = salarySlip({ daysWorked: 0, allowances: [{ amount: 0 }], allowancesTotal: 500, netPay: 1200 })
  const text = slip.text(58)
  expect(text).toMatch(/ATTENDANCE\n.*Days worked {5}0\n.*NET PAY {7}Rs.1,200.00/s)
  expect(text).not.toMatch(/Allowance|LOANS/)
})

test('a long allowance name stays apart from its amount', () => {
  const slip = salarySlip({ allowances: [{ name: 'Night shift no 2', amount: 260 }] })
  expect(slip.text(58)).toContain('Night shift no  260.00')
})

// The first time is UTC: at five and a half hours ahead, 18:35:07 becomes 00:05:07 on the next
// day.
test.each([
  [null, '2024-05-09T18:35:07Z', 'Receipt - 1250.00 - 10.05.2024 - 00-05-07.pdf'],
  [`../A/${'b'.repeat(60)}`, 'never', `A ${'b'.repeat(46)} - 1250.00 - Date unavailable.pdf`],
])('the PDF of a bill of %s has a name that can be saved', (customerName, time, name) => {
  expect(buildBillPdfFileName({ customerName, total: 1250 }, time)).toBe(name)
})
