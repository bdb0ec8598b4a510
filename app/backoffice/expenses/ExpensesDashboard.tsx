/*
 * Lists the expenses of a branch with their totals, and opens the dialogs that filter, add and
 * edit them. The live list is read once for the whole page, and shown is what the filters leave of
 * it. The search field, the filter dialog and the button of the empty list write to the same
 * filters state, from which the rows, the average and the filtered total follow. Today's figure
 * does not depend on the filters.
 */
import { useMemo, useState } from 'react'
import { formatRupees, toRupees } from '../../../common/money'
import { EXPENSE_KINDS, type Expense, listExpenses } from '../../data/expenses/expenses'
import { keyOf } from '../../data/records/links'
import { useLive } from '../../storage/live/useLive'
import { EarlierRecordsNotice } from '../../sync/status/EarlierRecordsNotice'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { filter, wallet } from '../../ui/controls/icons'
import { SearchField } from '../../ui/form/SearchField'
import { List } from '../../ui/lists/List'
import { ListCard } from '../../ui/lists/ListCard'
import { Figures } from '../../ui/page/Figures'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { ExpenseModal } from './ExpenseModal'
import { ExpenseRow } from './list/ExpenseRow'
import {
  centsOf,
  type Filters,
  filterExpenses,
  isNarrowed,
  rangeLabel,
  thisMonth,
  todayCents,
} from './list/expenseFilters'
import { FilterDialog } from './list/FilterDialog'

/** What this branch has paid out of its drawers. */
export function ExpensesDashboard({ branchName }: { branchName?: string | null }) {
  // Until the first reading arrives data is undefined, which the code below keeps apart from an
  // empty list.
  const { data, forms } = useLive(EXPENSE_KINDS, listExpenses)
  // The function is passed uncalled, so React runs it for the first render only. The button below
  // calls it anew.
  const [filters, setFilters] = useState(thisMonth)
  const [isFiltering, setFiltering] = useState(false)
  /** The form is open: for this expense, or for a new one. */
  const [form, setForm] = useState<{ expense?: Expense } | null>(null)
  // The empty array is made inside the memo. Made outside, it would be a new dependency on each
  // render and the filtering would run again.
  const shown = useMemo(() => filterExpenses(data ?? [], filters), [data, filters])
  const today = useMemo(() => todayCents(data ?? []), [data])
  // Merges into the latest filters, so a change to the search leaves the dates and the category
  // alone.
  const change = (changes: Partial<Filters>) => setFilters(before => ({ ...before, ...changes }))
  // Gives no figure while the expenses are unread, instead of a misleading zero. The rounding is
  // for the average: 1000 cents over 3 expenses are 333.33 and become 333. With nothing shown, the
  // division is by 1, as 0 / 0 would give NaN.
  const money = (cents: number) => data && formatRupees(toRupees(Math.round(cents)))
  const total = centsOf(shown)

  // If there are expenses but the filters hide them, the way out is to replace the filters as a
  // whole, search included. If there are none, another filter would not help.
  const advice = data?.length
    ? {
        text: 'Try another date, category, or clear search.',
        action: (
          <Button variant="quiet" onClick={() => setFilters(thisMonth())}>
            Show this month
          </Button>
        ),
      }
    : { text: 'Add the first expense for this branch.' }

  // The dialog gets the full data and not shown, so that its choices do not shrink with the
  // filters already set.
  return (
    <div className="grid grid-cols-1 gap-space">
      <PageHeaderActions>
        <ManagementActionsMenu items={[{ label: 'Add Expense', onSelect: () => setForm({}) }]} />
      </PageHeaderActions>
      <EarlierRecordsNotice of="books" />
      <Figures
        label="Expense summary"
        figures={[
          { label: 'Today', value: money(today) },
          { label: 'Average', value: money(total / (shown.length || 1)) },
          {
            label: 'Filtered total',
            value: money(total),
            note: shown.length === 1 ? '1 expense' : `${shown.length.toLocaleString()} expenses`,
            isMain: true,
          },
        ]}
      />
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          label="Search expenses"
          placeholder="Notes, vendor, number…"
          className="min-w-0 flex-1 basis-48 sm:max-w-96"
          value={filters.search}
          onChange={search => change({ search })}
        />
        <Button variant="quiet" aria-label="Expense filters" onClick={() => setFiltering(true)}>
          <Icon of={filter} />
          Filters
          {isNarrowed(filters) && (
            <span role="img" aria-label="Filters applied" className="size-2 rounded-full bg-accent" />
          )}
        </Button>
        <h2 className="sr-only">Expense list</h2>
        <p role="status" className="ml-auto text-sm text-muted tabular-nums">
          {shown.length.toLocaleString()} for {branchName || 'this branch'} · {rangeLabel(filters)}
        </p>
      </div>
      <ListCard title="Expenses" count={shown.length}>
        <List
          {...forms}
          items={shown}
          getKey={keyOf}
          resetKey={filters}
          loadingText="Loading expenses"
          empty={{ icon: wallet, title: 'No expenses found', ...advice }}
          renderItem={expense => <ExpenseRow expense={expense} onEdit={() => setForm({ expense })} />}
        />
      </ListCard>
      {isFiltering && (
        <FilterDialog
          expenses={data ?? []}
          filters={filters}
          onChange={change}
          onClose={() => setFiltering(false)}
        />
      )}
      {form && <ExpenseModal expense={form.expense} onClose={() => setForm(null)} />}
    </div>
  )
}
