/*
 * Adds up, for each supplier, what was delivered and what was sold, from sales and stock movements
 * that arrive in portions. Each sale line or delivery is matched to a supplier's running `Trade`,
 * which is changed in place and shared by both passes. The sums grow with every row taken in, and
 * the lists are cut to the newest lines only after the last portion.
 */
import { toCents } from '../../../../common/money'
import { type SoldLine, soldLines } from '../../../../common/reports/soldLines'
import { isCountedSale, isReportableSale } from '../../../../common/sale/classification'
import { isCharge, isQuickItem } from '../../../../common/sale/lineKinds'
import type { StoredSale, StoredSaleLine } from '../../../../common/sale/records'
import { firstText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { getApiDateTimeMs } from '../../../../common/time/time'
import { type Product, productIds } from '../../products/product'
import { isDelivery, isStockMovementFreeIssueStockIn, type StockMovement } from '../../stock/stockMovement'
import { NO_SUPPLIER, supplierKeyOf } from '../../suppliers/supplierKey'

// What each supplier has delivered, and what was sold of it. All amounts are cents.

/** Of each list. The sums cover all. */
const MOST_LINES = 80

interface StockInLine {
  date: unknown
  productName: string
  bill: string
  quantity: number
  cost: number
  isFree: boolean
}

/**
 * One entry stands for all lines of a supplier on the same bill.
 */
interface SoldOnBill {
  date: unknown
  saleNumber: string
  quantity: number
  value: number
  profit: number
}

export interface TradeSums {
  added: { quantity: number; cost: number; count: number }
  sold: { quantity: number; value: number; profit: number; count: number }
}

export interface TradeLines {
  added: StockInLine[]
  sold: SoldOnBill[]
}

interface Trade extends TradeSums {
  lines: TradeLines
}

export interface History {
  /** In portions, since years of them would not fit. */
  sales: AsyncIterable<{ sale: StoredSale; lines: readonly StoredSaleLine[] }[]>
  movements: AsyncIterable<StockMovement[]>
  billOf: (movement: StockMovement) => string
}

/**
 * Makes a new object on every call, as the sums and lists are changed in place and must not be
 * shared between suppliers.
 */
export const noTrade = (): Trade => ({
  added: { quantity: 0, cost: 0, count: 0 },
  sold: { quantity: 0, value: 0, profit: 0, count: 0 },
  lines: { added: [], sold: [] },
})

const isCountableSale = (sale: StoredSale) =>
  isReportableSale(sale) && !sale.is_held && !sale.is_draft && !sale.held_at

/**
 * A quantity of zero or one that can't be read drops the line; a negative one passes. A line also
 * needs a readable total or, where it has no total, a readable unit price.
 */
const isCountableLine = ({ line }: SoldLine) =>
  !isCharge(line) &&
  !isQuickItem(line) &&
  Boolean(readNumber(line.quantity)) &&
  readNumber(line.line_total ?? line.unit_price) !== null

/** Until the server knows a product, a movement names it by `product_local_id` and a sale line by `source_product_id`. */
interface GoodsRow {
  product_id?: unknown
  product_local_id?: unknown
  source_product_id?: unknown
}

/** By supplier key. */
export async function sumTrade(
  { sales, movements, billOf }: History,
  products: readonly Product[],
): Promise<Map<string, Trade>> {
  // A product is entered under each of its ids, so a row finds it by whichever id it carries.
  const productById = new Map(products.flatMap(product => productIds(product).map(id => [id, product])))
  // The ids are tried in this order and the first that hits a product wins.
  const productOf = ({ product_id, product_local_id, source_product_id }: GoodsRow) =>
    [product_id, product_local_id, source_product_id].map(id => productById.get(String(id))).find(Boolean)
  const trades = new Map<string, Trade>()
  /** Goods belong to the supplier that they name, else to that of their product. */
  function tradeOf(row: StoredSaleLine | StockMovement): Trade {
    const key = supplierKeyOf(supplierKeyOf(row) === NO_SUPPLIER ? (productOf(row) ?? {}) : row)
    const trade = trades.get(key) ?? noTrade()
    trades.set(key, trade)
    return trade
  }

  function addSale({ sale, lines }: { sale: StoredSale; lines: readonly StoredSaleLine[] }): void {
    // Keyed by the `Trade` object itself, which works because `tradeOf` returns the same one for
    // the same supplier. A bill with two lines of supplier A and one of B gives one entry each,
    // A's holding the sum of its two.
    const onBill = new Map<Trade, SoldOnBill>()
    const sold = isCountableSale(sale) ? soldLines(sale, lines).filter(isCountableLine) : []
    for (const { line, quantity, value, profit } of sold) {
      const trade = tradeOf(line)
      let entry = onBill.get(trade)
      if (!entry) {
        const date = sale.created_at || sale.sale_date || sale.updated_at
        entry = {
          date,
          saleNumber: sale.sale_number?.trim() || `#${sale.id}`,
          quantity: 0,
          value: 0,
          profit: 0,
        }
        onBill.set(trade, entry)
        trade.lines.sold.push(entry)
        // Added once for each bill and supplier, not for each line. A sale that `isCountedSale`
        // turns down adds 0 here, yet its quantity, value and profit still go into the sums.
        trade.sold.count += Number(isCountedSale(sale))
      }
      // The bill's entry and the supplier's total take the same amounts, so the total stays whole
      // when entries are later cut from the list.
      for (const sum of [entry, trade.sold]) {
        sum.quantity += quantity
        sum.value += value
        sum.profit += profit
      }
    }
  }

  function addMovement(movement: StockMovement): void {
    const quantity = readNumber(movement.quantity) ?? 0
    // Movements that are no delivery, or whose quantity is zero, negative or unreadable, leave no
    // trace.
    if (!isDelivery(movement) || quantity <= 0) return
    const isFree = isStockMovementFreeIssueStockIn(movement)
    // Multiplied before it is turned into cents: 3 pieces at 1.25 make 375. Free goods cost 0
    // whatever price they carry, and so do goods without a readable one.
    const cost = isFree ? 0 : toCents(quantity * (readNumber(movement.cost ?? movement.unit_cost) ?? 0))
    const productName =
      firstText(movement.product_name, productOf(movement)?.product_name, movement.item_code) || 'Item'
    const date = movement.created_at || movement.updated_at
    const { added, lines } = tradeOf(movement)
    added.quantity += quantity
    added.cost += cost
    // `push` returns the new length, so the count follows the full list.
    added.count = lines.added.push({ date, productName, bill: billOf(movement), quantity, cost, isFree })
  }

  for await (const portion of sales) for (const one of portion) addSale(one)
  for await (const portion of movements) for (const one of portion) addMovement(one)

  // Cutting waits until everything is read, since a later portion may hold newer lines. With 200
  // deliveries the list keeps 80, while `added.count` stays 200.
  for (const { lines } of trades.values()) {
    lines.added = newest(lines.added)
    lines.sold = newest(lines.sold)
  }
  return trades
}

/**
 * Each date is parsed once, before sorting. One that can't be read counts as 0 and sorts behind
 * the present-day ones, so it is among the first to be cut.
 */
const newest = <Line extends { date: unknown }>(lines: Line[]) =>
  lines
    .map(line => ({ line, at: getApiDateTimeMs(line.date) || 0 }))
    .sort((a, b) => b.at - a.at)
    .slice(0, MOST_LINES)
    .map(({ line }) => line)
