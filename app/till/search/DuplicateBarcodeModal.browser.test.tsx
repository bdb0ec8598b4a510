/*
 * Sends key events with chosen times to the picker and reads the till's bill to see what was sold.
 */
import { flushSync } from 'react-dom'
import { expect, test, vi } from 'vitest'
import { shop } from '../../auth/testing'
import { productRow } from '../../data/products/testing'
import { show } from '../../ui/testing'
import { createTillStore } from '../screen/tillStore'
import { DuplicateBarcodeModal } from './DuplicateBarcodeModal'

/** `at`: when the key went down, in milliseconds after the picker opened. */
function press(key: string, at: number) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  // An event's own timeStamp cannot be assigned, so it is redefined; the picker measures its
  // delays by it.
  Object.defineProperty(event, 'timeStamp', { value: at })
  // Draws the outcome of one key before the next is sent, which then finds the moved focus and
  // position.
  flushSync(() => document.activeElement?.dispatchEvent(event))
}

test('neither a scanner’s second Enter nor the next scan chooses, and what is sold out cannot be chosen', async () => {
  const till = createTillStore({ id: 7, ...shop })
  const matches = [productRow(1), productRow(2, { stock: 0 }), productRow(3)]
  show(
    <DuplicateBarcodeModal till={till} data={{ code: '479', matches, matchType: 'barcode', openedAt: 0 }} />,
  )
  const sold = () => till.getState().bill.lines.map(line => line.product_name)

  press('Enter', 100)
  // Five keys one millisecond apart, from 1000 to 1004, make up the scan.
  for (const [position, key] of [...'4795', 'Enter'].entries()) press(key, 1000 + position)
  press('ArrowDown', 2000)
  press('Enter', 3000)
  expect(sold()).toEqual([])

  // From the sold-out second row the first step reaches the third, and the second step stays there
  // because the position is held within the list.
  press('ArrowDown', 4000)
  press('ArrowDown', 5000)
  press('Enter', 6000)
  await vi.waitFor(() => expect(sold()).toEqual(['Product 3']))
})
