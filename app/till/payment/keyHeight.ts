import { readNumber } from '../../../common/text/numbers'
import { deviceSetting } from '../../foundation/deviceSetting'

// The height of the payment keys in percent, for large hands and small screens. All slots of the device share it.

export const PAYMENT_KEY_HEIGHT = { min: 100, max: 220, usual: 150 }

function toHeight(value: unknown): number {
  const { min, max, usual } = PAYMENT_KEY_HEIGHT
  return Math.min(max, Math.max(min, Math.round(readNumber(value) ?? usual)))
}

export const paymentKeyHeight = deviceSetting('pos_payment_method_key_height', toHeight)
