import { sumOf } from '../../../common/money'
import { moveStock, type SoldLine, soldPerProduct } from '../../../common/products/stock'
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import { type Product, productIds } from '../../data/products/product'
import { updateLocalProduct } from '../../data/products/productWrites'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { hideOutOfStockBanner, showOutOfStockBanner, showTillFault, showTillToast } from '../screen/feedback'
import { followBill, type Till } from '../screen/tillStore'
import type { Bill } from './bill'
import { isProductLine } from './line'

const isYes = (value: unknown) => [true, 1, '1', 'true'].includes(value as never)

export function wouldExceedStock(product: Product, quantity: number): boolean {
  if (isYes(product.allow_sale_out_of_stock)) return false
  const stock = readNumber(product.stock) ?? 0
  return stock <= 0 || quantity > stock
}

/** How much of a product the bill can have. A sale that is being edited has taken its goods off the shelf already. */
export function stockFor(editingSale: Bill['editingSale'], product: Product): number {
  const stock = readNumber(product.stock) ?? 0
  if (!editingSale) return stock
  const taken = soldPerProduct(readStoredList<SoldLine>(editingSale.items))
  return moveStock(
    stock,
    sumOf(productIds(product), id => taken.get(id) ?? 0),
  )
}

/** Whether there are not so many more of a product, beside all that the bill has of it. */
export function lacksStock({ lines, editingSale }: Bill, product: Product, more: number): boolean {
  if (isYes(product.allow_sale_out_of_stock)) return false
  const ids = productIds(product)
  const own = lines.filter(line => isProductLine(line) && ids.includes(line.product_id ?? ''))
  const units = sumOf(own, ({ quantity }) => quantity)
  return moveStock(units, more) > stockFor(editingSale, product)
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
