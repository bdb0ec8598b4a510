/*
 * Shows sign-ups as cards, asking for three at a time, with a button to mark one as read and one
 * to load more. The cards on screen are the earlier ones kept in place plus the page useConsole
 * holds now, less those marked as read here. Loading more moves the shown cards into place
 * together with the next cursor, which changes the request. Returning to the browser tab goes back
 * to the first page.
 */
import { useEffect, useState } from 'react'
import type { Registration } from '../../../common/console/people'
import { formatApiDateDotTime } from '../../../common/time/dateDisplay'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { check } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { Note } from './parts'
import { askServer, useConsole, withQuery } from './requests'

const PATH = '/api/v1/platform-subscriptions/registrations'

interface Place {
  /**
   * Absent for the first page, otherwise the next_before_id that the page before it gave.
   */
  beforeId?: number
  /** What the pages before this one gave. */
  earlier: Registration[]
}

/**
 * Uses || and not ??, so an empty name also falls through to the username and then to the email.
 */
const nameOf = (one: Registration) => one.full_name || one.username || one.email

/** On the platform owner's home page: who has signed up, and how to reach him. */
export function NewRegistrationsFeed() {
  // The cursor and the earlier cards share one state so that they change in one step. Set apart, a
  // render between them could show the current page twice or not at all.
  const [place, setPlace] = useState<Place>({ earlier: [] })
  // Hides a marked card without asking for the list again, also when it already sits among the
  // earlier ones.
  const [readIds, setReadIds] = useState<number[]>([])
  // Tells which card says that it is saving, since the busy flag is shared and disables the button
  // on all cards.
  const [markedId, setMarkedId] = useState<number>()
  const marking = useTask()
  const page = useConsole<{ registrations: Registration[]; next_before_id: number | null }>(
    withQuery(PATH, { limit: 3, before_id: place.beforeId }),
    {
      failure: ({ failure }) =>
        failure === 'session'
          ? 'Please sign in again to view registrations.'
          : 'Could not load registrations. Please retry.',
    },
  )
  const shown = [...place.earlier, ...(page.data?.registrations ?? [])].filter(
    one => !readIds.includes(one.id),
  )
  // When the current page has no data, its own cursor stands in, so the button stays and can
  // retry: if the page before id 40 fails, nextId is 40 and a click reloads it. A null from the
  // server ends the list.
  const nextId = page.data ? page.data.next_before_id : place.beforeId
  const error = marking.fault || page.error

  // Without a dependency list the listener is replaced after each render, so it sees the current
  // place and page. With an empty list it would keep the first render's place, which has no
  // cursor.
  useEffect(() => {
    function beginAnew() {
      // The event fires on hiding as well as on showing, and just the return matters.
      if (document.hidden) return
      // Dropping the cursor changes the request by itself. On the first page the request would
      // stay the same, so it has to be reloaded outright.
      if (place.beforeId) setPlace({ earlier: [] })
      else page.reload()
    }
    document.addEventListener('visibilitychange', beginAnew)
    return () => document.removeEventListener('visibilitychange', beginAnew)
  })

  const markRead = (id: number) =>
    marking.run(async () => {
      setMarkedId(id)
      await askServer(`${PATH}/${id}/read`, { method: 'POST' }, ({ failure }) =>
        failure === 'session' ? 'Please sign in again.' : 'Could not mark as read. Please try again.',
      )
      // Reached when the server call did not throw, so a card whose marking failed stays on
      // screen.
      setReadIds(former => [...former, id])
    })

  // A next page keeps the section alive: with all three cards marked as read, the button for more
  // must still be reachable.
  if (shown.length === 0 && !error && !nextId) return null
  return (
    <section aria-labelledby="new-registrations" className="mb-6 grid grid-cols-1 gap-3">
      <h2 id="new-registrations" className="font-semibold">
        New registrations
      </h2>
      <Message isFault>{error}</Message>
      <ul className="grid grid-cols-1 gap-3 empty:hidden wide:grid-cols-3">
        {shown.map(one => (
          <li
            key={one.id}
            className="ui-card grid grid-cols-1 content-start gap-1 text-sm [overflow-wrap:anywhere]"
          >
            <div className="mb-1 flex items-start justify-between gap-3">
              <div>
                <strong className="font-semibold">{nameOf(one)}</strong>
                <Note>{formatApiDateDotTime(one.created_at)}</Note>
              </div>
              <Button
                variant="quiet"
                size="sm"
                className="shrink-0"
                aria-label={`Mark ${nameOf(one)} as read`}
                disabled={marking.isBusy}
                onClick={() => markRead(one.id)}
              >
                <Icon of={check} size={14} /> {marking.isBusy && markedId === one.id ? 'Saving…' : 'Read'}
              </Button>
            </div>
            {one.businesses.map(business => (
              <div key={business.id}>
                <strong className="font-semibold">{business.business_name}</strong>
                <Contact label="Business" phone={business.phone} />
              </div>
            ))}
            <Note>{one.businesses.length === 0 && 'Awaiting business setup'}</Note>
            <Contact label="User" phone={one.phone} />
            <a className="w-fit text-accent-ink underline" href={`mailto:${one.email}`}>
              {one.email}
            </a>
          </li>
        ))}
      </ul>
      {nextId && (
        <Button
          variant="quiet"
          className="w-fit"
          disabled={page.isLoading}
          onClick={page.data ? () => setPlace({ beforeId: nextId, earlier: shown }) : page.reload}
        >
          Load more
        </Button>
      )}
    </section>
  )
}

/**
 * A phone without a single digit counts as not provided. The link keeps digits and plus signs
 * alone, so "+94 77-123" dials +9477123, while the text shown is merely trimmed.
 */
function Contact({ label, phone }: { label: string; phone: string | null }) {
  return (
    <p>
      <span className="text-muted">{label}</span>{' '}
      {phone && /\d/.test(phone) ? (
        <a className="text-accent-ink underline" href={`tel:${phone.replace(/[^\d+]/g, '')}`}>
          {phone.trim()}
        </a>
      ) : (
        <strong className="font-semibold">Not provided</strong>
      )}
    </p>
  )
}
