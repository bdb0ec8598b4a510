/*
 * Shows the latest activity in one line and opens the panel with the older ones beneath it.
 * `useHeadline` supplies the line, the unread number and a count of arrivals. A pressed item comes
 * back from the panel to `openRecord`, which closes the panel and leads to a page or to a dialog.
 * Delayed copies of two values time the closing of the panel and the mark on a new line.
 */
import './activity.css'
import { useEffect, useReducer, useRef, useState } from 'react'
import { Icon } from '../../ui/controls/Icon'
import { down, up } from '../../ui/controls/icons'
import { Dot } from '../../ui/controls/State'
import { useDebounced } from '../../ui/form/useDebounced'
import { usePopupLayer } from '../../ui/layers/usePopupLayer'
import type { Viewer } from '../workspace'
import { ActivityPanel, TONES, timeOf } from './ActivityPanel'
import { ALL } from './filters'
import type { ActivityItem } from './items'
import { openPageOf, RecordDialog, TARGETS } from './records'
import { useHeadline } from './useHeadline'

const CLOSING_MS = 200
const NEW_FOR_MS = 1_200
const TICK_MS = 30_000

/** The products need the room. */
const PAGES_WITHOUT = ['productsView', 'addProduct', 'editProduct']

/**
 * The pages without the bar are without it for owners and admins too. Elsewhere those need no
 * permission, and others need 'activity_center'.
 */
export const showsActivity = (viewer: Viewer, page: string) =>
  !PAGES_WITHOUT.includes(page) &&
  (viewer.isPlatformOwner || viewer.isOwnerOrAdmin || viewer.hasPermission('activity_center', 'view'))

/** What has just happened in the branch, in one line; pressed, all that came before it. */
export function ActivityBar({ viewer }: { viewer: Viewer }) {
  const { open: isOpen, onOpenChange: setOpen } = usePopupLayer()
  // Follows `isOpen` 200 ms late, so that a closed panel stays drawn, inert, for that long and its
  // closing can be seen.
  const wasOpen = useDebounced(isOpen, CLOSING_MS)
  const { isLoaded, head, unread, arrivals } = useHeadline(isOpen)
  // The two differ for 1.2 s after an arrival: when the count goes from 4 to 5, the delayed copy
  // still says 4, and the line is marked until it catches up.
  const isNew = useDebounced(arrivals, NEW_FOR_MS) !== arrivals
  // Kept here and not in the panel, which is taken down on closing, so that the chosen filter is
  // still there at the next opening.
  const [filter, setFilter] = useState(ALL)
  const [opened, setOpened] = useState<ActivityItem | null>(null)
  const whole = useRef<HTMLDivElement>(null)
  const bar = useRef<HTMLButtonElement>(null)
  useClockTick()

  useEffect(() => {
    if (!isOpen) return
    const isInside = (node: unknown) => node instanceof Node && whole.current?.contains(node)
    const closeOutside = ({ target }: Event) => isInside(target) || setOpen(false)
    document.addEventListener('pointerdown', closeOutside)
    return () => {
      document.removeEventListener('pointerdown', closeOutside)
      // Runs on closing. Focus inside the panel would be lost with it and so goes to the bar;
      // focus elsewhere on the page is left alone.
      if (isInside(document.activeElement)) bar.current?.focus()
    }
  }, [isOpen, setOpen])

  function openRecord(item: ActivityItem) {
    const { page } = TARGETS[item.entity]
    // The line goes with the panel, and a dialog gives the focus back to where it found it.
    bar.current?.focus()
    setOpen(false)
    // An entity without a page of its own is shown in the dialog. Setting `opened` also takes the
    // panel away at once, without the 200 ms of closing.
    if (page) openPageOf(item, page)
    else setOpened(item)
  }

  // "No recent activity" has to wait for `isLoaded`, otherwise a branch still being read would
  // look like an empty one.
  const message = head?.message ?? (isLoaded ? 'No recent activity' : 'Loading activity…')
  return (
    <div ref={whole} className="activity">
      <button
        ref={bar}
        type="button"
        className="activity__bar"
        aria-label={unread ? `View activity, ${unread} new` : 'View activity'}
        aria-description={message}
        aria-expanded={isOpen}
        data-new={isNew}
        onClick={() => setOpen(!isOpen)}
      >
        {unread ? (
          <span key={unread} className="activity__unread" data-text={unread} />
        ) : (
          <Dot tone={head && TONES[head.type]} />
        )}
        <span className="min-w-0 flex-1 truncate" data-text={message} />
        {head && <span className="activity__time" data-text={timeOf(head)} />}
        <Icon of={isOpen ? up : down} size={14} className="text-muted" />
      </button>
      {(isOpen || (wasOpen && !opened)) && (
        <ActivityPanel
          viewer={viewer}
          filter={filter}
          newId={isNew ? head?.id : undefined}
          isClosing={!isOpen}
          onFilter={setFilter}
          onOpen={openRecord}
          onClose={() => setOpen(false)}
        />
      )}
      {opened && <RecordDialog key={opened.id} item={opened} onClose={() => setOpened(null)} />}
    </div>
  )
}

/** Draws again now and then, so that "Just now" grows older. */
function useClockTick(): void {
  // The number itself is not used: a changed state is what makes the bar draw, and with it the
  // times it shows.
  const [, draw] = useReducer((ticks: number) => ticks + 1, 0)
  useEffect(() => {
    // Nothing is drawn while the tab is hidden. The same function hears the tab come back, which
    // makes up for the ticks passed over without waiting up to 30 s.
    const tick = () => document.hidden || draw()
    const timer = setInterval(tick, TICK_MS)
    document.addEventListener('visibilitychange', tick)
    return () => {
      clearInterval(timer)
      document.removeEventListener('visibilitychange', tick)
    }
  }, [])
}
