/*
 * Shows one account's transactions with a search line, planned payments and a recorded history
 * that can be grouped by period. The view belongs to the parent: controls send changes through
 * onView, and the new view comes back as a prop. A deferred copy of it drives arrange, which
 * filters the rows and splits them into planned and recorded ones. Groups and the rows inside them
 * are drawn in growing portions, while which group and which row is open is kept apart from the
 * view.
 */
import { useDeferredValue, useMemo, useState } from 'react'
import type { LedgerAccount } from '../../../data/ledger/accounts'
import type { LedgerTransaction } from '../../../data/ledger/transactions'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { search as searchIcon } from '../../../ui/controls/icons'
import { SearchField } from '../../../ui/form/SearchField'
import { Notice } from '../../../ui/lists/ListNotice'
import { RenderWindow } from '../../../ui/lists/RenderWindow'
import { useGrowingWindow } from '../../../ui/lists/useGrowingWindow'
import { AccountTransactionCard } from './AccountTransactionCard'
import type { AccountTransactionRow } from './accountRows'
import { GroupHead } from './GroupHead'
import { PlannedPayments } from './PlannedPayments'
import { filterRows, type HistoryView, isFiltered, NO_FILTERS } from './rowFilters'
import { groupRowsByPeriod } from './rowGroups'
import { useOpenGroups } from './useOpenGroups'

/**
 * Counts groups, not rows: three weeks or months at first, and three more with each step.
 */
const HISTORY_GROUP_PAGE = 3

export interface AccountHistoryProps {
  account: LedgerAccount
  rows: readonly AccountTransactionRow[]
  view: HistoryView
  /**
   * Receives only the properties that change, so the parent has to merge them into the view it
   * holds.
   */
  onView: (changes: Partial<HistoryView>) => void
  onEdit: (transaction: LedgerTransaction) => void
}

/** The search, the planned payments and the recorded ones of an account that has rows. */
export function AccountHistory({ account, rows, view, onView, onEdit }: AccountHistoryProps) {
  // Typing goes on while the rows of years are searched.
  const applied = useDeferredValue(view)
  // Taken from the deferred view, as the groups are, so that headings and groups always belong to
  // the same grouping. The controls use the current view and may be a moment ahead.
  const { groupBy } = applied
  // Filtering and grouping run again only for new rows or a new deferred view. Opening a row or a
  // group redraws without repeating them, provided the parent keeps the same rows array.
  const { count, planned, groups } = useMemo(() => arrange(rows, applied), [rows, applied])
  // Uses the deferred view as its resetKey, the same object from which the groups were made, so
  // both change together.
  const paging = useGrowingWindow({
    items: groups,
    initialCount: HISTORY_GROUP_PAGE,
    step: HISTORY_GROUP_PAGE,
    resetKey: applied,
    rootMargin: '320px',
  })
  // Names the newest period as the one to begin with. The slice gives an empty list when there are
  // no groups, where reading groups[0].key would fail.
  const openGroups = useOpenGroups(() => groups.slice(0, 1).map(group => group.key))
  // A single key for the planned and the recorded rows together, so opening a row in one part
  // closes the open row in the other.
  const [openRow, setOpenRow] = useState<string | null>(null)

  // Also handed to PlannedPayments, so both parts draw their rows alike and share openRow. Each
  // call has a window of its own, starting with 40 rows and growing by 80, which keeps a long
  // period from being drawn in one go.
  const renderRows = (items: AccountTransactionRow[]) => (
    <RenderWindow
      items={items}
      initialCount={40}
      step={80}
      resetKey={applied}
      getKey={row => row.key}
      renderItem={row => (
        <AccountTransactionCard
          {...{ row, onEdit }}
          isOpen={row.key === openRow}
          onToggle={() => setOpenRow(row.key === openRow ? null : row.key)}
        />
      )}
    />
  )

  // Each part stands only if it has rows, and the notice appears when both are empty. The search
  // line always remains, since it is the way back from a search that found nothing.
  return (
    <>
      <Search {...{ view, onView }} found={count} all={rows.length} />
      {planned.length > 0 && (
        <PlannedPayments {...{ account, groupBy, openGroups, renderRows }} rows={planned} />
      )}
      {groups.length > 0 && (
        <section aria-label="Transaction history" className="overflow-clip rounded-card bg-surface">
          <HistoryHeading {...{ view, onView }} />
          {groups.slice(0, paging.shown).map(group => {
            // Counts only while there is a grouping. Without one there is no head to click, so the
            // rows are drawn whatever this says.
            const isOpen = openGroups.isOpen(group.key)
            const onClick = () => openGroups.toggle(group.key)
            return (
              <div key={group.key}>
                {groupBy !== 'none' && <GroupHead {...{ group, isOpen, onClick }} counted="transactions" />}
                {(isOpen || groupBy === 'none') && renderRows(group.items)}
              </div>
            )
          })}
          {paging.hasMore && (
            <p ref={paging.marker} className="p-3 text-center text-sm text-muted">
              Loading more…
            </p>
          )}
        </section>
      )}
      {planned.length + groups.length === 0 && (
        <Card>
          <Notice
            icon={searchIcon}
            title="No matching transactions"
            text="Try a different search or filters."
          />
        </Card>
      )}
    </>
  )
}

