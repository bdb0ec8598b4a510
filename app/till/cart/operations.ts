import type { Product } from '../../data/products/product'
import type { Till } from '../screen/tillStore'

const later = (): never => {
  throw new Error('not built yet')
}

/** Puts one unit on the bill, or says that there is none. `force` sells beyond the stock. */
export const addToCart: (
  till: Till,
  product: Product,
  options?: { force?: boolean; keepSearch?: boolean },
) => boolean = later

/** 0 and less removes the line. */
export const updateCartQuantity: (till: Till, lineKey: string, quantity: number) => void = later
/** "3+": adds to the selected line. */
export const addQuantityToSelectedItem: (till: Till, amount: number) => boolean = later
export const removeFromCart: (till: Till, lineKey: string) => void = later
/** 0 clears it. False when it was refused. */
export const updateCartItemDiscount: (till: Till, lineKey: string, cents: number) => Promise<boolean> = later

/** "+" and "-" without a number: one more or one less of the selected line, or else of the first. */
export const stepSelectedLine: (till: Till, step: 1 | -1) => void = later

/** Sets the discount on the whole bill, asking for approval where needed. */
export const applyBillDiscountGated: (till: Till, cents: number, baseCents?: number) => Promise<boolean> =
  later
/** Asked before every payment. */
export const ensureCartDiscountsPreApproved: (till: Till) => Promise<boolean> = later

/** Ends the bill, whether paid, held or thrown away. The next one has a new identity. */
export const resetBill: (till: Till, options?: { keepCustomer?: boolean }) => void = later
