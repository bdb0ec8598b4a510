import { useMemo } from 'react'
import { getCachedProducts } from '../../../../data/products/productCache'
import { useLive } from '../../../../storage/live/useLive'
import { FIGURE_OF, FigureCount, type NumericSuggestion } from './numericSuggestions'

// They outlive the form, so that opening it again counts nothing twice.
const COUNTS = {
  quantity: new FigureCount(FIGURE_OF.quantity),
  costPrice: new FigureCount(FIGURE_OF.costPrice),
  sellingPrice: new FigureCount(FIGURE_OF.sellingPrice),
}

/** The figures that the shop's products have in this field. Counted when a product is stored, never for a key. */
export function useNumericSuggestions(
  field: keyof typeof FIGURE_OF,
  own?: number | null,
): NumericSuggestion[] {
  // The one list of the till has heard of a commit before any screen does.
  const { data: products } = useLive(['products'], getCachedProducts)
  return useMemo(() => (products ? COUNTS[field].rank(products, own) : []), [products, field, own])
}
