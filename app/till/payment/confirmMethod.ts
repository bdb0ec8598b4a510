import { isCreditMethod } from '../../../common/customers/credit'
import { normalizePaymentMethod } from '../../../common/sale/classification'
import { GIFT_VOUCHER } from '../../../common/sale/payments'
import type { SalePayment } from '../../../common/sale/records'
import type { PaymentMethod } from '../../data/registers/methodRules'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { computeBillTotals } from '../cart/bill'
import { changeBill, type Till } from '../screen/tillStore'

/**
 * An edit on which nothing is left to pay is ended with the key of its earlier payment. Any other key either corrects how
 * the sale was paid, or was pressed from habit: the drawer would be wrong in one of the two cases, so the cashier says it.
 */
export async function confirmMethod(
  till: Till,
  { method_code, method_name }: Pick<PaymentMethod, 'method_code' | 'method_name'>,
): Promise<boolean> {
  const { bill, paymentMethods } = till.getState()
  const { totalCents, remainingCents } = computeBillTotals(bill)
  const earlier = bill.partialPayments.filter(({ is_earlier }) => is_earlier)
  const pressed = normalizePaymentMethod(method_code)
  const isKnown = earlier.length === 0 || earlier.some(({ method }) => method === pressed)
  if (isKnown || remainingCents > 0 || totalCents < 0 || pressed === GIFT_VOUCHER) return true

  const keyOf = ({ method }: SalePayment) =>
    paymentMethods.find(one => normalizePaymentMethod(one.method_code) === method)?.method_name
  const names = earlier.map(payment => keyOf(payment) ?? payment.method)
  const key = earlier.map(keyOf).find(Boolean)
  const booked = `It is booked as paid by ${names.join(' and ')}.`
  const isCorrected = await confirmDialog({
    title: `Was sale #${bill.editingSale?.sale_number} paid by ${method_name}?`,
    text: key ? `${booked} If that is right, press "Cancel" and then the key "${key}".` : booked,
    confirm: `Yes, by ${method_name}`,
    danger: true,
    // An online order was paid in a way for which the till has no key.
    ...(!key && { cancel: 'No, as booked', needsAnswer: true }),
  })
  if (isCorrected)
    changeBill(till, latest => ({
      ...latest,
      partialPayments: latest.partialPayments.flatMap(payment => {
        if (!payment.is_earlier) return payment
        return isCreditMethod(pressed) ? [] : { ...payment, method: pressed }
      }),
    }))
  return isCorrected || !key
}
