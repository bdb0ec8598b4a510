import { toCents } from '../../../common/money'
import { isCharge, isExchangeReturn, isQuickItem } from '../../../common/sale/lineKinds'
import { DEFAULT_POS_MAX_DISCOUNT_PERCENT } from '../../../common/staff/employees'
import { type Product, productIds } from '../../data/products/product'
import { getShortPictureUrl } from '../../data/products/productImageUrls'
import { getGeneralSettings } from '../../foundation/generalSettings'
import { getSavedItemDiscount, getSavedItemWarranty } from '../../foundation/savedItemSettings'
import { catalogue } from '../catalogue/catalogue'
import { checkProduct } from '../recheck/checking'
import {
  hideScanFault,
  playAddBeep,
  playErrorBeep,
  playRemoveBeep,
  showTillFault,
  showTillToast,
} from '../screen/feedback'
import { clearSearch } from '../screen/openLayers'
import { changeBill, type Till } from '../screen/tillStore'
import {
  type Bill,
  changeLine,
  emptyBill,
  findLine,
  findProductLine,
  firstShownLine,
  isApproved,
  putOnTop,
  removeLine,
  withoutUnearnedDiscount,
} from './bill'
import { handBack } from './handBack'
import {
  type CartLine,
  discountPercent,
  isProductLine,
  isVoucherLine,
  lineAtDiscount,
  lineAtQuantity,
} from './line'
import { productLine } from './newLines'
import { lacksStock, offerOutOfStockSale } from './outOfStock'
import { givePartsBack } from './partPayments'
import { roundQuantity } from './quantityParts'
import { whyNotUndo } from './settled'

interface AddOptions {
  /** Also beyond the stock. */
  force?: boolean
  /** Leaves the search bar alone: for scans, since the next code may be in it already. */
  keepSearch?: boolean
}

/** Puts one unit on top of the bill. False when there is none left, or while the bill is being checked. */
export function addToCart(till: Till, product: Product, options: AddOptions = {}): boolean {
  const ids = productIds(product)
  if (ids.length === 0) {
    console.warn('[addToCartInternal] Product missing id, server_id, and local_id:', product)
    return false
  }
  if (!options.keepSearch) clearSearch(till)
  if (checkProduct(till, ids)) return false
  const { bill: before } = till.getState()
  const existing = findProductLine(before, ids)
  if (!options.force && lacksStock(before, product, 1)) {
    playErrorBeep()
    offerOutOfStockSale(till, product, () => addToCart(till, product, { force: true, keepSearch: true }))
    return false
  }
  const line = existing ? oneMore(existing, product) : newProductLine(till, product)
  changeBill(till, bill => putOnTop(bill, line), {
    row: line.cart_item_id,
    added: true,
    quantity: existing && 'more',
    discount: !existing && line.discount_amount > 0,
  })
  hideScanFault()
  playAddBeep()
  return true
}

const oneMore = (line: CartLine, product: Product): CartLine => ({
  ...lineAtQuantity(line, line.quantity + 1, true),
  image: line.image || getShortPictureUrl(product),
})

/** With the discount that this device remembers for the product, where the cashier may give it. */
function newProductLine(till: Till, product: Product): CartLine {
  const [id] = productIds(product)
  const line = productLine(product, getSavedItemWarranty(id))
  if (!getGeneralSettings().saveDiscountLocally) return line
  const discounted = lineAtDiscount(line, toCents(getSavedItemDiscount(id)))
  const percent = discountPercent(discounted)
  const { cashier } = till.getState()
  const isAllowed =
    !cashier || cashier.is_cashier_admin || isApproved(percent, DEFAULT_POS_MAX_DISCOUNT_PERCENT)
  return isAllowed ? { ...discounted, discount_approved_pct: percent } : line
}

