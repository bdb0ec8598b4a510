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
}

interface InvitationsProps {
  /** For somebody without a shop, who may be waiting for one. */
  onAccepted?: () => void
}

/** Other shops that would share a branch. Nothing of theirs counts before this person has agreed. */
export function Invitations({ onAccepted }: InvitationsProps) {
  const everyMs = onAccepted && 15_000
  const { data, reload } = useServer<{ invitations: Invitation[] }>(PATH, { everyMs })
  const task = useTask()

  const answer = ({ branch_id, business_name }: Invitation, accept: boolean) =>
    task.run(async () => {
      const reply = await callServer(`${PATH}/${branch_id}`, { body: { accept } })
      if (!reply.ok) throw new Refusal(reply.message)
      if (accept && onAccepted) return onAccepted()
      if (accept) {
        await refreshList().catch(error => console.warn('The new branch is not listed yet:', error))
        emitAppEvent('userBranchChanged')
        showToast(`You now work in ${business_name} too. Change the branch to go there.`, { type: 'success' })
      }
      reload()
    }, 'Your answer could not be sent')

  return data?.invitations.map(invitation => (
    <Card key={invitation.branch_id} className="mb-space">
      <p className="[overflow-wrap:anywhere]">
        <strong>{invitation.business_name}</strong> invites you to{' '}
        {invitation.role === 'admin' ? 'manage' : 'help in'} its branch {invitation.branch_name}. Accept only
        if you know this shop.
      </p>
      <Message isFault>{task.fault}</Message>
      <div className="mt-3 flex justify-end gap-2">
        <Button variant="quiet" disabled={task.isBusy} onClick={() => answer(invitation, false)}>
          Decline
        </Button>
        <Button variant="quiet" busy={task.isBusy} onClick={() => answer(invitation, true)}>
          Accept
        </Button>
      </div>
    </Card>
  ))
}
