/*
 * Takes a payment towards what a customer owes, apart from any sale, and supplies the account key
 * and the wording of the due that other parts of the till use. A payment runs from the typed
 * amount through the checks to the record; then the search bar and the customer are cleared and
 * the new due is announced. Refusals put the amount back so that it need not be typed again.
 */
import { formatRupeesCompact } from '../../../common/money'
import { customerOfRow, getCustomerDue } from '../../data/customers/balances'
import { createCustomerPayment } from '../../data/customers/customerPayments'
import { accountPaidBy, customerPaymentTypeFor } from '../../data/customers/paymentTypes'
import { getCurrentSession } from '../../data/registers/currentSession'
import type { PaymentMethod } from '../../data/registers/methodRules'
import { errorMessage } from '../../foundation/errors/errorMessage'
import type { BillCustomer } from '../cart/bill'
import { readTender } from '../payment/paymentKeys'
import { showTillFault, showTillToast } from '../screen/feedback'
import { clearSearch } from '../screen/openLayers'
import { changeBill, setSearchText, type Till } from '../screen/tillStore'

/** By which the account of the bill's customer is found; null when he has none. */
export const accountOf = ({ id, server_id, local_id }: BillCustomer) =>
  customerOfRow({ customer_id: id ?? server_id, customer_local_id: local_id })

/**
 * Undefined means still reading and null means not known, so both must be told apart from 0 before
 * the falsy test. The sign picks the word and is then dropped: -250 is shown as 250 under "Advance
 * / overpaid".
 */
export function describeDue(due: number | null | undefined): string {
  if (due === undefined) return 'Due: loading…'
  if (due === null) return 'Due: not known yet'
  if (!due) return 'No amount due'
  return `${due > 0 ? 'Due' : 'Advance / overpaid'}: ${formatRupeesCompact(Math.abs(due))}`
}

/** A payment key with a customer and no goods: he pays the typed amount towards what he owes. */
export async function recordCustomerAccountPayment(
  till: Till,
  customer: BillCustomer,
  method: Partial<PaymentMethod>,
  typed: string,
): Promise<void> {
  // The typed text returns only to an empty bar, so anything entered meanwhile is not overwritten.
  function refuse(reason: string) {
    // A shortcut has taken the amount out of the bar.
    if (!till.getState().entry.searchText) setSearchText(till, typed)
    showTillFault(reason)
  }
  const [type, amount] = [customerPaymentTypeFor(method), Number(readTender(typed))]
  if (!type) return refuse('Credit Sale is for bills only. Use Cash, Card, Bank, etc. for account payment.')
  // Catches 0 and NaN alike, as both are falsy.
  if (!amount) return refuse('Type the payment amount in the search bar first')
  // Set before the first await and reset in `finally`, which also runs for the early return inside
  // the `try`.
  till.setState({ isPaying: true })
  try {
    // Only cash needs an open register. A session that cannot be read counts as none, so the
    // payment is refused before anything is recorded.
    if (type === 'Cash' && !(await getCurrentSession().catch(() => null)))
      return refuse('Open the cash register first for cash payments')
    const { duplicate } = await createCustomerPayment({
      _scope: till.scope,
      customer_id: accountOf(customer) ?? {},
      amount,
      payment_method: type,
      account_id: accountPaidBy(method),
      link_register: true,
    })
    // Reached only once the payment is on record. The customer then leaves the bill only if it
    // still holds the very object the payment began with; one chosen meanwhile stays.
    clearSearch(till, typed)
    // The next goods are another customer's.
    changeBill(till, bill => (bill.customer === customer ? { ...bill, customer: null } : bill))
    const paid = `${type} ${formatRupeesCompact(amount)} · ${customer.customer_name || 'Customer'}`
    if (duplicate) showTillFault(`${paid} was recorded a moment ago, and not again.`, 5000)
    else showTillToast(`${paid} · ${describeDue(await getCustomerDue(accountOf(customer) ?? {}))}`, 5000)
  } catch (error) {
    refuse(errorMessage(error) || 'Payment failed')
  } finally {
    till.setState({ isPaying: false })
  }
}
