const TEN_RUPEES = 1000

/** Percents off the whole bill come to round sums, where the shop wants that. */
export function roundBillDiscount(cents: number, isRounded: boolean): number {
  return isRounded ? Math.max(0, Math.round(cents / TEN_RUPEES)) * TEN_RUPEES : cents
}

/** A discount on the whole bill as it was given in percent. */
export interface PercentOff {
  percent: number
  /** Measured by the lines before their own discounts. */
  isOfGross: boolean
  isRounded: boolean
  /** What the lines came to at that time. Goods that come later do not raise the discount. */
  baseCents: number
  /** The gift voucher that grants it, and the discount whose place it took. */
  voucher?: {
    code: string
    replaced: {
      discountCents: number
      approvedDiscountPct: number
      approvedDiscountCents: number
      percentOff: PercentOff | null
    }
  }
}

/** What it takes off lines that now come to `cents`. */
export function percentOffCents({ percent, isRounded, baseCents }: PercentOff, cents = baseCents): number {
  const base = Math.max(0, Math.min(cents, baseCents))
  return Math.min(roundBillDiscount(Math.round((base * percent) / 100), isRounded), base)
}
