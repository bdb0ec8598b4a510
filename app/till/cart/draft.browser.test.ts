/*
 * Runs the keeping of drafts against the real localStorage of a browser. A reload is played by
 * stopping one till and opening another in the same scope. Both write under the default empty
 * keeper name, so the later one counts the earlier one's draft as its own and brings its bill
 * back.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { changeBill, createTillStore } from '../screen/tillStore'
import { emptyBill, putAtEnd, putOnTop } from './bill'
import { bringBack, holdDraft, keepDraft } from './draft'
import { toCartLine } from './line'
import { buildChargeLine, buildQuickItemLine } from './newLines'
import { resetBill } from './operations'

const scope = { id: 7, business_id: 1, branch_id: 2 }
const soap = () => buildQuickItemLine('Soap', 100)

function openTill(isPaid?: (billId: string) => boolean, place: object = {}) {
  const till = createTillStore({ ...scope, ...place })
  const stop = keepDraft(till, isPaid)
  // Stopping writes the draft once more, so the storage is cleared before the next test, not
  // within this one.
  onTestFinished(stop)
  return { till, stop, bill: () => till.getState().bill }
}

/** The lines that a till finds which opens now. */
function linesLeft(isPaid?: (billId: string) => boolean, place?: object) {
  const { stop, bill } = openTill(isPaid, place)
  stop()
  return bill().lines
}

beforeEach(() => localStorage.clear())

test('everything of a bill comes back, the sale that it changes and what was paid included', () => {
  const { till, stop, bill } = openTill()
  changeBill(till, latest => putAtEnd(putOnTop(latest, soap()), buildChargeLine('Delivery', 20)))
  changeBill(till, latest => ({
    ...latest,
    customer: { id: 4, customer_name: 'Nimali' },
    discountCents: 1050,
    taxCents: 5,
    notes: 'Gift',
    editingSale: { server_id: 9 },
    partialPayments: [{ method: 'cash', amount: 30 }],
  }))
  const left = bill()
  stop()
  // A draft does not carry these three fields, and the lines are compared apart because they come
  // back through `toCartLine`.
  const { selectedLine, approvedDiscountPct, approvedDiscountCents, lines, ...others } = left
  const again = openTill()
  // The `billId` is compared too, which needs `navigator.locks`: without it a restored bill gets a
  // new id.
  expect(again.bill()).toMatchObject(others)
  expect(again.bill().lines).toMatchObject(lines)
  expect(linesLeft(undefined, { branch_id: 3 })).toEqual([])
})

test('a bill being paid keeps its draft until the sale is stored, and is not there again afterwards', () => {
  const { till, bill } = openTill()
  changeBill(till, latest => putOnTop(latest, soap()))
  const { billId } = bill()
  // Beginning the hold saves at once. The soap is younger than the 500 ms delay and would
  // otherwise be missing from the draft.
  const release = holdDraft(till)
  resetBill(till)
  window.dispatchEvent(new Event('pagehide'))
  expect(linesLeft()).toHaveLength(1)
  expect(linesLeft(id => id === billId)).toEqual([])
  release()
  expect(linesLeft()).toEqual([])
})

test('bills that wait come back one after the other, also when the page went away in a payment', () => {
  const { till, stop, bill } = openTill()
  // The first bill fills the empty till, and the others queue: "Third" waits behind "Second",
  // which waits behind "Now".
  for (const name of ['Now', 'Second', 'Third'])
    bringBack(till, putOnTop(emptyBill(), buildQuickItemLine(name, 5)))
  const { billId } = bill()
  stop()
  const again = openTill(id => id === billId)
  expect(again.bill().lines[0]?.product_name).toBe('Second')
  resetBill(again.till)
  expect(again.bill().lines[0]?.product_name).toBe('Third')
})

test('the cart of an earlier version goes to one person only', () => {
  // The former cart is handed over only if all its lines belong to the scope.
  const line = { ...toCartLine({ product_id: 5, unit_price: 10 }), business_id: 1, branch_id: 2 }
  localStorage.setItem('pos_cart_2', JSON.stringify([line]))
  expect(linesLeft()).toHaveLength(1)
  // The first opening moved the cart into the draft of person 7 and removed the old key.
  expect(linesLeft(undefined, { id: 8 })).toEqual([])
})
