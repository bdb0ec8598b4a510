interface PressedButtonsProps<Value> {
  label: string
  hideLabel?: boolean
  /** `name` is what a screen reader says in place of the short label. */
  options: readonly { value: Value; label: string; name?: string }[]
  value: Value
  onChange: (value: Value) => void
}

/** A few buttons of which one stays pressed. */
export function PressedButtons<Value extends string>(props: PressedButtonsProps<Value>) {
  const { label, hideLabel, options, value, onChange } = props
  return (
    <fieldset className="ui-field" aria-label={label}>
      {!hideLabel && <span className="ui-field__label">{label}</span>}
      <div className="appearance-buttons">
        {options.map(option => (
          <button
            key={option.value}
            type="button"
            aria-label={option.name}
            aria-pressed={option.value === value}
            onClick={() => onChange(option.value)}
          >
            {option.label}
          </button>
        ))}
      </div>
    </fieldset>
  )
}
