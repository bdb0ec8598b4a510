/*
 * Shows one customer's account: his summary, his bills and payments, and the dialogs for adding or
 * correcting a payment. The account is read live through readAccount, and until that arrives the
 * record it was opened with supplies the title and, if known, a listed balance. usePaymentActions
 * holds the open form, the fault and the busy flag, which the list, the message, the back handling
 * and the dialogs all draw on. The number of rows shown lives here as well, because going back
 * first folds a lengthened list.
 */
import { useEffect, useRef, useState } from 'react'
import { matchesScope } from '../../../auth/scope'
import type { ChequeScanIntent } from '../../../data/banks/scanCheques'
import { BALANCE_KINDS } from '../../../data/customers/balances'
import type { Customer } from '../../../data/customers/findCustomers'
import { useLive } from '../../../storage/live/useLive'
import { EarlierRecordsNotice } from '../../../sync/status/EarlierRecordsNotice'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Icon } from '../../../ui/controls/Icon'
import { IconButton } from '../../../ui/controls/IconButton'
import { edit, scan, trash, user } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { usePageModalHistory } from '../../../ui/layers/usePageModalHistory'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { ManagementActionsMenu } from '../../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../../ui/page/PageHeaderActions'
import { usePage } from '../../../ui/page/usePage'
import { TransactionDialog } from '../../ledger/TransactionDialog'
import { AccountSummary, ListedBalance } from './AccountSummary'
import { ActivityList, FIRST_ROWS } from './ActivityList'
import { readAccount } from './activity'
import { PaymentEditDialog } from './PaymentEditDialog'
import { usePaymentActions } from './usePaymentActions'

/** As the directory or the till knew him, where he may stand before the cashier. */
export type OpenedCustomer = Customer & { list_balance?: number; isAtTill?: boolean }

interface CustomerAccountViewProps {
  customer: OpenedCustomer
  /**
   * What a cheque scan needs besides its photos, which are added when the form opens. Its branchId
   * also decides whether the notice about another branch appears.
   */
  shop: Omit<ChequeScanIntent, 'files'>
  onBack: () => void
  /**
   * Without onEdit or onDelete the matching header button is not drawn.
   */
  onEdit?: (customer: Customer) => void
  /**
   * `due` is the current balance from the loaded summary, which is why the button waits for the
   * data.
   */
  onDelete?: (customer: Customer, due: number) => void
}

/** What one customer owes, and the bills and payments that it comes from. */
export function CustomerAccountView({
  customer: opened,
  shop,
  onBack,
  onEdit,
  onDelete,
}: CustomerAccountViewProps) {
  const asked = [opened.id, opened.local_id]
  // 'accounts' joins the balance kinds because readAccount also looks up the account each payment
  // went to. The result is null when the customer is not found.
  const { data, error, forms } = useLive([...BALANCE_KINDS, 'accounts'], () => readAccount(opened), asked)
  // The freshly read record wins once it is there, so an edit made elsewhere reaches the title,
  // the dialogs and the callbacks.
  const customer = data?.summary.customer ?? opened
  const actions = usePaymentActions()
  const { adding, form, fault, closeForm } = actions
  const [count, setCount] = useState(FIRST_ROWS)

  usePage({
    title: customer.customer_name || 'Customer',
    subtitle: customer.phone,
    back: { label: 'Back to customers', go: onBack },
  })
  // A lengthened list counts as one layer more than the account itself, so the depth is 2 while
  // extra rows are shown and 1 otherwise.
  usePageModalHistory({
    page: 'customers',
    modalPrefix: 'customerAccount-ovl-',
    overlayDepth: count > FIRST_ROWS ? 2 : 1,
    // The order matters. A running task blocks leaving, then a lengthened list is folded back to
    // FIRST_ROWS, and only after that does a further step back leave the account. Without the
    // middle step, a person deep in the list would land among the customers at once.
    tryDismiss() {
      if (actions.isBusy) return 'blocked'
      if (count > FIRST_ROWS) setCount(FIRST_ROWS)
      else onBack()
      return true
    },
  })

  // Keeps the search for an alert inside this view, away from alerts elsewhere on the page.
  const screen = useRef<HTMLDivElement>(null)
  // The row that failed may be far down the list.
  useEffect(() => {
    // An effect runs after the render, so the alert for the new fault is already in the page when
    // it is looked for. An empty fault scrolls nowhere.
    if (fault) screen.current?.querySelector('[role="alert"]')?.scrollIntoView({ block: 'center' })
  }, [fault])

  // With data the account is drawn, without it a notice fed by `forms`. That is why `error` goes
  // into the message only beside data. The adding buttons test for null itself, the answer for a
  // customer not found. Of the two dialogs, a form with a `payment` key opens the till payment's
  // editor; all others open the ledger's dialog, with the customer locked and any photos joined to
  // the shop's scan details.
  return (
    <div ref={screen} className="grid grid-cols-1 gap-space">
      {data && (
        <PageHeaderActions>
          {onEdit && (
            <IconButton name="Edit customer" icon={edit} variant="quiet" onClick={() => onEdit(customer)} />
          )}
          {onDelete && (
            <IconButton
              name="Delete customer"
              icon={trash}
              variant="quiet"
              onClick={() => onDelete(customer, data.summary.currentBalance)}
            />
          )}
        </PageHeaderActions>
      )}
      {adding && data !== null && (
        <div className="flex justify-end gap-2 max-sm:*:flex-1">
          <Button variant="quiet" title="Scan one or more cheque photos" onClick={adding.scanCheques}>
            <Icon of={scan} />
            Scan cheque
          </Button>
          <ManagementActionsMenu items={[{ label: 'Add Payment', onSelect: adding.byHand }]} />
        </div>
      )}
      <Message isFault>{fault || (data && error)}</Message>
      {data ? (
        <>
          {!matchesScope(customer, null, shop.branchId ?? null) && (
            <p className="text-sm text-muted">
              This customer belongs to another branch, and the bills made there may be missing here.
            </p>
          )}
          <EarlierRecordsNotice of="bills">
            The balance counts them already, pending payments may be missing.
          </EarlierRecordsNotice>
          <AccountSummary summary={data.summary} />
          <ActivityList activity={data.activity} count={count} onCount={setCount} actions={actions} />
        </>
      ) : (
        <>
          {forms.status === 'loading' && opened.list_balance !== undefined && (
            <ListedBalance rupees={opened.list_balance} />
          )}
          <Card>
            <ListNotice
              {...forms}
              loadingText="Loading bills…"
              faultTitle="Failed to load account information"
              empty={{ icon: user, title: 'Customer not found' }}
            />
          </Card>
        </>
      )}
      {form &&
        ('payment' in form ? (
          <PaymentEditDialog payment={form.payment} onClose={closeForm} />
        ) : (
          <TransactionDialog
            lockedCustomer={customer}
            isAtTill={opened.isAtTill}
            editingTransaction={form.transaction}
            initialChequeScan={form.photos && { files: form.photos, ...shop }}
            onClose={closeForm}
          />
        ))}
    </div>
  )
}
