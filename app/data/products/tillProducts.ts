import { getCurrentUserContext } from '../../auth/scope'
import { type PosScope, requirePosWriteScope } from '../tillScope'
import type { Product } from './product'
import { getCachedProducts } from './productCache'
import { findProductByBarcodeOrItemCode } from './productLookups'
import { filterProductsBySearchQuery } from './productSearch'
import { createProduct, type NewProduct } from './productWrites'

/** What the till sells: the active products of the branch. */
export const getLocalProducts = getCachedProducts

/** A complete code gives its products alone. */
export async function searchLocalProducts(query: string): Promise<readonly Product[]> {
  const exact = await findProductByBarcodeOrItemCode(query)
  return exact.length > 0 ? exact : filterProductsBySearchQuery(await getLocalProducts(), query)
}

/** `_scope` is the user for whom the till was opened. */
export async function createLocalProduct({
  _scope,
  ...fields
}: NewProduct & { _scope?: PosScope }): Promise<Product> {
  return createProduct(fields, requirePosWriteScope(await getCurrentUserContext(), _scope))
}
