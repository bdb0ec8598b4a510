/*
 * Frames a row of price fields with a title, an optional note and an optional button that takes
 * over a saved figure. It keeps no state: the caller supplies the fields and decides what the
 * button does.
 */
import type { ReactNode } from 'react'
import { Button } from '../../../ui/controls/Button'

interface Props {
  /**
   * Names the section for assistive technology too, and is followed by the asterisk of a required
   * entry.
   */
  title: string
  /** Beside the title. */
  note?: ReactNode
  /** Takes the figure of the product that was saved last. */
  last?: { label: string; hint: string; take: () => void } | false
  children: ReactNode
}

export function CalculationRow({ title, note, last, children }: Props) {
  return (
    <section aria-label={title} className="relative grid min-w-0 grid-cols-1 gap-1.5">
      <div className="flex min-h-7 flex-wrap items-center gap-x-3 text-xs text-muted">
        <span className="mr-auto font-semibold tracking-wide">
          {title} <span className="text-bad">*</span>
        </span>
        {note}
        {last && (
          <Button variant="quiet" size="sm" className="text-ink" title={last.hint} onClick={last.take}>
            {last.label}
          </Button>
        )}
      </div>
      {children}
    </section>
  )
}
