import type { ComponentProps, ReactNode } from 'react'
import { classes } from '../classes'
import { Icon } from '../controls/Icon'
import { Field, type FieldProps } from './Field'

export interface TextFieldProps
  extends FieldProps,
    Omit<ComponentProps<'input'>, 'className' | 'onChange' | 'value'> {
  value: string
  onChange: (value: string) => void
  /** An icon in front of the text, as in search fields. */
  icon?: string
  /** A unit or a button at the end: "kg", the eye of a password. */
  end?: ReactNode
  inputClass?: string
}

export function TextField({
  label,
  help,
  fault,
  hideLabel,
  className,
  onChange,
  icon,
  end,
  inputClass,
  ...input
}: TextFieldProps) {
  return (
    <Field {...{ label, help, fault, hideLabel, className }}>
      {wiring => (
        <span className={classes('ui-input', inputClass)}>
          {icon && <Icon of={icon} className="text-muted" />}
          <input type="text" {...input} {...wiring} onChange={event => onChange(event.target.value)} />
          {end && (typeof end === 'string' ? <span className="ui-input__side">{end}</span> : end)}
        </span>
      )}
    </Field>
  )
}