/** 0 and less removes the line. False when the quantity stays: one piece only, or not enough in stock. */
export function updateCartQuantity(till: Till, lineKey: string, wanted: number): boolean {
  const quantity = roundQuantity(wanted)
  const { bill: before } = till.getState()
  const line = findLine(before, lineKey)
  if (!line || !Number.isFinite(quantity)) return false
  if (quantity <= 0) {
    removeFromCart(till, lineKey)
    return true
  }
  if (isVoucherLine(line) || isCharge(line) || isExchangeReturn(line)) return false
  const change = () =>
    changeBill(till, bill => changeLine(bill, lineKey, latest => lineAtQuantity(latest, quantity)), {
      row: lineKey,
      quantity: quantity > line.quantity ? 'more' : 'less',
    })
  const product = isProductLine(line) ? catalogue.byId(line.product_id) : undefined
  if (product && quantity > line.quantity && lacksStock(before, product, quantity - line.quantity)) {
    offerOutOfStockSale(till, product, change)
    return false
  }
  change()
  return true
}

/** "3+": adds to the selected line, which comes to the top. */
export function addQuantityToSelectedItem(till: Till, amount: number): boolean {
  const { bill } = till.getState()
  const line = findLine(bill, bill.selectedLine)
  if (!line) return false
  if (isVoucherLine(line)) {
    showTillFault('A gift voucher can only be sold once', 2500)
    return false
  }
  if (isQuickItem(line)) {
    showTillFault('Press + once for each more of this item')
    return false
  }
  if (!isProductLine(line) || !updateCartQuantity(till, line.cart_item_id, line.quantity + amount))
    return false
  changeBill(till, latest => {
    const raised = findLine(latest, line.cart_item_id)
    return raised ? putOnTop(latest, raised) : latest
  })
  return true
}

export function removeFromCart(till: Till, lineKey: string): void {
  const { bill: before } = till.getState()
  const fault = whyNotUndo(removeLine(before, lineKey))
  if (fault) {
    showTillFault(fault)
    return
  }
  playRemoveBeep()
  changeBill(till, bill => removeLine(bill, lineKey))
  if (findLine(before, lineKey)?.exchange_token_id) showTillToast('Exchange return removed')
  const { lines, waitingBill, editingSale } = till.getState().bill
  if (lines.length > 0) return
  handBack(till, before.partialPayments)
  if (waitingBill && !editingSale) resetBill(till)
}

export function selectLine(till: Till, lineKey: string | null): void {
  changeBill(till, bill => ({ ...bill, selectedLine: lineKey }))
}

/** "+" and "-" without a number: one more or one less of the selected line, or else of the first. */
export function stepSelectedLine(till: Till, step: 1 | -1): void {
  const { bill } = till.getState()
  const line = findLine(bill, bill.selectedLine ?? firstShownLine(bill))
  if (!line) {
    playErrorBeep()
    return
  }
  const key = line.cart_item_id
  if (step < 0 && (line.quantity <= 1 || isExchangeReturn(line))) {
    removeFromCart(till, key)
    // One that may not be taken off stays selected: the next "-" is not meant for another.
    if (!findLine(till.getState().bill, key)) selectLine(till, firstShownLine(till.getState().bill))
    return
  }
  const isChanged = updateCartQuantity(till, key, line.quantity + step)
  if (isChanged) selectLine(till, key)
  const beep = !isChanged ? playErrorBeep : step > 0 ? playAddBeep : playRemoveBeep
  beep()
}

/** The last payment towards the bill was a mistake. A voucher's discount goes with it. */
export function takeBackPayment(till: Till): void {
  const without = (from: Bill) =>
    withoutUnearnedDiscount({ ...from, partialPayments: from.partialPayments.slice(0, -1) })
  const { bill } = till.getState()
  const fault = bill.partialPayments.at(-1)?.is_earlier
    ? 'This was paid with the saved sale. What is too much of it goes back when the edit is done.'
    : whyNotUndo(without(bill))
  if (fault) {
    showTillFault(fault)
    return
  }
  changeBill(till, without)
  givePartsBack(till, bill.partialPayments.slice(-1))
  showTillToast('Payment removed')
}

/** The saved sale stays as it was. What was paid towards its change is the customer's again. */
export function cancelEdit(till: Till): void {
  const { partialPayments } = till.getState().bill
  resetBill(till)
  showTillToast('Edit cancelled')
  handBack(till, partialPayments)
}

/** Ends the bill, whether paid, held or thrown away. The next one has an identity of its own. */
export function resetBill(till: Till): void {
  till.setState(({ bill }) => ({
    bill: bill.waitingBill ?? emptyBill(),
    marks: {},
  }))
}
