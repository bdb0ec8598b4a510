/*
 * Draws a labelled range input with its value written out beside it. The caller owns the value: a
 * drag only reports a number through `onChange`, and the thumb follows once that number comes back
 * as `value`.
 */
import { useId } from 'react'

interface SliderProps {
  label: string
  value: number
  onChange: (value: number) => void
  min: number
  max: number
  /**
   * Also sets the decimals shown: with 0.5 a value of 2 reads 2.0, with 1 it reads 2.
   */
  step?: number
  unit?: string
  /** The label says it already. */
  hideValue?: boolean
}

export function Slider({ label, value, onChange, min, max, step = 1, unit = '', hideValue }: SliderProps) {
  const id = useId()
  return (
    <div className="grid min-w-0">
      <div className="flex items-baseline justify-between gap-2">
        <label htmlFor={id} className="ui-field__label">
          {label}
        </label>
        <span className="text-sm tabular-nums" hidden={hideValue}>
          {value.toFixed(step < 1 ? 1 : 0)} {unit}
        </span>
      </div>
      <input
        type="range"
        className="h-control w-full min-w-0 accent-accent"
        {...{ id, value, min, max, step }}
        onChange={event => onChange(event.target.valueAsNumber)}
      />
    </div>
  )
}
