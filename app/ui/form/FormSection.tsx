import { type ReactNode, useState } from 'react'
import { Icon } from '../controls/Icon'
import { down, forward } from '../controls/icons'

/** Fields two to a row, and one on a phone. `className="col-span-full"` gives a field the whole row. */
export function FieldGrid({ children }: { children: ReactNode }) {
  return <div className="grid grid-cols-1 gap-3.5 sm:grid-cols-2">{children}</div>
}

interface FormSectionProps {
  title: string
  about?: string
  children: ReactNode
}

/** Fields that belong together, under a line. */
export function FormSection({ title, about, children }: FormSectionProps) {
  return (
    <section className="grid gap-3 border-t border-line pt-3.5">
      <div>
        <h3 className="font-semibold">{title}</h3>
        <p className="text-xs text-muted">{about}</p>
      </div>
      <FieldGrid>{children}</FieldGrid>
    </section>
  )
}

interface FoldedSectionProps extends FormSectionProps {
  aboutWhileOpen?: string
  /** Tells, while it is closed, that something is filled in. */
  mark?: ReactNode
  startsOpen?: boolean
  /** Opens it: nobody can mend what he does not see. */
  hasFault?: boolean
}

/** A section for fields that most people leave alone. */
export function FoldedSection(props: FoldedSectionProps) {
  const { title, about, aboutWhileOpen = about, mark, startsOpen = false, hasFault, children } = props
  const [isOpen, setOpen] = useState(startsOpen)
  if (hasFault && !isOpen) setOpen(true)
  return (
    <section className="grid gap-3 border-t border-line pt-3.5">
      <button
        type="button"
        className="flex min-h-control items-center gap-3 rounded-small text-left"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <span className="min-w-0 flex-1">
          <span className="block font-semibold">{title}</span>
          <span className="block text-xs text-muted">{isOpen ? aboutWhileOpen : about}</span>
        </span>
        {!isOpen && mark}
        <Icon of={isOpen ? down : forward} size={16} className="text-muted" />
      </button>
      {isOpen && <FieldGrid>{children}</FieldGrid>}
    </section>
  )
}
