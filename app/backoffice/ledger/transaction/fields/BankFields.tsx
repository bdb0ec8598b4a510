/*
 * Shows the bank part of the transaction form, either for a customer's cheque or for an account
 * that the shop pays from or to. Both sections read their values and faults from the form and send
 * each change back through it, so they keep no state of their own. bankChoiceOf decides which
 * saved accounts are offered and which one counts as chosen, and toTransactions uses the same
 * function when it builds the records. The fields for a new account appear just while that choice
 * is made.
 */
import { CHEQUE_PRINT_STATUSES } from '../../../../../common/ledger/vocabulary'
import { usePermissions } from '../../../../auth/permissions'
import { deleteSavedBankAccount } from '../../../../data/banks/bankAccounts'
import { ChipSelect } from '../../../../ui/controls/ChipSelect'
import { bank, plus } from '../../../../ui/controls/icons'
import { FormSection } from '../../../../ui/form/FormSection'
import { TextField } from '../../../../ui/form/TextField'
import { confirmDialog } from '../../../../ui/layers/confirmDialog'
import { listParts } from '../entry/division'
import { isDivided, NEW_BANK } from '../entry/entry'
import { bankChoiceOf, type SavedBank } from '../entry/savedBanks'
import type { EntryForm } from '../useEntry'
import { BankPicker, ChequeNumberField } from './BankPicker'

/**
 * Its value is what the chip row is given when isNew holds, so that this chip shows as chosen.
 */
const NEW_ACCOUNT = { value: NEW_BANK, label: 'New account', sub: 'Add bank details', icon: plus }

/**
 * Both sections use this picker on the same two values, so a bank entered for a customer's cheque
 * and one for a new account share their place in the entry.
 */
const EnteredBank = ({ form }: { form: EntryForm }) => (
  <BankPicker
    around={form.around}
    bank={form.field('cheque_bank_dropdown')}
    other={form.field('cheque_bank_other')}
  />
)

/**
 * The bank is asked for once and holds for all cheques, while a divided entry has a number for
 * each part. The numbers are kept by part number, which is how toTransactions finds them again.
 */
export function CustomerChequeFields({ form }: { form: EntryForm }) {
  const { entry, act } = form
  return (
    <FormSection title="Customer cheque">
      <EnteredBank form={form} />
      {!isDivided(entry) && <ChequeNumberField {...form.field('check_number')} />}
      {listParts(entry).map(({ number: part }) => (
        <ChequeNumberField
          key={part}
          label={`Cheque number ${part} *`}
          value={entry.division.chequeNumbers[part] ?? ''}
          fault={form.faultAt(`part ${part} number`)}
          onChange={value => act({ do: 'divide', step: { do: 'set', field: 'chequeNumbers', part, value } })}
        />
      ))}
    </FormSection>
  )
}

/** The bank account of the shop's own cheque, or of a transfer. */
export function BankAccountFields({ form }: { form: EntryForm }) {
  const { entry, act } = form
  const { options, isNew, saved, payees, isLeftOut } = bankChoiceOf(entry, form.around)
  const mayEditSuppliers = usePermissions().may('suppliers', 'update')
  // Nothing can be deleted while a transaction is being edited. Otherwise a supplier's account
  // needs the right to update suppliers, and other accounts do not.
  const mayDelete = ({ isSuppliers }: SavedBank) =>
    entry.mode !== 'edit' && (mayEditSuppliers || !isSuppliers)

  // The account is forgotten by the entry after the deletion has succeeded. If the question is
  // declined or form.run reports failure, the choice in the form stays as it was.
  async function remove({ value: key, label, sub }: SavedBank) {
    const text = `Delete this saved bank account? ${label} (${sub})`
    if (!(await confirmDialog({ title: 'Delete saved bank', text, confirm: 'Delete', danger: true }))) return
    if (await form.run(() => deleteSavedBankAccount(key), 'Failed to delete saved bank account'))
      act({ do: 'forgetSavedBank', key })
  }

  function advise(): string | undefined {
    // Deleting is mentioned just when some chip can be held, by the same test that gives the chips
    // their onHold below. With a bank chosen and nothing to delete there is no help text.
    const hasDeletable = options.some(mayDelete)
    if (isNew || saved) return hasDeletable ? 'Long-press a saved bank chip to delete it.' : undefined
    return `Select one saved bank chip or choose New account.${hasDeletable ? ' Long-press a saved bank to delete it.' : ''}`
  }

  // The star on the label goes away with isLeftOut, in which case toTransactions writes no account
  // details for the shop's own payment. In edit mode the account number loses its star too.
  return (
    <FormSection title={entry.values.payment_method === 'Check' ? 'Cheque details' : 'Bank transfer details'}>
      <ChipSelect
        label={isLeftOut ? 'Saved bank accounts' : 'Saved bank accounts *'}
        className="col-span-full"
        options={[
          NEW_ACCOUNT,
          ...options.map(option => ({
            ...option,
            icon: bank,
            onHold: mayDelete(option) ? () => remove(option) : undefined,
          })),
        ]}
        value={isNew ? NEW_BANK : saved?.value}
        help={advise()}
        fault={form.faultAt('savedBank')}
        // Chosen by its key, it would still be paid after another supplier was picked.
        onChange={key => act({ do: 'chooseSavedBank', key: key === payees?.value ? '' : key })}
      />
      {isNew && (
        <>
          <EnteredBank form={form} />
          <TextField
            label="Account holder *"
            placeholder="Account holder name"
            {...form.field('paying_account_holder')}
          />
          <TextField
            label={entry.mode === 'edit' ? 'Account number' : 'Account number *'}
            placeholder="Account number"
            data-first-code=""
            {...form.field('cheque_account_number')}
          />
          <TextField label="Branch" placeholder="Branch name" {...form.field('cheque_branch')} />
        </>
      )}
      <ChipSelect
        label="Cheque printing"
        className="col-span-full"
        options={CHEQUE_PRINT_STATUSES}
        {...form.field('cheque_print_status')}
      />
    </FormSection>
  )
}
