import { CalendarButton } from './days/CalendarButton'
import { type DayLimits, useTypedDay } from './days/useTypedDay'
import { Field, type FieldProps } from './Field'

/** Both days belong to it. Each is YYYY-MM-DD, or empty for an open end. */
export interface DayRange {
  start: string
  end: string
}

interface DateRangeFieldProps extends FieldProps, DayLimits {
  value: DayRange
  onChange: (range: DayRange) => void
}

/** From one day to another. A day typed beyond the other end takes that end along, so that no range runs backwards. */
export function DateRangeField({ value, onChange, min, max, ...field }: DateRangeFieldProps) {
  const { start, end } = value
  const setStart = (day: string) => onChange({ start: day, end: end && end < day ? day : end })
  const setEnd = (day: string) => onChange({ start: day && day < start ? day : start, end: day })
  const first = useTypedDay(start, setStart, { min, max }, { waitsForEnd: true })
  const last = useTypedDay(end, setEnd, { min, max }, { waitsForEnd: true })

  function pick(start: string, end: string) {
    first.forget()
    last.forget()
    onChange({ start, end })
  }
  return (
    <Field {...field} fault={first.fault ?? last.fault ?? field.fault}>
      {wiring => (
        <span className="ui-input">
          <input {...first.input} {...wiring} className="w-24 flex-initial tabular-nums" />
          <span className="text-muted" aria-hidden="true">
            –
          </span>
          <input {...last.input} aria-label="Last day" className="w-24 tabular-nums" />
          <CalendarButton {...{ start, end, min, max }} isRange onPick={pick} />
        </span>
      )}
    </Field>
  )
}
