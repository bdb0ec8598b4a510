import { formatQuantity } from '../../../common/money'

interface StockNote {
  text: string
  tone?: 'warn' | 'bad'
  /** The stock does not cover the line. */
  isInvalid?: boolean
}

const LOW = 5

/** What the stock says to a line of the bill; null when it is not known. */
export function stockNote(
  quantity: number,
  stock: number | null,
  isSoldBeyondStock: boolean,
): StockNote | null {
  if (stock === null) return null
  if (!isSoldBeyondStock && stock <= 0) return { text: 'OUT', tone: 'bad', isInvalid: true }
  if (!isSoldBeyondStock && quantity > stock) return { text: 'EXCEEDS', tone: 'bad', isInvalid: true }
  const text = `Balance: ${formatQuantity(Math.round(stock - quantity))}`
  return stock > 0 && stock <= LOW ? { text, tone: 'warn' } : { text }
}
