/*
 * Lays out the settings of one chosen business, with its details, its branches and the dialogs
 * that change them. The chosen business and its branches come from useBusinessChoice, and at most
 * one dialog is open, described by a single state value. Saves go on inside the dialogs, which
 * report back here so that the page can reload, show a toast and tell the rest of the app.
 * Fetching a branch for editing and deleting one run as this page's own task, whose fault appears
 * above the business picker.
 */
import { useState } from 'react'
import { setCachedBusinessTimeZone } from '../../../common/time/time'
import { emitAppEvent, showToast } from '../../foundation/events'
import { Select } from '../../ui/controls/Select'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { businessBranchService } from '../businesses'
import { usePermissions } from '../permissions'
import { useAuth } from '../session'
import type { Branch, Business, SessionUser } from '../types'
import { BranchDialog } from './BranchDialog'
import { BranchesCard } from './BranchesCard'
import { BranchShareDialog } from './BranchShareDialog'
import { BusinessCard } from './BusinessCard'
import { BusinessDialog } from './BusinessDialog'
import { useBusinessChoice } from './useBusinessChoice'

/**
 * A null business or branch inside a value asks for an empty form, whereas a null dialog state
 * means that nothing is open.
 */
type OpenDialog =
  | { of: 'business'; business: Business | null }
  | { of: 'branch'; branch: Branch | null }
  | { of: 'sharing'; branch: Branch }

/** Where owners look after their businesses and branches. Everyone else with the right to view only reads. */
export function BranchSettingsPage({ user }: { user: SessionUser }) {
  const { loading, hasPermission, isOwnerOrAdmin } = usePermissions()
  const { refreshUser } = useAuth()
  const shown = useBusinessChoice(user.business_id)
  const [dialog, setDialog] = useState<OpenDialog | null>(null)
  const task = useTask()
  const { selectedId, business, businesses } = shown

  // Waiting comes before the permission check, so a user whose rights are still loading is not
  // told that they have none. Both returns stand below the hooks, which React needs called in the
  // same order on each render.
  if (loading || !businesses) return <LoadingArea label="Loading..." />
  if (!hasPermission('business_settings', 'view'))
    return <Message isFault>You don't have permission to view business settings.</Message>

  const close = () => setDialog(null)

  // The shared ending of a successful business or branch save. Sharing does not pass through here.
  function finish(message: string) {
    showToast(message, { type: 'success' })
    close()
    emitAppEvent('userBranchChanged')
  }

  // The zone is cached before finish emits its event, so whoever reacts to that event already
  // works with the new zone. Saving a business other than the user's own leaves the cache alone.
  function businessSaved(message: string, saved: Business | null) {
    // Today's sales are cut at the new zone's midnight at once.
    if (saved?.id === user.business_id) setCachedBusinessTimeZone(saved)
    // A new business becomes the chosen one. With 7 chosen and 12 just created, 12 is selected; if
    // the reply carried no record, 7 is selected again.
    shown.select(saved?.id ?? selectedId)
    finish(message)
  }

  // The form starts from a freshly fetched full record and not from the row in the list. The
  // dialog opens after the fetch succeeds, so a failure leaves the page as it was, with the fault
  // shown.
  const editBranch = (branch: Branch) =>
    task.run(async () => {
      const reply = await businessBranchService.getBranch(branch.id, { full: true })
      if (!reply.success) throw new Error(reply.message)
      setDialog({ of: 'branch', branch: reply.data })
    }, 'Failed to load branch')

  async function deleteBranch(branch: Branch) {
    // The question is asked outside the task, so the task covers just the deletion, and backing
    // out leaves no trace.
    const isSure = await confirmDialog({
      title: `Delete ${branch.branch_name}?`,
      text: 'Are you sure you want to delete this branch? This action cannot be undone.',
      confirm: 'Delete',
      danger: true,
    })
    if (!isSure) return
    await task.run(async () => {
      const reply = await businessBranchService.deleteBranch(branch.id)
      if (!reply.success) throw new Error(reply.message)
      showToast(reply.message, { type: 'success' })
      shown.reload()
      // Deleting some other branch leaves the session as it is, so the list reload is enough.
      if (branch.id !== user.branch_id) return
      // The server has moved this session to the main branch.
      await refreshUser()
      // Emitted after the refresh has been awaited, so that listeners do not act on the deleted
      // branch.
      emitAppEvent('userBranchChanged')
    }, 'Failed to delete branch')
  }

  // The picker needs an option that matches its value even when there is nothing to pick. With no
  // businesses and nothing selected, both are 0 and the label reads "No business yet".
  const choices = businesses.length
    ? businesses.map(({ id, business_name }) => ({ value: id, label: business_name }))
    : [{ value: selectedId ?? 0, label: business?.business_name ?? 'No business yet' }]

  return (
    <div className="grid gap-4">
      <PageHeaderActions>
        <ManagementActionsMenu
          items={[
            isOwnerOrAdmin && {
              label: 'Add Business',
              onSelect: () => setDialog({ of: 'business', business: null }),
            },
            isOwnerOrAdmin && {
              label: 'Add Branch',
              disabled: !selectedId,
              // A branch is created under the selected business, so without one there is nothing
              // to attach it to.
              onSelect: () => setDialog({ of: 'branch', branch: null }),
            },
          ]}
        />
      </PageHeaderActions>
      <p className="text-muted">Manage your business details and branch locations.</p>
      <Message isFault onClose={() => task.setFault('')}>
        {task.fault}
      </Message>
      <Select
        label="Business"
        className="max-w-100"
        options={choices}
        value={selectedId ?? 0}
        disabled={!businesses.length}
        onChange={shown.select}
      />
      <div className="grid items-start gap-4 wide:grid-cols-[360px_minmax(0,1fr)]">
        <BusinessCard
          business={business}
          fault={shown.businessFault}
          isExpected={selectedId !== null}
          onEdit={isOwnerOrAdmin ? () => setDialog({ of: 'business', business }) : undefined}
        />
        {selectedId !== null && (
          <BranchesCard
            branches={shown.branches}
            fault={shown.branchesFault}
            onRetry={shown.reload}
            actions={
              isOwnerOrAdmin
                ? {
                    // Sharing uses the id and name of the branch, so the row from the list serves
                    // without the fetch that editing does.
                    share: branch => setDialog({ of: 'sharing', branch }),
                    edit: editBranch,
                    delete: deleteBranch,
                  }
                : undefined
            }
          />
        )}
      </div>

      {isOwnerOrAdmin && dialog?.of === 'business' && (
        <BusinessDialog business={dialog.business} onClose={close} onSaved={businessSaved} />
      )}
      {isOwnerOrAdmin && dialog?.of === 'branch' && selectedId !== null && (
        <BranchDialog
          business={{ id: selectedId, name: business?.business_name ?? '' }}
          branch={dialog.branch}
          onClose={close}
          onSaved={message => {
            // The dialog hands back a message and no branch, so the list has to be fetched again
            // to show the change.
            shown.reload()
            finish(message)
          }}
        />
      )}
      {isOwnerOrAdmin && dialog?.of === 'sharing' && (
        <BranchShareDialog branch={dialog.branch} onClose={close} />
      )}
    </div>
  )
}
