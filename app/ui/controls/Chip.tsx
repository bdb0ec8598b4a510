import type { ReactNode } from 'react'

interface ChipProps {
  children: ReactNode
  /** Makes it a filter that is on or off. */
  onClick?: () => void
  on?: boolean
  /** Says at more length what it does, as tooltip and to screen readers. Its words must be among these. */
  name?: string
  disabled?: boolean
}

export function Chip({ children, onClick, on = false, name, disabled }: ChipProps) {
  if (!onClick) return <span className="ui-chip">{children}</span>
  return (
    <button
      type="button"
      className="ui-chip"
      aria-pressed={on}
      aria-label={name}
      title={name}
      disabled={disabled}
      onClick={onClick}
    >
      {children}
    </button>
  )
}

interface ChipGroupProps<Value> {
  /** Spoken name of the group. */
  label: string
  options: readonly { value: Value; label: string }[]
  value: Value
  onChange: (value: Value) => void
}

/** Chips of which at most one is pressed: an order, a filter, the usual entries of a field. */
export function ChipGroup<Value>({ label, options, value, onChange }: ChipGroupProps<Value>) {
  return (
    <fieldset aria-label={label} className="flex min-w-0 flex-wrap items-center gap-2">
      {options.map(option => (
        <Chip key={option.label} on={option.value === value} onClick={() => onChange(option.value)}>
          {option.label}
        </Chip>
      ))}
    </fieldset>
  )
}
