/*
 * Opens the form for adding a supplier or, when one is given, for editing him. The outer component
 * waits for the bank profiles and the inner one then builds the form from supplier, account and
 * banks. On saving, the account is worked out from the values and changes, and goes along with the
 * supplier in one call. Texts, starting values and the kind of write all depend on whether
 * `supplier` was passed.
 */
import type { Bank } from '../../../../common/banks/knownBanks'
import { findSupplierBankProfile, type SavedBankAccount } from '../../../data/banks/bankAccounts'
import { listRecords, type RecordOf } from '../../../data/records/listRecords'
import { createSupplier, updateSupplier } from '../../../data/suppliers/supplierWrites'
import { useLive } from '../../../storage/live/useLive'
import { ChipGroup } from '../../../ui/controls/Chip'
import { FormDialog } from '../../../ui/form/FormDialog'
import { FieldGrid } from '../../../ui/form/FormSection'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'
import { useTypeOver } from '../../../ui/form/useTypeOver'
import { SupplierNameField } from '../SupplierNameField'
import { AdvancedFields } from './AdvancedFields'
import { BankFields } from './BankFields'
import { changedAccount, checkSupplier, valuesOf } from './supplierValues'

const ADDING = {
  title: 'Add New Supplier',
  about: 'Quickly fill required details; more options in Advanced',
  saveLabel: 'Save Supplier',
}
const EDITING = {
  title: 'Edit Supplier',
  about: 'Update supplier information & bank details',
  saveLabel: 'Update Supplier',
  busyLabel: 'Updating…',
}
/**
 * The values are texts because the chips share their field with a text input. For 0 the value is
 * "0", not an empty text, so "immediate" stays distinct from nothing entered.
 */
const DUE_PERIODS = [0, 7, 14, 30, 45, 60].map(days => ({
  value: String(days),
  label: days ? `${days} days` : 'Immediate (0d)',
}))

interface SupplierFormProps {
  /** Left out for a new one. */
  supplier?: RecordOf<'suppliers'>
  /**
   * Used for the choices, for the starting values and again on saving, so the same list has to
   * serve all three.
   */
  banks: readonly Bank[]
  onClose: () => void
}

/** A form reads its values once, so it opens when the bank account has been looked for. */
export function SupplierFormDialog(props: SupplierFormProps) {
  const { data = [], forms } = useLive(['bank_account_profiles'], () => listRecords('bank_account_profiles'))
  // This return has to stand before `SupplierForm` is rendered: mounted too early, the form would
  // start without the saved account and keep those values.
  if (forms.status === 'loading') return null
  // For a new supplier no profile is looked up, and the bank fields start without an account.
  const account = props.supplier && findSupplierBankProfile(data, props.supplier)
  return <SupplierForm {...props} account={account?.details} />
}

/**
 * A component of its own, since a hook may not be called after the early return above.
 */
function SupplierForm({
  supplier,
  account,
  banks,
  onClose,
}: SupplierFormProps & { account?: SavedBankAccount['details'] }) {
  const form = useForm({
    initial: valuesOf(supplier, account, banks),
    check: checkSupplier,
    // A new supplier is written with all values, an existing one only with what was changed. The
    // account is built in both cases, from the values together with the changes and the banks.
    save(values, changes) {
      const account = changedAccount(values, changes, banks)
      return supplier ? updateSupplier(supplier, changes, account) : createSupplier(values, account)
    },
    failure: supplier ? 'Failed to update supplier' : 'Failed to create supplier',
  })
  const typeOver = useTypeOver()
  // The text field and the chips get the same value and handler, so a click on "30 days" also
  // fills the field. In the text field the spread must come before its own `onChange`, or the
  // spread would replace the one that cleans the text: "30 days" becomes "30", and "100012345678"
  // is cut to "1000".
  const duePeriod = form.field('payment_terms')

  return (
    <FormDialog {...(supplier ? EDITING : ADDING)} size="lg" form={form} onClose={onClose}>
      <SupplierNameField placeholder="e.g. Acme Supplies Pvt Ltd" form={form} supplier={supplier} />
      <FieldGrid>
        <TextField label="Phone Number" type="tel" placeholder="e.g. 077 123 4567" {...form.field('phone')} />
        <TextField label="Contact Person" placeholder="e.g. Manager name" {...form.field('contact_person')} />
        <TextField
          label="Due Period (Days)"
          help="Sets transaction start date automatically"
          placeholder="e.g. 30 (days from invoice date)"
          inputMode="numeric"
          {...typeOver}
          {...duePeriod}
          // A code that is scanned into it by mistake would put every payment beyond the calendar.
          onChange={text => duePeriod.onChange(text.replace(/\D/g, '').slice(0, 4))}
        />
        <ChipGroup label="Usual due periods" options={DUE_PERIODS} {...duePeriod} />
      </FieldGrid>
      <BankFields form={form} banks={banks} />
      <AdvancedFields form={form} />
    </FormDialog>
  )
}
