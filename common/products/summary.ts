import { toCents, toRupees } from '../money'
import type { AnyProduct } from '../records/fields/products'
import { readNumber } from '../text/numbers'

/** The totals of a catalogue. Device and server count alike, or the figures would jump with the network. */
export interface ProductsSummary {
  total: number
  /** What the stock is worth at cost and at selling price, in rupees. */
  totalCost: number
  totalSale: number
  totalCategories: number
  /** Distinct names. */
  totalItems: number
  totalVariants: number
  totalStockQty: number
}

export const stockOf = (product: AnyProduct) => readNumber(product.stock) ?? 0

/** An average of 0 is a cost: those goods were free. */
export const unitCostOf = (product: AnyProduct) => readNumber(product.average_cost ?? product.cost_price) ?? 0

/** Such a product is on no list and in no total. */
export const isSwitchedOff = ({ is_active }: Pick<AnyProduct, 'is_active'>) =>
  ['false', 'f', '0'].includes(String(is_active))

const plain = (text: unknown) => (typeof text === 'string' ? text.trim().toLowerCase() : '')

/** Pauses now and then, so that a screen can draw in between. `categoryById` has the names under each id as text. */
export function* summarizeInSteps(
  products: readonly AnyProduct[],
  categoryById: ReadonlyMap<string, string>,
): Generator<undefined, ProductsSummary> {
  const [categories, items] = [new Set<string>(), new Set<string>()]
  let [costCents, saleCents, variants, quantity, counted] = [0, 0, 0, 0, 0]
  for (const product of products) {
    const stock = stockOf(product)
    costCents += toCents(stock * unitCostOf(product))
    saleCents += toCents(stock * (readNumber(product.selling_price) ?? 0))
    quantity += stock
    const id = String(product.category_id ?? product.category_local_id ?? '')
    const category = plain(product.category_name) || plain(categoryById.get(id)) || (id && `id:${id}`)
    if (category) categories.add(category)
    const name = plain(product.product_name)
    if (name) items.add(name)
    if (plain(product.variant_name)) variants++
    if (++counted % 512 === 0) yield
  }
  return {
    total: products.length,
    totalCost: toRupees(costCents),
    totalSale: toRupees(saleCents),
    totalCategories: categories.size,
    totalItems: items.size,
    totalVariants: variants,
    totalStockQty: Math.round(quantity * 1000) / 1000,
  }
}

/** What `products/summary` answers to somebody who may see it. */
export interface SummaryReply {
  has_permission: true
  total_products: number
  total_cost_value: number
  total_sale_value: number
  total_categories: number
  total_items: number
  total_variants: number
  total_stock_qty: number
}

export function normalizeProductsSummary(
  reply: SummaryReply | { has_permission: false } | undefined,
): ProductsSummary | null {
  if (!reply?.has_permission) return null
  return {
    total: reply.total_products,
    totalCost: reply.total_cost_value,
    totalSale: reply.total_sale_value,
    totalCategories: reply.total_categories,
    totalItems: reply.total_items,
    totalVariants: reply.total_variants,
    totalStockQty: reply.total_stock_qty,
  }
}
