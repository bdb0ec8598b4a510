/*
 * Shows the branch step as a controlled form: the values come in through `fields` and each edit
 * goes out through `onChange`, so the parent keeps what was typed. Both buttons lock while
 * `isBusy` is set, and the submit button then shows a spinner in place of its words, which is why
 * its name is repeated in `aria-label`.
 */
import type { FormEvent } from 'react'
import { Button } from '../../ui/Button'
import { Spinner } from '../../ui/Spinner'
import { type BranchFields, BranchInputs } from '../business/BranchInputs'

interface BranchFormProps {
  fields: BranchFields
  onChange: (fields: BranchFields) => void
  isBusy: boolean
  onBack: () => void
  onSubmit: () => void
}

/** Not into a field: the second half of a double Enter on the step before would finish the set-up. */
const focus = (heading: HTMLElement | null) => heading?.focus()

export function BranchForm({ fields, onChange, isBusy, onBack, onSubmit }: BranchFormProps) {
  function submit(event: FormEvent) {
    // Without this the browser would send the form itself and load a new page, losing the state
    // held by the parent.
    event.preventDefault()
    onSubmit()
  }

  return (
    <form className="grid gap-6" onSubmit={submit}>
      <header className="grid gap-1.5">
        <h2 ref={focus} tabIndex={-1} className="text-lg font-semibold outline-none">
          Create Your First Branch
        </h2>
        <p className="text-sm text-muted">Set up your main branch location</p>
      </header>
      <BranchInputs {...{ fields, onChange, isBusy }} />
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
