/*
 * Shows one supplier's account as a page: header actions, summary figures, contact and bank facts,
 * and his bills and payments in one searchable list. The bills, payments and amount owed arrive
 * ready in the `supplier` prop, while accounts and bank profiles are read here and may come later.
 * Clicking a bill's row opens its details, whereas a payment's row gets a menu from
 * `usePaymentActions`, whose dialog has to be rendered here too. Both ways of starting a payment,
 * the menu and the summary figure, set the same flag and so open the same dialog.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { formatWholeRupees } from '../../../../common/money'
import { useAuth } from '../../../auth/session'
import { findSupplierBankProfile } from '../../../data/banks/bankAccounts'
import { listLocalAccounts } from '../../../data/ledger/accounts'
import { listRecords } from '../../../data/records/listRecords'
import { sumUpAccount } from '../../../data/suppliers/supplierAccount'
import { useLive } from '../../../storage/live/useLive'
import { EarlierRecordsNotice } from '../../../sync/status/EarlierRecordsNotice'
import { IconButton } from '../../../ui/controls/IconButton'
import { edit, search as searchIcon } from '../../../ui/controls/icons'
import { SearchField } from '../../../ui/form/SearchField'
import { usePageModalHistory } from '../../../ui/layers/usePageModalHistory'
import { Figures } from '../../../ui/page/Figures'
import { ManagementActionsMenu } from '../../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../../ui/page/PageHeaderActions'
import { usePage } from '../../../ui/page/usePage'
import type { Bill } from '../../bills/billTexts'
import { SupplierBillDetails } from '../../bills/SupplierBillDetails'
import { SupplierBillForm } from '../../bills/SupplierBillForm'
import { TransactionDialog } from '../../ledger/TransactionDialog'
import type { ListedSupplier } from '../directory/directory'
import { AccountLists } from './AccountLists'
import { AccountRow } from './AccountRow'
import { toAccountItems } from './accountItems'
import { SupplierFacts } from './SupplierFacts'
import { usePaymentActions } from './usePaymentActions'

interface SupplierDetailViewProps {
  /** With his bills and payments as the directory has read them: both then show the same figure. */
  supplier: ListedSupplier
  onBack: () => void
  onEdit?: () => void
}

/**
 * Both readings start together and are returned as one object, so the view never has the accounts
 * without the profiles. A failure of either one fails the whole reading.
 */
async function readSurroundings() {
  const [accounts, profiles] = await Promise.all([listLocalAccounts(), listRecords('bank_account_profiles')])
  return { accounts, profiles }
}

