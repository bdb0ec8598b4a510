import { readTypedFigure } from '../../../../common/text/typedAmount'
import type { PriceMarks, ProductValues } from '../state/values'
import {
  costFromSaleAndProfit,
  displayPercentFromPrice,
  formatFixed2,
  parseLooseNumber,
  productOfBoth,
  profitFromCostAndSale,
  saleFromCostAndProfit,
} from './formulas'

// How the figures of a product follow from each other. Each change is worked through once and in one direction
// (packets → quantity → cost → sale price or profit → display price), so that no two rules chase each other.

export type PriceValues = Pick<
  ProductValues,
  | 'quantity'
  | 'totalCost'
  | 'costPrice'
  | 'profit'
  | 'profitMode'
  | 'sellingPrice'
  | 'displayPrice'
  | 'displayProfitPercent'
  | 'foreignMode'
  | 'foreignCost'
  | 'currencyRate'
  | 'packetMode'
  | 'qtyInBill'
  | 'qtyPerPacket'
>

export type Prices = PriceValues &
  PriceMarks & {
    isEdit: boolean
    /** An edited product as it was. */
    opened?: ProductValues | null
  }

/** The figures after the user has set one of them. For the store: `form.setState(priceChange('profit', '20'))`. */
export function priceChange<Name extends keyof PriceValues>(name: Name, value: PriceValues[Name]) {
  return (before: Prices): Prices => withDisplayPair(RULES[name]({ ...before, [name]: value }), before)
}

/** An offered price is never taken below the cost. */
export function saleChoice(price: number) {
  return (before: Prices): Prices => priceChange('sellingPrice', atLeastCost(before, price))(before)
}

/** The price of the product saved last is a proposal: a profit typed afterwards still changes it. */
export function lastPriceChoice(price: number) {
  return (before: Prices): Prices => {
    const proposed = { ...before, sellingPrice: atLeastCost(before, price) }
    const hasCost = parseLooseNumber(before.costPrice) > 0
    return withDisplayPair(hasCost ? withProfit(proposed) : withThirdValue(proposed, 'selling'), before)
  }
}

function atLeastCost({ costPrice }: Prices, price: number): string {
  return formatFixed2(Math.max(price, parseLooseNumber(costPrice)))
}

/** An emptied field is free to be worked out again. */
const isFilled = (text: string) => text.trim() !== ''

const RULES: Record<keyof PriceValues, (prices: Prices) => Prices> = {
  quantity: afterQuantity,
  totalCost: prices => afterCost({ ...prices, lastCostEdited: 'total_cost' }, prices.totalCost),
  costPrice: prices => afterCost({ ...prices, lastCostEdited: 'cost_price' }, prices.costPrice),
  profit: prices =>
    withThirdValue(
      { ...prices, profitManuallySet: isFilled(prices.profit), lastSaleEdited: 'profit' },
      'profit',
    ),
  profitMode: prices =>
    withThirdValue(prices, prices.profitManuallySet ? (prices.lastSaleEdited ?? 'profit') : 'cost'),
  sellingPrice: prices =>
    withThirdValue(
      { ...prices, salePriceManuallySet: isFilled(prices.sellingPrice), lastSaleEdited: 'selling' },
      'selling',
    ),
  displayPrice: prices => withDisplayProfit({ ...prices, lastDisplayEdited: 'price' }),
  displayProfitPercent: prices => withDisplayPrice({ ...prices, lastDisplayEdited: 'profit' }),
  foreignMode: withForeignCost,
  foreignCost: withForeignCost,
  currencyRate: withForeignCost,
  packetMode: withPackets,
  qtyInBill: withPackets,
  qtyPerPacket: withPackets,
}

function withPackets(prices: Prices): Prices {
  if (!prices.packetMode) return prices
  // Rounded, since 3 × 0.1 is not 0.3 to a computer.
  const pieces = Number(productOfBoth(prices.qtyInBill, prices.qtyPerPacket).toFixed(6))
  return afterQuantity({ ...prices, quantity: pieces > 0 ? String(pieces) : '' })
}

function afterQuantity(prices: Prices): Prices {
  if (prices.foreignMode) return withForeignCost(prices)
  const next = withOtherCost(prices)
  return next.costPrice === prices.costPrice ? next : withThirdValue(next, 'cost')
}

function afterCost(prices: Prices, typed: string): Prices {
  const marked: Prices = { ...prices, costPriceManuallySet: isFilled(typed), lastSaleEdited: 'cost' }
  if (prices.isEdit) return withThirdValue(marked, 'cost')
  if (isFilled(typed)) return withThirdValue(withOtherCost(marked), 'cost')
  // A profit that followed from the cost goes with it: the next price would else make a cost of it.
  const profit = prices.profitManuallySet ? prices.profit : ''
  return { ...marked, costPrice: '', totalCost: '', profit }
}

/** Of total and average cost, the one that was set last gives the other. No quantity counts as one piece. */
function withOtherCost(prices: Prices): Prices {
  const pieces = parseLooseNumber(prices.quantity) || 1
  const isTotalGiven = prices.lastCostEdited === 'total_cost'
  const given = isTotalGiven ? prices.totalCost : prices.costPrice
  const amount = parseLooseNumber(given)
  if (prices.isEdit || pieces < 0 || amount < 0 || !isFilled(given)) return prices
  return isTotalGiven
    ? { ...prices, costPrice: formatFixed2(amount / pieces) }
    : { ...prices, totalCost: formatFixed2(amount * pieces) }
}

