import { toPlainFigure } from '../../../../../common/text/typedAmount'

const MOST_DIGITS = { quantity: 6, money: 9 }

/** The text of a field after one key of the keypad; null when the key does not fit. */
export function applyMoneyPadKey(raw: string, key: string, { isQty = false } = {}): string | null {
  const text = toPlainFigure(raw).replace(/[^\d.]/g, '')
  if (key === 'C') return ''
  if (key === '⌫') return text.slice(0, -1)
  const decimals = text.split('.')[1]
  if (key === '.') return isQty || decimals !== undefined ? null : `${text || '0'}.`
  if (decimals !== undefined) return decimals.length < 2 ? text + key : null
  const next = text === '0' ? key : text + key
  return next.length > MOST_DIGITS[isQty ? 'quantity' : 'money'] ? null : next
}

/** Whether a pause after this text means that the figure is whole. Prices of one or two digits are rare. */
export function isMoneyPadValueReady(text: string, { isQty = false } = {}): boolean {
  return isQty ? /\d/.test(text) : text.replace(/[^\d.]|\.$/g, '').length >= 3
}
