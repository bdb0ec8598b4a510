/*
 * Shows the customer directory, and over it either one customer's account or the form to add or
 * edit one. Two states decide what is seen: `opened` for the account and `form` for the dialog;
 * editing from the account closes the one and opens the other. An account is opened from the list
 * or by a request in the page's parameters. A change of scope closes both.
 */
import { useEffect, useRef, useState } from 'react'
import { formatRupeesCompact } from '../../../common/money'
import { usePermissions } from '../../auth/permissions'
import { useCustomerTypes } from '../../data/customers/customerTypes'
import { deleteCustomer } from '../../data/customers/customerWrites'
import type { Customer } from '../../data/customers/findCustomers'
import { onAppEvent } from '../../foundation/events'
import { lock } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { Notice } from '../../ui/lists/ListNotice'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { usePage } from '../../ui/page/usePage'
import { CustomerAccountView, type OpenedCustomer } from './account/CustomerAccountView'
import { CustomerDirectory } from './directory/CustomerDirectory'
import { CustomerFormDialog } from './directory/CustomerFormDialog'

/** Who buys from this business, and what each of them owes. */
export function CustomersView({
  user,
}: {
  user: { business_id?: number | null; branch_id?: number | null }
}) {
  const { loading, hasPermission } = usePermissions()
  const catalog = useCustomerTypes(user)
  const deletion = useTask()
  /** The form is open: for this customer, or for a new one. */
  const [form, setForm] = useState<{ customer?: Customer } | null>(null)
  const [opened, setOpened] = useState<OpenedCustomer | null>(null)

  const asked = usePage().params.customerAccount
  const [answeredKey, setAnsweredKey] = useState<number>()
  // Handled while rendering, once per key. The request stays in the parameters after the account
  // is closed, and without the remembered key it would open again at once, in an endless round of
  // renders.
  if (asked && asked.key !== answeredKey) {
    setAnsweredKey(asked.key)
    setOpened(Object(asked.customer))
  }

  const openedFrom = useRef<Element | null>(null)
  useEffect(() => {
    // Focus returns to where the account was opened from, but only when the form is closed too:
    // going from account to form does not count as coming back. As an effect, it runs once the
    // list is visible again, for a hidden element takes no focus.
    if (!opened && !form && openedFrom.current instanceof HTMLElement) openedFrom.current.focus()
    // Forgotten after use, so that closing a form opened from the menu does not jump to an old
    // entry.
    if (!opened && !form) openedFrom.current = null
  }, [opened, form])

  useEffect(
    () =>
      onAppEvent('scopeChanged', () => {
        setForm(null)
        setOpened(null)
      }),
    [],
  )

  // Has to stay below the hooks, which React needs in the same order on every render. While the
  // rights are loading, nothing is refused yet.
  if (!loading && !hasPermission('customers', 'view')) {
    return <Notice icon={lock} title="You don't have permission to view customers." />
  }

  function edit(customer: Customer) {
    setOpened(null)
    setForm({ customer })
  }

  async function askAndDelete(customer: Customer, due: number) {
    const title = `Delete customer "${customer.customer_name || 'this customer'}"?`
    // Only a debt is mentioned; with a balance of zero or an advance the dialog has no text.
    const text = due > 0 ? `${formatRupeesCompact(due)} is still owed, and will leave the totals.` : undefined
    if (!(await confirmDialog({ title, text, confirm: 'Delete', danger: true }))) return
    // The account closes before the deletion runs, because the message for a failure stands in the
    // part that is hidden while an account is open.
    setOpened(null)
    await deletion.run(() => deleteCustomer(customer), 'Failed to delete customer')
  }

  return (
    <>
      {opened ? (
        <CustomerAccountView
          key={answeredKey}
          customer={opened}
          shop={{ businessId: user.business_id, branchId: user.branch_id }}
          onBack={() => setOpened(null)}
          onEdit={hasPermission('customers', 'edit') ? edit : undefined}
          onDelete={hasPermission('customers', 'delete') ? askAndDelete : undefined}
        />
      ) : (
        <PageHeaderActions>
          <ManagementActionsMenu
            items={[
              hasPermission('customers', 'add') && { label: 'Add Customer', onSelect: () => setForm({}) },
            ]}
          />
        </PageHeaderActions>
      )}
      {/* Only hidden, so that search and filters are still there on the way back. */}
      <div hidden={Boolean(opened)} className="grid grid-cols-1 gap-space">
        <Message isFault>{deletion.fault}</Message>
        <CustomerDirectory
          types={catalog.types}
          onOpen={({ customer, balance }) => {
            // Must be read now: once the list is hidden, the focus is no longer on the entry.
            openedFrom.current = document.activeElement
            deletion.setFault('')
            // The balance known to the list travels along with the customer.
            setOpened({ ...customer, list_balance: balance.currentBalance })
          }}
        />
      </div>
      {form && (
        <CustomerFormDialog customer={form.customer} catalog={catalog} onClose={() => setForm(null)} />
      )}
    </>
  )
}
