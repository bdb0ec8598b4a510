/*
 * Shows the business step as a controlled form that keeps no values of its own: `fields` comes
 * from the parent and edits return through `onChange`. Submitting only calls `onSubmit`, so saving
 * and the choice of the next step stay with the parent, which reports progress through `isBusy`.
 */
import type { FormEvent } from 'react'
import { Button } from '../../ui/Button'
import { Spinner } from '../../ui/Spinner'
import { type BusinessFields, BusinessInputs } from '../business/BusinessInputs'

interface BusinessFormProps {
  fields: BusinessFields
  onChange: (fields: BusinessFields) => void
  isBusy: boolean
  onSubmit: () => void
}

export function BusinessForm({ fields, onChange, isBusy, onSubmit }: BusinessFormProps) {
  function submit(event: FormEvent) {
    // The browser's own submit would reload the page before the parent could save.
    event.preventDefault()
    onSubmit()
  }

  return (
    <form className="grid gap-6" onSubmit={submit}>
      <header className="grid gap-1.5">
        <h2 className="text-lg font-semibold">Create Your Business</h2>
        <p className="text-sm text-muted">
          Enter your business information. Country and timezone were suggested from your device locale —
          change them if your shop is elsewhere. Times always follow the business timezone, even when staff
          travel.
        </p>
      </header>
      <BusinessInputs {...{ fields, onChange, isBusy }} />
      <Button type="submit" size="lg" block disabled={isBusy} aria-label="Continue to Branch Setup">
        {isBusy ? <Spinner size={20} /> : 'Continue to Branch Setup'}
      </Button>
    </form>
  )
}
