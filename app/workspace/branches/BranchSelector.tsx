/*
 * Shows the current branch in a menu trigger and lists the others by business. `useBranches`
 * supplies the list, `groupBranches` arranges it, and `useBranchStats` adds figures while the menu
 * is open. Choosing another branch goes through `leaveWork` to `switchTo`, which has `authService`
 * make the change and then tells the application by an event. While that runs, `next` holds the
 * target, a busy dialog covers the work and the rows are disabled.
 */
import './branches.css'
import { Menu } from '@base-ui/react/menu'
import { useState } from 'react'
import { authService } from '../../auth/authService'
import { SessionEndedError } from '../../auth/heldSession'
import type { Branch, SessionUser } from '../../auth/types'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { emitAppEvent } from '../../foundation/events'
import { Icon } from '../../ui/controls/Icon'
import { down, eye } from '../../ui/controls/icons'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { Dialog } from '../../ui/layers/Dialog'
import { leaveWork } from '../../ui/layers/unsavedWork'
import { usePopupLayer } from '../../ui/layers/usePopupLayer'
import { PageIcon } from '../../ui/page/icons/PageIcon'
import { maySeeSales } from '../maySeeSales'
import type { Viewer } from '../workspace'
import { BranchRow } from './BranchRow'
import { groupBranches } from './groupBranches'
import { useBranches } from './useBranches'
import { useBranchStats } from './useBranchStats'

/** Names the branch where somebody works, and leads to the others. */
export function BranchSelector({ user, viewer }: { user: SessionUser; viewer: Viewer }) {
  const { businesses, branches, isLoading } = useBranches(user)
  const { open, onOpenChange } = usePopupLayer()
  const [showsAll, setShowsAll] = useState(false)
  // The target of a running switch, or null when there is none. `isSwitching` follows from it, so
  // the two cannot disagree.
  const [next, setNext] = useState<Branch | null>(null)
  const isSwitching = next !== null

  const sees = maySeeSales(viewer)
  const { isPlatformOwner } = viewer
  // A platform owner gets the wide list in any case, others only if they may see sales and have
  // more than one branch to compare.
  const isWide = isPlatformOwner || (sees && branches.length > 1)
  // Closing the menu makes the first argument false, which withdraws both addresses from
  // `useServer`.
  const stats = useBranchStats(open && isWide, { sees, isPlatformOwner })

  const current = branches.find(branch => branch.id === user.branch_id)
  // Until the current branch is found in the list, the business recorded with the user names the
  // trigger.
  const business = businesses.find(({ id }) => id === (current?.business_id ?? user.business_id))
  // A platform owner first sees only the branches of the present business, and `isCut` then brings
  // the button that shows the rest. For anyone else null leaves the list whole.
  const { groups, isCut } = groupBranches(
    businesses,
    branches,
    isPlatformOwner && !showsAll ? user.business_id : null,
  )

  // Opening and closing both reset the list to the short form, so 'Show all businesses' lasts for
  // one opening only.
  function toggle(isOpen: boolean) {
    setShowsAll(false)
    onOpenChange(isOpen)
  }

  // Sets `next` before the request, so the dialog is up and the rows are disabled while the server
  // answers. Errors end here and are not thrown on, which lets the caller drop the promise.
  async function switchTo(branch: Branch) {
    setNext(branch)
    try {
      await authService.switchBranch(branch.id, branch.business_id)
      // Sent only after the switch has succeeded; a failed one jumps to the catch and nobody hears
      // of a change. The user is read after the wait, not taken from the props of this render.
      emitAppEvent('userBranchChanged', { branchId: branch.id, user: authService.user })
    } catch (error) {
      console.error('Error switching branch:', error)
      const hasEnded = error instanceof SessionEndedError
      const message = hasEnded ? 'Your session has ended. Please sign in again.' : errorMessage(error)
      // A message that mentions 'offline' or 'sync', in any case of letters, is only logged. The
      // others open a notice that is not awaited, so the busy dialog closes without waiting for an
      // answer to it.
      if (!/offline|sync/i.test(message)) void confirmDialog({ title: message, cancel: null })
    } finally {
      // Runs after success and failure alike; otherwise the busy dialog, whose `onClose` does
      // nothing, would stay.
      setNext(null)
    }
  }

  return (
    <Menu.Root open={open} onOpenChange={toggle} modal={false}>
      {/* A bill begun meanwhile would stay behind in the former branch. */}
      <Dialog
        alert
        busy
        size="sm"
        open={isSwitching}
        title={`Switching to ${next?.branch_name ?? 'the branch'}…`}
        onClose={() => {}}
      >
        This takes a moment.
      </Dialog>
      <Menu.Trigger className="workspace-header__branch" data-page-heading aria-busy={isSwitching}>
        <PageIcon name="shopfront" size={18} />
        <b>{current?.branch_name ?? user.branch_name ?? 'Branch'}</b>
        <span>{business?.business_name}</span>
        <Icon of={down} size={14} />
      </Menu.Trigger>
      <Menu.Portal>
        <Menu.Positioner className="branches-place" sideOffset={8} collisionPadding={12}>
          <Menu.Popup className="ui-popup branches" data-wide={isWide} aria-label="Branches">
            {isLoading && <p className="ui-popup__note">Loading...</p>}
            {!isLoading && !branches.length && (
              // Nothing is known yet, and nobody can go where nothing is known.
              <Menu.Item className="ui-option" disabled>
                <PageIcon name="dashboard" size={20} /> Main Branch MB001
              </Menu.Item>
            )}
            {groups.map(group => (
              <Menu.Group key={group.id}>
                {group.name && (
                  <Menu.GroupLabel className="branches__business">
                    <PageIcon name="business_branch" size={18} />
                    {group.name}
                  </Menu.GroupLabel>
                )}
                {isCut && (
                  <Menu.Item
                    className="ui-option branches__all"
                    closeOnClick={false}
                    aria-label="Show all businesses"
                    title="Show all businesses"
                    onClick={() => setShowsAll(true)}
                  >
                    <Icon of={eye} />
                  </Menu.Item>
                )}
                {group.branches.map(branch => (
                  <BranchRow
                    key={branch.id}
                    branch={branch}
                    isCurrent={branch.id === user.branch_id}
                    isDisabled={isSwitching}
                    sales={sees ? stats.sales.get(branch.id) : undefined}
                    errors={stats.errors.get(branch.id)}
                    onChoose={() => {
                      // The present branch is no target, and a second choice during a switch is
                      // ignored. `leaveWork` receives the switch as a function, so nothing has
                      // begun when it is called.
                      if (!isSwitching && branch.id !== user.branch_id) void leaveWork(() => switchTo(branch))
                    }}
                  />
                ))}
              </Menu.Group>
            ))}
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  )
}
