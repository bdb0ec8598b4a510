/*
 * Draws the form in which a ledger account is created or edited. The record goes through valuesOf
 * into useForm, whose check and save callbacks work on those values and whose field() ties each
 * input to its value by name. Saving ends in createAccount with all details or in updateAccount
 * with the changed ones, depending on whether an account was given.
 */
import {
  ACCOUNT_TYPES,
  createAccount,
  type LedgerAccount,
  updateAccount,
} from '../../../data/ledger/accounts'
import { Select } from '../../../ui/controls/Select'
import { FormDialog } from '../../../ui/form/FormDialog'
import { NumberField } from '../../../ui/form/NumberField'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'

/**
 * Value and label are the same word, capitals included, so a chosen value can be stored in
 * account_type and compared with it as it stands.
 */
export const ACCOUNT_TYPE_OPTIONS = ACCOUNT_TYPES.map(type => ({ value: type, label: type }))

/**
 * An empty account_type also becomes 'Asset', hence || there, while the other fields replace only
 * null and undefined.
 */
const valuesOf = (account?: LedgerAccount) => ({
  account_name: account?.account_name ?? '',
  account_code: account?.account_code ?? '',
  account_type: account?.account_type || 'Asset',
  opening_balance: (account?.opening_balance ?? 0) as number | null, // the field can be emptied
  description: account?.description ?? '',
})

/** Without an account it makes a new one. */
export function AccountFormDialog({ account, onClose }: { account?: LedgerAccount; onClose: () => void }) {
  const form = useForm({
    initial: valuesOf(account),
    check: values => ({ account_name: !values.account_name.trim() && 'Account name is required' }),
    save(values, changes) {
      // Names that differ only in outer spaces end up the same. A blank code or description is
      // stored as null, an emptied balance as 0.
      const details = {
        account_name: values.account_name.trim(),
        account_code: values.account_code.trim() || null,
        account_type: values.account_type,
        opening_balance: values.opening_balance ?? 0,
        description: values.description.trim() || null,
      }
      if (!account) return createAccount(details)
      // An edit sends only fields named in changes: if just the name was edited, the update holds
      // account_name alone and leaves the rest of the record untouched.
      const changed = Object.entries(details).filter(([name]) => name in changes)
      // With nothing changed the result is false and no update is written.
      return changed.length > 0 && updateAccount(account, Object.fromEntries(changed))
    },
    failure: account ? 'Failed to update account' : 'Failed to create account',
  })
  return (
    <FormDialog
      title={account ? 'Edit Account' : 'Add New Account'}
      saveLabel={account ? 'Save Changes' : 'Create Account'}
      form={form}
      onClose={onClose}
    >
      <TextField
        label="Account Name *"
        placeholder="Enter account name"
        autoFocus
        {...form.field('account_name')}
      />
      <div className="grid grid-cols-1 gap-3.5 sm:grid-cols-2">
        <TextField label="Account Code" placeholder="Optional code" {...form.field('account_code')} />
        <Select label="Account Type *" options={ACCOUNT_TYPE_OPTIONS} {...form.field('account_type')} />
      </div>
      <NumberField label="Opening Balance" placeholder="0.00" negative {...form.field('opening_balance')} />
      <TextArea
        label="Description"
        placeholder="Optional description"
        rows={3}
        {...form.field('description')}
      />
    </FormDialog>
  )
}
