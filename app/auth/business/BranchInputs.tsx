import { TextField } from '../../ui/TextField'

export type BranchFields = Record<'branch_name' | 'email' | 'phone' | 'address' | 'city' | 'state', string>

interface BranchInputsProps {
  fields: BranchFields
  onChange: (fields: BranchFields) => void
  isBusy: boolean
}

/** What is asked about a branch, when it is new and ever after. */
export function BranchInputs({ fields, onChange, isBusy }: BranchInputsProps) {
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
        autoFocus
        {...field('branch_name')}
      />
      <TextField
        label="Email"
        placeholder="branch@example.com"
        className="sm:col-span-3"
        type="email"
        autoComplete="email"
        {...field('email')}
      />
      <TextField
        label="Phone"
        placeholder="+94 77 123 4567"
        className="sm:col-span-3"
        type="tel"
        autoComplete="tel"
        {...field('phone')}
      />
      <TextField
        label="Address"
        placeholder="Street address"
        className="sm:col-span-2"
        autoComplete="street-address"
        {...field('address')}
      />
      <TextField
        label="City"
        placeholder="City"
        className="sm:col-span-2"
        autoComplete="address-level2"
        {...field('city')}
      />
      <TextField
        label="State"
        placeholder="State/Province"
        className="sm:col-span-2"
        autoComplete="address-level1"
        {...field('state')}
      />
    </div>
  )
}
