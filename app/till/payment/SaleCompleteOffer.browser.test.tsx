/*
 * Checks that a scan which arrives while the finished payment is shown passes through the dialog
 * to the till, even with the focus on its Close button.
 */
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { shop } from '../../auth/testing'
import { guardTexts } from '../../ui/form/scannedText'
import { show } from '../../ui/testing'
import { guardForms } from '../screen/guardForms'
import { openLayer } from '../screen/openLayers'
import { createTillStore } from '../screen/tillStore'
import { SaleCompleteOffer } from './SaleCompleteOffer'

test('the next customer’s first article is scanned while the payment is still shown', () => {
  const till = createTillStore({ id: 7, ...shop })
  // Both guards listen for keys as they do in the running till, and are taken off again when the
  // test ends.
  for (const stop of [guardForms(till), guardTexts()]) onTestFinished(stop)
  const sums = {
    discountCents: 0,
    totalCents: 100,
    paidCents: 100,
    earlierCents: 0,
    changeCents: 0,
    creditCents: 0,
  }
  const data = { billId: 'a', itemCount: 1, ...sums }
  openLayer(till, 'saleComplete', data)
  show(<SaleCompleteOffer {...{ till, data }} />)
  // dispatchEvent gives false once a listener has called preventDefault, so each true means that
  // the key was left alone.
  const isLeftToTill = [...'4791111111111', 'Enter'].map((key, position) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    // An event's timeStamp can't be set through its constructor. Keys 15 ms apart look like a
    // scanner, not like typing by hand.
    Object.defineProperty(event, 'timeStamp', { value: 5000 + position * 15 })
    return page.getByText('Close').element().dispatchEvent(event)
  })
  expect(isLeftToTill).not.toContain(false)
})
