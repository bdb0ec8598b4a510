/*
 * Lists the fields in the order the Enter key visits them, with buttons that move a row one place
 * up or down. It holds no state: a move passes a new array to `onChange`, and the rows follow the
 * `order` that comes back.
 */
import type { MouseEvent } from 'react'
import { flushSync } from 'react-dom'
import type { EnterField } from '../../../data/products/form/formSettings'
import { IconButton } from '../../../ui/controls/IconButton'
import { down, up } from '../../../ui/controls/icons'
import { ENTER_FIELD_LABELS } from './labels'

interface Props {
  order: readonly EnterField[]
  onChange: (order: EnterField[]) => void
}

export function EnterOrderList({ order, onChange }: Props) {
  function move({ currentTarget: button }: MouseEvent<HTMLButtonElement>, field: EnterField, to: number) {
    // The field is taken out before it is put in, so `to` is its final index: with A, B, C, moving
    // B to 2 gives A, C and then A, C, B. `flushSync` renders at once, so that `disabled` below
    // already tells of the new place.
    flushSync(() => onChange(order.filter(other => other !== field).toSpliced(to, 0, field)))
    // The focus goes with the row, so that one key moves it as far as it is wanted.
    const usable = button.disabled ? button.parentElement?.querySelector<HTMLElement>(':enabled') : button
    // Rows are keyed by field, so `button` is still the same element after the move. At either end
    // it has become disabled and cannot hold the focus, so the row's other button takes it.
    usable?.focus()
  }

  return (
    <ol className="divide-y divide-line">
      {order.map((field, index) => {
        const label = ENTER_FIELD_LABELS[field]
        return (
          <li key={field} className="flex items-center gap-1">
            <span className="mr-2 w-5 text-right text-muted tabular-nums">{index + 1}</span>
            <span className="flex-1">{label}</span>
            <IconButton
              name={`Move ${label} up`}
              icon={up}
              disabled={index === 0}
              onClick={event => move(event, field, index - 1)}
            />
            <IconButton
              name={`Move ${label} down`}
              icon={down}
              disabled={index === order.length - 1}
              onClick={event => move(event, field, index + 1)}
            />
          </li>
        )
      })}
    </ol>
  )
}
