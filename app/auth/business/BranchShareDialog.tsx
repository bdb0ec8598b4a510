/*
 * Lets an owner or admin tick who has access to a branch and invite someone from another business.
 * The list is loaded on mount, and the ticks are kept apart from it as a set of user ids. Loading,
 * inviting and saving share one task, with a second state telling which of them is running, so
 * each button can show its own progress. An invitation takes effect at once and then reloads the
 * list, whereas ticks reach the server when they are saved, which also closes the dialog.
 */
import { type FormEvent, useEffect, useState } from 'react'
import { showToast } from '../../foundation/events'
import { Button } from '../../ui/controls/Button'
import { Select } from '../../ui/controls/Select'
import { LoadingArea } from '../../ui/controls/Spinner'
import { State } from '../../ui/controls/State'
import { Message } from '../../ui/form/Message'
import { SearchField } from '../../ui/form/SearchField'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { businessBranchService } from '../businesses'
import type { Branch, BranchAccessUser } from '../types'
import { accessBadge, describeAccessUser, matchesAccessUser, nameOfAccessUser } from './branchAccess'
import { upsertSharedStaffLocal } from './sharedStaff'

const ROLES = [
  { value: 'staff', label: 'Staff' },
  { value: 'admin', label: 'Admin — can enable push' },
]

