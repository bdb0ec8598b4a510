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

/** What a product says of each field that offers figures. */
export const FIGURE_OF = {
  quantity: ({ initial_stock, stock }: Product) => (Number(initial_stock) > 0 ? initial_stock : stock),
  costPrice: (product: Product) => product.average_cost ?? product.cost_price,
  sellingPrice: (product: Product) => product.selling_price,
}

/**
 * Counts one figure over the shop's products; those that read the same with two decimals are one. Only what changed
 * is counted again: a large shop counted anew after each saved product would stall the typing of the next.
 */
export class FigureCount<Row> {
  private rows: readonly Row[] = []
  private readonly byCents = new Map<number, { value: number; count: number }>()
  /** Keeps its order from one ranking to the next, which makes sorting it cheap. */
  private readonly figures: { value: number; count: number }[] = []

  constructor(private readonly figureOf: (row: Row) => unknown) {}

  /** The most used first. `own` counts as one more product. */
  rank(rows: readonly Row[], own?: unknown): NumericSuggestion[] {
    this.follow(rows)
    this.count(own, 1)
    const ranked = this.figures
      .sort((a, b) => b.count - a.count || b.value - a.value)
      .slice(0, MOST_OFFERED)
      .filter(({ count }) => count > 0)
      .map(figure => ({ ...figure, label: formatFixed2(figure.value) }))
    this.count(own, -1)
    return ranked
  }

  /** An unchanged product keeps its object, and its place as seen from one end of the list. */
  private follow(rows: readonly Row[]): void {
    const before = this.rows
    const most = Math.min(before.length, rows.length)
    let sameAtEnd = 0
    while (sameAtEnd < most && before.at(-1 - sameAtEnd) === rows.at(-1 - sameAtEnd)) sameAtEnd++
    const gone = before.slice(0, before.length - sameAtEnd)
    const come = rows.slice(0, rows.length - sameAtEnd)
    for (const row of gone.filter((row, place) => row !== come[place])) this.count(this.figureOf(row), -1)
    for (const row of come.filter((row, place) => row !== gone[place])) this.count(this.figureOf(row), 1)
    this.rows = rows
  }

  private count(figure: unknown, change: 1 | -1): void {
    const value = Number(figure)
    if (!(value > 0 && Number.isFinite(value))) return
    const cents = Math.round(value * 100)
    const counted = this.byCents.get(cents) ?? { value, count: 0 }
    if (!this.byCents.has(cents)) {
      this.byCents.set(cents, counted)
      this.figures.push(counted)
    }
    if (counted.count === 0) counted.value = value
    counted.count += change
  }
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
