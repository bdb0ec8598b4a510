/*
 * Shows the live sessions of the branch, one row per session, and marks duplicate logins. It only
 * draws what the parent passes in, and words an empty list differently with and without a
 * connection.
 */
import { State } from '../../ui/controls/State'
import { RenderWindow } from '../../ui/lists/RenderWindow'
import { formatPresenceTime, PersonRow, rowsAtOnce, Section } from './parts'
import type { OnlineSession } from './sessions'

/**
 * Without a connection the count is null and not 0, because an empty `live` then means unknown,
 * not nobody. Rows are keyed by session, so a person with two sessions gets two rows.
 */
export function OnlineNow({ live, isConnected }: { live: OnlineSession[]; isConnected: boolean }) {
  return (
    <Section
      title="Online now"
      about="Active sessions on this branch"
      count={isConnected ? live.length : null}
    >
      {live.length === 0 && (
        <p className="px-4 pt-2 pb-5 text-muted">
          {isConnected
            ? 'Nobody is online on this branch right now.'
            : 'This device has no connection to the server, so it cannot tell who is online.'}
        </p>
      )}
      <RenderWindow
        items={live}
        {...rowsAtOnce(50)}
        resetKey="live"
        getKey={session => session.session_id}
        renderItem={session => (
          <PersonRow
            session={session}
            badges={
              session.duplicate ? (
                <State tone="warn">Duplicate login</State>
              ) : (
                <State tone="good">Online</State>
              )
            }
            time={`Connected ${formatPresenceTime(session.connected_at)}`}
          />
        )}
      />
    </Section>
  )
}
