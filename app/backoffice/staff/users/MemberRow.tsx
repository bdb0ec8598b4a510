/*
 * Draws one staff member as a list row that unfolds to the buttons for editing and permissions. It
 * keeps no state: the parent says whether the row is open and receives every click through a
 * callback. Without onToggle the heading is a plain block instead of a button, and the two actions
 * stay hidden even when isOpen is true.
 */
import type { StaffMember } from '../../../data/staff/staff'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { down, edit, lock } from '../../../ui/controls/icons'
import { MemberHeading } from './MemberHeading'

interface MemberRowProps {
  member: StaffMember
  isOpen: boolean
  /** Left out for whoever may only look. */
  onToggle?: () => void
  onEdit: () => void
  onPermissions: () => void
}

export function MemberRow({ member, isOpen, onToggle, onEdit, onPermissions }: MemberRowProps) {
  // The flag adds the hint under the heading, which shows in a closed row and to those who may
  // only look as well, and it gives the permissions button a stronger look and wording.
  const isShared = member.is_shared_user
  const heading = <MemberHeading member={member} sharedLabel="Shared" isFull />
  return (
    <div className="border-b border-line/55 last:border-0">
      {onToggle ? (
        <button type="button" className="ui-row border-0" aria-expanded={isOpen} onClick={onToggle}>
          {heading}
          <Icon of={down} className={isOpen ? 'rotate-180 text-muted' : 'text-muted'} />
        </button>
      ) : (
        <div className="ui-row border-0">{heading}</div>
      )}
      {isShared && (
        <p className="pr-4 pb-3 pl-16 text-sm text-accent-ink">
          Shared branch user — set role to Admin so they can enable push, or set module permissions below
        </p>
      )}
      {onToggle && isOpen && (
        <div className="flex flex-wrap gap-2 pt-1 pr-4 pb-3 pl-16">
          <Button variant="quiet" title="Edit Staff" onClick={onEdit}>
            <Icon of={edit} />
            Edit
          </Button>
          <Button
            variant={isShared ? 'accent-soft' : 'quiet'}
            title="Manage Permissions"
            onClick={onPermissions}
          >
            <Icon of={lock} />
            {isShared ? 'Set permissions' : 'Permissions'}
          </Button>
        </div>
      )}
    </div>
  )
}
