/*
 * Asks for a free value and leaves its meaning to applyCustomValue, which reads it as a discount
 * or as plain text. The sheet closes when that reports success and otherwise stays open with the
 * value in it.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../ui/controls/Button'
import { TextField } from '../../ui/form/TextField'
import { findLineToDiscount } from '../cart/bill'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { applyCustomValue } from './customValue'
import { TillSheet } from './TillSheet'

/** Takes a figure off the selected line, or else off the bill. */
export function CustomInputModal({ till }: { till: Till }) {
  // Serves the help text alone; applyCustomValue looks up the line again when the value is
  // submitted.
  const hasSelectedLine = useStore(till, state => findLineToDiscount(state.bill) !== undefined)
  // Kept as text, since the sign in "10%" decides between a percentage and rupees, and words are
  // accepted too.
  const [value, setValue] = useState('')
  const close = () => closeLayer(till, 'customValue')
  return (
    <TillSheet
      till={till}
      title="Enter Custom Value"
      values={value}
      onClose={close}
      onSubmit={async () => {
        if (await applyCustomValue(till, value)) close()
      }}
      footer={
        <>
          <Button variant="quiet" size="lg" onClick={close}>
            Cancel
          </Button>
          <Button type="submit" size="lg">
            Apply
          </Button>
        </>
      }
    >
      <TextField
        label="Value"
        hideLabel
        autoFocus
        // The keypad types here, and scans are kept out.
        inputClass="ui-input--number"
        placeholder="Enter value (number or text)..."
        help={`Enter a number to apply ${
          hasSelectedLine ? 'discount to selected item' : 'total discount'
        }, or text for custom command`}
        value={value}
        onChange={setValue}
      />
    </TillSheet>
  )
}
