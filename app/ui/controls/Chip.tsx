import type { ReactNode } from 'react'

interface ChipProps {
  children: ReactNode
  /** Makes it a filter that is on or off. */
  onClick?: () => void
  on?: boolean
  /** Says at more length what it does, as tooltip and to screen readers. Its words must be among these. */
  name?: string
  disabled?: boolean
  /** Writes into a field what could be typed there: Tab passes it, or the next words would be typed into nothing. */
  isShortcut?: boolean
}

export function Chip({ children, onClick, on = false, name, disabled, isShortcut }: ChipProps) {
  if (!onClick) return <span className="ui-chip">{children}</span>
  return (
    <button
      type="button"
      className="ui-chip"
      aria-pressed={on}
      aria-label={name}
      title={name}
      disabled={disabled}
      tabIndex={isShortcut ? -1 : undefined}
      onClick={onClick}
    >
      {children}
    </button>
  )
}

interface ChipGroupProps<Value> extends Pick<ChipProps, 'isShortcut'> {
  /** Spoken name of the group. */
  label: string
  options: readonly { value: Value; label: string }[]
  value: Value
  onChange: (value: Value) => void
}

/** Chips of which at most one is pressed: an order, a filter, the usual entries of a field. */
export function ChipGroup<Value>({ label, options, value, onChange, isShortcut }: ChipGroupProps<Value>) {
  return (
    <fieldset aria-label={label} className="flex min-w-0 flex-wrap items-center gap-2">
      {options.map(option => (
        <Chip
          key={option.label}
          on={option.value === value}
          isShortcut={isShortcut}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </Chip>
      ))}
    </fieldset>
  )
}
