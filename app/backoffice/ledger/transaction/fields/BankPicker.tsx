/*
 * Gives the controls for naming a cheque's bank and typing its number, shared by the form's bank
 * sections and the rows of the cheque review. They hold no state: value, fault and change handler
 * come from the caller.
 */
import { getBankNameChoices, OTHER_BANK_VALUE } from '../../../../data/banks/bankChoices'
import { Select } from '../../../../ui/controls/Select'
import { TextField } from '../../../../ui/form/TextField'
import { LONGEST_CHEQUE_TEXT } from '../entry/findFault'
import type { Workplace } from '../saveEntry'

interface Control {
  value: string
  onChange: (value: string) => void
  fault: string | undefined
}

/** A bank from the list, or one whose name is typed. The built-in names serve without a network. */
export function BankPicker({ around, bank, other }: { around: Workplace; bank: Control; other: Control }) {
  // The bank of the edited transaction and the current value are added so that a name missing from
  // the other lists can still be shown as chosen.
  const listed = [
    ...around.banks.map(({ name }) => name),
    around.edited?.bank_name ?? '',
    ...getBankNameChoices(),
    bank.value,
  ]
  // The set keeps the first of equal names, so " HBL" and "HBL" give one option in the earlier
  // place. The value for another bank is taken out because it gets its own option at the end.
  const names = new Set(listed.map(name => name.trim()).filter(name => name && name !== OTHER_BANK_VALUE))
  const options = [
    ...[...names].map(name => ({ value: name, label: name })),
    { value: OTHER_BANK_VALUE, label: 'Other (type below)' },
  ]
  // An empty value is turned into null after the spread, which would otherwise put the empty text
  // back.
  return (
    <>
      <Select
        label="Bank *"
        placeholder="Select bank"
        options={options}
        {...bank}
        value={bank.value || null}
      />
      {bank.value === OTHER_BANK_VALUE && (
        <TextField
          label="Bank name *"
          placeholder="Enter bank name"
          maxLength={LONGEST_CHEQUE_TEXT}
          {...other}
        />
      )}
    </>
  )
}

export function ChequeNumberField({ label = 'Cheque number *', ...control }: Control & { label?: string }) {
  return (
    <TextField
      label={label}
      placeholder="Cheque number"
      inputMode="numeric"
      data-first-code=""
      autoComplete="off"
      maxLength={LONGEST_CHEQUE_TEXT}
      {...control}
    />
  )
}
