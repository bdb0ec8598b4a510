import { useEffect, useState } from 'react'
import type { Product } from '../../../data/products/product'
import { runInSlices } from '../../../storage/database/pacing'
import { useCatalogue } from '../catalogueState'
import { areSame } from './listProducts'

const NO_NAMES: ReadonlyMap<string, string> = new Map()

/**
 * Gives a hook for what is worked out from the products that the page sums up, without holding up the page. It is kept
 * between visits, so that it stands with the first frame. Null until it is known.
 */
export function productSums<Sums extends object>(
  sumUp: (products: readonly Product[], names: ReadonlyMap<string, string>) => Generator<undefined, Sums>,
) {
  const known = new WeakMap<object, { of: unknown[]; sums: Sums }>()
  return (names = NO_NAMES): Sums | null => {
    const products = useCatalogue(state => state.summed)
    const stockChanges = useCatalogue(state => state.stockChanges)
    const [sums, setSums] = useState(products && (known.get(products)?.sums ?? null))
    useEffect(() => {
      if (!products) return setSums(null)
      const of = [stockChanges, names]
      const former = known.get(products)
      if (former && areSame(of, former.of)) return setSums(former.sums)
      let isCurrent = true
      const steps: Generator<undefined, Sums | null> = sumUp(products, names)
      void runInSlices(steps).then(sums => {
        if (!sums) return
        known.set(products, { of, sums })
        if (isCurrent) setSums(sums)
      })
      return () => {
        isCurrent = false
        // Changes come in bursts, and each would go on counting the whole catalogue.
        steps.return(null)
      }
    }, [products, stockChanges, names])
    return sums
  }
}
