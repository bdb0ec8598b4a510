import { isBlank, plainText } from '../../../common/text/cleanText'
import { getCurrentUserContext } from '../../auth/scope'
import { type PosScope, requirePosWriteScope } from '../tillScope'
import type { Product } from './product'
import { getCachedProducts } from './productCache'
import { findProductByBarcodeOrItemCode } from './productLookups'
import { filterProductsBySearchQuery } from './productSearch'
import { createProduct, type NewProduct } from './productWrites'

/** What the till sells: the active products of the branch. */
export const getLocalProducts = getCachedProducts

/** Whatever its case. Plain codes come straight from the index, also those of this very moment. */
export async function findProductsByCode(code: string): Promise<readonly Product[]> {
  const found = await findProductByBarcodeOrItemCode(code)
  if (found.length > 0 || isBlank(code)) return found
  const products = await getLocalProducts()
  const withCode = (field: 'barcode' | 'item_code') =>
    products.filter(product => plainText(product[field]) === plainText(code))
  const byBarcode = withCode('barcode')
  return byBarcode.length > 0 ? byBarcode : withCode('item_code')
}

/** A complete code gives its products alone. */
export async function searchLocalProducts(query: string): Promise<readonly Product[]> {
  const exact = await findProductsByCode(query)
  return exact.length > 0 ? exact : filterProductsBySearchQuery(await getLocalProducts(), query)
}

/** `_scope` is the user for whom the till was opened. */
export async function createLocalProduct({
  _scope,
  ...fields
}: NewProduct & { _scope?: PosScope }): Promise<Product> {
  return createProduct(fields, requirePosWriteScope(await getCurrentUserContext(), _scope))
}
