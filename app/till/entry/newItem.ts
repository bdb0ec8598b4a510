/*
 * Sells an item by name and price, either as a line of this bill alone or as a catalogue product
 * that is created first. The checks all run before anything is changed, and the result tells the
 * form whether it may close. A product that already matches the entry is sold again instead of
 * being created twice. What went through is remembered in the end, as a shortcut for next time.
 */
import { readCents, TOO_LARGE_RUPEES, toCents } from '../../../common/money'
import { plainText } from '../../../common/text/cleanText'
import type { Product } from '../../data/products/product'
import { createLocalProduct } from '../../data/products/tillProducts'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { putOnTop } from '../cart/bill'
import { buildQuickItemLine } from '../cart/newLines'
import { addToCart } from '../cart/operations'
import { catalogue } from '../catalogue/catalogue'
import { playAddBeep, showTillFault, showTillToast } from '../screen/feedback'
import { clearSearch } from '../screen/openLayers'
import { changeBill, followBill, type Till } from '../screen/tillStore'
import { mayAddItems } from './newItemStart'
import { notifyPosEvent } from './notifyPosEvent'
import { rememberNewItem } from './recentNewItems'

export interface NewItemForm {
  name: string
  /**
   * Null means nothing entered; it counts as 0 in the checks and is refused.
   */
  price: number | null
  /** A product of the catalogue from now on, with cost and barcode; otherwise a line of this bill alone. */
  isForInventory: boolean
  cost: number | null
  barcode: string
}

type PricedItem = NewItemForm & { price: number }

/** Sells something that the catalogue doesn't know. False when it was refused. */
export async function handleCreateNewProduct(till: Till, form: NewItemForm): Promise<boolean> {
  const [name, price] = [form.name.trim(), form.price ?? 0]
  // The first fault found is the one shown, with the permission ahead of the entries. The last
  // step tests the larger of price and cost, so one limit holds for both, and gives false when all
  // is well.
  const fault = !mayAddItems(till.getState())
    ? 'You do not have permission to add items in POS'
    : !name
      ? 'Product name is required'
      : price <= 0
        ? 'Sale price is required and must be greater than 0'
        : Math.max(price, form.cost ?? 0) >= TOO_LARGE_RUPEES && 'Please enter a valid price'
  if (fault) {
    showTillFault(fault)
    return false
  }
  if (form.isForInventory) {
    // Carries the trimmed name and the checked price, which can no longer be null.
    const item = { ...form, name, price }
    const known = findProduct(item)
    // A failed creation ends here, so it is not remembered as a recent item.
    if (!known && !(await sellNewProduct(till, item))) return false
    if (known && addToCart(till, known)) showTillToast(`Item "${name}" added to cart`)
  } else {
    const line = { ...buildQuickItemLine(name, price), branch_id: till.scope.branch_id }
    changeBill(till, bill => putOnTop(bill, line), { row: line.cart_item_id, added: true })
    playAddBeep()
    clearSearch(till)
    showTillToast(`Item "${name}" added to cart`)
    notifyPosEvent(till, 'quick_item', name, price)
  }
  // Figures are stored as text, 50.5 as "50.5". Cost and barcode stay blank for an item of the
  // bill alone.
  rememberNewItem(till, {
    product_name: name,
    selling_price: String(price),
    average_cost: form.isForInventory ? String(form.cost ?? '') : '',
    barcode: form.isForInventory ? form.barcode.trim() : '',
    add_to_inventory: form.isForInventory,
  })
  return true
}

/** Its shortcut, pressed once more, means the product that it has become: a second one would share its barcode. */
function findProduct({ name, price, barcode }: PricedItem): Product | undefined {
  // Prices are compared in cents, and a product with a variant does not match. The cost plays no
  // part, so a changed cost still finds the existing product.
  const isSame = (a: unknown, b: unknown) => plainText(a) === plainText(b)
  return catalogue
    .all()
    .find(
      product =>
        isSame(product.product_name, name) &&
        isSame(product.barcode, barcode) &&
        isSame(product.variant_name, '') &&
        readCents(product.selling_price) === toCents(price),
    )
}

async function sellNewProduct(till: Till, item: PricedItem): Promise<boolean> {
  // Has to be taken before the wait, as it marks the bill that is open now. If another one is open
  // afterwards, the product still exists and the result is true, but it is not put on that bill.
  const isSameBill = followBill(till)
  const product = await createProduct(till, item)
  if (!product) return false
  // The next customer does not pay for it.
  const isAdded = isSameBill() && addToCart(till, product, { force: true })
  showTillToast(`Product "${item.name}" created${isAdded ? ' and added to cart' : ''}`)
  return true
}

async function createProduct(
  till: Till,
  { name, price, cost, barcode }: NewItemForm,
): Promise<Product | null> {
  try {
    // With no stock yet, the product can be sold at once only because sale out of stock is
    // allowed. An empty barcode is passed as null.
    return await createLocalProduct({
      _scope: till.scope,
      product_name: name,
      variant_name: null,
      barcode: barcode.trim() || null,
      selling_price: price,
      display_price: price,
      average_cost: cost ?? 0,
      stock: 0,
      unit: 'PCS',
      allow_sale_out_of_stock: true,
      is_active: true,
    })
  } catch (error) {
    // The failure becomes null instead of being thrown on, so the form gets its answer and can be
    // sent again.
    logCaughtError('[POSPage] Error creating new product', error, { level: 'error' })
    showTillFault('Failed to create product. Please try again.')
    return null
  }
}
