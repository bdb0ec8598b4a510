import type { ComponentProps } from 'react'
import { NumberField } from '../../ui/form/NumberField'

/** An amount in a `TillSheet`, whose keypad types into it. */
export function FigureField(field: ComponentProps<typeof NumberField>) {
  // The keypad lies beside it: the device's own keyboard would only cover the bill.
  return <NumberField inputMode={matchMedia('(pointer: coarse)').matches ? 'none' : undefined} {...field} />
}
