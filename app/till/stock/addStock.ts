/*
 * Decides who may add stock, keeps the mode flag in the till store, and leads from a scanned code
 * or a picked product to the stock dialog. openStockByCode looks the code up in the catalogue and
 * hands a single match to openStockOf, which loads the dialog before it opens the layer. A failed
 * lookup or load ends as a message on the till.
 */
import { type Product, productIds } from '../../data/products/product'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { catalogue } from '../catalogue/catalogue'
import { describeScanError } from '../register/describeRegisterError'
import { showScanFault, showTillToast } from '../screen/feedback'
import { clearSearch, openLayer } from '../screen/openLayers'
import type { Till, TillState } from '../screen/tillStore'
import { loadStockDialog } from './StockLayer'

const NOT_FOUND_MS = 2200

/**
 * One of these is enough: a till with a cashier set passes without either permission.
 */
export const mayAddStock = ({ rights, cashier }: TillState) =>
  rights.isOwnerOrAdmin ||
  rights.hasPermission('pos', 'adjust_stock') ||
  rights.hasPermission('products', 'edit') ||
  cashier !== null

/** It stays on from one product to the next, but not for somebody without the right. */
export const isAddingStock = (state: TillState) => state.isAddingStock && mayAddStock(state)

export function setAddingStock(till: Till, isOn: boolean): void {
  till.setState({ isAddingStock: isOn })
  // When this fails, the first scan tries again and says so.
  if (isOn) loadStockDialog().catch(() => {})
}

export async function openStockByCode(till: Till, code: string): Promise<void> {
  try {
    // No match and several matches both stop here with a message; exactly one goes on.
    const [product, ...others] = (await catalogue.resolveExactProductMatches(code)).matches
    if (!product) showScanFault('Item not found', NOT_FOUND_MS)
    else if (others.length > 0) showScanFault('Multiple products match. Scan a unique barcode.')
    else await openStockOf(till, product)
  } catch (error) {
    logCaughtError('Error handling barcode scan', error, { level: 'error' })
    showScanFault(describeScanError(error), 5000)
  }
}

export async function openStockOf(till: Till, product: Product): Promise<void> {
  const [productId = ''] = productIds(product)
  clearSearch(till)
  try {
    // StockLayer draws nothing until the dialog's module is there, and the module's arrival alone
    // does not redraw it, so opening has to wait for the load.
    await loadStockDialog()
  } catch {
    return showScanFault('The stock window could not be loaded. Check the connection and scan again.')
  }
  openLayer(till, 'stockAdjustment', { productId })
  showTillToast(`Stock: ${product.product_name || 'Product'}`)
}
