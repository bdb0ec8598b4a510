/*
 * A number field for the low-stock limit; the limit belongs to the caller, and only the passing
 * emptiness is kept here.
 */
import { useState } from 'react'
import { NumberField } from '../../../ui/form/NumberField'

/** Stands behind the "Low Stock" chip. While it is emptied for another figure, 0 holds. */
export function LowStockLimit({ value, onChange }: { value: number; onChange: (limit: number) => void }) {
  const [isEmptied, setEmptied] = useState(false)
  return (
    <span className="flex flex-none items-center gap-1.5 text-muted">
      <span aria-hidden="true">≤</span>
      <NumberField
        hideLabel
        label="Maximum combined stock"
        title="Show combined stock at or below this number"
        kind="quantity"
        className="w-16"
        value={isEmptied ? null : value}
        onChange={limit => {
          // Clearing a 5 reports 0 but leaves the field blank. Without the flag a 0 would stand
          // before the next digit.
          setEmptied(limit === null)
          onChange(limit ?? 0)
        }}
        onBlur={() => setEmptied(false)}
      />
    </span>
  )
}
