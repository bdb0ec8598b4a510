import { TOO_LARGE_RUPEES } from '../money'

const LARGEST = TOO_LARGE_RUPEES - 0.01

const moneyFields = [
  'subtotal',
  'discount_amount',
  'tax_amount',
  'total_amount',
  'total_cost',
  'total_profit',
  'gross_profit',
  'paid_amount',
  'change_amount',
] as const

type SaleMoney = Partial<Record<(typeof moneyFields)[number], unknown>>

const isTooLarge = (amount: unknown) => Math.abs(Number(amount)) >= TOO_LARGE_RUPEES

/**
 * A barcode scanned into an amount must not stop a sale: an impossible payment counts as paid to the cent. Changes
 * the record itself and gives it back.
 */
export function clampSaleAmounts<Sale extends SaleMoney>(sale: Sale): Sale {
  const money: SaleMoney = sale
  if (isTooLarge(money.paid_amount) || isTooLarge(money.change_amount)) {
    money.paid_amount = money.total_amount ?? 0
    money.change_amount = 0
  }
  for (const field of moneyFields) {
    if (isTooLarge(money[field])) money[field] = Math.sign(Number(money[field])) * LARGEST
  }
  return sale
}
