import { readNumber } from '../../../common/text/numbers'
import { emitAppEvent } from '../../foundation/events'
import { readSetting } from '../../foundation/settingsStore'

// The height of the payment keys in percent, for large hands and small screens. All slots of the device share it.

export const PAYMENT_KEY_HEIGHT = { min: 100, max: 220, usual: 150 }

const KEY = 'pos_payment_method_key_height'

function toHeight(value: unknown): number {
  const { min, max, usual } = PAYMENT_KEY_HEIGHT
  return Math.min(max, Math.max(min, Math.round(readNumber(value) ?? usual)))
}

export const getPaymentKeyHeight = () => toHeight(readSetting(KEY))

export function setPaymentKeyHeight(value: unknown): number {
  const height = toHeight(value)
  try {
    localStorage.setItem(KEY, String(height))
  } catch {
    // It holds until the page is closed.
  }
  emitAppEvent('paymentKeyHeightUpdated', height)
  return height
}
