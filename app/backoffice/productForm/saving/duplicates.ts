import { formatRupeesCompact } from '../../../../common/money'
import { plainText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import type { Product } from '../../../data/products/product'

/** The same goods at the same price: more of them is stock for that product, not a new one. */
export function findMatchingInventoryByBarcodeAndPrice(
  products: readonly Product[],
  barcode: string,
  sellingPrice: number,
): Product[] {
  const key = plainText(barcode)
  return key ? products.filter(one => plainText(one.barcode) === key && hasPrice(one, sellingPrice)) : []
}

/** Goods without a barcode are known by their name, which different ones may share. Without a price yet, any will do. */
export function findNamesakes(
  namesakes: readonly Product[],
  variantName: string,
  sellingPrice: number,
): Product[] {
  const variant = plainText(variantName)
  return namesakes.filter(
    one => plainText(one.variant_name) === variant && (sellingPrice <= 0 || hasPrice(one, sellingPrice)),
  )
}

const hasPrice = (product: Product, price: number) =>
  price > 0 && readNumber(product.selling_price)?.toFixed(2) === price.toFixed(2)

export const costOf = (product: Product) => readNumber(product.average_cost ?? product.cost_price)

export const codeOf = (product: Product) =>
  product.item_code?.trim() || product.id || product.server_id || '—'

export function describeProductForPicker(product: Product): string {
  const [cost, stock] = [costOf(product), readNumber(product.stock)]
  return [
    product.product_name?.trim() || 'Item',
    product.variant_name?.trim(),
    `Code ${codeOf(product)}`,
    cost !== null && `Cost ${formatRupeesCompact(cost)}`,
    stock !== null && `Stk ${stock}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
