/*
 * Draws the searchable session history, one entry for each person, with the latest session in
 * sight and the earlier ones behind a button. The search filters single sessions first and what is
 * left is then grouped by person, so order and grouping both rest on the history arriving newest
 * first. The connection state is handed down to each session, because an open session proves
 * nobody online once the server cannot be asked.
 */
import { useState } from 'react'
import { Icon } from '../../ui/controls/Icon'
import { down, up } from '../../ui/controls/icons'
import { State } from '../../ui/controls/State'
import { SearchField } from '../../ui/form/SearchField'
import { RenderWindow } from '../../ui/lists/RenderWindow'
import { Avatar, describePresenceDevice, formatPresenceTime, rowsAtOnce, Section } from './parts'
import { groupPresenceHistory, isOnline, type OnlineSession, type PersonHistory } from './sessions'

interface SessionHistoryProps {
  history: OnlineSession[]
  /** Otherwise nobody knows whether those who were online last still are. */
  isConnected: boolean
}

export function SessionHistory({ history, isConnected }: SessionHistoryProps) {
  const [search, setSearch] = useState('')
  // " Till " becomes "till". An empty search keeps the whole history, since every text includes
  // the empty string.
  const wanted = search.trim().toLowerCase()
  // Filtering before grouping means that the entry speaks of the matches alone: someone last on a
  // till and earlier on a phone shows, for "phone", the phone session as latest and a count of 1.
  // Platform and role may be null, hence `text?.`.
  const found = history.filter(({ user_name, device, platform, role }) =>
    [user_name, device, platform, role].some(text => text?.toLowerCase().includes(wanted)),
  )
  // The section's count is that of the whole history, whatever the search. The person's id can
  // serve as key because grouping gives one entry for each id.
  return (
    <Section title="Session history" about="Sign-in and sign-out times" count={history.length}>
      <SearchField
        label="Search session history"
        className="px-4 pb-3"
        placeholder="Search name, device or role"
        value={search}
        onChange={setSearch}
      />
      {found.length === 0 && (
        <p className="px-4 pb-5 text-muted">
          {history.length
            ? 'No sessions match this search.'
            : isConnected
              ? 'Session history appears after someone is online on this branch.'
              : 'The history shows as soon as there is a connection.'}
        </p>
      )}
      <RenderWindow
        items={groupPresenceHistory(found)}
        {...rowsAtOnce(60)}
        resetKey={wanted}
        getKey={person => person.user_id}
        renderItem={person => <Person {...person} isConnected={isConnected} />}
      />
    </Section>
  )
}

/**
 * `latest` is not part of `earlier`, so two earlier sessions make a count of 3. With none there is
 * nothing to unfold and the button is disabled.
 */
function Person({ name, latest, earlier, isConnected }: PersonHistory & { isConnected: boolean }) {
  const [isOpen, setOpen] = useState(false)
  const count = earlier.length + 1
  return (
    <div className="border-t border-line/55">
      <button
        type="button"
        className="flex w-full items-center gap-3 px-4 pt-3 text-left"
        disabled={!earlier.length}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Avatar name={name} />
        <span className="min-w-0 flex-1">
          <span className="ui-row__title">{name}</span>
          <span className="ui-row__note">
            {count} {count === 1 ? 'session' : 'sessions'} · Latest {formatPresenceTime(latest.connected_at)}
          </span>
        </span>
        {earlier.length > 0 && <Icon of={isOpen ? up : down} size={18} className="text-muted" />}
      </button>
      <div className="grid gap-3 pt-2 pr-4 pb-3 pl-16">
        <Session session={latest} isConnected={isConnected} />
        {isOpen && (
          <>
            <h4 className="text-xs font-semibold text-muted">Earlier sessions</h4>
            <RenderWindow
              items={earlier}
              {...rowsAtOnce(40)}
              resetKey="earlier"
              getKey={session => session.session_id}
              renderItem={session => <Session session={session} isConnected={isConnected} />}
            />
          </>
        )}
      </div>
    </div>
  )
}

/**
 * `duplicate` is tested first, so such a session carries that badge in place of Online. An open
 * session without a connection gets no badge at all: neither Online nor Ended is known to be true.
 */
function Session({ session, isConnected }: { session: OnlineSession; isConnected: boolean }) {
  const { connected_at, last_seen_at, disconnected_at, duplicate } = session
  return (
    <div className="flex items-start gap-3 text-sm">
      <div className="min-w-0 flex-1">
        <p className="[overflow-wrap:anywhere]">{describePresenceDevice(session)}</p>
        <p className="text-xs text-muted">
          Signed in {formatPresenceTime(connected_at)}
          <br />
          {disconnected_at
            ? `Signed out ${formatPresenceTime(disconnected_at)}`
            : `Last seen ${formatPresenceTime(last_seen_at)}`}
        </p>
      </div>
      {duplicate ? (
        <State tone="warn">Duplicate</State>
      ) : isOnline(session) ? (
        isConnected && <State tone="good">Online</State>
      ) : (
        <State>Ended</State>
      )}
    </div>
  )
}
