/*
 * Reads one small supplier workbook with the real reader and runs the import code over its two
 * items: column mapping, landed costs, receipts, earlier products and the merging of settings. The
 * rows, the mapping and the branch are made once, before any test runs, and several tests share
 * them, so changing a cell moves the expected numbers in more than one place.
 */
import { expect, test } from 'vitest'
import {
  applyColumnMapping,
  collectColumnSamples,
  detectColumnMapping,
  isMappingConfirmed,
} from './columnMapping'
import { buildSharePatch, mergeSharedSettings, raiseRow } from './fileSettings'
import { computeLandedCosts, normalizeCalculatorSettings, shouldUseOriginalCost } from './landedCosts'
import { addLegacyReceipts, rebuildFileProgress } from './rebuildProgress'
import {
  addReceipts,
  checkImportQuantity,
  findLinkedProduct,
  formatReceiptLine,
  rowRemaining,
} from './receipts'
import { buildSourceNote, withoutImportNotes } from './sourceNote'
import { readLoadListWorkbook } from './workbook/readLoadList'
import { supplierWorkbook } from './workbook/testing'

/**
 * The kettle brings its own clearance charge and the lamp has none, so both ways to a clearance
 * cost are met.
 */
const workbook = readLoadListWorkbook(
  await supplierWorkbook(
    [
      { B: 'K1', D: 'Kettle', G: 100, I: 10, J: '1,200', L: 9, N: 50, Q: 1000, R: 400, S: 'P/CBM' },
      { B: 'L1', D: 'Lamp', G: 60, I: 10, L: 2.5 },
      { G: 40, I: 10 },
    ],
    sheet => {
      // These merges make the third record a part of the lamp: its quantity is 60 + 40 = 100,
      // while the 2.5 in L stands once for both rows.
      for (const range of ['B3:B4', 'D3:D4', 'L3:L4']) sheet.mergeCells(range)
    },
  ),
)
const rows = workbook.sheets.flatMap(sheet => sheet.rows)
const [kettle, lamp] = rows
if (!kettle || !lamp) throw new Error('The list was not read.')
const mapping = detectColumnMapping(rows)
const here = { business_id: 1, branch_id: 2, source_business_id: 1 }
/**
 * Without `more`, a receipt names no business or branch, and rebuilding progress takes those of
 * the destination.
 */
const receipt = (id: string, quantity: number, more = {}) => ({
  id,
  row_id: kettle.id,
  fileId: 'list',
  quantity,
  ...more,
})

test('the clearance columns are found by their basis texts, and a column of texts is never a quantity', () => {
  const samples = collectColumnSamples(rows)
  // The basis text stands in S, one column to the right of the default R, so the charge and the
  // rate are expected in Q and R instead of P and Q.
  expect(mapping).toMatchObject({ clearanceTotal: 'Q', clearanceRate: 'R', clearanceBasis: 'S' })
  expect(isMappingConfirmed('clearanceTotal', mapping, samples)).toBe(true)
  expect(isMappingConfirmed('quantity', { quantity: 'N' }, samples)).toBe(false)
  // N holds a number but is not the usual quantity column, so it counts only once somebody has
  // picked it.
  expect(isMappingConfirmed('quantity', { quantity: 'N', __confirmed: { quantity: 'N' } }, samples)).toBe(
    true,
  )
  // Picking does not help J: "1,200" has a comma and is no plain number.
  expect(isMappingConfirmed('quantity', { quantity: 'J', __confirmed: { quantity: 'J' } }, samples)).toBe(
    false,
  )
})

// With the default rate of 52 the price part is 10 × 52 = 520. Clearance adds 1000 / 100 = 10 for
// the kettle, 2.5 × 90,000 / 100 = 2250 for the lamp, and 50 × 100 / 100 = 50 by weight.
test.each([
  ['the sheet’s charge', kettle, {}, 530, '400 P/CBM'],
  ['the listed quantity although more came', raiseRow(kettle, 120), {}, 530, '400 P/CBM'],
  ['a merged volume, counted once', lamp, {}, 2770, '90,000 P/CBM'],
  ['the weight', kettle, { clearanceBasis: 'kg', clearanceKgRate: '100' }, 570, '100 P/KG'],
  ['nothing, without a rate for the weight', kettle, { clearanceBasis: 'kg' }, null, '— P/KG'],
] as const)('the landed cost follows from %s', (_, row, calculator, originalUnitCost, rate) => {
  const costs = computeLandedCosts(
    applyColumnMapping(row, mapping),
    '60',
    normalizeCalculatorSettings(calculator),
  )
  expect(costs).toMatchObject({ originalUnitCost, convertedPrice: 600, clearanceRates: [rate] })
  expect(shouldUseOriginalCost({}, '60', costs)).toBe(false)
  // Without an exchange rate the original cost is the fallback, but only where one could be worked
  // out.
  expect(shouldUseOriginalCost({}, '', costs)).toBe(originalUnitCost !== null)
})

