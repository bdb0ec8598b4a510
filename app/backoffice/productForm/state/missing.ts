/*
 * Tells which fields still keep the form from being saved. The Enter key's walk goes to the first
 * one returned, so the order of the list decides where the user lands.
 */
import { readTypedFigure } from '../../../../common/text/typedAmount'
import type { ProductFormState } from './store'

const isPositive = (typed: string) => (readTypedFigure(typed) ?? 0) > 0

/** What `missingIn` looks at. */
export const NEEDED = [
  'isEdit',
  'host',
  'fieldSettings',
  'categoryQuery',
  'categoryId',
  'productName',
  'quantity',
  'costPrice',
  'sellingPrice',
] as const

/** The fields without which nothing can be saved, and how a sentence names them. Empty once there is something to save. */
export function missingIn(entered: Pick<ProductFormState, (typeof NEEDED)[number]>) {
  const { isEdit, host, productName, quantity, sellingPrice } = entered
  const { category, requireCategory } = entered.fieldSettings
  const hasCategory = entered.categoryQuery.trim() || entered.categoryId
  // An edit needs no quantity here. An import needs more than 0; otherwise 0 is enough, and the -1
  // makes unreadable text fail.
  const hasQuantity =
    isEdit || (host.importDraft ? isPositive(quantity) : (readTypedFigure(quantity) ?? -1) >= 0)
  const quantityName = host.importDraft ? 'the stock quantity' : 'the stock quantity (0 if there is none yet)'
  // A cost that cannot be read passes as 0, unlike the sale price, which must be above 0.
  return [
    category && requireCategory && !hasCategory && ({ entry: 'category', name: 'a category' } as const),
    !productName.trim() && ({ entry: 'productName', name: 'the item name' } as const),
    !hasQuantity && ({ entry: 'quantity', name: quantityName } as const),
    (readTypedFigure(entered.costPrice) ?? 0) < 0 &&
      ({ entry: 'costPrice', name: 'a cost of 0 or more' } as const),
    !isPositive(sellingPrice) && ({ entry: 'sellingPrice', name: 'the sale price' } as const),
  ].filter(one => one !== false)
}
