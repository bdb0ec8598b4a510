import { toPlainFigure } from '../../../../../common/text/typedAmount'
import type { Product } from '../../../../data/products/product'
import { formatFixed2 } from '../formulas'

/** A figure that other products have, and how many of them. */
export interface NumericSuggestion {
  value: number
  label: string
  count: number
}

/** In a large shop nearly every average cost is another one, and each key would search them all. */
const MOST_OFFERED = 3000

const OPENING_STOCK = ['initial_stock', 'quantity', 'stock', 'stock_quantity', 'stock_qty']

/** What a product says of each field that offers figures. */
export const FIGURE_OF = {
  quantity: (product: Product) => product[OPENING_STOCK.find(name => Number(product[name]) > 0) ?? 'stock'],
  costPrice: (product: Product) => product.average_cost ?? product.cost_price,
  sellingPrice: (product: Product) => product.selling_price,
}

/** The most used first. Figures that read the same with two decimals are one. */
export function rankNumericSuggestions(figures: readonly unknown[]): NumericSuggestion[] {
  const byCents = new Map<number, { value: number; count: number }>()
  for (const figure of figures) {
    const value = Number(figure)
    if (!(value > 0 && Number.isFinite(value))) continue
    const cents = Math.round(value * 100)
    const known = byCents.get(cents)
    if (known) known.count++
    else byCents.set(cents, { value, count: 1 })
  }
  return [...byCents.values()]
    .sort((a, b) => b.count - a.count || b.value - a.value)
    .slice(0, MOST_OFFERED)
    .map(figure => ({ ...figure, label: formatFixed2(figure.value) }))
}

/** Those that hold the typed digits: the figure itself, then those that begin with them, the shorter first. */
export function matchNumericSuggestions(
  suggestions: readonly NumericSuggestion[],
  typed: string,
  { isMoney }: { isMoney: boolean },
): readonly NumericSuggestion[] {
  const digits = toPlainFigure(typed.trim())
  if (!digits) return suggestions
  return suggestions
    .flatMap(suggestion => {
      const plain = String(suggestion.value)
      const place = (isMoney ? suggestion.label : plain).indexOf(digits)
      if (place < 0) return []
      return { suggestion, rank: suggestion.value === Number(digits) ? -1 : place, length: plain.length }
    })
    .sort((a, b) => a.rank - b.rank || a.length - b.length || a.suggestion.value - b.suggestion.value)
    .map(({ suggestion }) => suggestion)
}
