/*
 * Joins a number field to two buttons that step the same value, which the parent owns and gets
 * back through `onChange`.
 */
import type { ReactNode } from 'react'
import { IconButton } from '../../../../ui/controls/IconButton'
import { minus, plus } from '../../../../ui/controls/icons'
import { NumberField } from '../../../../ui/form/NumberField'

interface CounterProps {
  label: string
  kind: 'whole' | 'quantity'
  value: number | null
  onChange: (value: number | null) => void
  fault?: ReactNode
  disabled?: boolean
  autoFocus?: boolean
}

/** A figure that is typed, or counted up and down by a finger. */
export function Counter(field: CounterProps) {
  const { value, onChange, disabled } = field
  // An empty field counts as 0, and a step never goes below 0, so 0.4 less one gives 0. Rounding
  // to three decimals drops floating-point residue: 2.3 - 1 is 1.2999999999999998 and becomes 1.3.
  const key = (name: string, icon: string, by: number) => (
    <IconButton
      {...{ name, icon, disabled }}
      variant="quiet"
      className="mt-6 size-field"
      onClick={() => onChange(Math.max(0, Math.round(((value ?? 0) + by) * 1000) / 1000))}
    />
  )
  return (
    <div className="flex items-start gap-2">
      <NumberField {...field} className="min-w-0 flex-1" />
      {key('One less', minus, -1)}
      {key('One more', plus, 1)}
    </div>
  )
}