/** One supplier's account: what he has billed, what was paid, and what is still owed. */
export function SupplierDetailView({ supplier, onBack, onEdit }: SupplierDetailViewProps) {
  const { bills, payments } = supplier
  const { user } = useAuth()
  const { data } = useLive(['accounts', 'bank_account_profiles'], readSurroundings)
  // Until the first reading arrives `data` is undefined, and both lists are empty. The page is
  // drawn all the same: the bills and payments don't depend on this reading.
  const { accounts = [], profiles = [] } = data ?? {}
  // Typing in the search field renders this view again at each key. The merged list is built anew
  // only when the bills or payments themselves are replaced.
  const items = useMemo(() => toAccountItems(bills, payments), [bills, payments])
  const paymentActions = usePaymentActions()
  const [search, setSearch] = useState('')
  const [isSearchShown, setSearchShown] = useState(false)
  // One state for two dialogs: null shows neither, 'new' opens the empty form, and a bill opens
  // its details. As it holds one value at a time, the two can't be open together.
  const [bill, setBill] = useState<Bill | 'new' | null>(null)
  const [isPaying, setPaying] = useState(false)
  const pay = () => setPaying(true)
  // Hiding the field doesn't clear its text, and the list goes on filtering by it. The button
  // therefore stays highlighted while a text is left, as a sign that rows may be missing.
  const isSearching = isSearchShown || search !== ''

  // The title falls back to a plain word when the name is empty. The page's own Back and
  // `tryDismiss` below both end in `onBack`, so they lead to the same place.
  usePage({
    title: supplier.supplier_name || 'Supplier',
    subtitle: `Bills & transactions · ${user?.branch_name ?? 'this branch'}`,
    back: { label: 'Back', go: onBack },
  })
  usePageModalHistory({
    page: 'suppliers',
    modalPrefix: 'supplierDetail-ovl-',
    overlayDepth: 1,
    // The whole detail view counts as one layer above the suppliers page, so dismissing that layer
    // means leaving the supplier. It reports true without asking anything first.
    tryDismiss() {
      onBack()
      return true
    },
  })
  // The directory may have been scrolled far down, and its row had the focus.
  const top = useRef<HTMLDivElement>(null)
  // Runs once, after the elements exist but before the browser paints, so the old scroll position
  // isn't seen. The focus is moved with `preventScroll`, which leaves the position to
  // `scrollIntoView` alone. The div can take the focus from code only because it has a `tabIndex`;
  // -1 keeps it out of the Tab order.
  useLayoutEffect(() => {
    top.current?.focus({ preventScroll: true })
    top.current?.firstElementChild?.scrollIntoView({ block: 'end' })
  }, [])

  return (
    <div ref={top} tabIndex={-1} className="grid grid-cols-1 gap-space outline-none">
      <PageHeaderActions>
        <IconButton
          name="Search"
          icon={searchIcon}
          variant={isSearching ? 'accent-soft' : 'quiet'}
          aria-pressed={isSearching}
          onClick={() => setSearchShown(!isSearchShown)}
        />
        {onEdit && <IconButton name="Edit supplier" icon={edit} variant="quiet" onClick={onEdit} />}
        <ManagementActionsMenu
          isTerse
          items={[
            { label: 'Add Transaction', onSelect: pay },
            { label: 'Add Supplier Bill', onSelect: () => setBill('new') },
          ]}
        />
      </PageHeaderActions>
      <EarlierRecordsNotice of="books" />
      <Summary supplier={supplier} onPay={pay} />
      <SupplierFacts supplier={supplier} account={findSupplierBankProfile(profiles, supplier)?.details} />
      {isSearchShown && (
        <SearchField
          label="Search bills and transactions"
          placeholder="Search bills & transactions..."
          className="w-full sm:w-96"
          autoFocus
          value={search}
          onChange={setSearch}
        />
      )}
      <AccountLists
        items={items}
        search={search.trim()}
        renderRow={item =>
          item.bill ? (
            <AccountRow {...{ item, accounts }} onClick={() => setBill(item.bill)} />
          ) : (
            <AccountRow {...{ item, accounts }} actions={paymentActions.actionsFor(item.payment)} />
          )
        }
      />
      {bill === 'new' && <SupplierBillForm supplier={supplier} onClose={() => setBill(null)} />}
      {bill && bill !== 'new' && <SupplierBillDetails bill={bill} onClose={() => setBill(null)} />}
      {isPaying && (
        <TransactionDialog
          lockedSupplier={supplier}
          initialAmount={supplier.needToPay}
          onClose={() => setPaying(false)}
        />
      )}
      {paymentActions.dialog}
    </div>
  )
}

/**
 * Two figures are summed here from the supplier's bills and payments, but the amount to pay is
 * taken as it came with him. The payment dialog starts with that same number, so what it offers is
 * what this figure shows before rounding or formatting.
 */
function Summary({ supplier, onPay }: { supplier: ListedSupplier; onPay: () => void }) {
  const { unpaid, pending } = sumUpAccount(supplier.bills, supplier.payments)
  return (
    <Figures
      label="Account summary"
      figures={[
        { label: 'Bills − Paid', note: 'Total bills minus paid', value: formatWholeRupees(unpaid) },
        { label: 'Pending Payments', note: 'Pending transactions only', value: formatWholeRupees(pending) },
        {
          label: 'Need to Pay',
          note: 'Bills minus all payments',
          value: formatWholeRupees(supplier.needToPay),
          isMain: true,
          action: { title: 'Create payment for outstanding balance', run: onPay },
        },
      ]}
    />
  )
}
