import { tenDigitMobile } from '../../../common/customers/mobile'
import {
  type Customer,
  findLocalCustomersByMobile,
  searchCustomers,
} from '../../data/customers/findCustomers'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { payBill } from '../payment/payBill'
import { showTillFault, showTillToast } from '../screen/feedback'
import { clearSearch } from '../screen/openLayers'
import { setSearchText, type Till, type TillState } from '../screen/tillStore'
import { attachCustomer, CREDIT_METHOD } from './creditSale'
import { customerQueryOf, openCustomerForm, takeCustomerWait } from './waiting'

/** What the list shows for the text behind the "@". */
export const findCustomersFor = (query: string) =>
  tenDigitMobile(query) ? findLocalCustomersByMobile(query) : searchCustomers(query)

/** The card that Enter takes, -1 for none. A credit sale begins at the first one. */
export const markedCustomer = ({ entry, customerWait }: TillState) =>
  Math.max(entry.resultFocus, customerWait?.for === 'creditSale' ? 0 : -1)

/** Puts him on the bill and goes on with what has waited for him. `news` is said when nothing has. */
export function selectCustomer(
  till: Till,
  customer: Customer,
  wait = takeCustomerWait(till),
  news = `Customer selected: ${customer.customer_name}`,
): void {
  attachCustomer(till, customer)
  clearSearch(till)
  const { billId, lines } = till.getState().bill
  if (wait?.for === 'creditSale' && wait.billId === billId && lines.length > 0) {
    void payBill(till, { method: CREDIT_METHOD, withReceipt: wait.withReceipt })
  } else if (wait?.for === 'accountPayment' && lines.length === 0) {
    setSearchText(till, wait.amount)
    showTillToast(`${customer.customer_name || 'Customer'} · tap Cash, Card, or Bank`)
  } else showTillToast(news)
}

/** Also when a sale goes on at once: it is on the account of somebody else than the name that was typed. */
export const tellNumberIsSaved = () =>
  showTillToast('This number is already saved. Using that customer.', 5000)

/** Enter on a text with "@": the marked or first customer of the list, and a new one where it is empty. */
export async function enterCustomer(till: Till, typed: string): Promise<void> {
  const state = till.getState()
  const [query, marked] = [customerQueryOf(typed), markedCustomer(state)]
  if (!query && marked < 0) return
  try {
    const found = await findCustomersFor(query)
    // A second Enter, a tap on a card or more letters have come first.
    if (till.getState().entry.searchText !== state.entry.searchText) return
    const customer = found[Math.max(0, Math.min(marked, found.length - 1))]
    if (customer) selectCustomer(till, customer)
    else openCustomerForm(till, query)
  } catch (error) {
    logCaughtError('[POSPage] Error searching customer:', error, { level: 'error' })
    showTillFault('Error searching customer. Please try again.')
  }
}
