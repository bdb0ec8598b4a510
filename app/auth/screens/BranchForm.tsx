import type { FormEvent } from 'react'
import { Button } from '../../ui/Button'
import { Spinner } from '../../ui/Spinner'
import { TextField } from '../../ui/TextField'

export type BranchFields = Record<'branch_name' | 'email' | 'phone' | 'address' | 'city' | 'state', string>

interface BranchFormProps {
  fields: BranchFields
  onChange: (fields: BranchFields) => void
  isBusy: boolean
  onBack: () => void
  onSubmit: () => void
}

export function BranchForm({ fields, onChange, isBusy, onBack, onSubmit }: BranchFormProps) {
  const field = (name: keyof BranchFields) => ({
    value: fields[name],
    disabled: isBusy,
    onChange: (value: string) => onChange({ ...fields, [name]: value }),
  })

  function submit(event: FormEvent) {
    event.preventDefault()
    onSubmit()
  }

  return (
    <form className="grid gap-6" onSubmit={submit}>
      <header className="grid gap-1.5">
        <h2 className="text-lg font-semibold">Create Your First Branch</h2>
        <p className="text-sm text-muted">Set up your main branch location</p>
      </header>
      <div className="grid gap-4 sm:grid-cols-6">
        <TextField
          label="Branch Name *"
          placeholder="Main Branch"
          className="sm:col-span-6"
          required
          autoFocus
          {...field('branch_name')}
        />
        <TextField
          label="Email"
          className="sm:col-span-3"
          type="email"
          autoComplete="email"
          {...field('email')}
        />
        <TextField
          label="Phone"
          className="sm:col-span-3"
          type="tel"
          autoComplete="tel"
          {...field('phone')}
        />
        <TextField
          label="Address"
          className="sm:col-span-2"
          autoComplete="street-address"
          {...field('address')}
        />
        <TextField label="City" className="sm:col-span-2" autoComplete="address-level2" {...field('city')} />
        <TextField
          label="State"
          className="sm:col-span-2"
          autoComplete="address-level1"
          {...field('state')}
        />
      </div>
      <div className="flex gap-3">
        <Button variant="quiet" size="lg" disabled={isBusy} onClick={onBack}>
          Back
        </Button>
        <Button type="submit" size="lg" className="flex-1" disabled={isBusy} aria-label="Finish Setup">
          {isBusy ? <Spinner size={20} /> : 'Finish Setup'}
        </Button>
      </div>
    </form>
  )
}
