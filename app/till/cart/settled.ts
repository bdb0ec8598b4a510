import { isCreditMethod } from '../../../common/customers/credit'
import { newLocalId } from '../../../common/records/ids'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { GIFT_VOUCHER } from '../../../common/sale/payments'
import type { SalePayment, StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { isStillToCome } from '../../../common/sale/returnValue'
import { readStoredList } from '../../../common/text/storedJson'
import type { Bill } from './bill'
import type { CartLine } from './line'

// An edit undoes nothing that a voucher or a token did: taken off the bill, it would be lost or paid for twice.

const FORMER = 'former-'

/** For a line of a saved sale, which is known by it for as long as it stays on the bill. */
export const formerLineKey = () => FORMER + newLocalId()

export const isFormerLine = ({ cart_item_id }: CartLine) => cart_item_id.startsWith(FORMER)

/** Whether only other goods are on the bill: most likely they are the next customer's. */
export const hasNoFormerLine = ({ lines }: Bill) => !lines.some(isFormerLine)

const linesOf = (sale: StoredSale) => readStoredList<StoredSaleLine>(sale.items)

/** A voucher stays spent, so it goes on paying its share. */
export function spentVouchersOf(sale: StoredSale): SalePayment[] {
  return readStoredList<SalePayment>(sale.payments)
    .filter(payment => payment.voucher_code)
    .map(payment => ({ ...payment, amount: payment.amount_applied ?? payment.amount }))
}

/**
 * The money with which a saved sale was paid goes on paying it, so that only the difference changes hands. A debt is no
 * money, and what is still to come has paid nothing so far.
 */
export function earlierPaymentsOf(sale: StoredSale): SalePayment[] {
  return Object.entries(splitPaymentAmount(sale.payment_method, sale.total_amount))
    .filter(([method]) => method !== GIFT_VOUCHER && !isCreditMethod(method))
    .map(([method, amount]) => ({
      method,
      amount: isStillToCome(sale, method) ? 0 : amount,
      is_earlier: true,
    }))
}

/** Why the sale that is being edited cannot become this bill; null when it can. */
export function whyNotUndo({ editingSale, lines, partialPayments }: Bill): string | null {
  if (!editingSale) return null
  const lacks = (field: 'gift_voucher_code' | 'exchange_token_id') =>
    linesOf(editingSale).some(({ [field]: code }, _position, former) => {
      const count = (all: readonly (StoredSaleLine | CartLine)[]) =>
        all.filter(line => line[field] === code).length
      return code && count(lines) < count(former)
    })
  if (lacks('gift_voucher_code')) return 'A gift voucher that was sold cannot be taken off its bill.'
  if (lacks('exchange_token_id')) return 'An exchange token that was spent cannot be taken off its bill.'
  const isPaying = ({ voucher_code }: SalePayment) =>
    partialPayments.some(row => row.voucher_code === voucher_code)
  return spentVouchersOf(editingSale).every(isPaying)
    ? null
    : 'A gift voucher that was spent cannot be taken off its bill.'
}
