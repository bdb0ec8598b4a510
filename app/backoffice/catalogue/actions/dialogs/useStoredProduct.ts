import { isActiveProduct, type Product, productIds } from '../../../../data/products/product'
import { readProductsByIds } from '../../../../data/products/productLookups'
import { useLive } from '../../../../storage/live/useLive'

/** The product of a card, at once, and then as it is stored from moment to moment. Null when it has gone. */
export function useStoredProduct(given: Product): Product | null {
  const [id] = productIds(given)
  const { data = [given] } = useLive(['products'], () => readProductsByIds([id]), id)
  return data.find(isActiveProduct) ?? null
}
