import { readTypedFigure } from '../../../../common/text/typedAmount'
import { type Product, productIds } from '../../../data/products/product'
import { updateLocalProduct } from '../../../data/products/productWrites'
import { createStockAdjustment } from '../../../data/stock/recordMovement'
import { showToast } from '../../../foundation/events'
import { useProductRights } from '../../catalogue/useProductRights'
import { StockAdjustmentModal } from '../../stock/StockAdjustmentModal'
import { costToBook } from '../prices/priceRules'
import { returnToTop } from '../state/enterOrder'
import { beginNextEntry, useProductFormStore } from '../state/store'
import { changesByDelivery } from './duplicates'

/** Books what was typed for a new product onto the one that the shop has already. */
export function AddStock({ product, onClose }: { product: Product; onClose: () => void }) {
  const form = useProductFormStore()
  const { canEditProducts } = useProductRights()
  const { quantity, supplierId, supplierBillNumericId } = form.getState()
  const changes = changesByDelivery(product, form.getState(), canEditProducts)
  const [id = ''] = productIds(product)
  async function book(...adjustment: Parameters<typeof createStockAdjustment>) {
    // Before the goods, whose stickers show the price.
    if (Object.keys(changes).length > 0) await updateLocalProduct(id, changes)
    return createStockAdjustment(...adjustment)
  }
  function onSuccess() {
    beginNextEntry(form, { productName: '' })
    showToast('Stock added to existing product', { type: 'success', duration: 2000 })
    // The dialog gives the focus back first.
    requestAnimationFrame(() => returnToTop(form))
  }
  return (
    <StockAdjustmentModal
      productId={id}
      initialQuantity={readTypedFigure(quantity)}
      // An empty field is no cost of 0, which would lower the product's average.
      initialCost={costToBook(form.getState())}
      initialSupplierId={supplierId}
      initialBillId={supplierBillNumericId}
      newPrice={changes.selling_price}
      submitAdjustment={book}
      onClose={onClose}
      onSuccess={onSuccess}
      onBackgroundError={message =>
        showToast(message || 'Failed to update stock', { type: 'error', duration: 3000 })
      }
    />
  )
}
