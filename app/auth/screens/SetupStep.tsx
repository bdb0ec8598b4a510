import type { FormEvent, ReactNode } from 'react'
import { Button } from '../../ui/controls/Button'
import { Spinner } from '../../ui/controls/Spinner'

interface SetupStepProps {
  title: string
  text: string
  /** The label of the button that saves the step. */
  next: string
  isBusy: boolean
  onSubmit: () => void
  /** Missing in the first step. */
  onBack?: () => void
  children: ReactNode
}

const focus = (heading: HTMLElement | null) => heading?.focus()

export function SetupStep({ title, text, next, isBusy, onSubmit, onBack, children }: SetupStepProps) {
  function submit(event: FormEvent) {
    event.preventDefault()
    onSubmit()
  }

  return (
    <form className="grid gap-6" onSubmit={submit}>
      <header className="grid gap-1.5">
        {/* A later step takes the focus here and not in a field: the second half of a double Enter would submit it. */}
        <h2 ref={onBack && focus} tabIndex={-1} className="text-lg font-semibold outline-none">
          {title}
        </h2>
        <p className="text-sm text-muted">{text}</p>
      </header>
      {children}
      <div className="flex gap-3">
        {onBack && (
          <Button variant="quiet" size="lg" disabled={isBusy} onClick={onBack}>
            Back
          </Button>
        )}
        <Button type="submit" size="lg" className="flex-1" disabled={isBusy} aria-label={next}>
          {isBusy ? <Spinner size={20} /> : next}
        </Button>
      </div>
    </form>
  )
}
