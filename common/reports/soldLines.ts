import { readCents, sumOf, toCents } from '../money'
import { saleAmountCostProfit } from '../sale/classification'
import { isExchangeReturn } from '../sale/lineKinds'
import type { StoredSale, StoredSaleLine } from '../sale/records'
import { partOf } from '../sale/returnValue'
import { readNumber } from '../text/numbers'

export interface SoldLine {
  line: StoredSaleLine
  /** Below 0 where goods came back, like value and profit. */
  quantity: number
  value: number
  profit: number
}

/** In cents, as the line stands. What came back takes its cost back too. A line that knows no cost adds no profit. */
export function saleLineValueAndProfit(line: StoredSaleLine): Omit<SoldLine, 'line'> {
  const given = readNumber(line.quantity) ?? 0
  // Not by `is_refund`: a sold line that came back whole bears that mark too, beside the line of the refund.
  const sign = isExchangeReturn(line) || given < 0 ? -1 : 1
  const quantity = sign * Math.abs(given)
  const listed =
    toCents((readNumber(line.unit_price) ?? 0) * quantity) - sign * readCents(line.discount_amount)
  const value = readNumber(line.line_total) === null ? listed : readCents(line.line_total)
  const cost = readNumber(line.line_cost) ?? ((readNumber(line.cost_price) ?? 0) * quantity || null)
  if (cost === null) return { quantity, value, profit: readCents(line.line_profit) }
  return { quantity, value, profit: value - sign * toCents(Math.abs(cost)) }
}

/**
 * The lines of a bill, each with its share of what was taken off the bill as a whole: together they earn what the
 * reports say of the bill.
 */
export function soldLines(sale: StoredSale, lines: readonly StoredSaleLine[]): SoldLine[] {
  const beforeDiscount = readNumber(sale.total_profit)
  const offBill =
    beforeDiscount === null ? 0 : toCents(beforeDiscount) - toCents(saleAmountCostProfit(sale).profit)
  const sold = lines.map(line => ({ line, ...saleLineValueAndProfit(line) }))
  const weightOf = ({ line, value }: SoldLine) => (isExchangeReturn(line) ? 0 : Math.abs(value))
  const whole = sumOf(sold, weightOf)
  let before = 0
  return sold.map(one => {
    const off = partOf(offBill, whole, before, weightOf(one))
    before += weightOf(one)
    return { ...one, value: one.value - off, profit: one.profit - off }
  })
}
