/*
 * Shows the accounts of a branch beside the transactions of the opened one, or one of the two at a
 * time on a narrow screen. The outer component reads the accounts live and waits for the first
 * list. The inner one holds the search, the filters, the opened account and the dialog in its
 * state, and passes them to the panels with callbacks that change them. Records are written by the
 * dialogs, while deleting runs here, after a question that names the consequences.
 */
import { useState } from 'react'
import { formatRupees } from '../../../common/money'
import type { SessionUser } from '../../auth/types'
import { deleteAccount, type LedgerAccount, listLocalAccounts } from '../../data/ledger/accounts'
import type { LedgerTransaction } from '../../data/ledger/transactions'
import { keyOf } from '../../data/records/links'
import { listMethodsBookedInto } from '../../data/registers/methodAccounts'
import type { PaymentMethod } from '../../data/registers/methodRules'
import { lsColon } from '../../foundation/slot'
import { useLive } from '../../storage/live/useLive'
import { EarlierRecordsNotice } from '../../sync/status/EarlierRecordsNotice'
import { Card } from '../../ui/controls/Card'
import { wallet } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { usePageModalHistory } from '../../ui/layers/usePageModalHistory'
import { ListNotice, Notice } from '../../ui/lists/ListNotice'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { usePage } from '../../ui/page/usePage'
import { AccountFormDialog } from './accounts/AccountFormDialog'
import { AccountListPanel } from './accounts/AccountListPanel'
import { AccountFilters, FilterButton, TransactionFilters } from './accounts/Filters'
import { PaymentLimitsDialog } from './accounts/PaymentLimitsDialog'
import { useMoney } from './accounts/useMoney'
import { useOpenAccount } from './accounts/useOpenAccount'
import { AccountTransactionsPanel } from './history/AccountTransactionsPanel'
import { FIRST_VIEW, isFiltered } from './history/rowFilters'
import { TransactionDialog } from './TransactionDialog'

/** Where the money of this branch is. It begins anew for each person and branch, with the account of their last visit. */
export function AccountsView({ user }: { user: SessionUser }) {
  // As JSON the three ids stay apart: 1 and 23 cannot be mistaken for 12 and 3. The same text goes
  // into the storage key, so each person and branch remembers an account of their own.
  const whose = JSON.stringify([user.id, user.business_id, user.branch_id])
  // Before anything else is read: the transactions of years would hold the list up.
  const { data, error, forms } = useLive(['accounts'], listLocalAccounts, whose)
  // The workspace is mounted once there is a list, so its hooks can count on having accounts. An
  // error that comes together with data does not take the list away; it is passed down and shown
  // above it.
  if (!data)
    return (
      <ListNotice {...forms} faultTitle="Failed to load accounts" empty={{ title: 'No Accounts Found' }} />
    )
  return (
    <AccountsWorkspace
      accounts={data}
      fault={error}
      storageKey={lsColon(`accounts:last-selected:${whose}`)}
    />
  )
}

/**
 * Gives undefined when no payment method books into the account, and the question then leaves the
 * sentence out. Two methods named Cash and Card appear as "Cash, Card".
 */
function warnOfTakings(methods: readonly PaymentMethod[]): string | undefined {
  if (methods.length === 0) return undefined
  const names = methods.map(method => method.method_name).join(', ')
  return `Takings go into it when a register closes (${names}). Without it they are booked nowhere until you choose another account in Settings → Accounts.`
}

/** A form without its record makes a new one. */
type OpenDialog =
  | { is: 'accountFilters' | 'transactionFilters' | 'limits' }
  | { is: 'account'; account?: LedgerAccount }
  | { is: 'transaction'; transaction?: LedgerTransaction }

interface AccountsWorkspaceProps {
  accounts: readonly LedgerAccount[]
  /** Why they could not be read again. */
  fault?: string
  storageKey: string
}

/**
 * Both panels work on the same accounts and the same balanceOf, so the list, the opened account
 * and the delete question show the same balance.
 */
