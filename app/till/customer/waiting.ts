import { tenDigitMobile } from '../../../common/customers/mobile'
import { hideTillToast, showTillToast } from '../screen/feedback'
import { clearSearch, openLayer } from '../screen/openLayers'
import { setSearchText, type Till } from '../screen/tillStore'
import type { CustomerWait } from './customerWait'

const CREDIT_CANCELLED = 'Credit sale cancelled. Amounts already entered stay on the bill.'

export const isCustomerSearch = (searchText: string) => searchText.trimStart().startsWith('@')

/** What stands behind the "@". */
export const customerQueryOf = (searchText: string) => searchText.trim().slice(1).trim()

/** Opens the list of customers for something that goes on once one is chosen. */
export function askForCustomer(till: Till, customerWait: CustomerWait, query = ''): void {
  // It may still say that the last try was cancelled.
  hideTillToast()
  setSearchText(till, `@${query}`)
  till.setState({ customerWait })
}

/** From here on the caller sees to it: leaving the list no longer ends it. */
export function takeCustomerWait(till: Till): CustomerWait | null {
  const { customerWait } = till.getState()
  if (customerWait) till.setState({ customerWait: null })
  return customerWait
}

/** The form for a new customer, with a typed number or name filled in. */
export function openCustomerForm(till: Till, typed = '', wait = takeCustomerWait(till)): void {
  const phone = tenDigitMobile(typed) ?? ''
  clearSearch(till)
  openLayer(till, 'customerForm', { phone, customer_name: phone ? '' : typed, wait })
}

/** No customer was chosen after all. */
export function giveUpWait(till: Till, wait: CustomerWait | null, advice = ''): void {
  if (wait?.for === 'creditSale') showTillToast(CREDIT_CANCELLED + advice, 4500)
  else if (wait) setSearchText(till, wait.amount)
}

/** Nothing waits longer than its list is open: the next customer must not finish a sale that nobody thinks of. */
export function followCustomerWait(till: Till): () => void {
  return till.subscribe(({ customerWait, entry, bill }, former) => {
    if (!customerWait) return
    if (bill.billId !== former.bill.billId) takeCustomerWait(till)
    else if (!isCustomerSearch(entry.searchText))
      giveUpWait(till, takeCustomerWait(till), ' Tap Credit Sale again.')
  })
}
