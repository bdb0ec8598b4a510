/*
 * Covers the import screens' logic without rendering anything: the review of product rows, the
 * reading of stock reports from text and from PDF cells, the state changes of the sheet import and
 * the fields offered for a problem row. Small helpers build rows that are valid by default, so
 * each case changes only what it is about.
 */
import { expect, test } from 'vitest'
import { TRANSACTION_IMPORT_FIELDS } from '../../../common/console/sheetImports'
import { runInSlices } from '../../storage/database/pacing'
import { buildMappedProducts } from './products/review'
import {
  DEFAULT_STOCK_REPORT_MAPPING,
  groupPdfStockLines,
  parseStockReportText,
} from './products/stockReport'
import { type Flow, nextFlow, START, type Step } from './sheets/flow'
import { issueFields } from './sheets/issueFields'

/**
 * `more` is spread last and so wins over the defaults.
 */
const line = (more: object) => ({
  item_number: 'AB1',
  description: 'Tea',
  qty: 2,
  cost: 5,
  unit_price: 9,
  ...more,
})
/**
 * The review works in slices, so it is driven through `runInSlices` and has to be awaited.
 */
const review = (rows: Record<string, unknown>[], negative: 'keep' | 'zero' = 'keep') =>
  runInSlices(buildMappedProducts(rows, DEFAULT_STOCK_REPORT_MAPPING, negative))

// Misplaced grouping, a sign, an exponent, a missing leading digit, an empty text and too large a
// number are all refused, whereas `1,234.50` passes in the next test. The row named is
// `__sourceRow`, not the position in the list.
test.each(['1,23', '+5', '1e3', '.5', '', '-1', '10000000000'])(
  'a price of "%s" is named with its row',
  async unit_price => {
    expect((await review([line({ unit_price, __sourceRow: 7 })])).errors).toEqual([
      'Row 7: Selling price must be a non-negative number within the product field limit (selected unit_price).',
    ])
  },
)

test('the review counts negative stock, sums what will be imported and finds a code twice', async () => {
  // With 'zero' the -3 is counted as negative stock but adds nothing: 2 pieces, 2 × 5 = 10 in
  // cost, 2 × 1234.50 = 2469 in sales. `ab1` repeats `AB1`, because case does not matter.
  const rows = [line({ unit_price: '1,234.50' }), line({ item_number: 'ab1', qty: -3 })]
  expect(await review(rows, 'zero')).toMatchObject({
    errors: ['Row 2: duplicate item code ab1.'],
    negativeStockCount: 1,
    totals: { quantity: 2, cost: 10, sale: 2469 },
  })
  // With 'keep' the negative quantity goes into the sum: 2 - 3 = -1.
  expect((await review(rows)).totals.quantity).toBe(-1)
  // A row without any `unit_price` key gives one error for the column, not one for the row.
  expect((await review([{ item_number: 'A', description: 'B', qty: 1, cost: 1 }])).errors).toEqual([
    'Unknown source column for Selling price.',
  ])
})

test('stock reports give their lines, and neither headings nor sums', () => {
  const text =
    'Grand Total of 1.00 1.00 1.00 1.00 1.00\r\nA1 Tea 1.50 kg 2.000 1,000.00 2,000.00 5.00 10.00\r\nA2 Tea -2.00 1.00 1.00 1.00 1.00'
  // The expected list has one entry, so neither the sum nor the A2 line may appear. The `1.50`
  // before `kg` belongs to the description, not to the figures.
  expect(parseStockReportText(text)).toMatchObject([
    { item_number: 'A1', description: 'Tea 1.50 kg', qty: 2, cost: 1000 },
  ])

  // Every second cell sits 2 units off in `y`, so cells of one line must be joined in spite of a
  // small shift.
  const cells = (y: number, ...texts: string[]) => texts.map((text, x) => ({ text, x, y: y + (x % 2) * 2 }))
  const items = [
    ...cells(10, 'grand total', '1', '2', '3', '4', '5'),
    ...cells(50, 'A1', 'Tea', '400', '-3', '2', '3', '4', '5'),
  ]
  // The cells are handed over in reverse, so the grouping has to restore the order itself. The
  // last five are the figures, which leaves `400` to the description.
  expect(groupPdfStockLines(items.reverse(), 2)).toMatchObject([
    { description: 'Tea 400', qty: -3, sale_value: 5, page: 2 },
  ])
})

const full = {
  error: 'x',
  check: {},
  outcome: {},
  issues: [{ row: 2 }],
  overrides: { 2: {} },
  skipped: [3],
  rows: [{}],
}
const VERDICT = ['error', 'check', 'outcome']

// The wider the change, the more is dropped: another header row clears the rows too, while a
// change to one row keeps issues, overrides and skips. Skipping all keeps even the error.
test.each<[Step, string[]]>([
  [{ type: 'sheetChanged', to: { headerRow: 2 } }, Object.keys(full)],
  [{ type: 'mapped', field: 'date', column: 'c1' }, [...VERDICT, 'issues', 'overrides', 'skipped']],
  [{ type: 'destinationChanged' }, [...VERDICT, 'issues', 'overrides', 'skipped']],
  [{ type: 'chosen', options: { omits: true } }, [...VERDICT, 'issues']],
  [{ type: 'overridden', row: 2, field: 'date', text: '' }, VERDICT],
  [{ type: 'skipped', row: 2, isSkipped: true }, VERDICT],
  [{ type: 'allSkipped' }, ['check', 'outcome']],
])('%o clears what no longer holds', (step, cleared) => {
  // Only whether a part is there counts.
  const after = Object.entries(nextFlow({ ...START, ...full } as unknown as Flow, step))
  // Null, an empty text, an empty list and an empty object all count as cleared.
  const empty = after
    .filter(([, value]) => ['null', '""', '[]', '{}'].includes(JSON.stringify(value)))
    .map(([name]) => name)
  // The names come out in the order of `full`, and the lists above must follow it.
  expect(Object.keys(full).filter(name => empty.includes(name))).toEqual(cleared)
})

test('a problem row offers the fields that its message names', () => {
  const offered = (message: string) =>
    issueFields(message, TRANSACTION_IMPORT_FIELDS, { type: 'c1', date: 'c2', amount: 'c3' }).first.map(
      ({ id }) => id,
    )
  // The field is offered because the message names it, although no column is mapped to it. A
  // message that names none falls back to type and date.
  expect(offered('From account is required.')).toEqual(['from_account'])
  expect(offered('Odd.')).toEqual(['type', 'date'])
})
