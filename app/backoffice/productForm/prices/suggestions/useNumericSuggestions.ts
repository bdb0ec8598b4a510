import { useMemo } from 'react'
import { getCachedProducts } from '../../../../data/products/productCache'
import { useLive } from '../../../../storage/live/useLive'
import { FIGURE_OF, type NumericSuggestion, rankNumericSuggestions } from './numericSuggestions'

/** The figures that the shop's products have in this field. Counted when a product is stored, never for a key. */
export function useNumericSuggestions(
  field: keyof typeof FIGURE_OF,
  own?: number | null,
): NumericSuggestion[] {
  // The one list of the till has heard of a commit before any screen does.
  const { data: products } = useLive(['products'], getCachedProducts)
  return useMemo(
    () => rankNumericSuggestions([...(products ?? []).map(FIGURE_OF[field]), own]),
    [products, field, own],
  )
}
