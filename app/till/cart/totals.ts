import type { Bill } from './bill'

/** In whole cents. */
export interface BillTotals {
  /** Quantities times prices, before any discount. */
  subtotalCents: number
  lineDiscountsCents: number
  /** What the lines add up to, after their discounts. */
  itemsCents: number
  totalCents: number
  /** By the partial payments. */
  paidCents: number
  /** Still to pay, never below 0. */
  remainingCents: number
}

export function computeBillTotals(_bill: Bill): BillTotals {
  throw new Error('not built yet')
}