/**
 * Filters first and splits afterwards, so the count covers both parts: if 6 of 10 rows match and 2
 * of them are pending, it gives count 6, 2 planned rows and 4 rows to group.
 */
function arrange(rows: readonly AccountTransactionRow[], view: HistoryView) {
  const found = filterRows(rows, view)
  const recorded = found.filter(row => !row.isPending)
  return {
    count: found.length,
    planned: found.filter(row => row.isPending),
    groups: groupRowsByPeriod(recorded, view.groupBy),
  }
}

type ViewProps = Pick<AccountHistoryProps, 'view' | 'onView'>

/** The rows may come while somebody is typing elsewhere, and on a phone the keyboard would cover them. */
const mayTakeFocus = () =>
  matchMedia('(pointer: fine)').matches &&
  !document.activeElement?.closest('input, [role="dialog"], [role="menu"]')

/**
 * The field is bound to the current view so that letters appear as they are typed, while found
 * comes from the deferred one and may follow a little later. The clear button also appears for a
 * search without any filter, and it resets both.
 */
function Search({ view, onView, found, all }: ViewProps & { found: number; all: number }) {
  const grouping = view.groupBy === 'none' ? 'No grouping' : `Grouped by ${view.groupBy}`
  return (
    <div className="flex flex-wrap items-center gap-2">
      <SearchField
        label="Search transactions"
        placeholder="Search note, ref, method, supplier, amount..."
        clearName="Clear transaction search"
        className="min-w-0 grow basis-72"
        autoFocus={mayTakeFocus()}
        value={view.search}
        onChange={search => onView({ search })}
      />
      <p role="status" className="text-sm text-muted tabular-nums">
        {found.toLocaleString()} of {all.toLocaleString()} transactions · {grouping}
      </p>
      {(isFiltered(view) || view.search) && (
        <Button variant="ghost" size="sm" onClick={() => onView({ search: '', ...NO_FILTERS })}>
          Clear filters
        </Button>
      )}
    </div>
  )
}

/**
 * The button switches between week and month. From 'none' it leads to week, and it never leads
 * back to 'none'; that choice is made in the transaction filters.
 */
function HistoryHeading({ view: { groupBy }, onView }: ViewProps) {
  return (
    <div className="flex items-center justify-between gap-3 px-4 py-3">
      <div>
        <h3 className="font-semibold">Transaction history</h3>
        <p className="text-xs text-muted">Recorded transactions, newest first</p>
      </div>
      <Button
        variant="quiet"
        size="sm"
        title={groupBy === 'week' ? 'Switch to monthly view' : 'Switch to weekly view'}
        onClick={() => onView({ groupBy: groupBy === 'week' ? 'month' : 'week' })}
      >
        {groupBy === 'none' ? 'Ungrouped' : `By ${groupBy}`}
      </Button>
    </div>
  )
}
