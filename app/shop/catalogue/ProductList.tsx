/*
 * Shows the given products with a marker after them that loads further pages. Loading, failure and
 * totals come from the catalogue state, while shown may be a narrower choice made by the caller.
 * With nothing to show, a loading text, the failure or the caller's empty notice takes the place
 * of the grid.
 */
import type { ReactNode } from 'react'
import type { ShopProduct } from '../../../common/shop/catalogue'
import { Button } from '../../ui/controls/Button'
import { Spinner } from '../../ui/controls/Spinner'
import { MoreMarker } from '../parts/MoreMarker'
import { ProductGrid } from '../product/ProductGrid'
import { loadMoreProducts, PAGE_SIZE, queryShopProducts, useCatalogue } from '../state/catalogue'

/** The catalogue as far as it is loaded, and the way to more of it. */
export function ProductList({ shown, empty }: { shown: ShopProduct[]; empty: ReactNode }) {
  const { products, total, requested, isLoading, fault } = useCatalogue()
  // The place for it is the end: that is where a shopper is when a further page fails.
  const failure = fault && (
    <p role="alert" className="grid justify-items-center gap-3 py-6 text-center text-md text-bad">
      {fault}
      <Button
        variant="quiet"
        size="lg"
        className="text-ink"
        onClick={() => queryShopProducts(products.length > 0 ? requested : 0)}
      >
        Try again
      </Button>
    </p>
  )
  if (shown.length === 0 && isLoading)
    return (
      <p role="status" className="py-16 text-center text-muted">
        Loading products…
      </p>
    )
  // The failure comes first, since "no products" would be a wrong answer to a failed request.
  if (shown.length === 0) return failure || empty

  // Judges the end by requested rather than by the products received. The closing note appears
  // only beyond one page; otherwise false is returned and React renders nothing. With 130 in total
  // and 50 held, the button says 80 remaining.
  function end() {
    if (isLoading) return <Spinner label="Loading products…" />
    if (requested >= total) return products.length > PAGE_SIZE && `✓ All ${products.length} products loaded`
    return (
      <Button variant="quiet" size="lg" className="text-ink" onClick={loadMoreProducts}>
        Load more products ({total - products.length} remaining)
      </Button>
    )
  }

  // The margin makes the marker count as near 200 pixels ahead of the window's edge. A failure
  // replaces both the spinner and the button.
  return (
    <>
      <ProductGrid products={shown} />
      <MoreMarker shown={requested} onNear={loadMoreProducts} when={{ rootMargin: '200px' }}>
        {failure || end()}
      </MoreMarker>
    </>
  )
}
