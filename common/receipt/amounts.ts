import { readCents, toRupees } from '../money'

const exact = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

/** 1,234.50: on paper always with its cents. */
export function formatReceiptAmount(rupees: unknown): string {
  return exact.format(toRupees(readCents(rupees)))
}

/** Rs. 1,234.50: printers have no sign for the rupee. */
export const formatCurrency = (rupees: unknown) => `Rs. ${formatReceiptAmount(rupees)}`

/** What is taken off, or put on where it is negative. */
export const formatDeduction = (rupees: number, format = formatReceiptAmount) =>
  `${rupees < 0 ? '+' : '-'}${format(Math.abs(rupees))}`
