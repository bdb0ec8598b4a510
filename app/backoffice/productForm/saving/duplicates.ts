import { formatRupeesCompact } from '../../../../common/money'
import { plainText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { readTypedFigure } from '../../../../common/text/typedAmount'
import type { Product, ProductPatch } from '../../../data/products/product'
import type { ProductValues } from '../state/values'

/** The same goods at the same price: more of them is stock for that product, not a new one. */
export function findMatchingInventoryByBarcodeAndPrice(
  products: readonly Product[],
  barcode: string,
  sellingPrice: number,
): Product[] {
  const key = plainText(barcode)
  return key ? products.filter(one => plainText(one.barcode) === key && hasPrice(one, sellingPrice)) : []
}

type Typed = Pick<ProductValues, 'variantName' | 'enableBarcode' | 'barcode' | 'sellingPrice'>

const codeIn = ({ enableBarcode, barcode }: Typed) => (enableBarcode ? barcode.trim() : '')
const figureIn = (typed: string) => readTypedFigure(typed) ?? 0

const orAll = (products: readonly Product[], isMeant: (one: Product) => boolean) =>
  products.some(isMeant) ? products.filter(isMeant) : products

/**
 * Of the products with the typed name, those that the delivery may be more of: another variety or barcode makes them
 * other goods, another price may be the new one. Where there are several, barcode and price tell which.
 */
export function findNamesakes(named: readonly Product[], typed: Typed): readonly Product[] {
  const [variant, code] = [plainText(typed.variantName), plainText(codeIn(typed))]
  const same = named.filter(
    one => plainText(one.variant_name) === variant && (!code || [code, ''].includes(plainText(one.barcode))),
  )
  const ofCode = orAll(same, one => code !== '' && plainText(one.barcode) === code)
  return orAll(ofCode, one => hasPrice(one, figureIn(typed.sellingPrice)))
}

/** What a delivery brings to the product that it joins. A price below its cost is a slip, which no save lets pass. */
export function changesByDelivery(
  product: Product,
  typed: Typed & Pick<ProductValues, 'costPrice'>,
  mayChangePrice: boolean,
): ProductPatch {
  const [code, price] = [codeIn(typed), figureIn(typed.sellingPrice)]
  const isNewPrice = price > 0 && price >= figureIn(typed.costPrice) && !hasPrice(product, price)
  return {
    ...(mayChangePrice && isNewPrice && { selling_price: price }),
    ...(code && !product.barcode?.trim() && { barcode: code }),
  }
}

export const hasPrice = (product: Product, price: number) =>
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
