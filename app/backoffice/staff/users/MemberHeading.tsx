/*
 * Shows one staff member as a heading: avatar, name, contact line and marks for role and sharing.
 * The short form gives just the email under the name; the full form adds username and phone.
 */
import { type StaffMember, staffName } from '../../../data/staff/staff'
import { State } from '../../../ui/controls/State'
import { EmployeeAvatar } from '../EmployeeAvatar'

interface MemberHeadingProps {
  member: StaffMember
  sharedLabel: string
  /** With all that the list says of him. */
  isFull?: boolean
}

export function MemberHeading({ member, sharedLabel, isFull }: MemberHeadingProps) {
  const { email, username, phone, role, is_shared_user } = member
  // An email or phone that is empty is filtered out before joining, so no stray dot is left
  // between the facts.
  const facts = isFull ? [email, `@${username}`, phone] : [email]
  // Built from spans throughout, which lets it stand inside a button or label. The Active mark
  // comes with isFull, not from a field of the member.
  return (
    <span className="flex w-full min-w-0 items-center gap-3 text-left">
      <EmployeeAvatar employee={{ name: staffName(member) }} />
      <span className="flex min-w-0 flex-1 flex-wrap items-center gap-x-3 gap-y-1.5">
        <span className="min-w-0 flex-1 basis-56 wrap-anywhere">
          <span className="block font-semibold">{staffName(member)}</span>
          <span className="block text-sm text-muted">{facts.filter(Boolean).join(' · ')}</span>
        </span>
        <span className="flex flex-wrap gap-1.5">
          <State>
            <span className="capitalize">{role}</span>
          </State>
          {is_shared_user && <State tone="info">{sharedLabel}</State>}
          {isFull && <State tone="good">Active</State>}
        </span>
      </span>
    </span>
  )
}
