import { isCreditMethod } from '../../../common/customers/credit'
import { readCents, toRupees } from '../../../common/money'
import { wasSoldAtRegister } from '../../../common/register/registers'
import { normalizePaymentMethod } from '../../../common/sale/classification'
import { GIFT_VOUCHER } from '../../../common/sale/payments'
import type { SalePayment } from '../../../common/sale/records'
import { isStillToCome } from '../../../common/sale/returnValue'
import type { PaymentMethod } from '../../data/registers/methodRules'
import { chooseDialog } from '../../ui/layers/confirmDialog'
import { changesSavedSale } from '../bills/recallBill'
import { type Bill, computeBillTotals } from '../cart/bill'
import { cancelEdit } from '../cart/operations'
import { showTillToast } from '../screen/feedback'
import { clearSearch } from '../screen/openLayers'
import { changeBill, type Till } from '../screen/tillStore'

/** What an online order names as its payment, no till has taken. */
const isPaidElsewhere = ({ editingSale }: Bill) => editingSale !== null && !wasSoldAtRegister(editingSale)

/** The bill as it is when its customer pays here. */
export const asPaidHere = (bill: Bill): Bill =>
  isPaidElsewhere(bill)
    ? { ...bill, partialPayments: bill.partialPayments.filter(({ is_earlier }) => !is_earlier) }
    : bill

const AS_BOOKED = 'No, as booked'

/**
 * An edit on which nothing is left to pay is ended with the key of its earlier payment. Any other key either corrects how
 * the sale was paid, or was pressed from habit: the drawer would be wrong in one of the two cases, so the cashier says it.
 */
export async function confirmMethod(
  till: Till,
  { method_code, method_name }: Pick<PaymentMethod, 'method_code' | 'method_name'>,
): Promise<boolean> {
  const { bill, paymentMethods } = till.getState()
  const { totalCents, paidCents, remainingCents } = computeBillTotals(bill)
  const earlier = bill.partialPayments.filter(({ is_earlier }) => is_earlier)
  if (earlier.length === 0 || totalCents < 0) return true
  const keyOf = ({ method }: SalePayment) =>
    paymentMethods.find(one => normalizePaymentMethod(one.method_code) === method)?.method_name
  const names = earlier.map(payment => keyOf(payment) ?? payment.method)
  const booked = `It is booked as paid by ${names.join(' and ')}`
  const number = bill.editingSale?.sale_number
  const answers = { confirm: `Yes, by ${method_name}`, danger: true }
  /** A sale can be edited once: what changes nothing must not use that up. */
  const endAsBooked = () => {
    if (changesSavedSale(bill) || bill.partialPayments.length > earlier.length) return true
    clearSearch(till)
    cancelEdit(till)
    showTillToast(`Sale #${number} stays as it was booked.`)
    return false
  }

  // The customer of an online order may have paid elsewhere, may pay here or later.
  if (isPaidElsewhere(bill)) {
    const answer = await chooseDialog({
      title: `Does the customer pay sale #${number} now?`,
      text: `${booked}, but no till has taken that money.`,
      ...answers,
      other: AS_BOOKED,
    })
    if (!answer || (answer === 'other' && !endAsBooked())) return false
    // What comes with the goods is whatever they cost by then.
    const asBooked = (payment: SalePayment) =>
      isStillToCome(bill.editingSale, payment.method)
        ? { ...payment, amount: toRupees(Math.max(0, readCents(payment.amount) + totalCents - paidCents)) }
        : payment
    changeEarlier(till, payment => (answer === true ? [] : [asBooked(payment)]))
    return true
  }

  const pressed = normalizePaymentMethod(method_code)
  const isKnown = earlier.some(({ method }) => method === pressed)
  if (remainingCents > 0 || pressed === GIFT_VOUCHER) return true
  if (isKnown) return endAsBooked()
  const key = earlier.map(keyOf).find(Boolean)
  const answer = await chooseDialog({
    title: `Was sale #${number} paid by ${method_name}?`,
    text: key ? `${booked}. If that is right, press "Cancel" and then the key "${key}".` : `${booked}.`,
    ...answers,
    // Of a method for which the till has no key any more.
    ...(!key && { other: AS_BOOKED }),
  })
  if (answer === true)
    changeEarlier(till, payment => (isCreditMethod(pressed) ? [] : [{ ...payment, method: pressed }]))
  return answer === 'other' ? endAsBooked() : answer
}

const changeEarlier = (till: Till, change: (payment: SalePayment) => SalePayment[]) =>
  changeBill(till, latest => ({
    ...latest,
    partialPayments: latest.partialPayments.flatMap(payment =>
      payment.is_earlier ? change(payment) : [payment],
    ),
  }))
