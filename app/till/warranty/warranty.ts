import { isCharge, isExchangeReturn } from '../../../common/sale/lineKinds'
import { productIds } from '../../data/products/product'
import { setSavedItemWarranty } from '../../foundation/savedItemSettings'
import { type Bill, findLine, withLines } from '../cart/bill'
import { type CartLine, isProductLine } from '../cart/line'
import { selectLine } from '../cart/operations'
import { catalogue } from '../catalogue/catalogue'
import { showTillFault } from '../screen/feedback'
import { openLayer } from '../screen/openLayers'
import { changeBill, type Till } from '../screen/tillStore'

const isSold = (line: CartLine) => !isCharge(line) && !isExchangeReturn(line)

/** The selected goods, or else those added last, which stand on top. */
function pickWarrantyTargetLine({ lines, selectedLine }: Bill): CartLine | undefined {
  const sold = lines.filter(isSold)
  return sold.find(line => line.cart_item_id === selectedLine) ?? sold[0]
}

export function openWarranty(till: Till, line = pickWarrantyTargetLine(till.getState().bill)): void {
  if (!line) {
    showTillFault('Add an item first, then assign a warranty.')
    return
  }
  selectLine(till, line.cart_item_id)
  openLayer(till, 'warranty', { lineKey: line.cart_item_id })
}

/** On every line that sells this product, and from now on whenever this device sells it. Empty takes it away. */
export function updateCartItemWarranty(till: Till, lineKey: string, text: string): void {
  const target = findLine(till.getState().bill, lineKey)
  if (!target) return
  const isMeant = (line: CartLine) =>
    line === target || (isProductLine(line) && line.product_id === target.product_id)
  const change = ({ warranty, ...line }: CartLine): CartLine => (text ? { ...line, warranty: text } : line)
  changeBill(till, bill =>
    withLines(
      bill,
      bill.lines.map(line => (isMeant(line) ? change(line) : line)),
    ),
  )
  if (!isProductLine(target)) return
  // The line may know the product by the id that it had before the server gave it one.
  const product = catalogue.byId(target.product_id)
  setSavedItemWarranty(product ? productIds(product)[0] : target.product_id, text)
}
