/*
 * Lays out the account, register and supplier inputs that the current transaction type calls for.
 * Which of them appear is worked out on each render from the entry and its surroundings, so
 * nothing is stored here. Account fields bind straight to the form by name, while the register
 * switch and the supplier send their own actions, because those change the entry in other ways
 * than entering one value.
 */
import { needsFromAccount, needsToAccount } from '../../../../../common/ledger/vocabulary'
import { keyOf } from '../../../../data/records/links'
import { getDueDays } from '../../../../data/suppliers/supplierAccount'
import { ChipSelect } from '../../../../ui/controls/ChipSelect'
import { Combobox } from '../../../../ui/controls/Combobox'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { FormSection } from '../../../../ui/form/FormSection'
import { TextField } from '../../../../ui/form/TextField'
import { goesIntoRegister, isPaidHere, mayGoIntoRegister } from '../entry/entry'
import type { EntryForm } from '../useEntry'

/** Where the money comes from, and who gets it. */
export function PartyFields({ form }: { form: EntryForm }) {
  const { entry, around, act } = form
  const { type } = entry.values
  // Money that goes into the open register needs no target account, so this hides the "To account"
  // field even where the type would ask for one.
  const isIntoRegister = goesIntoRegister(entry, around)
  return (
    <FormSection title="Accounts & recipient">
      {needsFromAccount(type) && <AccountField form={form} name="from_account_id" label="From account *" />}
      {mayGoIntoRegister(entry, around) && (
        <ToggleRow
          label={`Into the open register ${around.register?.register_number ?? ''}`}
          help={around.register?.employee_name}
          checked={isIntoRegister}
          onChange={isAtRegister => act({ do: 'set', to: { isAtRegister } })}
        />
      )}
      {around.locked && isPaidHere(entry) && <p className="text-muted text-sm">{around.locked}</p>}
      {needsToAccount(type) && !isIntoRegister && (
        <AccountField form={form} name="to_account_id" label="To account *" />
      )}
      {type === 'Payment' && <SupplierField form={form} />}
    </FormSection>
  )
}

interface AccountFieldProps {
  form: EntryForm
  name: 'from_account_id' | 'to_account_id'
  label: string
}

function AccountField({ form, name, label }: AccountFieldProps) {
  const { accounts } = form.around
  const options = accounts.map(account => ({
    value: keyOf(account),
    label: account.account_name || 'Account',
    sub: account.server_id || account.id ? 'Available' : 'Sync pending',
  }))
  // True for an empty list as well, since "every" holds when there is nothing to test. The help
  // text therefore looks at the length first, or having no accounts would read as accounts waiting
  // for sync.
  const isAllWaiting = options.every(({ sub }) => sub === 'Sync pending')
  const waiting = isAllWaiting ? 'Accounts are pending sync. You can still save now.' : undefined
  const help = accounts.length === 0 ? 'No accounts available.' : waiting
  return <ChipSelect {...{ label, options, help }} {...form.field(name)} />
}

function SupplierField({ form }: { form: EntryForm }) {
  const { lockedSupplier, suppliers, edited } = form.around
  const { value, fault } = form.field('supplier_pick')
  // A supplier fixed by the surroundings is shown as disabled text, and no choice is ever
  // dispatched from here.
  if (lockedSupplier)
    return (
      <TextField
        label="Supplier *"
        title="Supplier is set from this page"
        value={lockedSupplier.supplier_name || 'Current supplier'}
        disabled
        onChange={() => {}}
      />
    )

  // Inactive suppliers are left out, except the one already chosen: without it the box would hold
  // a key that has no option to name it. A supplier whose is_active is not set counts as active.
  const offered = suppliers.filter(supplier => supplier.is_active !== false || keyOf(supplier) === value)
  const none = `No suppliers for this branch yet.${edited ? ' Add or sync suppliers to create a Payment.' : ''}`
  function choose(key: string | null) {
    // The due days travel in the same action as the key, so the reducer gets both in one step.
    // Clearing the box sends an empty key.
    const dueDays = getDueDays(offered.find(supplier => keyOf(supplier) === key))
    form.act({ do: 'chooseSupplier', key: key ?? '', dueDays })
  }
  return (
    <Combobox
      label="Supplier *"
      placeholder="Select supplier"
      options={offered.map(supplier => ({
        value: keyOf(supplier),
        label: supplier.supplier_name || 'Supplier',
      }))}
      disabled={offered.length === 0}
      help={offered.length === 0 && none}
      {...{ value, fault }}
      onChange={choose}
    />
  )
}
