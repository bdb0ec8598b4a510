import { useState } from 'react'
import { IconButton } from '../../../ui/controls/IconButton'
import { minus, plus } from '../../../ui/controls/icons'
import { NumberField } from '../../../ui/form/NumberField'

interface StepperProps {
  label: string
  value: number
  /** Null: the field was emptied. */
  onChange: (value: number | null) => void
}

/** A number of boxes. */
export function Stepper({ label, value, onChange }: StepperProps) {
  // An emptied field counts as 1, but must not show it: the next digit would make 12 of a 2.
  const [isEmptied, setEmptied] = useState(false)
  return (
    <div className="flex items-center gap-1">
      <IconButton
        variant="quiet"
        name={`Decrease ${label.toLowerCase()}`}
        icon={minus}
        onClick={() => onChange(value - 1)}
      />
      <NumberField
        hideLabel
        kind="whole"
        className="w-18"
        label={label}
        title="Number of boxes to print"
        value={isEmptied ? null : value}
        onBlur={() => setEmptied(false)}
        onChange={typed => {
          setEmptied(typed === null)
          onChange(typed)
        }}
      />
      <IconButton
        variant="quiet"
        name={`Increase ${label.toLowerCase()}`}
        icon={plus}
        onClick={() => onChange(value + 1)}
      />
    </div>
  )
}
