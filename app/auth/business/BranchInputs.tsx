import { TextField } from '../../ui/form/TextField'
import { useKeptText } from '../../ui/form/useKeptText'
import { type ContactFields, ContactInputs } from './ContactInputs'

export type BranchFields = ContactFields & { branch_name: string }

interface BranchInputsProps {
  fields: BranchFields
  onChange: (fields: BranchFields) => void
  isBusy: boolean
  autoFocus?: boolean
  /** A name that nobody typed: the first click marks it, so that it is typed over. */
  proposedName?: string
}

/** What is asked about a branch, when it is new and ever after. */
export function BranchInputs({ fields, onChange, isBusy, autoFocus, proposedName }: BranchInputsProps) {
  const typeOver = useKeptText(fields.branch_name === proposedName)
  const field = (name: keyof BranchFields) => ({
    value: fields[name],
    disabled: isBusy,
    onChange: (value: string) => onChange({ ...fields, [name]: value }),
  })

  return (
    <div className="grid gap-4 sm:grid-cols-6">
      <TextField
        {...typeOver}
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
