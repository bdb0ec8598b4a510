/*
 * Moves bills between the cart and the held bills. Holding saves the bill first and empties the
 * cart after; retrieving and deleting first close the stored bill, and go on only if
 * `closeHeldBill` returns it, so a bill closed elsewhere is not taken again. Part payments travel
 * with a bill, and are handed back when their bill is deleted or replaced. Faults end in a message
 * to the cashier instead of reaching the caller.
 */
import { readCents, toRupees } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { closeHeldBill, type HeldBill, saveHeldBill } from '../../data/heldBills/heldBills'
import { tellDrawers } from '../../data/registers/endPartPayments'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { type Bill, emptyBill, firstShownLine, withLines } from '../cart/bill'
import { bringBack, holdDraft } from '../cart/draft'
import { handBack } from '../cart/handBack'
import { toCartLine } from '../cart/line'
import { resetBill } from '../cart/operations'
import { showTillFault, showTillToast } from '../screen/feedback'
import { clearSearch, closeLayer, openLayer } from '../screen/openLayers'
import { followBill, type Till } from '../screen/tillStore'

const CLOSED_ALREADY = 'This held bill was already retrieved or deleted.'

/**
 * Null means that the bill may be held. Asked when the key is pressed and again on confirming,
 * since the bill can change while the notes are open.
 */
function whyNotHold({ lines, editingSale }: Bill): string | null {
  if (lines.length === 0) return 'Cart is empty. Please add items first.'
  // Taken back as a new bill, its goods would be sold twice.
  return editingSale ? 'A sale that is being edited cannot be held. Complete or cancel the edit.' : null
}

/** The hold key: puts the bill aside, or shows the held ones when there is none. */
export function handleHoldBill(till: Till): void {
  const { bill, isPaying } = till.getState()
  if (isPaying) return
  closeLayer(till, 'saleComplete')
  const fault = whyNotHold(bill)
  // An empty cart is no fault here, so this comes before the check of `fault`; the text about it
  // can only appear from `confirmHoldBill`.
  if (bill.lines.length === 0) openLayer(till, 'heldBills')
  else if (fault) showTillFault(fault)
  else openLayer(till, 'holdBillNotes')
}

export async function confirmHoldBill(till: Till, notes: string): Promise<void> {
  const { bill } = till.getState()
  // Taken before the save, to tell afterwards whether the till still has the bill that was saved.
  const isSameBill = followBill(till)
  try {
    const fault = whyNotHold(bill)
    if (fault) throw new Refusal(fault)
    await saveHeldBill({
      _scope: till.scope,
      items: bill.lines.map(({ image, ...line }) => line),
      customer: bill.customer,
      discountAmount: toRupees(bill.discountCents),
      taxAmount: toRupees(bill.taxCents),
      notes: notes.trim() || bill.notes,
      partialPayments: bill.partialPayments.map(payment => ({ ...payment, was_held: true })),
      percentOff: bill.percentOff,
    })
    // If another bill came up during the save, it must not be emptied in place of the held one.
    if (isSameBill()) resetBill(till)
    // At once: a draft that outlived a reload would be a second copy of the bill.
    holdDraft(till)()
    clearSearch(till)
    showTillToast('Bill held successfully!')
  } catch (error) {
    tellFailure(error, 'Failed to hold bill. Please try again.')
  }
  closeLayer(till, 'holdBillNotes')
}

/**
 * Tills with a retrieval under way. It lasts through the question and the closing, so a second
 * press in that time does nothing.
 */
const retrieving = new WeakSet<Till>()

/** Takes a held bill into the cart, unless somebody else was quicker. False when the cart stays as it was. */
export async function retrieveHeldBill(till: Till, listed: HeldBill): Promise<boolean> {
  if (retrieving.has(till) || till.getState().isPaying) return false
  retrieving.add(till)
  try {
    const title = 'Cart has items. Do you want to replace them with this held bill?'
    const hasLines = till.getState().bill.lines.length > 0
    if (hasLines && !(await confirmDialog({ title, confirm: 'Replace', danger: true }))) return false
    // Read again after the question, because the cart may have changed while it was open.
    const replaced = till.getState().bill
    const held = await closeHeldBill(listed, 'retrieved', till.scope)
    if (!held) throw new Refusal(CLOSED_ALREADY)
    // Goods that were scanned meanwhile are not what the cashier agreed to drop.
    const isReplaced = till.getState().bill.lines === replaced.lines
    // A waiting bill is not part of what was replaced, so it is carried over to the new one. The
    // comparison above is by identity: any change that makes a new array of lines counts as new
    // goods, and the held bill then waits its turn.
    if (isReplaced) till.setState({ bill: { ...toBill(held), waitingBill: replaced.waitingBill }, marks: {} })
    else bringBack(till, toBill(held))
    holdDraft(till)()
    // Not awaited: the bill is in the cart already, and a failure here is logged without undoing
    // that.
    tellDrawers(held.payments.partial_payments).catch(error =>
      logCaughtError('A drawer lacks a part payment until its bill is finished', error),
    )
    clearSearch(till)
    closeLayer(till, 'heldBills')
    showTillToast(isReplaced ? 'Held bill retrieved successfully!' : 'The bill comes back after this one.')
    // Only a bill that was dropped gives its payments back; one that stays in the cart keeps them.
    if (isReplaced) handBack(till, replaced.partialPayments)
    return true
  } catch (error) {
    tellFailure(error, 'Failed to retrieve held bill. Please try again.')
    return false
  } finally {
    // Also reached when the question is declined or closing fails, otherwise the till could
    // retrieve nothing more.
    retrieving.delete(till)
  }
}

/**
 * The way back from what `confirmHoldBill` saves: rupees become cents again, and fields that a
 * held bill does not have start as in an empty bill.
 */
function toBill({ items, customer, discount_amount, tax_amount, notes, payments }: HeldBill): Bill {
  const bill: Bill = {
    ...emptyBill(),
    customer,
    discountCents: readCents(discount_amount),
    percentOff: (payments.percent_off ?? null) as Bill['percentOff'], // stored by `confirmHoldBill`
    taxCents: readCents(tax_amount),
    notes: notes ?? '',
    partialPayments: payments.partial_payments,
  }
  const held = withLines(bill, items.map(toCartLine))
  // As after a scan: "2+" is meant for the line on top.
  return { ...held, selectedLine: firstShownLine(held) }
}

/** Asks first. True when the bill is gone. */
export async function deleteHeldBill(till: Till, listed: HeldBill): Promise<boolean> {
  if (!(await confirmDialog({ title: 'Delete this held bill?', confirm: 'Delete', danger: true })))
    return false
  try {
    const held = await closeHeldBill(listed, 'deleted', till.scope)
    // Payments are handed back only by whoever closed the bill. If it was closed before, the
    // cashier is told so, and the result is still true, as the bill is gone.
    if (held) handBack(till, held.payments.partial_payments)
    else showTillFault(CLOSED_ALREADY)
    return true
  } catch (error) {
    tellFailure(error, 'Failed to delete held bill. Please try again.')
    return false
  }
}

/**
 * A `Refusal` carries words meant for the cashier and is not logged. Any other error is logged,
 * and the cashier sees the general text.
 */
function tellFailure(error: unknown, otherwise: string): void {
  if (!(error instanceof Refusal)) logCaughtError(otherwise, error, { level: 'error' })
  showTillFault(error instanceof Refusal ? error.message : otherwise)
}
