/*
 * Asks for the supplier's bank and, once one is chosen, for the account there. The select stores a
 * bank's name, an empty text for none, or a special value that brings up a field for typing the
 * name. Going back to no bank sets `NO_BANK` instead of the bank alone, so that the hidden fields
 * are dealt with in the same step.
 */
import type { Bank } from '../../../../common/banks/knownBanks'
import { OTHER_BANK_VALUE } from '../../../data/banks/bankChoices'
import { Select } from '../../../ui/controls/Select'
import { FormSection } from '../../../ui/form/FormSection'
import { TextField } from '../../../ui/form/TextField'
import type { Form } from '../../../ui/form/useForm'
import { listBankChoices } from './supplierBanks'
import { NO_BANK, type SupplierValues } from './supplierValues'

export function BankFields({ form, banks }: { form: Form<SupplierValues>; banks: readonly Bank[] }) {
  const { bank, supplier_name } = form.values
  // Compared with the special value and not with a name, so the list of banks can change without
  // affecting it.
  const isOther = bank === OTHER_BANK_VALUE
  // Keeps the focus from jumping here when a supplier with a saved bank is opened. After a new
  // choice it goes to the next field to fill: the bank's name for another bank, otherwise the
  // account number.
  const isNewlyChosen = bank !== form.initial.bank
  // `listBankChoices` adds the chosen name to its result. The special value must not be passed to
  // it, or it would be listed as a bank besides its own entry at the end.
  const options = [
    { value: '', label: '-- No Bank (Click to select bank) --' },
    ...listBankChoices(banks, isOther ? '' : bank).map(name => ({ value: name, label: name })),
    { value: OTHER_BANK_VALUE, label: 'Other Bank (specify)' },
  ]
  return (
    <FormSection
      title="Supplier Bank Account"
      about={
        bank ? 'Enter account number for direct bank transfers' : 'Select a bank to add bank transfer details'
      }
    >
      <Select
        label="Bank Name"
        options={options}
        value={bank}
        onChange={bank => form.set(bank ? { bank } : NO_BANK)}
      />
      {isOther && (
        <TextField
          label="Specify Bank Name *"
          placeholder="Enter bank name"
          autoFocus={isNewlyChosen}
          {...form.field('otherBank')}
        />
      )}
      {bank && (
        <>
          <TextField
            label="Account Number *"
            placeholder="e.g. 100012345678"
            data-first-code=""
            autoFocus={isNewlyChosen && !isOther}
            {...form.field('accountNumber')}
          />
          <TextField
            label="Account Holder Name"
            placeholder={supplier_name.trim() || 'Account holder name'}
            {...form.field('accountHolderName')}
          />
          <TextField label="Branch" placeholder="e.g. Colombo Fort" {...form.field('branchName')} />
        </>
      )}
    </FormSection>
  )
}
