/*
 * Draws the branches of a business as a card of rows, each with its contact facts and, for those
 * allowed, its buttons. It keeps no state: the list, the fault and the handlers all come from the
 * parent, and a click hands the row's branch back to it. Loading shows while the list is null, and
 * the empty notice needs a loaded list without a fault.
 */
import { Button } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import { Icon } from '../../ui/controls/Icon'
import { mail, phone, pin, shop } from '../../ui/controls/icons'
import { LoadingArea } from '../../ui/controls/Spinner'
import { State } from '../../ui/controls/State'
import { Message } from '../../ui/form/Message'
import type { Branch } from '../types'

/**
 * One handler for each button of a row. They are given the whole branch, so the parent need not
 * look it up by id.
 */
type Actions = Record<'share' | 'edit' | 'delete', (branch: Branch) => void>

interface BranchesCardProps {
  /** Null while they are on their way. */
  branches: Branch[] | null
  /**
   * Shown with a retry button and independent of the list, so branches that are already loaded
   * stay visible below it.
   */
  fault: string
  /**
   * Should fetch the list again; the card itself changes nothing on a click.
   */
  onRetry: () => void
  /** Left out for those who may only look. */
  actions?: Actions
}

export function BranchesCard({ branches, fault, onRetry, actions }: BranchesCardProps) {
  return (
    <Card title="Branches" icon={<Icon of={shop} />}>
      {!branches && <LoadingArea label="Loading branches…" />}
      {fault && (
        <div className="grid justify-items-start gap-3">
          <Message isFault>{fault}</Message>
          <Button variant="quiet" onClick={onRetry}>
            Retry branches
          </Button>
        </div>
      )}
      {branches?.length === 0 && !fault && (
        <p className="text-muted">No branches yet. Add your first branch.</p>
      )}
      <ul className="-mx-1 -mb-2">
        {branches?.map(branch => (
          <li key={branch.id} className="border-t border-line/55 px-1 py-4 first:border-0 first:pt-0">
            <BranchRow branch={branch} actions={actions} />
          </li>
        ))}
      </ul>
    </Card>
  )
}

/**
 * Without actions the row is plain text. With them, the main branch can be shared and edited but
 * gets no Delete button.
 */
function BranchRow({ branch, actions }: { branch: Branch; actions?: Actions }) {
  // Facts that are missing are skipped when drawn, so a branch with a phone and a city but no
  // email shows two items after its code. The const assertion keeps each pair a tuple, which lets
  // the icon and the text be typed apart.
  const facts = [
    [mail, branch.email],
    [phone, branch.phone],
    [pin, branch.city],
  ] as const
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-3">
      <div className="min-w-0 flex-1 basis-64">
        <h3 className="flex items-center gap-2 text-md font-semibold">
          <span className="min-w-0 [overflow-wrap:anywhere]">{branch.branch_name}</span>
          {branch.is_main_branch && (
            <span className="shrink-0">
              <State tone="info">Main</State>
            </span>
          )}
        </h3>
        <ul className="mt-1 flex flex-wrap gap-x-4 gap-y-1 text-sm text-muted">
          <li>Code: {branch.branch_code}</li>
          {facts.map(
            ([icon, fact]) =>
              fact && (
                <li key={icon} className="flex min-w-0 items-center gap-1.5 [overflow-wrap:anywhere]">
                  <Icon of={icon} size={14} className="shrink-0" />
                  <span className="min-w-0">{fact}</span>
                </li>
              ),
          )}
        </ul>
      </div>
      {actions && (
        <div className="flex gap-2">
          <Button variant="quiet" title="Share with business users" onClick={() => actions.share(branch)}>
            Share
          </Button>
          <Button variant="quiet" onClick={() => actions.edit(branch)}>
            Edit
          </Button>
          {!branch.is_main_branch && (
            <Button variant="ghost" className="text-bad" onClick={() => actions.delete(branch)}>
              Delete
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
