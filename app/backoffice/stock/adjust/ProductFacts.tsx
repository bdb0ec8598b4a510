/*
 * Shows the product's photos, code, prices, barcode and current stock in one row, read only.
 */
import { formatQuantity, formatRupeesCompact } from '../../../../common/money'
import type { Product } from '../../../data/products/product'
import { useProductRights } from '../../catalogue/useProductRights'
import { ProductPhotos } from '../photos/ProductPhotos'

export function ProductFacts({
  product,
  newPrice,
}: {
  product: Product
  /**
   * Shown beside the present price, not instead of it. Left out, the row has the present price
   * alone.
   */
  newPrice?: Product['selling_price']
}) {
  // Without this right the average cost is left out here, and the cost field in AdjustmentFields
  // starts empty for the same reason.
  const { canViewCost } = useProductRights()
  // A missing code shows a dash, while a missing barcode drops its whole entry.
  return (
    <div className="flex items-center gap-3">
      <ProductPhotos product={product} />
      <p className="flex min-w-0 flex-1 flex-wrap gap-x-4 text-sm text-muted tabular-nums [overflow-wrap:anywhere]">
        <span>Code: {product.item_code || '—'}</span>
        <span>Price: {formatRupeesCompact(product.selling_price)}</span>
        {newPrice && <span className="text-warn">New price: {formatRupeesCompact(newPrice)}</span>}
        {canViewCost && <span>Avg Cost: {formatRupeesCompact(product.average_cost)}</span>}
        {product.barcode && <span>Barcode: {product.barcode}</span>}
      </p>
      <p className="grid text-right">
        <span className="text-xs text-muted">Current Stock</span>
        <b className="text-xl font-semibold tabular-nums">{formatQuantity(product.stock)}</b>
      </p>
    </div>
  )
}
