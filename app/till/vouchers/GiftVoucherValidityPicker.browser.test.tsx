/*
 * Checks in a real browser that the validity picker tells a scanner's keys from a cashier's. Keys
 * are sent with made-up times, so the gaps between them are exact and the test need not wait.
 */
import { flushSync } from 'react-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { FoundVoucher } from '../../../common/vouchers/voucher'
import { shop } from '../../auth/testing'
import { show } from '../../ui/testing'
import { guardForms } from '../screen/guardForms'
import { createTillStore } from '../screen/tillStore'
import { GiftVoucherValidityPicker } from './GiftVoucherValidityPicker'

/** From `at` on. */
function press(keys: string[], at: number, gapMs = 1) {
  for (const [position, key] of keys.entries()) {
    // An event's own timeStamp is the moment it was created, so it is overridden below. flushSync
    // lets React finish its updates before the next key.
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    Object.defineProperty(event, 'timeStamp', { value: at + position * gapMs })
    flushSync(() => document.activeElement?.dispatchEvent(event))
  }
}

test('a scan neither chooses a validity nor confirms one', () => {
  const till = createTillStore({ id: 7, ...shop })
  onTestFinished(guardForms(till))
  const voucher = { code: 'GV-AB72-CD84-EF56', initial_value: 500, discount_percent: 0 } as FoundVoucher
  const answer = vi.fn()
  show(<GiftVoucherValidityPicker till={till} data={{ voucher, answer }} />)

  press(['3'], 1000)
  press([...voucher.code, 'Enter'], 2000)
  press([...'8901234567890', 'Enter'], 3000)
  // A slower scan: 13 digits 58 ms apart, with Enter at 3854.
  press([...'4793333333333', 'Enter'], 3100, 58)
  expect(answer).not.toHaveBeenCalled()
  // A lone Enter, 1146 ms after the scan, does confirm. The answer is 1 Month, so the earlier
  // digits chose nothing else.
  press(['Enter'], 5000)
  expect(answer.mock.calls).toMatchObject([[{ label: '1 Month' }]])
})
