/*
 * One form that adds a staff member or, when a member is passed in, edits or deactivates that
 * member. For a new one the identity fields are checked with the server while typing, and saving
 * stays blocked until each of them is known to be free. For an existing one only the changed
 * fields are sent, and sensitive changes ask for the current password first. Saving and
 * deactivating both end in awaitAnswer, which throws a refusal back to whichever of the two
 * started it. Deactivation runs as a task of its own beside the form, with its own busy state and
 * fault.
 */
import type { Role } from '../../../../common/records/kinds'
import { whyNotBranches, whyNotRank } from '../../../../common/staff/limits'
import { isFullRole } from '../../../../common/staff/permissions'
import { IDENTITY } from '../../../data/staff/identity'
import { type Roster, STAFF_ROLES, type StaffMember, staffName } from '../../../data/staff/staff'
import {
  createStaffMember,
  deactivateStaffMember,
  type StaffValues,
  updateStaffMember,
} from '../../../data/staff/staffWrites'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { block } from '../../../ui/controls/icons'
import { Select } from '../../../ui/controls/Select'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { FormDialog } from '../../../ui/form/FormDialog'
import { Message } from '../../../ui/form/Message'
import { PasswordField } from '../../../ui/form/PasswordField'
import { TextField } from '../../../ui/form/TextField'
import { type Faults, useForm } from '../../../ui/form/useForm'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { awaitAnswer } from './answers'
import { useIdentityCheck } from './useIdentityCheck'

const TAKEN = {
  email: 'Email already used. Please change it.',
  username: 'Username already used. Please change it.',
  phone: 'Mobile number already used. Please change it.',
}
const SHARED =
  'Shared from another business. Set role to Admin so they can enable push notifications on this shop.'
const PIN_STAYS = 'A PIN for the till works until the employee is set to "Inactive" under Employees.'
const WAY_BACK = 'To bring them back, share the branch with them in Business & Branch Settings.'

interface StaffFormDialogProps {
  actor: Roster['actor']
  /** Left out for a new one. */
  member?: StaffMember
  onCreated?: (email: string) => void
  onClose: () => void
}

