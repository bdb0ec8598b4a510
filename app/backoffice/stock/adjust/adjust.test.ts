/*
 * Checks the pure parts of the stock dialog without rendering it: keypad input, the step buttons,
 * what a booking refuses, and how supplier and bill are found. The adjust helper fills in valid
 * values, so each case names only what it changes. The source tests share one small set of
 * suppliers and bills that are linked by server id or by local id.
 */
import { expect, test } from 'vitest'
import { appendKey, dropLastKey, ONE, stepQuantity } from './quantity'
import { followBill, sourceOfGoods, sourceOfRemoval } from './source'
import { NEW_REMOVAL, toAdjustment, type Values } from './values'

test.each([
  ['12', '12'],
  [',5', '1.5'],
  ['2..5%', '2.5'],
  ['7<3', '3'],
  ['12<5', '15'],
  ['07', '7'],
])('the keys %s give the quantity %s', (keys, text) => {
  // "<" stands for the delete key. In "7<3" deleting the only digit brings back the untyped 1,
  // which the 3 replaces. In "12<5" the 1 that is left was typed, so the 5 is added to it and
  // gives 15.
  const typed = [...keys].reduce((one, key) => (key === '<' ? dropLastKey(one) : appendKey(one, key)), ONE)
  expect(typed.text).toBe(text)
})

test.each([
  ['3', '2'],
  ['1.5', '1'],
  ['0.5', '0.5'],
  ['0', '1'],
])('one less than %s is %s', (text, less) => {
  expect(stepQuantity({ text, isTyped: true }, -1).text).toBe(less)
})

/**
 * Books against a stock of 4 with no supplier and no bill, which is why removing 5 is refused and
 * a return to the supplier cannot go through.
 */
function adjust(text: string, given: Partial<Values> = {}) {
  const ticks = { editsCost: true, cost: null, hasNotes: true, notes: '', skipsSticker: false }
  const values: Values = {
    action: 'add',
    quantity: { text, isTyped: true },
    ...ticks,
    ...NEW_REMOVAL,
    ...given,
  }
  return toAdjustment(values, { stock: 4, average_cost: 400 / 6 }, { supplier_id: null, bill_id: null })
}

test.each<[string, Partial<Values>, string]>([
  ['0', {}, 'Quantity must be'],
  ['-2', {}, 'Quantity must be'],
  ['1e3', {}, 'Quantity must be'],
  ['1,000', { action: 'set' }, '1000 or 1.000'],
  ['4791234567890', {}, 'barcode'],
  ['5', { action: 'remove' }, 'Cannot remove more'],
  ['1', { action: 'remove', category: 'Damaged', needsReturn: true }, 'Select the supplier'],
  ['1', { cost: '-1' }, 'Cost must be'],
  ['1', { action: 'set', notes: 'Sale: market' }, 'kept for sales'],
])('%s with %o is refused', (text, given, sentence) => {
  // toThrow with a string looks for it anywhere in the message, so the table needs only a telling
  // part of each sentence.
  expect(() => adjust(text, given)).toThrow(sentence)
})

test('a cost that nobody typed is the average with all its decimals', () => {
  expect(adjust('1,25')).toMatchObject({ quantity: 1.25, options: { cost: 400 / 6 } })
  expect(adjust('1', { cost: '' }).options.cost).toBe(400 / 6)
  // In a cost the comma groups thousands, whereas in the quantity "1,25" above it is the decimal
  // point.
  expect(adjust('1', { cost: '1,200' }).options.cost).toBe(1200)
})

/**
 * The day sets created_at and so the order of the bills: a higher day is newer. It has to be a
 * single digit.
 */
const bill = (local_id: string, day: number, link: object) => ({
  pk: local_id,
  local_id,
  created_at: `2026-08-0${day}T08:00:00Z`,
  ...link,
})
/**
 * Supplier 1 is known by both of his ids, so the bill that names only "was-new" is his as well.
 * The supplier "new" has just a local id.
 */
const lists = {
  suppliers: [{ id: 1, local_id: 'was-new' }, { id: 2 }, { local_id: 'new' }],
  bills: [
    bill('old', 1, { supplier_id: 1 }),
    bill('newest', 2, { supplier_local_id: 'was-new' }),
    bill('unsent', 3, { supplier_local_id: 'new' }),
  ],
}

// No bill wanted gives the newest, an empty one gives none, and a bill of somebody else gives way
// to the supplier's own newest.
test.each([
  [{ supplier: '1' }, 'newest'],
  [{ supplier: 'was-new', bill: 'old' }, 'old'],
  [{ supplier: '1', bill: '' }, undefined],
  [{ supplier: 'new', bill: 'old' }, 'unsent'],
  [{ supplier: '', bill: 'old' }, undefined],
])('goods for %o come on the bill %s', (wanted, chosen) => {
  expect(sourceOfGoods(lists, wanted).bill?.local_id).toBe(chosen)
})

test('the next goods on a bill that was given to another supplier are his, too', () => {
  expect(sourceOfGoods(lists, followBill(lists, { supplier: '2', bill: 'old' }))).toMatchObject({
    supplier: { id: 1 },
    bill: { local_id: 'old' },
  })
  // An empty supplier was chosen on purpose, so the bill does not bring its owner back.
  expect(followBill(lists, { supplier: '', bill: 'old' })).toEqual({ supplier: '', bill: 'old' })
})

test('goods go back to who delivered them, on that bill', () => {
  // The newest stock-in names no supplier and is passed over, so the one after it decides.
  const stockIns = [{ pk: 'b' }, { pk: 'a', supplier_id: 1, supplier_bill_local_id: 'old' }]
  expect(sourceOfRemoval(lists, {}, stockIns)).toMatchObject({
    suppliers: [{ id: 1 }],
    supplier: { id: 1 },
    bills: [{ local_id: 'old' }],
    bill: { local_id: 'old' },
  })
  expect(sourceOfRemoval(lists, {}, []).suppliers).toEqual([])
  expect(sourceOfRemoval(lists, {}, [], 2).supplier).toEqual({ id: 2 })
})
