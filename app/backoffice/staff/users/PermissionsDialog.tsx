/*
 * Shows the permissions of one staff member as ticks grouped by module and saves what was changed.
 * Each pair of module and action is one boolean in the form, filed under a text key that is built
 * the same way for the initial values, the toggles, the counts and the save. On saving, the
 * changes are laid over the member's grants, and the dialog then waits a while for the server's
 * answer. Members with a full role, and those whom the actor may not decide about, get a dialog
 * with an explanation and no form.
 */
import { useState } from 'react'
import { whyNotGrants } from '../../../../common/staff/limits'
import { isFullRole, isGranted, PAIRS, type Pair } from '../../../../common/staff/permissions'
import { isFree } from '../../../../common/staff/rights'
import type { Roster } from '../../../data/staff/staff'
import { saveStaffPermissions } from '../../../data/staff/staffWrites'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { FormDialog } from '../../../ui/form/FormDialog'
import { useForm } from '../../../ui/form/useForm'
import { Dialog } from '../../../ui/layers/Dialog'
import { awaitAnswer } from './answers'
import { MemberHeading } from './MemberHeading'
import { getPermissionModules } from './permissionLabels'

const NAMES = { title: 'Manage Permissions', closeName: 'Close permissions' }
const SHARED = 'This person was invited via branch sharing. Choose which modules they can use on this branch.'

/**
 * The module is part of the key because action names repeat between modules: "view" under products
 * becomes "products:view" and does not collide with "staff:view".
 */
const keyOf = ({ module, action }: Pair) => `${module}:${action}`
const ticksOf = (pairs: readonly Pair[], isTicked: (pair: Pair) => boolean): Record<string, boolean> =>
  Object.fromEntries(pairs.map(pair => [keyOf(pair), isTicked(pair)]))

interface PermissionsDialogProps {
  actor: Roster['actor']
  member: Roster['members'][number]
  onClose: () => void
}

export function PermissionsDialog({ actor, member, onClose }: PermissionsDialogProps) {
  // Holds one module at most, so opening a second card closes the first. Null means that all are
  // closed.
  const [openModule, setOpenModule] = useState<string | null>(null)
  const form = useForm({
    initial: ticksOf(PAIRS, pair => isGranted(member.grants, pair)),
    // The first argument, all ticks, is ignored on purpose: sending them would write back the
    // state from when the dialog was opened. A removed tick arrives as false, which ?? keeps; only
    // a pair missing from the changes falls back to the grants that the member prop holds now.
    async save(_ticks, changes) {
      // What another device has changed while the dialog was open stays, unless it was changed here too.
      const isWanted = (pair: Pair) => changes[keyOf(pair)] ?? isGranted(member.grants, pair)
      // The inner await yields the time under which the change was queued, and awaitAnswer looks
      // the change up by it. A refusal is thrown from there, so save fails instead of ending
      // normally.
      await awaitAnswer(await saveStaffPermissions(member.business_user_id, isWanted), 'Permissions saved')
    },
    failure: 'Failed to update permissions',
  })
  const heading = <MemberHeading member={member} sharedLabel="Shared user" />
  const refusal = whyNotGrants(actor, member)
  // Both bulk buttons pass just these pairs, so Select All and Clear All name no pair whose toggle
  // is disabled for this actor. If the list is shorter than PAIRS, a line explains why some
  // toggles are locked.
  const decidable = PAIRS.filter(pair => isFree(actor, pair))

  // This return has to stay below the hooks, since React needs them called in the same order on
  // each render. The role is asked about again inside, so its text wins when there is a refusal
  // too.
  if (isFullRole(member.role) || refusal) {
    const footer = (
      <Button variant="ghost" onClick={onClose}>
        Cancel
      </Button>
    )
    return (
      <Dialog {...NAMES} footer={footer} onClose={onClose}>
        {heading}
        <p className="mt-4">
          {isFullRole(member.role) ? (
            <>
              <b className="font-semibold">Owner/Admin:</b> This user has all permissions automatically. No
              permission management needed.
            </>
          ) : (
            refusal
          )}
        </p>
      </Dialog>
    )
  }

  // The figure in each card header is counted from the form's values, so it follows ticks that are
  // not saved yet and includes those that the actor cannot change.
  return (
    <FormDialog {...NAMES} form={form} saveLabel="Save Permissions" onClose={onClose}>
      {heading}
      {member.is_shared_user && <p className="text-sm text-muted">{SHARED}</p>}
      <div className="flex gap-2">
        <Button variant="quiet" onClick={() => form.set(ticksOf(decidable, () => true))}>
          Select All
        </Button>
        <Button variant="quiet" onClick={() => form.set(ticksOf(decidable, () => false))}>
          Clear All
        </Button>
      </div>
      {decidable.length < PAIRS.length && (
        <p className="text-sm text-muted">You can give or take only what you may do yourself.</p>
      )}
      <div className="divide-y divide-line/55">
        {getPermissionModules().map(({ module, label, actions }) => (
          <Card
            key={module}
            title={label}
            className="rounded-none bg-transparent px-0 py-2"
            headerExtra={
              <span className="text-sm font-normal text-muted tabular-nums">
                {actions.filter(pair => form.values[keyOf(pair)]).length}/{actions.length}
              </span>
            }
            collapsible
            open={openModule === module}
            onOpenChange={isOpen => setOpenModule(isOpen ? module : null)}
          >
            <div className="grid grid-cols-1 gap-x-3 sm:grid-cols-2">
              {module === 'pos' && (
                <p className="col-span-full text-sm text-muted">
                  The till asks before refunds, exchanges and larger discounts once one employee is a “POS
                  admin”. Tick that in Employees, when you edit the one who may approve them.
                </p>
              )}
              {actions.map(pair => (
                <ToggleRow
                  key={pair.action}
                  label={pair.label}
                  disabled={!isFree(actor, pair)}
                  {...form.toggle(keyOf(pair))}
                />
              ))}
            </div>
          </Card>
        ))}
      </div>
    </FormDialog>
  )
}
