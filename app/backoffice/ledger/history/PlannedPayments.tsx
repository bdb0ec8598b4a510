/*
 * Lists the rows it is given above a summary line that folds and unfolds them. With a grouping,
 * groupPendingRows splits them into coming periods and one past-due group, each under its own
 * GroupHead; without one, renderRows draws a single list. Which parts are open lives in
 * openGroups, under 'planned' for the whole section and under each group's key inside it. Because
 * the list grows upwards, toggling the section also scrolls by the distance its line has moved.
 */
import { type ReactNode, useRef } from 'react'
import { flushSync } from 'react-dom'
import { toCents } from '../../../../common/money'
import { readNumber } from '../../../../common/text/numbers'
import type { LedgerAccount } from '../../../data/ledger/accounts'
import { scrollAreaOf } from '../../../ui/lists/useGrowingWindow'
import type { AccountTransactionRow } from './accountRows'
import { GroupHead } from './GroupHead'
import { type Grouping, groupPendingRows, totalCentsOf } from './rowGroups'
import type { OpenGroups } from './useOpenGroups'

interface PlannedPaymentsProps {
  account: LedgerAccount
  rows: AccountTransactionRow[]
  groupBy: Grouping
  openGroups: OpenGroups
  renderRows: (rows: AccountTransactionRow[]) => ReactNode
}

/** What is still to come. It opens above its line, so that the whole pane runs from the future to the past. */
export function PlannedPayments({ account, rows, groupBy, openGroups, renderRows }: PlannedPaymentsProps) {
  const line = useRef<HTMLButtonElement>(null)
  const isUnfolded = openGroups.isOpen('planned')
  // A grouping of 'none' picks the weekly limit too, but then no group heads are drawn to show it.
  // A limit that reads as null gives no limit line.
  const limit = readNumber(groupBy === 'month' ? account.monthly_limit : account.weekly_limit)

  // flushSync puts the changed list into the DOM before keepInPlace measures again. With an
  // ordinary state update the second measurement could still see the old layout and correct by 0.
  function toggle() {
    if (line.current) keepInPlace(line.current, () => flushSync(() => openGroups.toggle('planned')))
  }

  function renderGroups() {
    const { futureGroups, pastGroup } = groupPendingRows(rows, groupBy)
    // The past-due group goes last, next to the line, which continues the run from the latest day
    // to the oldest.
    return [...futureGroups, ...(pastGroup ? [pastGroup] : [])].map(group => {
      const isPastDue = group === pastGroup
      // The past-due group begins open, so the first press records its key as turned and thereby
      // closes it.
      const isOpen = openGroups.isOpen(group.key, isPastDue)
      return (
        <div key={group.key}>
          <GroupHead
            {...{ group, isOpen, isPastDue }}
            counted="planned payments"
            limitCents={limit == null ? undefined : toCents(limit)}
            onClick={() => openGroups.toggle(group.key)}
          />
          {isOpen && renderRows(group.items)}
        </div>
      )
    })
  }

  return (
    <section aria-label="Planned payments" className="overflow-clip rounded-card bg-surface">
      <div className="-mt-px">
        {isUnfolded && (groupBy === 'none' ? renderRows(rows) : renderGroups())}
        <GroupHead
          ref={line}
          group={{ label: 'Planned payments', totalCents: totalCentsOf(rows), items: rows }}
          counted="pending payments"
          isOpen={isUnfolded}
          opensUpwards
          onClick={toggle}
        />
      </div>
    </section>
  )
}

/** The line stays under the finger while the list above it comes or goes. */
function keepInPlace(element: HTMLElement, change: () => void): void {
  const { top } = element.getBoundingClientRect()
  // If the line stood at 300 and the unfolded list pushed it to 700, this scrolls by 400. When
  // nothing has moved since, it scrolls by 0, so it can be run again.
  const correct = () =>
    (scrollAreaOf(element) ?? window).scrollBy(0, element.getBoundingClientRect().top - top)
  change()
  correct()
  // The browser may have made a correction of its own.
  requestAnimationFrame(() => element.isConnected && correct())
}
