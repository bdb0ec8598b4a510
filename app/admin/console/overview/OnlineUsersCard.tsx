/*
 * Lists the platform's users with their sessions, and lets the reader search, filter by status and
 * load more. The parent makes the reading, and this card keeps only the view: the search text, the
 * status and how many users are shown. Users pass through the status test and the search, are cut
 * to the shown number, and are drawn by OnlineUserEntry, which draws a SessionLine for each
 * session. The counts at the top come from the whole reading and ignore the filters.
 */
import { useState } from 'react'
import type {
  OnlineSessionRecord,
  OnlineUserRecord,
  PlatformPresence,
} from '../../../../common/console/people'
import { counted } from '../../../../common/text/counted'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { warning } from '../../../ui/controls/icons'
import { Select } from '../../../ui/controls/Select'
import { Dot, State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { SearchField } from '../../../ui/form/SearchField'
import { dotted, formatAgo } from '../format'
import { Head, Note, RefreshButton } from '../parts'
import { nameOf } from '../queues/queues'
import type { ConsoleReading } from '../requests'
import { isDuplicate, matches, sumUsers } from './figures'

const STEP = 12
/**
 * Each entry serves both as an option of the select and as the test that the list applies, so a
 * new status needs only a new entry here.
 */
const STATUSES = [
  { value: 'all', label: 'All users', keeps: () => true },
  { value: 'online', label: 'Online', keeps: (user: OnlineUserRecord) => user.is_online },
  { value: 'offline', label: 'Offline', keeps: (user: OnlineUserRecord) => !user.is_online },
  { value: 'duplicates', label: 'Multiple devices', keeps: isDuplicate },
]

export function OnlineUsersCard({ reading }: { reading: ConsoleReading<PlatformPresence> }) {
  const { data, error, isLoading, updatedAt, reload } = reading
  // Kept in one object so that a new search or status can set shown back to one step in the same
  // update. Otherwise a narrowed list would keep the length reached before.
  const [view, setView] = useState({ search: '', status: 'all', shown: STEP })
  const users = data?.users ?? []
  // The empty object lets the defaults of 0 apply before there is data.
  const { online = 0, sessions = 0, duplicates = 0 } = data ? sumUsers(data) : {}
  const status = STATUSES.find(one => one.value === view.status)
  // A user has to pass both tests. A status without an entry in STATUSES would keep nobody, since
  // the optional call gives undefined.
  const kept = users.filter(
    user =>
      status?.keeps(user) &&
      matches(view.search, user.full_name, user.username, user.business_name, user.branch_name, user.user_id),
  )

  // With 30 matches the list shows 12 and the button offers 18 more. One click gives 24 with 6
  // left, and the next raises the limit to 36, which shows the rest and removes the button. The
  // two empty notes differ: one means that the server listed nobody, the other that the filters
  // removed everyone.
  return (
    <>
      <Head
        title="Online Users"
        lead={<Dot tone="good" />}
        end={
          <>
            {duplicates > 0 && <Warning text={counted(duplicates, 'duplicate')} />}
            <Note>{`${counted(sessions, 'session')} · ${users.length} listed`}</Note>
            <RefreshButton onClick={reload} />
          </>
        }
      >
        <State tone="good">{online}</State>
      </Head>
      <Message isFault>{error}</Message>
      <Note>
        {isLoading
          ? 'Loading…'
          : !error &&
            users.length === 0 &&
            'No staff matched this view (try widening recent activity in the API).'}
      </Note>
      <div className="flex flex-wrap gap-2">
        <SearchField
          label="Search users and businesses"
          placeholder="Search users, businesses or branches…"
          className="min-w-56 flex-1"
          value={view.search}
          onChange={search => setView({ ...view, search, shown: STEP })}
        />
        <Select
          label="Session status"
          hideLabel
          className="w-44 max-sm:w-full"
          options={STATUSES}
          value={view.status}
          onChange={status => setView({ ...view, status, shown: STEP })}
        />
      </div>
      <Note>{users.length > 0 && kept.length === 0 && 'No users match these filters.'}</Note>
      <ul className="divide-y divide-line empty:hidden">
        {kept.slice(0, view.shown).map(user => (
          <OnlineUserEntry key={user.user_id} user={user} />
        ))}
      </ul>
      {kept.length > view.shown && (
        <Button variant="quiet" onClick={() => setView({ ...view, shown: view.shown + STEP })}>
          {`Load more users (${kept.length - view.shown})`}
        </Button>
      )}
      <Note>{updatedAt && `updated ${formatAgo(updatedAt)}`}</Note>
    </>
  )
}

const Warning = ({ text, title }: { text: string; title?: string }) => (
  <State tone="warn">
    <span title={title} className="flex items-center gap-1">
      <Icon of={warning} size={14} /> {text}
    </span>
  </State>
)

/**
 * Sessions are numbered from 1 by their place in the list, so a number can change between
 * readings. The key is the session id, which keeps each line tied to its session. Last seen is
 * shown only for a user who is offline.
 */
function OnlineUserEntry({ user }: { user: OnlineUserRecord }) {
  return (
    <li className="grid grid-cols-1 gap-1 py-3 [overflow-wrap:anywhere]">
      <p className="flex flex-wrap items-center gap-2">
        <strong className="font-semibold">{nameOf(user)}</strong>
        <State tone={user.is_online ? 'good' : undefined}>{user.is_online ? 'Online' : 'Offline'}</State>
        {isDuplicate(user) && (
          <Warning
            text={`${user.session_count} devices`}
            title="Same account on multiple devices — each row below is one device/session"
          />
        )}
      </p>
      <Note>
        {dotted(
          `@${user.username}`,
          `ID ${user.user_id}`,
          user.business_name || 'Unknown business',
          user.branch_name || 'Unknown branch',
          user.role,
        )}
      </Note>
      <Note>{!user.is_online && `Last seen ${formatAgo(user.last_seen_at) || 'unknown'}`}</Note>
      {user.sessions.map((session, index) => (
        <SessionLine
          key={session.session_id}
          session={session}
          number={index + 1}
          isOnline={user.is_online}
        />
      ))}
    </li>
  )
}

function SessionLine({
  session,
  number,
  isOnline,
}: {
  session: OnlineSessionRecord
  number: number
  isOnline: boolean
}) {
  // The heartbeat has two readings: for a user who is online it tells the latest activity, and for
  // one who is offline when the device was last seen. If it equals the connection time, the active
  // part is left out because it would repeat the since part.
  const { device, platform, connected_at, heartbeat_at, outbox_pending, outbox_error } = session
  const times = isOnline
    ? dotted(
        `since ${formatAgo(connected_at)}`,
        heartbeat_at !== connected_at && `active ${formatAgo(heartbeat_at)}`,
      )
    : `last seen ${formatAgo(heartbeat_at)}`
  // Counts of zero become false and are filtered out before joining. With 2 pending and 1 failed
  // the text is "2 pending, 1 failed"; with none it is empty, and the outbox part is not drawn.
  const waiting = [
    outbox_pending > 0 && `${outbox_pending} pending`,
    outbox_error > 0 && `${outbox_error} failed`,
  ]
    .filter(Boolean)
    .join(', ')
  // The platform is added only where it differs from the device, so the same word does not appear
  // twice.
  return (
    <p className="text-xs text-muted">
      <span title="Session on this device" className="mr-1">
        <State>{number}</State>
      </span>{' '}
      <span title={platform || device}>
        {dotted(device || 'Unknown device', platform !== device && platform)}
      </span>{' '}
      · {dotted(session.ip, times)}{' '}
      {waiting && (
        <span title="IndexedDB outbox — not yet synced to server" className="text-warn">
          · outbox {waiting}
        </span>
      )}
    </p>
  )
}
