/*
 * Draws the wizard step that decides which features an employee has and how he gets into the till.
 * Two switches are there for everyone; approvals, PIN, linked account and till permissions appear
 * for an owner or admin alone. The values live in the wizard's form, which these components read
 * and set; their own state concerns just a staff account that is added on the way. Its path is:
 * the dialog reports an email, the roster later lists the account, an effect links it, and its
 * rights are then shown.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { needsNewCard, ONLY_OWNERS_DECIDE } from '../../../../../common/staff/approvers'
import { usePermissions } from '../../../../auth/permissions'
import { readRoster, staffName, worksIn } from '../../../../data/staff/staff'
import { useLive } from '../../../../storage/live/useLive'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { cash, pin, receipt, shield, star } from '../../../../ui/controls/icons'
import { Select } from '../../../../ui/controls/Select'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { FieldGrid } from '../../../../ui/form/FormSection'
import { NumberField } from '../../../../ui/form/NumberField'
import { TextField } from '../../../../ui/form/TextField'
import { confirmDialog } from '../../../../ui/layers/confirmDialog'
import { PermissionsDialog } from '../../users/PermissionsDialog'
import { StaffFormDialog } from '../../users/StaffFormDialog'
import { needsPin } from './employeeValues'
import type { SectionProps } from './PersonFields'

/**
 * `as const` keeps the names as literal types, so each can be passed to `form.toggle` as a field
 * of the form and not as just some string.
 */
const PERMISSIONS = [
  ['pos_allow_refund', 'Refund'],
  ['pos_allow_exchange', 'Exchange'],
  ['pos_allow_add_stock', 'Add stock'],
  ['pos_allow_discount', 'Discount'],
] as const
const OWNERS_ACCOUNT = {
  title: 'Link the owner’s own account?',
  text: 'This cashier and the owner would then share one drawer, and the cashier could not sell on another device while the owner’s drawer is open. Add a staff account for the cashier instead.',
  confirm: 'Link it anyway',
}
/**
 * Built from the list above, so a permission added there is switched on for a POS admin too. It
 * comes out as one object with `pos_allow_refund: true` and the same for the other three.
 */
const ALL_PERMITTED = Object.fromEntries(PERMISSIONS.map(([name]) => [name, true]))

export function AccessFields({ form, employee }: SectionProps) {
  const { isOwnerOrAdmin } = usePermissions()
  return (
    <>
      <div className="grid grid-cols-1 gap-2 sm:grid-cols-2">
        <Feature
          icon={cash}
          label="Product earning"
          help="Commission on products"
          {...form.toggle('pay_for_products')}
        />
        <Feature
          icon={pin}
          label="Working place"
          help="Location tracking"
          {...form.toggle('enable_working_place')}
        />
        {isOwnerOrAdmin && <Approvals form={form} />}
      </div>
      {isOwnerOrAdmin ? (
        <TillAccess form={form} employee={employee} />
      ) : (
        <p className="text-sm text-muted">{ONLY_OWNERS_DECIDE}</p>
      )}
    </>
  )
}

/**
 * Returns a fragment, so its features fall into the same grid as the two before them. The switches
 * depend on each other: turning the cashier off also drops the linked account and the admin role,
 * which would otherwise stay in the form with no field to show them. Turning the admin on grants
 * all four permissions; turning it off leaves them on, to be taken back one by one.
 */
function Approvals({ form }: Pick<SectionProps, 'form'>) {
  const { is_pos_cashier, is_cashier_admin } = form.values
  return (
    <>
      <Feature
        icon={shield}
        label="Employees admin"
        help="Approve & edit attendance"
        title="Can edit attendance with this employee PIN"
        {...form.toggle('is_employees_admin')}
      />
      <Feature
        icon={receipt}
        label="POS cashier"
        help="Login to POS with PIN"
        checked={is_pos_cashier}
        onChange={isOn =>
          form.set({
            is_pos_cashier: isOn,
            ...(!isOn && { linked_user_id: null, is_cashier_admin: false }),
          })
        }
      />
      {is_pos_cashier && (
        <Feature
          icon={star}
          label="POS admin"
          help="Full cashier permissions"
          checked={is_cashier_admin}
          onChange={isOn => form.set({ is_cashier_admin: isOn, ...(isOn && ALL_PERMITTED) })}
        />
      )}
    </>
  )
}

/**
 * Asks for the PIN, the linked account and the limits, each only while the values call for it. The
 * PIN keeps digits alone and at most four: '12a345' becomes '1234'. The notice about the ID card
 * compares the stored employee with the same one overlaid by the form's values, so it can come and
 * go as they change.
 */