export function StaffFormDialog({ actor, member, onCreated, onClose }: StaffFormDialogProps) {
  /** Otherwise whoever stands at this device could take the account. So the browser does not fill it in either. */
  const asksPassword = (values: StaffValues) =>
    member &&
    (member.user_id === actor.user_id || isFullRole(member.role)) &&
    (values.password || values.username !== member.username || values.phone !== (member.phone ?? ''))
  // A missing phone becomes an empty text here and in asksPassword alike; if the two differed, a
  // member without a phone would be asked for a password before anything was changed. The password
  // starts blank, and on an edit blank means that it stays as it is.
  const form = useForm<StaffValues>({
    initial: {
      email: member?.email ?? '',
      username: member?.username ?? '',
      password: '',
      full_name: member?.full_name ?? '',
      phone: member?.phone ?? '',
      role: member?.role ?? 'staff',
      is_active: true,
      current_password: '',
    },
    // Each entry is either a message or something falsy, which stands for no fault. The current
    // password is demanded by the same test that decides whether its field is drawn, so a hidden
    // field cannot hold up the form.
    check: values => ({
      ...faultsOf(values, !member),
      current_password: asksPassword(values) && !values.current_password && 'Enter your current password',
    }),
    // A refusal thrown by awaitAnswer skips onCreated. A server that is merely slow does not:
    // awaitAnswer then returns normally, and onCreated runs while the account still waits in the
    // queue.
    async save(values, changes) {
      if (member)
        return awaitAnswer(await updateStaffMember(member.business_user_id, changes), 'Staff member updated')
      await awaitAnswer(await createStaffMember(values), 'Staff member added')
      onCreated?.(values.email.trim())
    },
    failure: member ? 'Failed to update staff member' : 'Failed to create staff member',
  })
  // Null switches the check off for an existing member. The available flags then stay undefined,
  // so no "already used" text comes from here, and cannotSave does not look at them either.
  const check = useIdentityCheck(member ? null : form.values)
  const leaving = useTask()
  const isShared = member?.is_shared_user
  const isOwner = member?.role === 'owner'
  // The longer label of the password would wrap in half a row.
  const wholeRow = member && 'col-span-full'
  // Roles that the actor may not give are disabled and not left out, so a member who already has
  // one still finds it in the list.
  const roles = STAFF_ROLES.map(role => ({ ...role, disabled: !mayGive(actor, role.value) }))

  // Only an explicit false counts as taken. While nothing has been answered the flag is undefined
  // and the field shows its ordinary fault, if it has one; the spread comes after form.field so
  // that the "already used" text replaces that one.
  const identityField = (name: keyof typeof TAKEN) => ({
    ...form.field(name),
    ...(check.available?.[name] === false && { fault: TAKEN[name] }),
    autoComplete: 'off',
    autoCapitalize: 'none',
  })

  // The member comes in as an argument because the prop may be undefined. Declining the question
  // ends it with nothing sent. The dialog closes only when the task reports success; otherwise it
  // stays open, with leaving.fault at the top of the form.
  async function deactivate(leaver: StaffMember) {
    const title = 'Are you sure you want to deactivate this staff member?'
    const text = `${staffName(leaver)} is signed out and leaves this list. ${PIN_STAYS} ${WAY_BACK}`
    if (!(await confirmDialog({ title, text, confirm: 'Deactivate', danger: true }))) return
    const work = async () =>
      awaitAnswer(await deactivateStaffMember(leaver.business_user_id), 'Staff member deactivated')
    if (await leaving.run(work, 'Failed to deactivate staff member')) onClose()
  }

  // For a new member cannotSave needs a true for every name in IDENTITY. Editing one of the texts
  // withdraws the last answer at once, so the button is blocked during the pause, during the
  // request and after a failed check until a retry succeeds.
  return (
    <FormDialog
      title={member ? 'Edit Staff Member' : 'Add New Staff Member'}
      about={isShared && SHARED}
      form={form}
      saveLabel={member ? 'Update' : 'Create'}
      busyLabel={member ? 'Saving…' : 'Creating…'}
      isWaiting={leaving.isBusy}
      cannotSave={!member && !IDENTITY.every(name => check.available?.[name])}
      actions={
        member && (
          <Button variant="ghost" busy={leaving.isBusy} onClick={() => deactivate(member)}>
            <Icon of={block} className="max-sm:hidden" />
            Deactivate Staff
          </Button>
        )
      }
      onClose={onClose}
    >
      <Message isFault>{leaving.fault}</Message>
      <TextField
        label="Email *"
        type="email"
        maxLength={255}
        readOnly={Boolean(member)}
        {...identityField('email')}
      />
      <div className="grid grid-cols-1 items-start gap-3.5 sm:grid-cols-2">
        <TextField
          label={member ? 'Username' : 'Username *'}
          maxLength={50}
          readOnly={isShared}
          className={wholeRow}
          {...identityField('username')}
        />
        {!isShared && (
          <PasswordField
            label={member ? 'Password (leave blank to keep current)' : 'Password *'}
            autoComplete="new-password"
            className={wholeRow}
            {...form.field('password')}
          />
        )}
        <TextField label="Full Name" maxLength={255} readOnly={isShared} {...form.field('full_name')} />
        <TextField label="Phone" type="tel" maxLength={40} readOnly={isShared} {...identityField('phone')} />
        {asksPassword(form.values) && (
          <PasswordField
            label="Your current password *"
            autoComplete="new-password"
            className="col-span-full"
            {...form.field('current_password')}
          />
        )}
      </div>
      {/* "Owner" is not among the roles: nobody could be given it back. */}
      {!isOwner && <Select label="Role *" options={roles} {...form.field('role')} />}
      <ToggleRow
        label="Active"
        help={
          !form.values.is_active && `An inactive member cannot sign in and is no longer listed. ${WAY_BACK}`
        }
        {...form.toggle('is_active')}
      />
      {!member && (
        <div role="status" className="flex min-h-5 items-center justify-between gap-2 text-sm text-muted">
          {check.isChecking && 'Checking username, email and mobile number…'}
          {check.fault && (
            <>
              <span className="text-bad">{check.fault}</span>
              <Button variant="quiet" size="sm" onClick={check.retry}>
                Try again
              </Button>
            </>
          )}
        </div>
      )}
    </FormDialog>
  )
}

/** Some roles open every branch by themselves. */
const mayGive = (actor: Roster['actor'], role: Role) =>
  !(whyNotRank(actor, role) ?? whyNotBranches(actor, [], { role, branch_id: null, permissions: {} }))

/**
 * The email is judged only for a new member, since the field is read-only afterwards. The username
 * is required in both cases.
 */
function faultsOf({ email, username, password, phone }: StaffValues, isNew: boolean): Faults<StaffValues> {
  const isAddress = /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email.trim())
  // On an edit an empty password is no fault. For a new member it has length 0, which is below 6,
  // so the same message covers both missing and short: 5 characters fail and 6 pass.
  const isShort = (isNew || password !== '') && password.length < 6
  // The upper limit is reached only if the password is not short; 72 characters still pass and 73
  // do not. A phone may be blank, but anything else needs at least one digit.
  return {
    email:
      isNew && (email.trim() ? !isAddress && 'Please enter a valid email address.' : 'Email is required'),
    username: !username.trim() && 'Username is required',
    password: isShort
      ? 'Password must be at least 6 characters'
      : password.length > 72 && 'Password can have at most 72 characters',
    phone: phone.trim() !== '' && !/\d/.test(phone) && 'Enter a phone number, or leave it empty',
  }
}
