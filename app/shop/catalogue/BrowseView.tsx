/*
 * Shows the catalogue while a search, a category or a collection is in force. Category chips and
 * the clear buttons change the shared filters, and the products come from the same catalogue
 * state. The search text is matched here against the products held so far, and ProductList
 * receives the matches together with the notice for an empty result.
 */
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { Icon } from '../../ui/controls/Icon'
import { close, search as lens } from '../../ui/controls/icons'
import { Notice } from '../parts/Notice'
import { WIDTH } from '../parts/SubPage'
import { clearFilters, filterCatalogue, useCatalogue } from '../state/catalogue'
import { useShop } from '../state/shop'
import { ProductList } from './ProductList'

/**
 * Setting the collection to 'all' keeps CataloguePage on this view when the category is null; with
 * no search, category or collection it would show the home instead.
 */
const chooseCategory = (category: number | null) =>
  filterCatalogue({ category, collection: { type: 'all', value: '' } })

export function BrowseView() {
  const { categories } = useShop()
  const products = useCatalogue(state => state.products)
  const { search, category } = useCatalogue(state => state.filters)
  // Phones put a blank behind a word that they complete.
  const sought = search.trim().toLowerCase()
  // Matches part of the name or the brand, ignoring case: "milk " is cut to "milk" and finds "Oat
  // Milk". An empty search is contained in any text, so it keeps all products.
  const shown = products.filter(({ name, brand }) =>
    [name, brand ?? ''].some(text => text.toLowerCase().includes(sought)),
  )
  const empty = (
    <Notice icon={lens} title="No products found" text="Try a different search or category">
      <Button size="lg" onClick={clearFilters}>
        Clear filters
      </Button>
    </Notice>
  )
  // Pressing the chip of the chosen category passes null and so lifts the choice again.
  return (
    <div className={classes(WIDTH, 'grid grid-cols-1 gap-3 py-3')}>
      {categories.length > 0 && (
        <nav aria-label="Categories" className="-m-1 flex gap-2 overflow-x-auto p-1 *:max-w-none *:shrink-0">
          <Chip on={category === null} onClick={() => chooseCategory(null)}>
            All {products.length}
          </Chip>
          {categories.map(({ id, name, product_count }) => (
            <Chip key={id} on={id === category} onClick={() => chooseCategory(id === category ? null : id)}>
              {name} {product_count}
            </Chip>
          ))}
        </nav>
      )}
      <div className="flex items-center justify-between gap-3">
        <h1 className="text-muted">
          {search ? `${shown.length} results for "${search}"` : `${shown.length} products`}
        </h1>
        <Button variant="ghost" onClick={clearFilters}>
          <Icon of={close} size={16} /> Clear
        </Button>
      </div>
      <ProductList shown={shown} empty={empty} />
    </div>
  )
}
