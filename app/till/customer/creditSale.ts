import { CREDIT_SALE } from '../../../common/customers/credit'
import { tenDigitMobile } from '../../../common/customers/mobile'
import { formatRupeesCompact, readCents, toCents, toRupees } from '../../../common/money'
import { applyPayments } from '../../../common/sale/payments'
import { type Customer, findCustomer, findLocalCustomersByMobile } from '../../data/customers/findCustomers'
import { type Bill, type BillCustomer, computeBillTotals } from '../cart/bill'
import { takeParts } from '../cart/partPayments'
import { readTender } from '../payment/paymentKeys'
import { showTillFault, showTillToast } from '../screen/feedback'
import { clearSearch } from '../screen/openLayers'
import { changeBill, type Till } from '../screen/tillStore'
import { accountOf } from './accountPayment'
import { askForCustomer, customerQueryOf, isCustomerSearch, openCustomerForm } from './waiting'

export const CREDIT_METHOD = { method_code: CREDIT_SALE, method_name: 'Credit Sale', method_icon: '📝' }

/** A name alone, as an old bill may bring it back, is nobody who could be asked for the money. */
export const canOwe = (customer: BillCustomer | null) =>
  Boolean(customer && (customer.id || customer.server_id || customer.local_id || customer.employee_id))

/** What the bill keeps of him, also in its draft and when it is held. */
export function attachCustomer(till: Till, chosen: Customer): void {
  const { id, server_id, local_id, customer_name, customer_code, phone, email } = chosen
  const customer = { id, server_id, local_id, customer_name, customer_code, phone, email }
  changeBill(till, bill => ({ ...bill, customer }))
}

/**
 * The credit key was pressed. An amount typed before it is cash that is handed over now, a mobile number is the
 * customer. Says how the bill ends: in cash when nothing is left to owe, and not yet while its customer is missing.
 */
export async function prepareCreditSale(
  till: Till,
  typed: string,
  withReceipt: boolean,
): Promise<'cash' | 'credit' | null> {
  const { bill } = till.getState()
  const { totalCents, remainingCents } = computeBillTotals(bill)
  const cashCents = toCents(Number(readTender(typed)))
  if (cashCents >= remainingCents) return 'cash'
  if (cashCents > 0) {
    const paid = [...bill.partialPayments, { method: 'cash', amount: toRupees(cashCents) }]
    takeParts(till, applyPayments(paid, totalCents))
    // Left there, the next press of the key would take it a second time.
    clearSearch(till, typed)
  }
  if (!(await findDebtor(till, typed, withReceipt))) return null
  clearSearch(till, typed)
  return 'credit'
}

/** One who was deleted since he came onto the bill has no account on which the debt would be seen. */
async function hasAccount(customer: BillCustomer | null): Promise<boolean> {
  const account = customer && accountOf(customer)
  return account ? (await findCustomer(account)) !== null : canOwe(customer)
}

/** True when whoever will owe is on the bill, or has been put there by his number. Otherwise the cashier is asked. */
async function findDebtor(till: Till, typed: string, withReceipt: boolean): Promise<boolean> {
  const mobile = tenDigitMobile(typed)
  const { billId, lines, customer: attached } = till.getState().bill
  const isKnown = await hasAccount(attached)
  const [customer, another] = mobile && !isKnown ? await findLocalCustomersByMobile(mobile) : []
  const { bill } = till.getState()
  // What was scanned or taken off meanwhile has not been agreed on.
  if (!till.isAlive() || bill.billId !== billId || bill.lines !== lines || bill.customer !== attached)
    return false
  if (isKnown) return true
  if (customer && !another) {
    attachCustomer(till, customer)
    return true
  }
  const wait = { for: 'creditSale', billId, withReceipt } as const
  if (mobile && !customer) {
    openCustomerForm(till, mobile, wait)
    showTillToast('Enter a name, or save to use this number as the name.', 4000)
  } else {
    // A name that he was looking for stays: the first of all customers is not the one he means.
    askForCustomer(till, wait, mobile ?? (isCustomerSearch(typed) ? customerQueryOf(typed) : ''))
    if (attached) showTillFault('This customer cannot be used for credit. Pick another.')
  }
  return false
}

const METHOD_LABELS: Partial<Record<string, string>> = {
  cash: 'Cash',
  card: 'Card',
  credit_card: 'Card',
  bank: 'Bank',
  bank_transfer: 'Bank',
  mobile_payment: 'Mobile',
  gift_voucher: 'Gift voucher',
}

/** "Cash Rs. 500 · Credit Rs. 1,500 only. Tap a customer." */
export function creditSalePrompt(bill: Bill): string {
  const paid = new Map<string, number>()
  for (const { method, amount, amount_applied } of bill.partialPayments) {
    const code = (method || 'cash').toLowerCase()
    const [label, cents] = [METHOD_LABELS[code] ?? code, readCents(amount_applied ?? amount)]
    if (cents > 0) paid.set(label, (paid.get(label) ?? 0) + cents)
  }
  if (paid.size === 0) return 'Tap a customer to complete this credit sale'
  const parts = [...paid, ['Credit', computeBillTotals(bill).remainingCents] as const]
  return `${parts.map(([label, cents]) => `${label} ${formatRupeesCompact(toRupees(cents))}`).join(' · ')} only. Tap a customer.`
}
