import { type ReactNode, useId } from 'react'
import { classes } from '../classes'

interface ChoiceProps<Value> {
  label: ReactNode
  hideLabel?: boolean
  options: readonly { value: Value; label: ReactNode; help?: ReactNode; disabled?: boolean }[]
  value: Value | null
  onChange: (value: Value) => void
  /** segments: two to four short words side by side. list: one under the other, with room for help. */
  as?: 'segments' | 'list'
  disabled?: boolean
  /** Why the choice cannot be taken, or is needed. */
  fault?: ReactNode
  className?: string
}

/** One of a few choices that are all in sight; arrow keys move between them. */
export function Choice<Value>(props: ChoiceProps<Value>) {
  const { label, hideLabel, options, value, onChange, as = 'segments', disabled, fault, className } = props
  const name = useId()
  return (
    <fieldset
      className={classes('ui-field', className)}
      disabled={disabled}
      aria-describedby={fault ? `${name}-note` : undefined}
    >
      <legend className={hideLabel ? 'sr-only' : 'ui-field__label mb-1.25'}>{label}</legend>
      <div className={as === 'segments' ? 'ui-segments' : 'ui-choices'}>
        {options.map((option, index) => (
          <label key={`${name}-${index.toString()}`}>
            <input
              type="radio"
              className={as === 'list' ? 'ui-radio' : undefined}
              name={name}
              checked={option.value === value}
              disabled={option.disabled}
              aria-invalid={fault ? true : undefined}
              onChange={() => onChange(option.value)}
            />
            <span>
              {option.label}
              {option.help && <span className="block text-xs text-muted">{option.help}</span>}
            </span>
          </label>
        ))}
      </div>
      {fault && (
        <span id={`${name}-note`} role="alert" className="ui-field__fault">
          {fault}
        </span>
      )}
    </fieldset>
  )
}
