/*
 * Turns arrivals from the presence subscription into a button that goes away by itself. A batch is
 * cut to size and put in state, which starts a timer that empties it again; rendering groups the
 * batch by person. The outer element with the status role stays even when empty, so that a screen
 * reader notices text put into it.
 */
import './status.css'
import { useEffect, useState } from 'react'
import { subscribePresenceArrivals } from '../../auth/presence/onlinePresence'
import { groupPresenceHistory, type OnlineSession } from '../../auth/presence/sessions'
import { Dot } from '../../ui/controls/State'

const SHOWN_MS = 6_000
/**
 * Cut before grouping, so with two names shown the last line says at most "+6 more online".
 */
const MOST_ARRIVALS = 8
const MOST_NAMES = 2

/** Says for a moment who has come online at the branch; a tap shows all of them. */
export function ArrivalNotice({ onOpen }: { onOpen: () => void }) {
  const [arrivals, setArrivals] = useState<OnlineSession[]>([])
  useEffect(() => subscribePresenceArrivals(come => setArrivals(come.slice(0, MOST_ARRIVALS))), [])
  useEffect(() => {
    // Without this check the timer would set a new empty array every six seconds, and each would
    // start the effect again.
    if (arrivals.length === 0) return
    const timer = setTimeout(() => setArrivals([]), SHOWN_MS)
    // A new batch replaces the old one and clears its timer, so it gets the full six seconds.
    return () => clearTimeout(timer)
  }, [arrivals])

  const people = groupPresenceHistory(arrivals)
  return (
    <div className="arrival-notice" role="status">
      {people.length > 0 && (
        <button
          type="button"
          onClick={() => {
            setArrivals([])
            onOpen()
          }}
        >
          <span className="arrival-notice__title">
            <Dot tone="good" /> Online activity <span aria-hidden="true">›</span>
          </span>
          {people.slice(0, MOST_NAMES).map(({ latest, earlier }) => (
            <span key={latest.user_id} className="arrival-notice__person">
              <b>{latest.user_name || 'User'}</b>
              <span>{labelOf([latest, ...earlier])}</span>
            </span>
          ))}
          {people.length > MOST_NAMES && <span>{`+${people.length - MOST_NAMES} more online`}</span>}
          <span className="sr-only">Open online sessions</span>
        </button>
      )}
    </div>
  )
}

/**
 * Two sessions without the `duplicate` flag still read "online". With a flag among them, three
 * read "3 sessions", and a single one reads "multiple devices".
 */
function labelOf(sessions: OnlineSession[]): string {
  if (!sessions.some(({ duplicate }) => duplicate)) return 'online'
  return sessions.length > 1 ? `${sessions.length} sessions` : 'multiple devices'
}
