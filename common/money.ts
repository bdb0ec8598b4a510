import { readNumber } from './text/numbers'

/**
 * Sums of money are whole cents while they are worked with. Halves round away from zero, so that a refund
 * is exactly the negative of its sale; the small addend keeps 1.005 from becoming 1.00.
 */
export function toCents(rupees: number): number {
  const cents = Math.abs(rupees) * 100
  const whole = Math.round(cents + cents * Number.EPSILON * 2)
  return rupees < 0 && whole !== 0 ? -whole : whole
}

/** No shop pays this many rupees: a bar code was scanned into the field. The server stores no such amount of a sale. */
export const TOO_LARGE_RUPEES = 1e10

export function toRupees(cents: number): number {
  return cents / 100
}

/** The cents of a stored amount; absent and unreadable ones count nothing. */
export function readCents(amount: unknown): number {
  return toCents(readNumber(amount) ?? 0)
}

export function sumOf<T>(items: readonly T[], amountOf: (item: T) => number): number {
  return items.reduce((sum, item) => sum + amountOf(item), 0)
}

const shortMoney = new Intl.NumberFormat(undefined, {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
  trailingZeroDisplay: 'stripIfInteger',
})

/** "1,500" or "1,500.50": cents only where there are some. */
export function formatAmount(rupees: unknown): string {
  return shortMoney.format(readNumber(rupees) ?? 0)
}

/** Money in a sentence: "Rs. 1,500". */
export function formatRupeesCompact(rupees: unknown): string {
  return `Rs. ${formatAmount(rupees)}`
}

const quantity = new Intl.NumberFormat(undefined, { maximumFractionDigits: 3, signDisplay: 'negative' })

/** "2" or "0.755". */
export function formatQuantity(amount: unknown): string {
  return quantity.format(readNumber(amount) ?? 0)
}

/** Money that is counted or compared, with a real minus: "−Rs. 1,500". */
export function formatRupees(rupees: unknown): string {
  const amount = readNumber(rupees) ?? 0
  return `${amount < 0 ? '−' : ''}${formatRupeesCompact(Math.abs(amount))}`
}

const wholeMoney = new Intl.NumberFormat(undefined, { maximumFractionDigits: 0, signDisplay: 'negative' })

/** Where cents would only lengthen a figure that is read for its size: "Rs. 1,235". */
export function formatWholeRupees(rupees: unknown): string {
  return `Rs. ${wholeMoney.format(readNumber(rupees) ?? 0)}`
}
