import { TextField } from '../../ui/form/TextField'
import { type ContactFields, ContactInputs } from './ContactInputs'

export type BranchFields = ContactFields & { branch_name: string }

interface BranchInputsProps {
  fields: BranchFields
  onChange: (fields: BranchFields) => void
  isBusy: boolean
  autoFocus?: boolean
}

/** What is asked about a branch, when it is new and ever after. */
export function BranchInputs({ fields, onChange, isBusy, autoFocus }: BranchInputsProps) {
  const field = (name: keyof BranchFields) => ({
    value: fields[name],
    disabled: isBusy,
    onChange: (value: string) => onChange({ ...fields, [name]: value }),
  })

  return (
    <div className="grid gap-4 sm:grid-cols-6">
      <TextField
        label="Branch Name *"
        placeholder="Enter branch name"
        className="sm:col-span-6"
        required
        autoFocus={autoFocus}
        {...field('branch_name')}
      />
      <ContactInputs field={field} />
    </div>
  )
}
