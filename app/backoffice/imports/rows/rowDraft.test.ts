/*
 * Checks which rows may be imported and with what cost, quantity and product the form begins. One
 * builder makes a sound row with its facts, and each case overrides only what it is about. The
 * first table covers rows that pass, the second those that are refused with a message.
 */
import { expect, test } from 'vitest'
import { applyColumnMapping, collectColumnSamples } from '../../../../common/imports/columnMapping'
import { resolveRowRateSettings } from '../../../../common/imports/landedCosts'
import type { LoadListRow } from '../../../../common/imports/loadList'
import { draftRowImport, type RowFacts } from './rowDraft'

const destination = { business_id: 1, branch_id: 2 }
/**
 * Four of the ten units, booked into the same business and branch as the destination. Cases change
 * its quantity or branch to get other remainders and scopes.
 */
const receipt = { id: 'r1', row_id: 'List:3', quantity: 4, product_local_id: 'p1', ...destination }
const product = { local_id: 'p1' }

/** Ten units at 10 yuan, with 1,000 under `header` in the column that is taken for the clearance. */
function factsOf({ header = 'TOTAL', rate = '60', row: own = {}, ...facts }: Case): RowFacts {
  const fields = [
    { column: 'B', ref: 'B3', label: 'ITEM NO', value: 'A1' },
    { column: 'P', ref: 'P3', label: header, value: '1000' },
  ]
  const read = {
    id: 'List:3',
    code: 'A1',
    product_name: 'Mug',
    quantity: 10,
    costs: { foreign: 10 },
    importSummary: { imported: 0 },
    imagePath: 'xl/media/1.png',
    sourceRows: [{ row: 3, fields }],
    ...own,
  } as LoadListRow // what a draft reads of it
  // The overrides in "own" are already in the row when the mapping is applied, whereas the
  // remaining facts replace finished ones here.
  return {
    row: applyColumnMapping(read, { clearanceTotal: 'P' }),
    columns: collectColumnSamples([read]),
    rates: resolveRowRateSettings({ exchangeRate: rate }),
    ...{ entry: undefined, fileName: 'list.xlsx', products: [], destination },
    ...facts,
  }
}

type Case = Partial<Omit<RowFacts, 'row'>> & { header?: string; rate?: string; row?: object }

/**
 * Carries the item code and the file name but has no receipt, so the draft takes it for an import
 * whose history was lost.
 */
const earlier = { variant_name: 'A1', notes: 'From list.xlsx' }

// The converted cost is 10 × 60 = 600. Four units received leave 10 − 4 = 6, also when they went
// to another branch, where no linked product is needed to go on. With all ten received nothing
// remains, and the form begins with 1.
test.each<[string, Case, object]>([
  ['at the exchange rate', {}, { unitCost: 600, quantity: 10, useOriginalCost: false }],
  ['at the original cost while there is no rate', { rate: '' }, { unitCost: 620, useOriginalCost: true }],
  [
    'at a doubtful original cost when that was chosen',
    { header: 'COST', entry: { useOriginalCost: true } },
    { unitCost: 620 },
  ],
  [
    'as stock of its product',
    { entry: { receipts: [receipt] }, products: [product] },
    { quantity: 6, product },
  ],
  [
    'beyond the list',
    { entry: { receipts: [{ ...receipt, quantity: 10 }] }, products: [product] },
    { quantity: 1 },
  ],
  ['into a second branch', { entry: { receipts: [{ ...receipt, branch_id: 3 }] } }, { quantity: 6 }],
  ['anew after its history was deleted', { products: [earlier], resetHistory: true }, { quantity: 10 }],
])('a row is imported %s', (_, given, draft) => {
  // Only the fields named in a case are compared, so each one states just what it is about.
  expect(draftRowImport(factsOf(given))).toMatchObject(draft)
})

// In the first case the heading leaves the clearance column a mere guess, so the original cost is
// not offered, and without a rate there is no converted cost either.
test.each<[Case, string]>([
  [{ rate: '', header: 'CONVERTED COST' }, 'Enter a positive exchange rate'],
  [{ row: { quantity: 0 } }, 'Select valid item code'],
  [{ row: { costs: { foreign: null } } }, 'no valid original foreign unit cost'],
  [{ row: { importSummary: { imported: 10 } } }, 'no detailed receipt'],
  [{ entry: { removed: true } }, 'was removed'],
  [{ entry: { receipts: [receipt] } }, 'not available locally'],
  [{ products: [earlier] }, 'An earlier import'],
  [{ row: { imagePath: '' } }, 'image is required'],
])('%j is refused: %s', (given, words) => {
  // The words need only occur somewhere in the message.
  expect(() => draftRowImport(factsOf(given))).toThrow(words)
})
