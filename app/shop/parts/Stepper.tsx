/*
 * Shows a quantity between two buttons that call onChange with one less or one more. It holds no
 * state and no limits, so the parent must clamp the number and pass it back.
 */
import { IconButton } from '../../ui/controls/IconButton'
import { minus, plus } from '../../ui/controls/icons'

export function Stepper({ of, qty, onChange }: { of: string; qty: number; onChange: (qty: number) => void }) {
  return (
    <span className="inline-flex shrink-0 items-center rounded-control border border-line">
      <IconButton name={`Fewer of ${of}`} icon={minus} size="lg" onClick={() => onChange(qty - 1)} />
      <output className="min-w-8 text-center font-semibold tabular-nums">{qty}</output>
      <IconButton name={`More of ${of}`} icon={plus} size="lg" onClick={() => onChange(qty + 1)} />
    </span>
  )
}
