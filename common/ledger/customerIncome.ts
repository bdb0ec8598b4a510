import { plainText } from '../text/cleanText'
import { isChequePaymentMethod } from './vocabulary'

type Entry = Partial<
  Record<'type' | 'payment_method' | 'customer_id' | 'customer_local_id' | 'customer_name', unknown>
>

const isByCheque = (entry: Entry) => isChequePaymentMethod(entry.payment_method)

/** A customer's payment that is stored as a ledger transaction. */
export function isCustomerIncome(entry: Entry): boolean {
  const hasCustomer = Boolean(entry.customer_id || entry.customer_local_id || entry.customer_name)
  return hasCustomer && plainText(entry.type) === 'income'
}

export function customerIncomeLabel(entry: Entry): string {
  return isCustomerIncome(entry) && isByCheque(entry)
    ? 'Customer payment · Cheque income'
    : 'Customer payment'
}

const NOT_OURS_TO_PRINT = {
  paying_account_holder: null,
  cheque_account_number: null,
  cheque_branch: null,
  cheque_print_status: null,
  cheque_print_batch: null,
}

/** A cheque that a customer gives is not ours to print. */
export function clearChequePrintFieldsForCustomerIncome<Given extends Entry>(entry: Given): Given {
  return isCustomerIncome(entry) && isByCheque(entry) ? { ...entry, ...NOT_OURS_TO_PRINT } : entry
}

/** An own cheque that waits for the printer. One for a payment that was called off could still be cashed. */
export function isChequeReadyToPrint(
  entry:
    | (Entry & Partial<Record<'deleted_at' | 'status' | 'cheque_print_status', unknown>>)
    | null
    | undefined,
): boolean {
  if (!entry || entry.deleted_at || !isByCheque(entry) || plainText(entry.type) === 'income') return false
  return plainText(entry.status) !== 'cancelled' && plainText(entry.cheque_print_status) === 'ready_to_print'
}
