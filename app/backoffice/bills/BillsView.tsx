/*
 * Shows a branch's supplier bills with their totals, a search, filters and the dialogs for adding
 * and viewing them. readBills joins bills and suppliers from local storage, and useLive ties that
 * reading to both tables. The bills then pass through arrangeBills with the debounced search and
 * the filters before reaching the list, while the summary figures take the unfiltered bills. A
 * single dialog state decides what is open on top. Separately, useRunningNumbers may start a
 * renumbering of the branch once the bills are known.
 */
import { useEffect, useRef, useState } from 'react'
import { formatRupeesCompact, readCents, sumOf, toRupees } from '../../../common/money'
import { usePermissions } from '../../auth/permissions'
import { keyOf } from '../../data/records/links'
import { listRecords } from '../../data/records/listRecords'
import { runSupplierBillSequentialRenumberOnceForBranch } from '../../data/stock/renumberBills'
import { lacksRunningNumber } from '../../data/suppliers/billNumbers'
import { getLocalSupplierBills, LISTED_BILLS } from '../../data/suppliers/bills'
import { useLive } from '../../storage/live/useLive'
import { EarlierRecordsNotice } from '../../sync/status/EarlierRecordsNotice'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { filter, receipt } from '../../ui/controls/icons'
import { Dot } from '../../ui/controls/State'
import { SearchField } from '../../ui/form/SearchField'
import { useDebounced } from '../../ui/form/useDebounced'
import { List } from '../../ui/lists/List'
import { Figures } from '../../ui/page/Figures'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { usePage } from '../../ui/page/usePage'
import type { Bill } from './billTexts'
import type { BillValues } from './form/billValues'
import { BillFilters } from './list/BillFilters'
import { BillRow } from './list/BillRow'
import {
  arrangeBills,
  countSuppliers,
  isFiltered,
  type ListedBill,
  NO_FILTERS,
  withSuppliers,
} from './list/billList'
import { SupplierBillDetails } from './SupplierBillDetails'
import { SupplierBillForm } from './SupplierBillForm'

async function readBills() {
  // The two reads do not depend on each other and run side by side. If either fails, the whole
  // reading fails and no half-joined list is shown.
  const [bills, suppliers] = await Promise.all([getLocalSupplierBills(), listRecords('suppliers')])
  // Suppliers are put in name order here for the filter dialog. A supplier without a name is
  // compared as empty text, so the sort does not fail on it.
  suppliers.sort((a, b) => (a.supplier_name ?? '').localeCompare(b.supplier_name ?? ''))
  return { bills: withSuppliers(bills, suppliers), suppliers }
}

