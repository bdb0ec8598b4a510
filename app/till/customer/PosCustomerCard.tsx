/*
 * Shows the bill's customer with his contact details and due, and offers to take him off the bill
 * or open his full account. The due comes from the live hook through the key that `accountOf`
 * builds. Removing changes only the bill; opening the account checks the permission, then changes
 * the page and sends the customer along in an app event.
 */
import { firstText } from '../../../common/text/cleanText'
import { emitAppEvent } from '../../foundation/events'
import { pushPage } from '../../foundation/pageHistory'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { close, user } from '../../ui/controls/icons'
import type { BillCustomer } from '../cart/bill'
import { showTillFault, showTillToast } from '../screen/feedback'
import { changeBill, type Till } from '../screen/tillStore'
import { accountOf, describeDue } from './accountPayment'
import { useCustomerDue } from './useCustomerDue'

/** Whose bill it is, and what he owes from before. */
export function PosCustomerCard({ till, customer }: { till: Till; customer: BillCustomer }) {
  // Null for somebody without an account. The due is then 0 and reads "No amount due", and the
  // button that opens the account is left out.
  const account = accountOf(customer)
  const { data: due, error } = useCustomerDue(account)
  const contact = [customer.phone, customer.email, customer.customer_code].map(text => firstText(text))

  function remove() {
    changeBill(till, bill => ({ ...bill, customer: null }))
    showTillToast('Customer removed')
  }

  function openAccount() {
    if (!till.getState().rights.hasPermission('customers', 'view'))
      return showTillFault('No permission to open Customers')
    pushPage('customers')
    // The account is spread after the customer, so its value wins wherever both have the same key.
    // The button exists only with an account, so there is one to spread here.
    const openCustomerAccount = { ...customer, ...account, isAtTill: true }
    emitAppEvent('navigateToPage', { page: 'customers', openCustomerAccount })
  }

  return (
    <section className="till-customer" aria-label="Customer">
      <Icon of={user} size={20} />
      <div>
        <b>{customer.customer_name || 'Unnamed Customer'}</b>
        {/* Without a name the number stands in its place. */}
        <small>{contact.filter(text => text && text !== customer.customer_name).join(' · ')}</small>
      </div>
      <strong className={due && due > 0 ? 'text-warn' : 'text-muted'}>
        {error ? 'Due: not known' : describeDue(due)}
      </strong>
      {account && (
        <Button
          variant="ghost"
          size="lg"
          title="Open full account (bills, payments, notes)"
          onClick={openAccount}
        >
          More
        </Button>
      )}
      <IconButton name="Remove customer" icon={close} size="lg" onClick={remove} />
    </section>
  )
}