function AccountsWorkspace({ accounts, fault, storageKey }: AccountsWorkspaceProps) {
  const isWide = useMediaQuery('(min-width: 900px)')
  const { money, balanceOf } = useMoney(accounts)
  const { opened, open, close } = useOpenAccount(accounts, storageKey, isWide)
  const [search, setSearch] = useState('')
  const [type, setType] = useState('all')
  const [view, setView] = useState(FIRST_VIEW)
  // A single state for all dialogs means that one at most is open. The payment limits are reached
  // from the transaction filters and take their place.
  const [dialog, setDialog] = useState<OpenDialog | null>(null)
  const deletion = useTask()
  // On a narrow screen an opened account hides the list, and with it the account filters and Add
  // Account. On a wide one both are there.
  const hasList = isWide || !opened
  const onClose = () => setDialog(null)

  // Serves the back button of the page as well as the browser history. The filters go back to
  // their first state, so the next account does not open with rows hidden by a choice made for
  // this one. Nothing here can refuse the closing, hence the plain true.
  function closeAccount() {
    close()
    setView(FIRST_VIEW)
    return true
  }
  // A way back is needed just where the opened account covers the list.
  const back = hasList ? undefined : { label: 'Back to accounts', go: closeAccount }
  usePage(opened && { title: opened.account_name || 'Account', back })
  // The opened account counts as a layer above the page while it covers the list. On a wide screen
  // the depth stays 0, because closing the account would uncover nothing.
  usePageModalHistory({
    page: 'accounts',
    modalPrefix: 'accounts-ovl-',
    overlayDepth: hasList ? 0 : 1,
    tryDismiss: closeAccount,
  })

  // Everything the question tells is gathered before it is shown, and the record is touched after
  // the answer. The balance is the one on the screen when Delete was chosen.
  async function askAndDelete(account: LedgerAccount) {
    const title = `Delete account "${account.account_name}"?`
    const holds = balanceOf(account)
    // A zero balance gives false and an account without takings gives undefined; both are filtered
    // out. With 1000 and no methods the text is "Rs. 1,000 will leave the totals.", and with
    // neither it is empty.
    const text = [
      holds !== 0 && `${formatRupees(holds)} will leave the totals.`,
      warnOfTakings(await listMethodsBookedInto(account)),
    ]
      .filter(Boolean)
      .join(' ')
    if (!(await confirmDialog({ title, text, confirm: 'Delete', danger: true }))) return
    // A failure ends up in deletion.fault, which the message above the list shows ahead of a fault
    // in reading the accounts.
    const isDeleted = await deletion.run(() => deleteAccount(account), 'Failed to delete account')
    // The filters belong to the opened account, so deleting another one from the list leaves them
    // as they are.
    if (isDeleted && account === opened) setView(FIRST_VIEW)
  }

  // The key on the transactions panel makes React build it anew for each account, so no state
  // inside it carries over from the last one. Grouping by week is the normal view; any other
  // grouping marks the filter button as applied, even when no row is filtered out.
  return (
    <>
      <PageHeaderActions>
        {hasList && (
          <FilterButton
            name="Account filters"
            label={opened ? 'Accounts' : 'Filters'}
            isApplied={type !== 'all'}
            onClick={() => setDialog({ is: 'accountFilters' })}
          />
        )}
        {opened && (
          <FilterButton
            name="Transaction filters"
            label={isWide ? 'Transactions' : 'Filters'}
            isApplied={isFiltered(view) || view.groupBy !== 'week'}
            onClick={() => setDialog({ is: 'transactionFilters' })}
          />
        )}
        <ManagementActionsMenu
          isTerse
          items={[
            hasList && { label: 'Add Account', onSelect: () => setDialog({ is: 'account' }) },
            { label: 'Add Transaction', onSelect: () => setDialog({ is: 'transaction' }) },
          ]}
        />
      </PageHeaderActions>
      <div className="grid grid-cols-1 items-start gap-space wide:grid-cols-[minmax(0,2fr)_minmax(0,3fr)] wide:gap-x-5">
        <div className="col-span-full grid gap-space empty:hidden">
          <EarlierRecordsNotice of="books">The balances count them already.</EarlierRecordsNotice>
          <Message isFault>{deletion.fault || fault}</Message>
        </div>
        {hasList && (
          <div className="grid grid-cols-1 gap-space">
            <AccountListPanel
              {...{ accounts, balanceOf, opened, type, search }}
              onSearch={setSearch}
              onOpen={open}
              onEdit={account => setDialog({ is: 'account', account })}
              onDelete={askAndDelete}
            />
          </div>
        )}
        {opened && (
          <div key={keyOf(opened)} className="grid grid-cols-1 gap-space">
            <AccountTransactionsPanel
              {...{ accounts, money, view, isWide }}
              account={opened}
              balance={balanceOf(opened)}
              onView={changes => setView({ ...view, ...changes })}
              onEdit={transaction => setDialog({ is: 'transaction', transaction })}
            />
          </div>
        )}
        {!opened && isWide && (
          <Card>
            <Notice
              icon={wallet}
              title="Select an account"
              text="Choose an account on the left to view its balance and transactions."
            />
          </Card>
        )}
      </div>
      {dialog?.is === 'account' && <AccountFormDialog account={dialog.account} onClose={onClose} />}
      {dialog?.is === 'transaction' && (
        <TransactionDialog editingTransaction={dialog.transaction} onClose={onClose} />
      )}
      {dialog?.is === 'limits' && opened && <PaymentLimitsDialog account={opened} onClose={onClose} />}
      {dialog?.is === 'accountFilters' && (
        <AccountFilters value={type} onChange={setType} onClose={onClose} />
      )}
      {dialog?.is === 'transactionFilters' && (
        <TransactionFilters
          value={view}
          onChange={setView}
          onLimits={() => setDialog({ is: 'limits' })}
          onClose={onClose}
        />
      )}
    </>
  )
}
