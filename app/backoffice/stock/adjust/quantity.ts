import { moveStock } from '../../../../common/products/stock'

export interface Quantity {
  text: string
  /** Until then the first digit replaces the "1" that the dialog begins with. */
  isTyped: boolean
}

export const ONE: Quantity = { text: '1', isTyped: false }

/** Null when it is no number. A comma is the decimal point. */
export function readQuantity(text: string): number | null {
  const plain = text.trim().replace(',', '.')
  return /^(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : null
}

/** A thousand pieces as lists write them, or a kilo as a scale shows it: taken for the other, it is a thousand times off. */
export const isAmbiguous = (text: string) => /^\s*[1-9]\d{0,2},\d{3}\s*$/.test(text)

/** Never below 1, and half a kilo stays half a kilo: one less must not be more. */
export function stepQuantity({ text }: Quantity, by: 1 | -1): Quantity {
  const quantity = readQuantity(text) ?? 1
  return { text: String(Math.max(Math.min(quantity || 1, 1), moveStock(quantity, by))), isTyped: true }
}

export function appendKey(quantity: Quantity, key: string): Quantity {
  const { text, isTyped } = quantity
  if (key === '.' || key === ',') return { text: /[.,]/.test(text) ? text : `${text || '0'}.`, isTyped: true }
  if (!/^\d$/.test(key)) return quantity
  const isReplaced = text === '0' || (!isTyped && text === '1')
  return { text: isReplaced ? key : text + key, isTyped: true }
}

export const dropLastKey = ({ text }: Quantity): Quantity =>
  text.length <= 1 ? ONE : { text: text.slice(0, -1), isTyped: true }
