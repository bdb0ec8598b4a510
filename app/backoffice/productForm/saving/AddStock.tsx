import { readTypedFigure } from '../../../../common/text/typedAmount'
import { type Product, productIds } from '../../../data/products/product'
import { showToast } from '../../../foundation/events'
import { StockAdjustmentModal } from '../../stock/StockAdjustmentModal'
import { costToBook } from '../prices/priceRules'
import { returnToTop } from '../state/enterOrder'
import { beginNextEntry, useProductFormStore } from '../state/store'

/** Books what was typed for a new product onto the one that the shop has already. */
export function AddStock({ product, onClose }: { product: Product; onClose: () => void }) {
  const form = useProductFormStore()
  const { quantity, supplierId, supplierBillNumericId } = form.getState()
  function onSuccess() {
    beginNextEntry(form, { productName: '' })
    showToast('Stock added to existing product', { type: 'success', duration: 2000 })
    // The dialog gives the focus back first.
    requestAnimationFrame(() => returnToTop(form))
  }
  return (
    <StockAdjustmentModal
      productId={productIds(product)[0] ?? ''}
      initialQuantity={readTypedFigure(quantity)}
      // An empty field is no cost of 0, which would lower the product's average.
      initialCost={costToBook(form.getState())}
      initialSupplierId={supplierId}
      initialBillId={supplierBillNumericId}
      onClose={onClose}
      onSuccess={onSuccess}
      onBackgroundError={message =>
        showToast(message || 'Failed to update stock', { type: 'error', duration: 3000 })
      }
    />
  )
}
