/*
 * Lists the customers with their balances under a row of totals, and lets a person search, filter
 * and sort them. The whole directory is read live once, and the searching and sorting work on that
 * data in memory. The totals are taken from all the data, the list from the part that arrange
 * returns, so narrowing the list does not change the figures above it. Opening a customer passes
 * the listed entry with its balance to the parent.
 */
import { useMemo, useState } from 'react'
import type { CustomerType } from '../../../../common/customers/customerTypes'
import { formatRupees, formatRupeesCompact } from '../../../../common/money'
import { BALANCE_KINDS } from '../../../data/customers/balances'
import { keyOf } from '../../../data/records/links'
import { useLive } from '../../../storage/live/useLive'
import { EarlierRecordsNotice } from '../../../sync/status/EarlierRecordsNotice'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { filter, users } from '../../../ui/controls/icons'
import { Dot } from '../../../ui/controls/State'
import { SearchField } from '../../../ui/form/SearchField'
import { useDebounced } from '../../../ui/form/useDebounced'
import { List, ListRow } from '../../../ui/lists/List'
import { Figures } from '../../../ui/page/Figures'
import { arrange, type ListedCustomer, NO_FILTERS, totalsOf, typeChoices } from './directory'
import { FiltersDialog } from './FiltersDialog'
import { readDirectory } from './readDirectory'

interface CustomerDirectoryProps {
  types: readonly CustomerType[]
  /**
   * Receives the entry with its balance, not just the customer, so the next view can show a figure
   * before its own reading is done.
   */
  onOpen: (listed: ListedCustomer) => void
}

/** The sums over all customers, and the list of those who are searched for. */
export function CustomerDirectory({ types, onOpen }: CustomerDirectoryProps) {
  const { data, forms } = useLive(BALANCE_KINDS, readDirectory)
  // Follows each keystroke for the field itself; the list works from the delayed `search` below.
  const [typed, setTyped] = useState('')
  const [filters, setFilters] = useState(NO_FILTERS)
  const [isFiltering, setFiltering] = useState(false)
  // The list is arranged anew only after typing has paused for 200 ms, so a long directory is not
  // sorted for each letter.
  const search = useDebounced(typed, 200)
  // Stays empty until the data is there, which leaves the figures without a value instead of
  // showing zeros.
  const totals = useMemo(() => data && totalsOf(data), [data])
  const found = useMemo(() => arrange(data ?? [], search, filters), [data, search, filters])
  // The order is left out because sorting hides nobody. It does light the dot on the button, but
  // an empty list under a changed order alone should still invite adding a first customer, not
  // adjusting filters.
  const isNarrowed = filters.type !== NO_FILTERS.type || filters.balance !== NO_FILTERS.balance

  // A lone character left in the search field is cleared on leaving it, so the list is not left
  // narrowed by a stray key. The count appears only when there is at least one customer. resetKey
  // is a string, so it changes with the content of the search or filters and not merely with a new
  // object. The type choices come from all customers, not from those found, so filtering by one
  // type does not remove the others from the dialog.
  return (
    <>
      <EarlierRecordsNotice of="books">
        The dues count them already, pending payments do not.
      </EarlierRecordsNotice>
      <Figures
        label="Customer summary"
        figures={[
          { label: 'Total Customers', value: data?.length.toLocaleString() },
          { label: 'Customers With Due', value: totals?.withDue.toLocaleString() },
          { label: 'Total Due', value: totals && formatRupeesCompact(totals.due), isMain: true },
          { label: 'Total Pending', value: totals && formatRupeesCompact(totals.pending) },
          { label: 'If completed', value: totals && formatRupeesCompact(totals.ifCompleted) },
        ]}
      />
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          label="Search customers"
          placeholder="Search by name, code, phone, email..."
          className="min-w-0 flex-1 sm:max-w-96"
          value={typed}
          onChange={setTyped}
          onBlur={() => typed.trim().length === 1 && setTyped('')}
        />
        <Button variant="quiet" title="Customer filters" onClick={() => setFiltering(true)}>
          <Icon of={filter} />
          Filters
          {(isNarrowed || filters.order !== NO_FILTERS.order) && (
            <span role="img" aria-label="Filters applied" className="flex">
              <Dot tone="info" />
            </span>
          )}
        </Button>
        <h2 className="sr-only">Customer directory</h2>
        <p role="status" className="ml-auto min-h-5 text-sm text-muted tabular-nums max-sm:w-full">
          {data?.[0] && `${found.length.toLocaleString()} of ${data.length.toLocaleString()} customers`}
        </p>
      </div>
      <div className="overflow-clip rounded-card bg-surface">
        <List
          {...forms}
          items={found}
          getKey={({ customer }) => keyOf(customer)}
          renderItem={listed => <CustomerCard {...listed} onOpen={() => onOpen(listed)} />}
          resetKey={JSON.stringify([search, filters])}
          loadingText="Loading customers..."
          empty={{
            icon: users,
            title: 'No Customers Found',
            text:
              search || isNarrowed
                ? 'Try adjusting search or filters'
                : 'Start by adding your first customer',
          }}
        />
      </div>
      {isFiltering && (
        <FiltersDialog
          types={typeChoices(types, data ?? [])}
          filters={filters}
          onChange={setFilters}
          onClose={() => setFiltering(false)}
        />
      )}
    </>
  )
}

/**
 * The main figure is what would be owed once pending payments are completed. With 500 due and 300
 * pending the row shows 200, and '500 due now' beneath it. With 600 pending it shows -100 in the
 * good colour, still with '500 due now', so the second line explains why such a row stands high in
 * the list.
 */
function CustomerCard({ customer, balance, onOpen }: ListedCustomer & { onOpen: () => void }) {
  const { balanceIfCompleted: rupees, currentBalance, pendingPayments } = balance
  const amount = formatRupees(rupees)
  // Matters only for zero and below: an advance is shown in the good colour, a settled balance
  // muted. A positive amount gets no class and keeps the row's own look.
  const look = rupees < 0 ? 'text-good' : 'font-normal text-muted'
  return (
    <ListRow
      title={customer.customer_name || 'Unnamed Customer'}
      note={[customer.phone, customer.city].filter(Boolean).join(' · ')}
      end={
        <span title="Balance if all pending payments are completed" className={rupees > 0 ? undefined : look}>
          <span className="sr-only">, balance if completed: </span>
          {amount}
        </span>
      }
      // The till names this figure, and the list is sorted by it.
      endNote={pendingPayments > 0 && currentBalance > 0 && `${formatRupeesCompact(currentBalance)} due now`}
      onClick={onOpen}
    />
  )
}
