import { type ReactNode, useId } from 'react'
import { classes } from '../classes'

export interface FieldProps {
  label: ReactNode
  /** What to enter, in one sentence; gives way to the fault. */
  help?: ReactNode
  /** Why the entry cannot be taken. */
  fault?: ReactNode
  /** The label stays for screen readers only, where the place says it all. */
  hideLabel?: boolean
  className?: string
}

interface Wiring {
  id: string
  'aria-invalid'?: true
  'aria-describedby'?: string
}

/** Label above, help or fault below, tied to whatever control stands between them. */
export function Field({
  label,
  help,
  fault,
  hideLabel,
  className,
  children,
}: FieldProps & { children: (wiring: Wiring) => ReactNode }) {
  const id = useId()
  const note = fault || help
  return (
    <div className={classes('ui-field', className)}>
      <label htmlFor={id} className={hideLabel ? 'sr-only' : 'ui-field__label'}>
        {label}
      </label>
      {children({
        id,
        'aria-invalid': fault ? true : undefined,
        'aria-describedby': note ? `${id}-note` : undefined,
      })}
      {note && (
        <span
          id={`${id}-note`}
          className={fault ? 'ui-field__fault' : 'ui-field__help'}
          role={fault ? 'alert' : undefined}
        >
          {note}
        </span>
      )}
    </div>
  )
}
