/*
 * Turns what the dialog holds into the quantity and options of one booking, or refuses it.
 * `toAdjustment` first reads the texts into numbers, then runs its checks in a fixed order and
 * builds the result last, so a caller gets either a complete adjustment or the first fault. One
 * predicate, `goesBack`, serves both the supplier check and the stored return status, so the two
 * cannot disagree.
 */
import { isLikeACode, LIKE_A_CODE } from '../../../../common/products/scannedCode'
import { Refusal } from '../../../../common/refusal'
import { readNumber } from '../../../../common/text/numbers'
import { readTypedAmount } from '../../../../common/text/typedAmount'
import type { Product } from '../../../data/products/product'
import type { StockAction, StockAdjustment } from '../../../data/stock/recordMovement'
import {
  DEFAULT_STOCK_REMOVE_CATEGORY,
  isDamageCategory,
  STOCK_REMOVE_RETURN_NEED_RETURN,
  STOCK_REMOVE_RETURN_NONE,
} from '../../../data/stock/removalCategories'
import { isAmbiguous, type Quantity, readQuantity } from './quantity'

export interface Values {
  action: StockAction
  quantity: Quantity
  editsCost: boolean
  /** Null while nobody has touched it: the product's average then holds, with all its decimals. */
  cost: string | null
  hasNotes: boolean
  notes: string
  skipsSticker: boolean
  category: string
  needsReturn: boolean
}

export const NEW_REMOVAL = { category: DEFAULT_STOCK_REMOVE_CATEGORY, needsReturn: false }

/**
 * A `needsReturn` left over from a damage category counts for nothing once the category or the
 * action has changed.
 */
const goesBack = ({ action, category, needsReturn }: Values) =>
  action === 'remove' && needsReturn && isDamageCategory(category)

/** What is to be booked. Throws a `Refusal` for the first thing that is wrong. */
export function toAdjustment(
  values: Values,
  product: Product,
  source: { supplier_id: string | null; bill_id: string | null },
): { quantity: number; options: StockAdjustment } {
  const { action } = values
  const notes = values.hasNotes ? values.notes : ''
  const quantity = readQuantity(values.quantity.text)
  const stock = readNumber(product.stock) ?? 0
  // Untouched, blank or not edited all end up falsy and take the product's average. A typed "0" is
  // a non-empty text, so it counts as a real cost of zero.
  const typedCost = values.editsCost ? values.cost?.trim() : ''
  const cost = typedCost ? readTypedAmount(typedCost) : (readNumber(product.average_cost) ?? 0)

  if (!quantity) throw new Refusal('Quantity must be a valid number greater than 0')
  // For `1,500` the message offers 1500 or 1.500.
  if (isAmbiguous(values.quantity.text)) {
    const typed = values.quantity.text.trim()
    throw new Refusal(
      `${typed} can mean ${typed.replace(',', '')} or ${typed.replace(',', '.')}. Please type it without the comma.`,
    )
  }
  if (isLikeACode(values.quantity.text) || isLikeACode(typedCost)) throw new Refusal(LIKE_A_CODE)
  if (action === 'remove' && quantity > stock) throw new Refusal('Cannot remove more than available stock')
  if (goesBack(values) && !source.supplier_id) {
    throw new Refusal('Select the supplier to return this damaged stock')
  }
  if (cost === null || cost < 0) throw new Refusal('Cost must be a valid non-negative number')
  // Every list would take the goods for sold.
  const leaves = action === 'remove' || (action === 'set' && quantity < stock)
  if (leaves && /^\s*sale:|pos sale/i.test(notes)) {
    throw new Refusal(
      'Notes with "Sale:" or "POS Sale" are kept for sales. Please word the note differently.',
    )
  }

  // For other actions this is `false`, which spreads to nothing, so the options then carry no
  // removal fields.
  const removal = action === 'remove' && {
    stock_remove_category: values.category,
    stock_remove_return_status: goesBack(values) ? STOCK_REMOVE_RETURN_NEED_RETURN : STOCK_REMOVE_RETURN_NONE,
  }
  return { quantity, options: { ...source, cost, notes, skip_sticker: values.skipsSticker, ...removal } }
}
