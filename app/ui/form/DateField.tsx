import { CalendarButton } from './days/CalendarButton'
import { type DayLimits, useTypedDay } from './days/useTypedDay'
import { Field, type FieldProps } from './Field'

interface DateFieldProps extends FieldProps, DayLimits {
  /** YYYY-MM-DD, or empty. */
  value: string
  onChange: (day: string) => void
  disabled?: boolean
  /** Said of a text that is no day, in place of the usual sentence. */
  unreadFault?: string
}

/** A day, typed or picked from a calendar. */
export function DateField({ value, onChange, min, max, disabled, unreadFault, ...field }: DateFieldProps) {
  const typed = useTypedDay(value, onChange, { min, max }, { unreadFault })
  function pick(day: string) {
    typed.forget()
    onChange(day)
  }
  return (
    <Field {...field} fault={typed.fault ?? field.fault}>
      {wiring => (
        <span className="ui-input">
          <input {...typed.input} {...wiring} disabled={disabled} className="w-24 tabular-nums" />
          <CalendarButton
            {...{ min, max, disabled }}
            of={field.hideLabel && field.label}
            start={value}
            end={value}
            onPick={pick}
          />
        </span>
      )}
    </Field>
  )
}
