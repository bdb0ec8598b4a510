import { getLocalProducts } from '../../../data/products/catalogue'
import { filterProductsBySearchQuery } from '../../../data/products/productSearch'
import { keyOf } from '../../../data/records/links'
import { listLocalCategories } from '../../../data/suppliers/categories'
import { listLocalSuppliers } from '../../../data/suppliers/suppliers'
import { followStored } from '../../../storage/live/followStored'
import { catalogueState } from '../catalogueState'
import { screenState } from '../screenState'
import { buildProductFilter } from './filterProducts'
import { buildNameMap } from './names'

async function read(): Promise<void> {
  const [products, suppliers, categories] = await Promise.all([
    getLocalProducts(),
    listLocalSuppliers(),
    listLocalCategories(),
  ])
  const { query, filters, visibleCount } = screenState.getState()
  const listed = filterProductsBySearchQuery(products, query).filter(buildProductFilter(filters) ?? Boolean)
  catalogueState.setState(({ stockChanges }) => ({
    products,
    stockChanges: stockChanges + 1,
    names: {
      supplierById: buildNameMap(suppliers, 'supplier_name'),
      categoryById: buildNameMap(categories, 'category_name'),
    },
    listed,
    query,
    visibleGroups: new Map(listed.slice(0, visibleCount).map(product => [keyOf(product), [product]])),
    hasMore: listed.length > visibleCount,
  }))
}

/** Keeps `catalogueState` in step with the database and the choices, until the returned function is called. */
export function followCatalogue(): () => void {
  const stops = [followStored(['products', 'suppliers', 'categories'], read), screenState.subscribe(read)]
  void read()
  return () => {
    for (const stop of stops) stop()
  }
}
