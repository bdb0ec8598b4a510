/*
 * Pins down the rules that decide what is offered for recovery and what is sent. The first tests
 * cover the comparison with the server, the redaction and the date filter; the next ones cover
 * rows that another record brings along and so must not be sent twice. The last ones check how old
 * fields are turned into payloads. All of them work on plain objects, without a database or a
 * server.
 */
import { expect, test } from 'vitest'
import type { Kind } from '../../../../common/records/kinds'
import { compareRowWithServer, isBeforeDay, isPreselected, toCandidate } from './candidates'
import { closeBookedAnew, withoutCompanions } from './companions'
import { productPayload, salePayload } from './payloads'

/**
 * The trailing space and the capital are deliberate input for the first case: 'Completed ' and
 * 'completed' both normalise to "completed", as 1.5 and '1.50' both become "1.5".
 */
const bill = { local_id: 'a', sale_number: 'A1', total_amount: 1.5, status: 'Completed ' }
const nimal = { local_id: 'n', customer_name: 'Nimal', is_active: 'yes' }

// In the case "deleted there" the status does differ, but a deleted server row with the same
// local_id yields no difference. "Another that reads alike" has equal values throughout, so only
// its local_id gives it away.
test.each([
  ['written otherwise', 'sales', bill, { ...bill, total_amount: '1.50', status: 'completed' }, undefined],
  ['lost', 'sales', bill, undefined, 'missing_on_server'],
  ['deleted there', 'sales', bill, { ...bill, status: 'deleted' }, undefined],
  ['another that reads alike', 'sales', bill, { ...bill, local_id: 'b' }, 'wrong_server_id'],
  [
    'named in the other field',
    'customers',
    nimal,
    { local_id: 'n', name: 'nimal', is_active: true },
    undefined,
  ],
  ['renamed at another till', 'customers', nimal, { ...nimal, customer_name: 'Nimal P' }, 'data_mismatch'],
] as const)('a record that is %s', (_, kind, row, server, reason) => {
  const difference = compareRowWithServer(kind, row, server)
  expect(difference?.reason).toBe(reason)
  // Without a difference there is no candidate to build. Of the reasons tested here, only
  // 'data_mismatch' must start unticked.
  if (difference)
    expect(isPreselected(toCandidate(kind, { pk: '', ...row }, difference))).toBe(reason !== 'data_mismatch')
})

test('a candidate, which is shown and exported for support, holds no PIN', () => {
  const row = { pk: '', full_name: 'Nimal', pos_cashier_pin_hash: '$2b$10$abc' }
  // The same row goes in as the device's and as the server's, so the check on the JSON below
  // covers both copies.
  const candidate = toCandidate('employees', row, { reason: 'data_mismatch', diffs: [], server_row: row })
  expect(JSON.stringify(candidate)).toContain('Nimal')
  expect(JSON.stringify(candidate)).not.toContain('$2b$')
})

test('the day of the filter begins at midnight here', () => {
  // A time without a zone is read as local time and then stored as UTC, so the test holds in
  // whatever zone it runs.
  const madeAt = (time: string) => ({ pk: '', created_at: new Date(time).toISOString() })
  const rows = [madeAt('2026-07-14T23:59'), madeAt('2026-07-15T00:00'), { pk: '' }]
  expect(rows.map(row => isBeforeDay({ row, reason: 'missing_on_server' }, '2026-07-15'))).toEqual([
    true,
    false,
    false,
  ])
})

test('what a sale or a product brings along is not offered beside it, also once another till has recovered it', () => {
  const lost = (kind: Kind, pk: string, fields: object) =>
    toCandidate(kind, { pk, ...fields }, { reason: 'missing_on_server', diffs: [], server_row: null })
  const moved = (pk: string, notes: string) => lost('stock_movements', pk, { movement_type: 'out', notes })
  // The sale with id 8 is itself lost, so its line is dropped along with the movements that sales,
  // products and deleted bills make. The two edits differ only in the bill that they name.
  const found = [
    lost('products', 'tea', { id: 7 }),
    lost('sales', 'bill', { id: 8 }),
    lost('sale_items', 'line', { sale_id: 8 }),
    moved('sold', 'POS Sale #A1'),
    moved('opening', 'Initial stock entry'),
    moved('cancelled order', 'Cancelled online order #4 - Bill #A9'),
    moved('deleted bill', 'Deleted - Bill #A8 - Tea'),
    moved('edit of a recovered bill', 'Edited - Bill #B2 - Tea (added to sale)'),
    moved('edit of an old bill', 'Edited - Bill #C3 - Tea (added to sale)'),
  ]
  // B2 was recovered and so already booked with its last edit, which makes the edit's movement a
  // companion. C3 stands as it was, so its movement has to be sent.
  const sales = [
    { id: 2, sale_number: 'B2', is_recovered: true },
    { id: 3, sale_number: 'C3' },
  ]
  // Each sale is given a line with product 7. As that product is lost too, the bill needs 'tea' to
  // go first.
  expect(withoutCompanions(found, { sales, registers: [] }, () => [{ product_id: 7 }])).toMatchObject([
    { pk: 'tea' },
    { pk: 'bill', needs: ['tea'] },
    { pk: 'edit of an old bill' },
  ])
})

const [noon, night, midnight] = ['12:00', '20:00', '23:59'].map(time => `2026-09-01T${time}:00.000Z`)

// The lost close happened at 20:00. A drawer whose closed_at is that same time, or that was
// recalled later, still knows of it; otherwise its takings get booked again. A transaction without
// a local_id is booked again even then, unless the drawer itself was recovered.
test.each([
  ['a drawer that is open again', { closed_at: null }, { local_id: 'a' }, true],
  ['one that was closed again since', { closed_at: midnight }, { local_id: 'a' }, true],
  ['one that was recalled before', { recalled_at: noon }, { local_id: 'a' }, true],
  ['one that was recalled after it', { recalled_at: midnight }, { local_id: 'a' }, false],
  ['one that is still closed', { closed_at: night }, { local_id: 'a' }, false],
  ['one that gets its late bills back', { closed_at: night }, { local_id: null }, true],
  [
    'one that came back with all it had booked',
    { closed_at: night, is_recovered: true },
    { local_id: null },
    false,
  ],
])('what a lost close had booked is booked anew at %s: %o', (_, register, transaction, isAnew) => {
  const booked = { closed_stretch: 'R1@opening', register_number: 'R1', register_closed_at: night }
  const isBookedAnew = closeBookedAnew([{ register_number: 'R1', ...register }])
  expect(isBookedAnew({ ...booked, ...transaction })).toBe(isAnew)
  // Without a closed_stretch the transaction doesn't stem from a close, so the state of the drawer
  // makes no difference.
  expect(isBookedAnew({ ...transaction, register_number: 'R1' })).toBe(false)
})

test('a product keeps its bar code, and only without one takes its item code', () => {
  const codes = ['479', ''].map(barcode => productPayload({ barcode, item_code: '12' }, undefined).barcode)
  expect(codes).toEqual(['479', '12'])
})

// The old field holds either a plain method, which then takes the whole paid_amount, or JSON with
// an amount for each method, from which zero amounts are dropped.
test.each([
  ['Cash', [{ method: 'cash', amount: 50 }]],
  ['{"card":50,"cash":0}', [{ method: 'card', amount: 50 }]],
])('a bill without a list of payments was paid as %s says', (payment_method, payments) => {
  expect(salePayload({ payment_method, paid_amount: 50 }, []).payments).toEqual(payments)
})
