import type { ComponentProps } from 'react'
import { NumberField } from '../../ui/form/NumberField'
import type { Till } from '../screen/tillStore'
import { fieldTarget } from './fieldTarget'

interface FigureFieldProps extends ComponentProps<typeof NumberField> {
  till: Till
}

/** An amount that the till's keypad types into once the field had the focus, until another field has it. */
export function FigureField({ till, ...field }: FigureFieldProps) {
  return (
    <NumberField
      // The keypad lies beside it: the device's own keyboard would only cover the bill.
      inputMode={matchMedia('(pointer: coarse)').matches ? 'none' : undefined}
      {...field}
      onFocus={event => {
        const keypadTarget = fieldTarget(event.currentTarget)
        event.currentTarget.select()
        till.setState(({ entry }) => ({ entry: { ...entry, keypadTarget } }))
      }}
    />
  )
}
