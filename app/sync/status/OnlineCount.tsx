/*
 * Shows a button with the number of other people online, and a sheet that lists their sessions.
 * Both come from the `live` sessions of the presence store, so they change while the sheet is
 * open. The person's own sessions are left out by user id, on whichever device they run.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { onlinePresenceStore } from '../../auth/presence/onlinePresence'
import { describePresenceDevice } from '../../auth/presence/parts'
import { countOtherOnlineUsers } from '../../auth/presence/sessions'
import type { SessionUser } from '../../auth/types'
import { Icon } from '../../ui/controls/Icon'
import { users } from '../../ui/controls/icons'
import { State } from '../../ui/controls/State'
import { Sheet } from '../../ui/layers/Sheet'
import { ListRow } from '../../ui/lists/List'

/** How many other people work at the branch right now, and who. */
export function OnlineCount({ user }: { user: SessionUser }) {
  const { live } = useStore(onlinePresenceStore)
  const [isOpen, setOpen] = useState(false)
  // The number is of people, but the sheet has a row for each session: somebody with two sessions
  // has two rows. From 100 on the button reads "99+", while its title and the sheet keep the exact
  // number.
  const others = countOtherOnlineUsers(live, user.id)
  // This return has to stay below the hooks, which React needs in the same order at each
  // rendering. It takes away the sheet together with the button.
  if (others === 0) return null
  return (
    <>
      <button
        type="button"
        className="sync-people"
        title={`${others} other account${others === 1 ? '' : 's'} online — click for user & device`}
        aria-label={`${others} other online — show devices`}
        onClick={() => setOpen(true)}
      >
        <Icon of={users} size={16} />
        {others > 99 ? '99+' : others}
      </button>
      <Sheet open={isOpen} title={`Connected (${others})`} onClose={() => setOpen(false)}>
        <div className="ui-list">
          {live
            .filter(({ user_id }) => user_id !== user.id)
            .map(session => (
              <ListRow
                key={session.session_id}
                title={session.user_name || `User ${session.user_id}`}
                note={describePresenceDevice({ ...session, device: session.device || 'Unknown device' })}
                end={
                  session.duplicate ? <State tone="warn">dup</State> : <State tone="good">user online</State>
                }
              />
            ))}
        </div>
      </Sheet>
    </>
  )
}
