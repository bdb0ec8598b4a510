import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import type { Product } from '../../data/products/product'

/** The channels get a product from the server, which must have it. */
export function requireServerId(product: Product): number {
  const id = product.server_id ?? product.id
  if (!isServerId(id)) throw new Refusal('This product is not saved on the server yet')
  return Number(id)
}
