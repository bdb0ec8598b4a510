import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { type Product, productIds } from '../../data/products/product'
import { updateLocalProduct } from '../../data/products/productWrites'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { hideOutOfStockBanner, showOutOfStockBanner, showTillFault, showTillToast } from '../screen/feedback'
import { followBill, type Till } from '../screen/tillStore'

const isYes = (value: unknown) => [true, 1, '1', 'true'].includes(value as never)

export function wouldExceedStock(product: Product, quantity: number): boolean {
  if (isYes(product.allow_sale_out_of_stock)) return false
  const stock = readNumber(product.stock) ?? 0
  return stock <= 0 || quantity > stock
}

/** One line over the till instead of a dialog: the sale goes on, with or without the product. */
export function offerOutOfStockSale(till: Till, product: Product, sell: () => void): void {
  const isSameBill = followBill(till)
  const onEnable = async () => {
    if (!(await enableOutOfStockSale(till, product)) || !isSameBill()) return
    sell()
    showTillToast('Out of stock sale enabled and item added to cart')
  }
  showOutOfStockBanner({ product, onEnable })
}

/** From now on the product may be sold beyond its stock. */
async function enableOutOfStockSale(till: Till, product: Product): Promise<boolean> {
  const { isOwnerOrAdmin, hasPermission } = till.getState().rights
  if (!isOwnerOrAdmin && !hasPermission('pos', 'allow_sale_out_of_stock')) {
    showTillFault('You do not have permission to allow sale out of stock')
    return false
  }
  try {
    await updateLocalProduct(productIds(product)[0], { allow_sale_out_of_stock: true })
    return true
  } catch (error) {
    if (!(error instanceof Refusal))
      logCaughtError('[POSPage] Error enabling out of stock sale', error, { level: 'error' })
    showTillFault('Failed to enable out of stock sale')
    return false
  } finally {
    hideOutOfStockBanner()
  }
}
