/*
 * Checks in a browser that typing 0.5 over a whole quantity shows half the unit price, 240 × 0.5 =
 * Rs. 120. Bill keeps the selection in state, because ReturnLines only reports a change and has to
 * be handed the new selection.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ReturnSelection } from '../../../../common/sale/returnValue'
import { show } from '../../../ui/testing'
import { ReturnLines } from './ReturnLines'

// With one sold the field stands alone, with two it has step buttons beside it, so both layouts
// are typed into.
test.each([1, 2])('half a kilo comes back of %i that were sold whole', async quantity => {
  const line = {
    local_id: 'rice',
    product_id: 7,
    product_name: 'Rice',
    quantity,
    unit_price: 240,
    line_total: 240 * quantity,
  }
  function Bill() {
    const [selection, setSelection] = useState<ReturnSelection>({ rice: { quantity } })
    return (
      <ReturnLines
        lines={[{ line, returned: 0 }]}
        selection={selection}
        verb="refund"
        onChange={setSelection}
      />
    )
  }
  show(<Bill />)
  await page.getByRole('textbox', { name: 'Qty to refund' }).click()
  await userEvent.keyboard('0.5')
  await expect.element(page.getByText('Rs. 120').first()).toBeVisible()
})
