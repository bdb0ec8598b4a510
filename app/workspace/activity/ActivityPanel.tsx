/*
 * Draws the opened list of activity under its filter chips, grouped by day. `Lines` reads the data
 * on the device through `useReading`, which follows changes and reads again. Scrolling near the
 * end raises the limit and asks for another reading. `Lines` is keyed by the filter's label, so
 * another filter begins anew with one page at the top. A line can be pressed where `mayOpen`
 * allows it, and the press goes up through `onOpen`.
 */
import { type UIEvent, useRef, useState } from 'react'
import { formatActivityTime } from '../../../common/time/dateDisplay'
import { useReading } from '../../foundation/reading/useReading'
import { ChipGroup } from '../../ui/controls/Chip'
import { IconButton } from '../../ui/controls/IconButton'
import { close } from '../../ui/controls/icons'
import { Dot } from '../../ui/controls/State'
import { ListNotice } from '../../ui/lists/ListNotice'
import type { Viewer } from '../workspace'
import {
  ACTIVITY_PAGE_SIZE,
  type ActivityPage,
  fillStockProductNames,
  followActivity,
  loadActivityPage,
} from './feed'
import { ACTIVITY_FILTERS, type ActivityFilter, ALL, activityEmptyText } from './filters'
import { type ActivityItem, groupActivityByDay } from './items'
import { TARGETS, useMayOpen } from './records'

/**
 * How close to the end counts as there: with 1000 px of content in a window of 300, loading begins
 * at a scroll position of 676, since 1000 - 676 - 300 = 24.
 */
const NEAR_END_PX = 24
const CHIPS = ACTIVITY_FILTERS.map(filter => ({ value: filter, label: filter.label }))

export const TONES = { sale: 'good', create: 'info', update: 'warn', delete: 'bad' } as const

/**
 * An item without a time, or with 0, gets an empty text and not a date of 1970.
 */
export const timeOf = ({ sort_ms }: ActivityItem) => (sort_ms ? formatActivityTime(new Date(sort_ms)) : '')

interface LinesProps {
  viewer: Viewer
  filter: ActivityFilter
  /** The line that has just come. */
  newId?: string
  onOpen: (item: ActivityItem) => void
}

interface ActivityPanelProps extends LinesProps {
  isClosing: boolean
  onFilter: (filter: ActivityFilter) => void
  onClose: () => void
}

/**
 * While closing the panel is still drawn but inert, so that a second press or the Tab key can't
 * reach a line on its way out.
 */
export function ActivityPanel({ isClosing, onFilter, onClose, ...lines }: ActivityPanelProps) {
  return (
    <section className="activity__panel" aria-label="Recent activity" inert={isClosing}>
      <div className="flex items-center justify-between pt-2 pr-2 pl-4">
        <h2 className="text-md font-semibold">Recent activity</h2>
        <IconButton name="Close activity" icon={close} onClick={onClose} />
      </div>
      <div className="activity__filters">
        <ChipGroup label="Filter activity" options={CHIPS} value={lines.filter} onChange={onFilter} />
      </div>
      <Lines key={lines.filter.label} {...lines} />
    </section>
  )
}

function Lines({ viewer, filter, newId, onOpen }: LinesProps) {
  const mayOpen = useMayOpen(viewer)
  // A ref, because the limit is read at the moment of reading and needs no draw of its own. It
  // outlives later readings, so a change in the data reads the longer list again and doesn't cut
  // it back to one page.
  const limit = useRef(ACTIVITY_PAGE_SIZE)
  const [isLoadingMore, setLoadingMore] = useState(false)
  const { data, forms } = useReading<ActivityPage>(filter.label, {
    follow: readAgain => followActivity(readAgain, filter),
    async read(signal) {
      try {
        const page = await loadActivityPage(filter, limit.current)
        return { data: { ...page, items: await fillStockProductNames(page.items) } }
      } catch (error) {
        console.warn('[ActivityBar] Chip feed failed:', error)
        // The failure is handed back as a value, so that `ListNotice` can show it with the other
        // `forms`; the cause itself goes to the console alone.
        return { error: 'The data on this device could not be read.' }
      } finally {
        // An aborted reading leaves the flag alone, as it may by then belong to the reading that
        // took its place.
        if (!signal.aborted) setLoadingMore(false)
      }
    },
  })
  // Loading, failure and an empty list are all told by the notice. Past this point there is at
  // least one item.
  if (!data?.items.length) {
    return <ListNotice {...forms} loadingText="Loading…" empty={{ title: activityEmptyText(filter) }} />
  }
  const { items, has_more } = data

  function loadMore() {
    // Scroll events come in quick succession near the end, and without this check each would ask
    // for another reading.
    if (!has_more || isLoadingMore) return
    // Counted from what is shown, and the list is read again from its start, not appended to:
    // after one full page the next reading asks for two.
    limit.current = items.length + ACTIVITY_PAGE_SIZE
    // Set before the reading is asked for, since it is the end of that reading that clears it.
    setLoadingMore(true)
    forms.onRetry()
  }
  function onScroll({ currentTarget: list }: UIEvent) {
    if (list.scrollHeight - list.scrollTop - list.clientHeight <= NEAR_END_PX) loadMore()
  }
  function hint() {
    if (isLoadingMore) return 'Loading…'
    // The unfiltered list gives `false` at its end, which React draws as nothing, and the empty
    // paragraph shrinks its padding.
    if (filter === ALL) return has_more && 'Scroll for more'
    return has_more ? `Showing ${items.length} · scroll for more` : `Latest ${items.length}`
  }

  return (
    <div className="activity__lines" onScroll={onScroll}>
      {groupActivityByDay(items).map(day => (
        <div key={day.key}>
          <h3 className="activity__day">
            {day.label} <span>{day.items.length}</span>
          </h3>
          {day.items.map(item => (
            <Line key={item.id} item={item} isNew={item.id === newId} onOpen={mayOpen(item) && onOpen} />
          ))}
        </div>
      ))}
      <p className="p-3 text-center text-xs text-muted empty:p-1">{hint()}</p>
    </div>
  )
}

function Line({
  item,
  isNew,
  onOpen,
}: {
  item: ActivityItem
  isNew: boolean
  /**
   * `false` comes from `mayOpen(item) && onOpen` for a record this viewer may not open.
   */
  onOpen: LinesProps['onOpen'] | false
}) {
  const look = { className: 'activity__line', 'data-new': isNew }
  const content = (
    <>
      <Dot tone={TONES[item.type]} />
      <span className="min-w-0 flex-1 wrap-anywhere">{item.message}</span>
      <span className="activity__time">{timeOf(item)}</span>
    </>
  )
  // Drawn as plain text, so that neither the keyboard nor a screen reader meets a button that does
  // nothing.
  if (!onOpen) return <div {...look}>{content}</div>
  return (
    <button type="button" {...look} title={TARGETS[item.entity].label} onClick={() => onOpen(item)}>
      {content}
    </button>
  )
}