/**
 * The cost of one piece as it is booked; null for an empty field. The average is shown in whole cents, and 3,000 pieces
 * for Rs 10,000 would come onto the bill as Rs 9,990.
 */
export function costToBook({ costPrice, totalCost, quantity, lastCostEdited }: Prices): number | null {
  const exact = parseLooseNumber(totalCost) / parseLooseNumber(quantity)
  const isShown = formatFixed2(exact) === formatFixed2(parseLooseNumber(costPrice))
  return lastCostEdited === 'total_cost' && exact > 0 && isShown
    ? Number(exact.toFixed(6))
    : readTypedFigure(costPrice)
}

function withForeignCost(prices: Prices): Prices {
  if (!prices.foreignMode) return prices
  const rupees = productOfBoth(prices.foreignCost, prices.currencyRate)
  if (rupees === 0) return { ...prices, costPrice: '', totalCost: '', costPriceManuallySet: false }
  const costPrice = formatFixed2(rupees)
  const total = productOfBoth(costPrice, prices.quantity)
  const totalCost = total > 0 ? formatFixed2(total) : ''
  const next: Prices = { ...prices, costPrice, totalCost, lastCostEdited: 'cost_price' }
  return costPrice === prices.costPrice ? next : withThirdValue(next, 'cost')
}

/**
 * Two of cost, profit and sale price give the third. What was typed stays, also while its partner is typed digit by
 * digit; only when all three were typed does the profit give way, since cost and price are what is stored.
 */
function withThirdValue(prices: Prices, changed: NonNullable<PriceMarks['lastSaleEdited']>): Prices {
  if (prices.isEdit) return withEditedValue(prices, changed)
  const cost = parseLooseNumber(prices.costPrice)
  const sale = parseLooseNumber(prices.sellingPrice)
  const profit = parseLooseNumber(prices.profit)
  const isProfitGiven = profit > 0 && (prices.profitManuallySet || cost <= 0 || sale <= 0)
  const isSaleOpen = changed !== 'selling' && !prices.salePriceManuallySet
  const isCostOpen = changed !== 'cost' && !prices.costPriceManuallySet && !prices.foreignMode

  if (isProfitGiven && isSaleOpen && cost > 0) {
    const price = Math.max(saleFromCostAndProfit(cost, profit, prices.profitMode), cost)
    return Number.isFinite(price) ? { ...prices, sellingPrice: formatFixed2(price) } : prices
  }
  if (isProfitGiven && isCostOpen && sale > 0) {
    const paid = costFromSaleAndProfit(sale, profit, prices.profitMode)
    if (paid <= 0) return prices
    // A proposed price is now the given one: the next digit of the profit would else work it out from this cost.
    const marks = { lastCostEdited: 'cost_price', salePriceManuallySet: true } as const
    return withOtherCost({ ...prices, ...marks, costPrice: formatFixed2(paid) })
  }
  return changed !== 'profit' && cost > 0 && sale > 0 ? withProfit(prices) : prices
}

/** The percentage is a part of the price: what sells at 100 has cost nothing. */
export const isWholePrice = ({ profit, profitMode }: Pick<PriceValues, 'profit' | 'profitMode'>) =>
  profitMode === 'percent' && parseLooseNumber(profit) >= 100

/**
 * Raising the margin of a product keeps its cost, and a corrected cost keeps the margin that was typed. What is no profit, as
 * an emptied field, gives the old price back.
 */
function withEditedValue(prices: Prices, changed: PriceMarks['lastSaleEdited']): Prices {
  if (changed === 'selling') return { ...prices, profit: '', profitManuallySet: false }
  if (changed !== 'profit' && !prices.profitManuallySet) return prices
  const [cost, profit] = [parseLooseNumber(prices.costPrice), parseLooseNumber(prices.profit)]
  const price = saleFromCostAndProfit(cost, profit, prices.profitMode)
  const isPrice = cost > 0 && profit > 0 && price > cost && Number.isFinite(price)
  const sellingPrice = isPrice ? formatFixed2(price) : (prices.opened ?? prices).sellingPrice
  return { ...prices, sellingPrice }
}

function withProfit(prices: Prices): Prices {
  const { costPrice, sellingPrice, profitMode } = prices
  const profit = profitFromCostAndSale(
    parseLooseNumber(costPrice),
    parseLooseNumber(sellingPrice),
    profitMode,
  )
  return { ...prices, profit: formatFixed2(profit), profitManuallySet: false }
}

/** Of display price and display profit, the one that was typed last stays when the sale price changes. */
function withDisplayPair(prices: Prices, before: Prices): Prices {
  if (prices.sellingPrice === before.sellingPrice) return prices
  return prices.lastDisplayEdited === 'profit' ? withDisplayPrice(prices) : withDisplayProfit(prices)
}

function withDisplayPrice(prices: Prices): Prices {
  const sale = parseLooseNumber(prices.sellingPrice)
  if (sale <= 0 || !isFilled(prices.displayProfitPercent)) return prices
  const price = sale + (sale * parseLooseNumber(prices.displayProfitPercent)) / 100
  return { ...prices, displayPrice: formatFixed2(price) }
}

function withDisplayProfit(prices: Prices): Prices {
  return {
    ...prices,
    displayProfitPercent: displayPercentFromPrice(prices.sellingPrice, prices.displayPrice),
  }
}
