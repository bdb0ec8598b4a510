/*
 * Shows the staff of the current branch with totals and a search, plus the dialogs that add or
 * edit a member and set his rights. The roster is narrowed to the members who work in this branch;
 * totals, rows, unsent accounts and the rights dialog draw on that list, and only the rows obey
 * the search. Which dialog is open follows from state: the form from `form`, the rights from an id
 * or from the email of an account just created. The form goes first, so rights that become ready
 * in the meantime wait until it is closed.
 */
import { useState } from 'react'
import { usePermissions } from '../../auth/permissions'
import { readRoster, type StaffMember, searchStaff, worksIn } from '../../data/staff/staff'
import { useLive } from '../../storage/live/useLive'
import { lock, users } from '../../ui/controls/icons'
import { SearchField } from '../../ui/form/SearchField'
import { List } from '../../ui/lists/List'
import { ListCard } from '../../ui/lists/ListCard'
import { Notice } from '../../ui/lists/ListNotice'
import { Figures } from '../../ui/page/Figures'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { MemberRow } from './users/MemberRow'
import { PermissionsDialog } from './users/PermissionsDialog'
import { StaffFormDialog } from './users/StaffFormDialog'
import { UnsentAccounts } from './users/UnsentAccounts'

/** Who signs in at this branch, and what each of them may do. */
export function StaffManagement() {
  const { loading, hasPermission, may } = usePermissions()
  const { data: roster, forms } = useLive(
    ['users', 'business_users', 'user_permissions', 'branches'],
    readRoster,
  )
  const [search, setSearch] = useState('')
  const [openId, setOpenId] = useState<number | null>(null)
  /** The form is open: for this member, or for a new one. */
  const [form, setForm] = useState<{ member?: StaffMember } | null>(null)
  const [rightsId, setRightsId] = useState<number | null>(null)
  /** Of a new member, whose first rights are to be looked at. */
  const [newEmail, setNewEmail] = useState('')

  // Comes after the hooks above, since React needs them called in the same order on every render.
  // While permissions are loading nothing is refused, so the notice doesn't flash up for someone
  // who turns out to be allowed.
  if (!loading && !hasPermission('staff', 'view'))
    return <Notice icon={lock} title="You don't have permission to view staff management." />

  const members = (!loading && roster?.members.filter(member => worksIn(member, roster.branchId))) || []
  const found = searchStaff(members, search)
  const mayEdit = may('business_users', 'update')
  // Looks in `members`, not in `found`, so typing in the search can't close the dialog. A row is
  // found by its id, a new account by its email in any letter case, and only once it has grants to
  // show. An empty `newEmail` is ruled out first, or it would match a member whose email is ''.
  const rightsOf = members.find(
    ({ business_user_id, email, grants }) =>
      business_user_id === rightsId ||
      (newEmail && grants.length > 0 && email?.toLowerCase() === newEmail.toLowerCase()),
  )
  // Stays empty until the roster is there. Afterwards it is a string, so even '0' counts as true
  // below and the inactive figure appears with it.
  const count = roster && members.length.toLocaleString()

  // One id is held for the whole list, so opening a row closes the one before, and pressing the
  // open row sets null. Without the right to update, no toggle is passed.
  function renderMember(member: StaffMember) {
    const id = member.business_user_id
    return (
      <MemberRow
        member={member}
        isOpen={id === openId}
        onToggle={mayEdit ? () => setOpenId(id === openId ? null : id) : undefined}
        onEdit={() => setForm({ member })}
        onPermissions={() => setRightsId(id)}
      />
    )
  }

  return (
    <div className="grid grid-cols-1 gap-space">
      <PageHeaderActions>
        <ManagementActionsMenu
          items={[may('business_users', 'create') && { label: 'Add Staff', onSelect: () => setForm({}) }]}
        />
      </PageHeaderActions>
      <p className="text-muted">Manage team members, roles and access.</p>
      <Figures
        label="Staff summary"
        figures={[
          { label: 'Total Staff', value: count, note: 'All members', isMain: true },
          { label: 'Active', value: count, note: 'Currently working' },
          // Whoever is deactivated is no longer listed.
          { label: 'Inactive', value: count && '0', note: 'Deactivated' },
        ]}
      />
      {/* An open form tells of its own change. */}
      {!form && <UnsentAccounts members={members} />}
      <SearchField
        label="Search staff"
        placeholder="Search by name, email, username, or role..."
        className="w-full sm:w-96"
        value={search}
        onChange={setSearch}
      />
      <h2 className="sr-only">Staff of this branch</h2>
      <ListCard title="YOUR TEAM" count={found.length}>
        <List
          {...forms}
          {...(loading && { status: 'loading' })}
          items={found}
          getKey={member => member.business_user_id}
          renderItem={renderMember}
          resetKey={search}
          loadingText="Loading staff..."
          faultTitle="Failed to load staff"
          empty={{
            icon: users,
            title: search.trim() ? 'No staff members found matching your search.' : 'No staff members yet.',
          }}
        />
      </ListCard>
      {roster && form && (
        <StaffFormDialog
          actor={roster.actor}
          member={form.member}
          onCreated={setNewEmail}
          onClose={() => setForm(null)}
        />
      )}
      {/* Those of a new member may arrive while the next one is being typed. */}
      {roster && rightsOf && !form && (
        <PermissionsDialog
          actor={roster.actor}
          member={rightsOf}
          onClose={() => {
            // Both are cleared, as either one left over could find a member again and keep the
            // dialog open.
            setRightsId(null)
            setNewEmail('')
          }}
        />
      )}
    </div>
  )
}
