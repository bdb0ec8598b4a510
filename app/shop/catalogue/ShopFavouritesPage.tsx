/*
 * Shows the products a shopper has marked and suggests others from the same categories. Both lists
 * are drawn from the products in the catalogue state, so a favourite that is not among them does
 * not appear. With nothing saved there are no liked categories either, and the notice stands
 * alone.
 */
import { useMemo } from 'react'
import { Button } from '../../ui/controls/Button'
import { heart } from '../../ui/controls/icons'
import { Notice } from '../parts/Notice'
import { CartButton, SubPage } from '../parts/SubPage'
import { ProductGrid } from '../product/ProductGrid'
import { useCatalogue } from '../state/catalogue'
import { goBack } from '../state/navigation'
import { useFavourites } from '../state/shopper'

const MOST_SUGGESTIONS = 12

export function ShopFavouritesPage() {
  const products = useCatalogue(state => state.products)
  const favourites = useFavourites()
  // Remembered because the suggestions are drawn at random: without this they would change places
  // on any render. They are drawn anew when the products or the favourites change.
  const { saved, suggestions } = useMemo(() => {
    const saved = products.filter(({ id }) => favourites.includes(id))
    const liked = new Set(saved.map(product => product.category_id))
    // The test of category_id keeps out products without a category, which would otherwise match a
    // saved one that has none either. Each product draws its lot once, before sorting, so that
    // comparisons stay consistent: lots 0.7, 0.2 and 0.5 put the second first, then the third,
    // then the first.
    const suggestions = products
      .filter(one => one.in_stock && one.category_id && liked.has(one.category_id) && !saved.includes(one))
      .map(product => ({ product, lot: Math.random() }))
      .sort((a, b) => a.lot - b.lot)
      .slice(0, MOST_SUGGESTIONS)
      .map(({ product }) => product)
    return { saved, suggestions }
  }, [products, favourites])

  return (
    <SubPage title="My Favourites" actions={<CartButton />}>
      {saved.length === 0 && (
        <Notice icon={heart} title="No favourites yet" text="Tap the heart on any product to save it here">
          <Button size="lg" onClick={goBack}>
            Browse Products
          </Button>
        </Notice>
      )}
      {[
        { heading: `Saved Items ${saved.length}`, list: saved },
        { heading: 'You might also like', list: suggestions },
      ].map(
        ({ heading, list }) =>
          list.length > 0 && (
            <section key={heading} className="grid gap-4">
              <h2 className="text-xl font-semibold">{heading}</h2>
              <ProductGrid products={list} />
            </section>
          ),
      )}
    </SubPage>
  )
}
