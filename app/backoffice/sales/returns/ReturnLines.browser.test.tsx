import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ReturnSelection } from '../../../../common/sale/returnValue'
import { show } from '../../../ui/testing'
import { ReturnLines } from './ReturnLines'

test('half a kilo comes back of goods that were sold by the whole kilo', async () => {
  const line = {
    local_id: 'rice',
    product_id: 7,
    product_name: 'Rice',
    quantity: 2,
    unit_price: 240,
    line_total: 480,
  }
  function Bill() {
    const [selection, setSelection] = useState<ReturnSelection>({ rice: { quantity: 2 } })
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
  await expect.element(page.getByText('Rs. 120.00').first()).toBeVisible()
})