/** The newest bills that suppliers gave this branch. */
export function BillsView() {
  const { openPage } = usePage()
  const mayEditProducts = usePermissions().may('products', 'update')
  const { data, forms } = useLive(['supplier_bills', 'suppliers'], readBills)
  // The defaults let the rest of the page work before the first reading is done. Summary gets
  // data?.bills instead, so that it can tell "not loaded" from "no bills".
  const { bills = [], suppliers = [] } = data ?? {}
  // Holds the text exactly as typed for the field, whereas search below is the trimmed and delayed
  // form that does the filtering.
  const [typed, setTyped] = useState('')
  const [filters, setFilters] = useState(NO_FILTERS)
  // One value for all dialogs means that two can never be open from here at once. A string names a
  // dialog without a subject, and an object is the bill whose details are shown.
  const [dialog, setDialog] = useState<'filters' | 'new' | Bill | null>(null)
  // Belongs to the page because the form unmounts on closing. The form writes its entries here
  // when closed unsaved and sets null after saving. As a ref, it changes without rendering the
  // page again.
  const draft = useRef<BillValues>(null)
  // Waits 200 ms after typing, so a fast typist does not cause a new arrangement per letter.
  // Trimming first means that a trailing space leaves the search unchanged.
  const search = useDebounced(typed.trim(), 200)
  // Works on the bills already read. When the list is at its limit, an older bill beyond it cannot
  // be found by searching here.
  const found = arrangeBills(bills, search, filters)
  const close = () => setDialog(null)
  // Gets the unfiltered bills on purpose: a filter could leave just the bills without a running
  // number and make the branch look as if it had none.
  useRunningNumbers(bills)

  return (
    <div className="grid grid-cols-1 gap-space">
      <PageHeaderActions>
        <ManagementActionsMenu items={[{ label: 'Add Supplier Bill', onSelect: () => setDialog('new') }]} />
      </PageHeaderActions>
      <EarlierRecordsNotice of="books" />
      <Summary bills={data?.bills} />
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          label="Search supplier bills"
          placeholder="Search by bill number, supplier, amount..."
          className="min-w-0 flex-1 sm:max-w-96"
          value={typed}
          onChange={setTyped}
          // One letter is a slip of the finger, and would hide bills without a visible reason.
          onBlur={() => typed.trim().length === 1 && setTyped('')}
        />
        <Button variant="quiet" title="Supplier bill filters" onClick={() => setDialog('filters')}>
          <Icon of={filter} />
          Filters
          {isFiltered(filters) && (
            <span role="img" aria-label="Filters applied" className="flex">
              <Dot tone="info" />
            </span>
          )}
        </Button>
        <h2 className="sr-only">Supplier bill directory</h2>
        <p role="status" className="ml-auto text-right text-sm text-muted tabular-nums max-sm:w-full">
          {bills.length > 0 && `${found.length} of ${bills.length} bills`}
        </p>
      </div>
      <div className="overflow-clip rounded-card bg-surface">
        <List
          {...forms}
          items={found}
          getKey={keyOf}
          resetKey={JSON.stringify([search, filters])}
          renderItem={bill => <BillRow bill={bill} onOpen={() => setDialog(bill)} />}
          loadingText="Loading supplier bills..."
          faultTitle="Unable to load supplier bills"
          retryLabel="Retry bills"
          empty={{
            icon: receipt,
            title: 'No Supplier Bills Found',
            text:
              search || isFiltered(filters)
                ? 'Try adjusting search or filters'
                : 'Start by adding your first bill',
          }}
        />
      </div>
      {bills.length === LISTED_BILLS && (
        <p className="text-center text-sm text-muted">
          These are the newest {LISTED_BILLS} bills. Older ones stand with their supplier.
        </p>
      )}
      {dialog === 'filters' && (
        <BillFilters {...{ filters, suppliers }} onChange={setFilters} onClose={close} />
      )}
      {dialog === 'new' && <SupplierBillForm draft={draft} onClose={close} />}
      {dialog && typeof dialog === 'object' && (
        <SupplierBillDetails
          bill={dialog}
          onOpenProduct={mayEditProducts ? productId => openPage('editProduct', { productId }) : undefined}
          onClose={close}
        />
      )}
    </div>
  )
}

/**
 * While bills is undefined the values stay undefined too, so loading is not mistaken for a total
 * of zero.
 */
function Summary({ bills }: { bills: ListedBill[] | undefined }) {
  // Adds in whole cents and converts once at the end. As fractions, 0.1 + 0.2 gives
  // 0.30000000000000004, while 10 + 20 cents is exactly 30.
  const total = bills && formatRupeesCompact(toRupees(sumOf(bills, bill => readCents(bill.bill_amount))))
  return (
    <Figures
      label="Supplier bill summary"
      figures={[
        { label: 'Total Bills', value: bills?.length.toLocaleString() },
        { label: 'Suppliers', value: bills && countSuppliers(bills).toLocaleString() },
        { label: 'Total Value', value: total, isMain: true },
      ]}
    />
  )
}

/** Only where all bills are from before the running numbers: renumbering replaces every number of the branch. */
function useRunningNumbers(bills: readonly Bill[]) {
  // An empty list passes every, but then has no first bill, so the id is undefined and nothing
  // runs. One bill that has a running number makes the whole expression false.
  const branchId = bills.every(lacksRunningNumber) && bills[0]?.branch_id
  // Depending on the id and not on bills keeps the effect from starting again at each live update.
  // A failure is only logged, because the page remains usable with the old numbers.
  useEffect(() => {
    if (!branchId) return
    runSupplierBillSequentialRenumberOnceForBranch(branchId).catch(error =>
      console.warn('[Bills] Bill number normalization skipped:', error),
    )
  }, [branchId])
}