/** Who may work in a branch. The ticks are the user's own draft until they are saved. */
export function BranchShareDialog({ branch, onClose }: { branch: Branch; onClose: () => void }) {
  const task = useTask()
  // The task knows merely that something is running; this says what. It starts as loading because
  // that is the first thing the dialog does.
  const [doing, setDoing] = useState<'loading' | 'inviting' | 'saving'>('loading')
  // Null until the first load succeeds, and again after a refused one, which locks the inputs and
  // the save button.
  const [users, setUsers] = useState<BranchAccessUser[] | null>(null)
  const [chosen, setChosen] = useState<ReadonlySet<number>>(new Set())
  const [filter, setFilter] = useState('')
  const [query, setQuery] = useState('')
  const [role, setRole] = useState('staff')
  // Without the list nothing may be saved: whoever is not ticked loses the branch.
  const isLocked = task.isBusy || !users

  // Busy must be checked too, because the step keeps its last value when the task ends. After an
  // invitation, doing is still 'inviting' although nothing runs.
  const isInviting = task.isBusy && doing === 'inviting'
  const isSaving = task.isBusy && doing === 'saving'

  function run(step: typeof doing, work: () => Promise<void>, fallback: string) {
    setDoing(step)
    void task.run(work, fallback)
  }

  // Takes both the list and the ticks from the same reply, so the draft starts out equal to what
  // the server holds.
  async function loadUsers() {
    const reply = await businessBranchService.getBranchAccess(branch.id)
    if (!reply.success) {
      // Dropping the list keeps a draft from being saved against people the server would not
      // confirm.
      setUsers(null)
      throw new Error(reply.message)
    }
    setUsers(reply.users)
    setChosen(new Set(reply.users.filter(user => user.has_access).map(user => user.user_id)))
  }

  // The empty dependency list loads once per mount, so another branch needs a newly mounted
  // dialog. The arrow may return the result of run because that is undefined, which React takes as
  // having no cleanup.
  useEffect(() => run('loading', loadUsers, 'Failed to load users'), [])

  async function invite() {
    const reply = await businessBranchService.inviteBranchAccess(branch.id, query, role)
    if (!reply.success) throw new Error(reply.message)
    // Cleared as soon as the server has accepted, ahead of the steps below, so a failed reload
    // does not leave the same invitation ready to be sent twice.
    setQuery('')
    setRole('staff')
    // Without a user in the reply there is no staff row to store and nobody new to list, so the
    // work ends with a longer toast.
    if (!reply.user) return showToast(`${reply.message}.`, { type: 'success', duration: 9000 })
    // The invitation already stands on the server, so a failed local write is logged and must not
    // make the whole step look failed.
    await upsertSharedStaffLocal({ ...reply.user, branch_id: branch.id }).catch(error =>
      console.warn('The new member shows in the staff list after the next sync:', error),
    )
    const next =
      role === 'admin'
        ? 'They can enable push notifications on this business.'
        : 'Open Staff Management to review their permissions.'
    showToast(`${reply.message}. ${next}`, { type: 'success', duration: 6000 })
    // Awaited inside the same task, so the button stays on "Adding…" until the new member is
    // listed, and a failed reload shows as a fault.
    await loadUsers()
  }

  async function save() {
    // Sends the complete set of ids, not the differences. People hidden by the filter are
    // included, since filtering does not touch the set.
    const reply = await businessBranchService.updateBranchAccess(branch.id, [...chosen])
    if (!reply.success) throw new Error(reply.message)
    showToast(reply.message, { type: 'success' })
    onClose()
  }

  function submit(event: FormEvent) {
    event.preventDefault()
    run('inviting', invite, 'Failed to share with that user')
  }

  // Set.delete returns false when the id was absent, which is the cue to add it. From {3, 5},
  // toggling 5 gives {3} and toggling 8 gives {3, 5, 8}. The copy is needed because React skips a
  // state update that passes the same object.
  function toggle({ user_id }: BranchAccessUser) {
    const next = new Set(chosen)
    if (!next.delete(user_id)) next.add(user_id)
    setChosen(next)
  }

  // The filter narrows what is drawn and leaves the ticks alone. An unloaded list counts as empty
  // here, so the "No users found" line checks users as well.
  const shown = users?.filter(user => matchesAccessUser(user, filter)) ?? []
  return (
    <Dialog
      title="Share branch"
      size="md"
      busy={isInviting || isSaving}
      onClose={onClose}
      footer={
        <>
          <Button variant="quiet" disabled={isInviting || isSaving} onClick={onClose}>
            Cancel
          </Button>
          <Button
            busy={isSaving}
            disabled={isLocked}
            onClick={() => run('saving', save, 'Failed to update sharing')}
          >
            {isSaving ? 'Saving…' : 'Save sharing'}
          </Button>
        </>
      }
    >
      <p className="text-muted [overflow-wrap:anywhere]">
        Share <strong className="text-ink">{branch.branch_name}</strong> with users in this business, or
        invite a Tavro user from another business by their email or username. Choose{' '}
        <strong className="text-ink">Admin</strong> if they should manage this shop and enable push
        notifications.
      </p>
      <Message isFault comesIntoSight onClose={() => task.setFault('')}>
        {task.fault}
      </Message>

      <form className="grid gap-3" onSubmit={submit}>
        <div className="flex items-end gap-2">
          <TextField
            label="Invite from another business"
            className="flex-1"
            placeholder="Email or username"
            autoComplete="off"
            autoCapitalize="none"
            disabled={isLocked}
            value={query}
            onChange={setQuery}
          />
          <Button
            type="submit"
            variant="quiet"
            className="min-h-field"
            busy={isInviting}
            disabled={isLocked || query.trim().length < 3}
          >
            {isInviting ? 'Adding…' : 'Add'}
          </Button>
        </div>
        <Select label="Invite as" options={ROLES} value={role} onChange={setRole} disabled={isLocked} />
      </form>

      <SearchField
        label="People with access"
        hideLabel={false}
        placeholder="Filter by name, email, username…"
        disabled={isLocked}
        value={filter}
        onChange={setFilter}
      />
      {!users && task.isBusy && <LoadingArea label="Loading users…" />}
      {users && shown.length === 0 && <p className="py-4 text-center text-muted">No users found.</p>}
      <ul className="-mx-4">
        {shown.map(user => (
          <li key={user.user_id}>
            <label className="ui-row">
              <input
                type="checkbox"
                className="ui-check"
                checked={chosen.has(user.user_id)}
                disabled={!user.can_toggle || isLocked}
                onChange={() => toggle(user)}
              />
              <span className="min-w-0 flex-1 [overflow-wrap:anywhere]">
                <span className="flex flex-wrap items-center justify-between gap-x-3 gap-y-1">
                  <span className="ui-row__title">{nameOfAccessUser(user)}</span>
                  <State tone={chosen.has(user.user_id) ? 'good' : undefined}>
                    {accessBadge(user, chosen.has(user.user_id))}
                  </State>
                </span>
                <span className="ui-row__note">{describeAccessUser(user)}</span>
                {user.proved_number && <span className="ui-row__note">{user.proved_number}</span>}
              </span>
            </label>
          </li>
        ))}
      </ul>
    </Dialog>
  )
}
