/*
 * The bound controls here keep no value of their own: they show what the caller passes and report
 * each change through `onChange`. `plainChoices` and `FoldOut` supply the options and the folding
 * frame around them.
 */
import type { ReactNode } from 'react'
import { Field } from '../../../../ui/form/Field'
import { NumberField } from '../../../../ui/form/NumberField'

interface Bound<Value> {
  label: string
  value: Value
  onChange: (value: Value) => void
}

export const plainChoices = <Value extends string | number>(values: readonly Value[]) =>
  values.map(value => ({ value, label: String(value) }))

export function ColourField({ label, value, onChange }: Bound<string>) {
  // The browser's colour input shows black for a value that is no colour, so the caller has to
  // pass a fallback where none is set.
  return (
    <Field label={label}>
      {wiring => (
        <input
          {...wiring}
          type="color"
          className="ui-input cursor-pointer p-1"
          value={value}
          onChange={event => onChange(event.target.value)}
        />
      )}
    </Field>
  )
}

/** Its bounds only guide: the preview draws what is typed, and saving brings it within them. */
export function MeasureField({ min, max, onChange, ...field }: Bound<number> & { min: number; max: number }) {
  // An emptied field is reported as 0, even where `min` is 1.
  return (
    <NumberField {...field} kind="whole" help={`${min} to ${max}`} onChange={value => onChange(value ?? 0)} />
  )
}

export function FoldOut({ title, open, children }: { title: string; open?: boolean; children: ReactNode }) {
  return (
    <details open={open} className="border-t border-line">
      <summary className="cursor-pointer py-2.5 text-sm font-semibold">{title}</summary>
      <div className="grid grid-cols-1 gap-3">{children}</div>
    </details>
  )
}
