import { readTypedFigure } from '../../../../common/text/typedAmount'
import type { ProductValues } from '../state/values'

/** A percentage is the margin on the sale price, not the markup on the cost. */
type ProfitMode = ProductValues['profitMode']

/** What a field counts as in a calculation. "1,250" is 1250; the save refuses a text that is no number. */
export const parseLooseNumber = (typed: string): number => readTypedFigure(typed) ?? 0

export function formatFixed2(value: unknown): string {
  const number = Number(value)
  return Number.isFinite(number) ? number.toFixed(2).replace(/^-(?=0\.00$)/, '') : '0.00'
}

export function profitFromCostAndSale(cost: number, sale: number, mode: ProfitMode): number {
  return mode === 'percent' ? ((sale - cost) / sale) * 100 : sale - cost
}

export function saleFromCostAndProfit(cost: number, profit: number, mode: ProfitMode): number {
  return mode === 'percent' ? cost / (1 - profit / 100) : cost + profit
}

export function costFromSaleAndProfit(sale: number, profit: number, mode: ProfitMode): number {
  return mode === 'percent' ? sale * (1 - profit / 100) : sale - profit
}

/** By how many percent `price` lies above `base`. */
export const markupPercent = (base: number, price: number): number => ((price - base) / base) * 100

/** Packets times pieces, or a foreign cost times its rate: 0 until both are there. */
export function productOfBoth(first: string, second: string): number {
  return Math.max(parseLooseNumber(first), 0) * Math.max(parseLooseNumber(second), 0)
}

/** The text of "Display Profit %": empty until both prices are there. */
export function displayPercentFromPrice(sellingPrice: string, displayPrice: string): string {
  const [sale, shown] = [parseLooseNumber(sellingPrice), parseLooseNumber(displayPrice)]
  return sale > 0 && shown > 0 ? formatFixed2(markupPercent(sale, shown)) : ''
}
