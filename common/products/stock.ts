import { sumOf } from '../money'
import { readNumber } from '../text/numbers'

/** The fields of a sale line that decide whether, and of what, it takes stock. */
export interface SoldLine {
  id?: unknown
  product_id?: unknown
  source_product_id?: unknown
  item_code?: unknown
  quantity?: unknown
  is_charge?: unknown
  is_quick_item?: unknown
  is_exchange_return?: unknown
  is_refund?: unknown
  skip_stock_movement?: unknown
}

const itemCodesWithoutStock = new Set<unknown>(['CHARGE', 'QUICK-ITEM', 'EXCH-RETURN', 'REFUND'])

/** Each says that a line is no goods which went out. */
export const MARKS_WITHOUT_STOCK = [
  'is_charge',
  'is_quick_item',
  'is_exchange_return',
  'is_refund',
  'skip_stock_movement',
] as const

export function takesStock(line: SoldLine): boolean {
  const isGoods = !MARKS_WITHOUT_STOCK.some(mark => line[mark])
  return isGoods && !itemCodesWithoutStock.has(line.item_code) && (readNumber(line.quantity) ?? 0) > 0
}

/** The id is text here, as in every look-up key: 7 and "7" are one product. Empty when the line names none. */
export function soldProductId(line: SoldLine): string {
  return String(line.product_id || line.source_product_id || '')
}

/** What a sale takes of each product, however many lines sell it. */
export function soldPerProduct(lines: readonly SoldLine[]): Map<string, number> {
  const sold = new Map<string, number>()
  for (const line of lines) {
    if (!takesStock(line)) continue
    const id = soldProductId(line)
    sold.set(id, moveStock(sold.get(id) ?? 0, Number(line.quantity)))
  }
  return sold
}

/** Weighed goods must reach exactly 0: 1.2 kg less three times 0.4 kg leaves nothing, not a trillionth. */
export function moveStock(stock: number, change: number): number {
  return Number((stock + change).toFixed(6))
}

/** Why goods went out of which nobody says more. */
export const STOCK_BALANCE = 'Stock Balance'

/**
 * What is there at its average and what comes in at its cost. Stock that was sold short has no value to keep, but free
 * goods on an empty shelf say nothing of what the next ones will cost.
 */
export function averageCostAfter(
  stock: number,
  averageCost: number,
  quantityIn: number,
  unitCost: number,
): number {
  if (stock <= 0) return unitCost || averageCost
  return (stock * averageCost + quantityIn * unitCost) / (stock + quantityIn)
}

/** How the movements of goods begin that a customer brought back, or that a corrected or deleted bill gave back. */
const GIVEN_BACK = /^(refund #|exchange return -|edited - bill #|deleted - bill #|cancelled online order #)/i

export const isGivenBack = ({ notes }: { notes?: unknown }) => GIVEN_BACK.test(String(notes ?? ''))

/**
 * The average after a cost was corrected: that of everything that was ever paid for, whatever has been sold since.
 * Free goods don't count, or they would lower the average of an edit that has nothing to do with them. What came back was
 * paid for once, with its delivery.
 */
export function averageOfPaid(
  stockIns: readonly { quantity?: unknown; cost?: unknown; notes?: unknown }[],
): number | null {
  const paid = stockIns.filter(one => Number(one.quantity) > 0 && Number(one.cost) > 0 && !isGivenBack(one))
  const value = sumOf(paid, ({ quantity, cost }) => Number(quantity) * Number(cost))
  return paid.length > 0 ? value / sumOf(paid, ({ quantity }) => Number(quantity)) : null
}
