/*
 * Checks the last valid day of a voucher, and that the terms of its sale survive the whole way of
 * a line: cart, bill, stored record, item for the server and receipt.
 */
import { expect, test } from 'vitest'
import { toReceiptItem } from '../receipt/items'
import { toBillLine, toLineRecord, toSyncItem } from '../sale/lines'
import {
  computeVoucherExpiryDate,
  DEFAULT_VOUCHER_EXPIRY,
  makeVoucherExpiry,
  printedVoucherExpiry,
} from './expiry'
import { buildGiftVoucherSaleLine, collectGiftVoucherSales } from './saleLines'

// A month that is too short ends on its last day, and 3.9 months count as 3. Counts out of range
// and unknown units give null; `constructor` is among them because plain objects inherit that
// name, so a careless lookup would find it.
test.each([
  ['2027-01-31', 'month', 1, '2027-02-28'],
  ['2028-01-31', 'month', 1, '2028-02-29'],
  ['2027-01-31', 'month', 3.9, '2027-04-30'],
  ['2028-02-29', 'year', 1, '2029-02-28'],
  ['2026-12-30', 'week', 1, '2027-01-06'],
  ['2026-12-30', 'day', 3651, null],
  ['2026-12-30', 'week', 0, null],
  ['2026-12-30', 'constructor', 1, null],
  ['2026-12-30', 'none', 99, null],
])('sold on %s for %s × %d, it is valid until %s', (soldOn, unit, count, lastDay) => {
  expect(computeVoucherExpiryDate(makeVoucherExpiry(unit, count), soldOn)).toBe(lastDay)
})

const code = 'GV-AB12-CD34-EF56'

test.each([
  [makeVoucherExpiry('month', 3), 10, 'Valid 3 Months - Expires 19.03.2027 - 10% off on use'],
  [DEFAULT_VOUCHER_EXPIRY, 0, 'No expiry'],
  [printedVoucherExpiry('2026-12-31'), 5, 'Valid until 31.12.2026 - 5% off on use'],
])(
  'a stored line still tells the terms on which its voucher was sold',
  (choice, discount_percent, validity_note) => {
    const expiry = choice ?? DEFAULT_VOUCHER_EXPIRY
    const line = buildGiftVoucherSaleLine({ code, initial_value: 5000, discount_percent }, expiry)
    // The soap has no voucher code, so it must add no sale.
    expect(collectGiftVoucherSales([line, { product_name: 'Soap' }])).toEqual([
      {
        code,
        amount: 5000,
        // The server leaves a voucher without them as it was made.
        ...(expiry.unit !== 'printed' && { expiry_unit: expiry.unit, expiry_count: expiry.count }),
        discount_percent,
      },
    ])

    const sale = { local_id: 'a', sale_number: 'A', business_id: 1, branch_id: 1, updated_at: '' }
    // The cost goes in as 500,000 cents and comes out as 5,000 rupees.
    const stored = toSyncItem(toLineRecord({ ...toBillLine(line), costCents: 500_000 }, 'a-0', sale))
    expect(stored).toMatchObject({ gift_voucher_code: code, cost_price: 5000 })
    // Three months from 19 December 2026 end on 19.03.2027. The suffix with the terms has left the
    // name and stands in the note instead.
    expect(toReceiptItem({ ...stored }, '2026-12-19')).toMatchObject({
      name: `Gift Voucher ${code}`,
      validity_note,
    })
  },
)
