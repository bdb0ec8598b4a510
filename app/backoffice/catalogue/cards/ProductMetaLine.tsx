import type { Product } from '../../../data/products/product'
import { useCatalogue } from '../catalogueState'
import { resolveCategoryName, resolveSupplierName } from '../model/names'
import { useCardMetadata } from './cardMetadata'
import { FitText } from './FitText'

/** Category, supplier and latest bill. Its line is kept free: they may arrive after the card. */
export function ProductMetaLine({ product }: { product: Product }) {
  const names = useCatalogue(state => state.names)
  const entry = useCardMetadata(product)
  // Goods that came in from nobody did not come from the product's usual supplier.
  const usualSupplier = entry?.has_stock_in ? '' : resolveSupplierName(product, names)
  const facts = [
    ['Category', resolveCategoryName(product, names) || entry?.category_name],
    ['Supplier', usualSupplier || entry?.supplier_name],
    ['Latest bill', entry?.label.trim()],
  ].filter(([, value]) => value)
  return (
    <div className="-my-1 h-5 shrink-0 text-xs leading-5 text-muted">
      {facts.length > 0 && (
        <FitText
          text={facts.map(([, value]) => value).join(' · ')}
          title={facts.map(fact => fact.join(': ')).join('; ')}
        />
      )}
    </div>
  )
}
