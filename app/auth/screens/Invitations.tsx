/*
 * Lists the open invitations as cards and sends the answer to each one to the server. With
 * `onAccepted` given, accepting hands control to the parent; without it, the branch list is
 * refreshed, the app is told and a toast explains where the new branch is. Names written by others
 * pass through `Quoted` before they are shown.
 */
import { Refusal } from '../../../common/refusal'
import { callServer } from '../../foundation/api'
import { emitAppEvent, showToast } from '../../foundation/events'
import { useServer } from '../../foundation/reading/useServer'
import { Button } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { refreshList } from '../businessList'

const PATH = '/api/v1/auth/invitations'

interface Invitation {
  branch_id: number
  branch_name: string
  business_name: string
  role: 'admin' | 'staff'
  invited_by: string
}

interface InvitationsProps {
  /** For somebody without a shop, who may be waiting for one. */
  onAccepted?: () => void
}

/** Other shops that would share a branch. Nothing of theirs counts before this person has agreed. */
export function Invitations({ onAccepted }: InvitationsProps) {
  // Polls every 15 seconds only for somebody who waits with `onAccepted`; otherwise this is
  // undefined and no interval is asked for.
  const everyMs = onAccepted && 15_000
  const { data, reload } = useServer<{ invitations: Invitation[] }>(PATH, { everyMs })
  // One task serves all the cards, so an answer under way locks the buttons of each, and a fault
  // appears in each.
  const task = useTask()

  const answer = ({ branch_id, business_name }: Invitation, accept: boolean) =>
    task.run(async () => {
      const reply = await callServer(`${PATH}/${branch_id}`, { body: { accept } })
      if (!reply.ok) throw new Refusal(reply.message)
      // Leaves before the reload below, as the parent takes over from here.
      if (accept && onAccepted) return onAccepted()
      if (accept) {
        // The invitation is already accepted at this point, so a list that fails to refresh is
        // only logged and must not look like a failed answer.
        await refreshList().catch(error => console.warn('The new branch is not listed yet:', error))
        emitAppEvent('userBranchChanged')
        showToast(`You now work in ${business_name} too. Change the branch to go there.`, { type: 'success' })
      }
      reload()
    }, 'Your answer could not be sent')

  return data?.invitations.map(invitation => (
    <Card key={invitation.branch_id} className="mb-space">
      <div className="grid gap-3">
        <div className="flex flex-wrap items-center justify-end gap-x-4 gap-y-3">
          <p className="min-w-60 flex-1 text-sm text-muted [overflow-wrap:anywhere]">
            <Quoted>{invitation.invited_by}</Quoted> of <Quoted>{invitation.business_name}</Quoted> asks you
            to {invitation.role === 'admin' ? 'manage' : 'help in'} the branch{' '}
            <Quoted>{invitation.branch_name}</Quoted>. Accept only if you know them.
          </p>
          <div className="flex gap-2">
            <Button variant="quiet" disabled={task.isBusy} onClick={() => answer(invitation, false)}>
              Decline
            </Button>
            <Button variant="quiet" disabled={task.isBusy} onClick={() => answer(invitation, true)}>
              Accept
            </Button>
          </div>
        </div>
        <Message isFault>{task.fault}</Message>
      </div>
    </Card>
  ))
}

const LONGEST_NAME = 40

/** What strangers call themselves shall not pass for words of ours. */
function Quoted({ children: name }: { children: string }) {
  // The `bdi` element keeps a name written from right to left from reordering the words around it.
  // A name of exactly 40 stays whole; one of 41 loses its last character to the ellipsis.
  return <bdi>“{name.length > LONGEST_NAME ? `${name.slice(0, LONGEST_NAME)}…` : name}”</bdi>
}