function TillAccess({ form, employee }: SectionProps) {
  const { is_pos_cashier, is_cashier_admin } = form.values
  const { may } = usePermissions()
  const { data: roster } = useLive(['users', 'business_users', 'user_permissions', 'branches'], readRoster)
  const accounts = roster?.members.filter(member => worksIn(member, roster.branchId)) ?? []
  // While this is true the rights dialog holds back, so the two don't lie over each other.
  const [isAddingAccount, setAddingAccount] = useState(false)
  /** Of an account that was made here. The server sends it a moment later. */
  const [newEmail, setNewEmail] = useState('')
  // Undefined until the roster has the account. The check for '' comes first, or an account with
  // an empty email would match.
  const added = accounts.find(({ email }) => newEmail && email?.toLowerCase() === newEmail.toLowerCase())
  // With a stored PIN the field may stay empty, which the label and the placeholder then say.
  const keepsPin = Boolean(employee?.pos_cashier_pin_hash)

  // Goes by the role the roster gives at the moment of choosing. An account of another role is
  // linked at once; for an owner's, the form changes only after the question is confirmed, and
  // declining keeps the earlier link.
  async function link(userId: number) {
    const isOwners = accounts.some(({ user_id, role }) => user_id === userId && role === 'owner')
    if (!isOwners || (await confirmDialog(OWNERS_ACCOUNT))) form.set({ linked_user_id: userId })
  }

  // An effect event sees the form of the latest render without being a dependency. With `form`
  // among the dependencies, the effect could run again later and put this account back over one
  // chosen since.
  const linkAdded = useEffectEvent((userId: number) => form.set({ linked_user_id: userId }))
  const addedId = added?.user_id
  // Runs when the id appears, which may be before the account has any grants. Closing the rights
  // dialog empties `newEmail`, the id turns undefined and nothing is set, so the link stays.
  useEffect(() => {
    if (addedId) linkAdded(addedId)
  }, [addedId])

  return (
    <>
      {employee && needsNewCard(employee, { ...employee, ...form.values }) && (
        <p className="text-sm text-muted">
          The present ID card stops working when you save. Please print a new one then.
        </p>
      )}
      <FieldGrid>
        {needsPin(form.values) && (
          <TextField
            label={keepsPin ? 'PIN' : 'PIN *'}
            help="Same PIN is used for Employees Admin and POS cashier login."
            type="password"
            inputMode="numeric"
            // Browsers fill the owner's own password into a field that only says "off".
            autoComplete="new-password"
            placeholder={keepsPin ? '•••• keep current' : '4 digits'}
            {...form.field('pin')}
            onChange={text => form.set({ pin: text.replace(/\D/g, '').slice(0, 4) })}
          />
        )}
        {is_pos_cashier && (
          <>
            <div className="grid justify-items-start gap-1.5">
              <Select
                label="Linked staff *"
                help="Bills and the cash drawer are kept under this account. Each cashier needs one of their own."
                placeholder="Select staff account"
                className="w-full"
                options={accounts.map(member => ({
                  value: member.user_id,
                  label: `${staffName(member)} (${member.role})`,
                }))}
                {...form.field('linked_user_id')}
                onChange={link}
              />
              {may('business_users', 'create') && (
                <Button variant="quiet" size="sm" onClick={() => setAddingAccount(true)}>
                  + Add staff account
                </Button>
              )}
            </div>
            <NumberField
              label="Max discount %"
              kind="quantity"
              placeholder="15"
              {...form.field('pos_max_discount_percent')}
            />
          </>
        )}
      </FieldGrid>
      {is_pos_cashier && !is_cashier_admin && (
        <fieldset>
          <legend className="ui-field__label">Cashier permissions</legend>
          <p className="text-xs text-muted">
            The till keeps the limits for refunds, exchanges and discounts once one employee is a “POS admin”,
            who approves what goes beyond them. Where an owner or admin is signed in, any discount goes.
            Whoever signs in with a PIN may add stock.
          </p>
          <div className="grid grid-cols-2 gap-x-3.5 sm:grid-cols-4">
            {PERMISSIONS.map(([name, label]) => (
              <ToggleRow key={name} label={label} {...form.toggle(name)} />
            ))}
          </div>
        </fieldset>
      )}
      {roster && isAddingAccount && (
        <StaffFormDialog
          actor={roster.actor}
          onCreated={setNewEmail}
          onClose={() => setAddingAccount(false)}
        />
      )}
      {roster && added && added.grants.length > 0 && !isAddingAccount && (
        <PermissionsDialog actor={roster.actor} member={added} onClose={() => setNewEmail('')} />
      )}
    </>
  )
}

interface FeatureProps {
  icon: string
  label: string
  help: string
  title?: string
  checked: boolean
  onChange: (isOn: boolean) => void
}

/**
 * Takes `checked` and `onChange` as `form.toggle` supplies them; the cashier and admin switches
 * pass their own, as they change several fields at once. The whole box is a label, so a press
 * anywhere on it switches.
 */
function Feature({ icon, label, help, title, checked, onChange }: FeatureProps) {
  return (
    <label
      title={title}
      className={classes(
        'flex cursor-pointer items-center gap-3 rounded-control border px-3 py-2',
        checked ? 'border-accent' : 'border-line',
      )}
    >
      <Icon of={icon} size={20} className="text-muted" />
      <span className="min-w-0 flex-1">
        {label} <span className="block text-xs text-muted">{help}</span>
      </span>
      <input type="checkbox" className="ui-check" checked={checked} onChange={() => onChange(!checked)} />
    </label>
  )
}