test('a receipt counts once wherever it is found, and links only a product of its own branch', () => {
  const made = receipt('made', 40, { business_id: '1', branch_id: '2' })
  const source = buildSourceNote(kettle, 'March.xlsx', 60)
  const product = {
    local_id: 'made',
    server_id: 9,
    item_code: 'C9',
    notes: `Steel\n\n${source}\n${formatReceiptLine(made)}`,
  }
  // Only the first two count. The others fall out by their file, their source business and their
  // quantity of zero.
  const others = [
    receipt('added', 10, { product_id: 9 }),
    receipt('other branch', 5, { branch_id: 3, item_code: 'C1' }),
    receipt('other file', 1, { fileId: 'else' }),
    receipt('other source', 1, { source_business_id: 7 }),
    receipt('none', 0),
  ]
  // The first line is cut-off JSON, which has to be skipped without losing the receipts after it.
  const movement = { notes: ['Tavro import receipt: {', ...others.map(formatReceiptLine)].join('\n') }
  const products = [{ local_id: 'twin', item_code: 'C1' }, product]
  // The same receipt is stored and also stands in the product's notes, yet its 40 units may be
  // taken off only once.
  const stored = { [kettle.id]: { receipts: [{ ...made, product_local_id: 'made' }] } }
  const entry = rebuildFileProgress(workbook, stored, products, here, 'list', [movement])[kettle.id]

  // The receipt of branch 3 keeps C1 and gets no ids from the twin, although their codes match.
  expect(entry?.receipts?.map(one => one.item_code)).toEqual(['C9', 'C9', 'C1'])
  // 100 − 40 − 10 − 5 = 45: units that went to another branch are gone from the list too.
  expect(rowRemaining(kettle, entry)).toBe(45)
  expect(findLinkedProduct(entry, products, here)).toBe(product)
  // An excess of 1e-9 is within the tolerance of 1e-8 for sums of fractions.
  expect(() => checkImportQuantity(45 + 1e-9, kettle, entry)).not.toThrow()
  expect(() => checkImportQuantity(45.1, kettle, entry)).toThrow('remaining 45 units')
  expect(withoutImportNotes(product.notes)).toBe('Steel')
})

// 101 units cannot have come from a row of 100, so no receipt is made and the whole row remains.
test.each([
  [6, 94],
  [101, 100],
])('an earlier product that opened with %d units leaves %d', async (quantity, remaining) => {
  const products = [{ id: 9, variant_name: 'K1', notes: 'From March.xlsx' }]
  // The second movement lacks the opening note. Were it counted, 91 would remain instead of 94.
  const stockIns = async () => [{ quantity, notes: 'Initial stock entry' }, { quantity: 3 }]
  const file = { fileId: 'list', name: 'March.xlsx' }
  expect(
    rowRemaining(kettle, await addLegacyReceipts(kettle, undefined, products, here, file, stockIns)),
  ).toBe(remaining)
})

test('no merge loses a receipt or a removal, and receipts that were never claimed stay on the device', () => {
  const claimed = receipt('claimed', 1, { shared_claim: 'claimed' })
  const device = {
    exchangeRate: '55',
    progress: { row: { removed: true, receipts: [claimed, receipt('old', 1)] } },
  }
  const shared = {
    exchangeRate: '60',
    progress: { row: { removed: false, receipts: [receipt('theirs', 1)] } },
  }
  // The shared rate wins here, but a removal on either side stays, and the receipts of both sides
  // are joined.
  expect(mergeSharedSettings(device, shared)).toMatchObject({
    exchangeRate: '60',
    progress: { row: { removed: true, receipts: [{ id: 'claimed' }, { id: 'old' }, { id: 'theirs' }] } },
  })
  // Device changes that are still to be shared keep their own rate.
  expect(mergeSharedSettings({ ...device, __sharedDirty: true }, shared).exchangeRate).toBe('55')
  // The receipt without a claim is counted as skipped and left out of the patch.
  expect(buildSharePatch(device, shared, 1, 2)).toMatchObject({
    skipped: 1,
    patch: { progress: { row: { receipts: [{ id: 'claimed', business_id: 1, branch_id: 2 }] } } },
  })
})

// Each id comes twice, and one is there beforehand. Searching the whole list for each receipt
// would take far too long, which the timeout would show.
test('any number of receipts for one row is added in a moment, each once', { timeout: 5000 }, () => {
  const receipts = Array.from({ length: 200_000 }, (_, at) => ({
    id: String(at % 100_000),
    row_id: 'Load:2',
    quantity: 1,
  }))
  expect(addReceipts({ receipts: receipts.slice(0, 1) }, receipts).receipts).toHaveLength(100_000)
})
