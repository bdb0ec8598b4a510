import { isSwitchedOff } from '../../../common/products/summary'
import type { ProductFields } from '../../../common/records/fields/products'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { TableRow } from '../../storage/database/schema'

/** A product as screens get it: the stored record without the fields that only storage needs. */
export interface Product extends ProductFields {
  id?: number | string | null
  server_id?: number | null
  local_id?: string | null
  business_id?: number | null
  branch_id?: number | null
  created_at?: string | null
  updated_at?: string | null
  deleted_at?: string | null
  /** When it was made, in milliseconds, for lists with the newest first. */
  _newestMs?: number
}

/** Changes of a product with the ids that say which one it is. */
export type ProductPatch = Partial<Product>

export function toProduct(row: TableRow): Product {
  const { pk, _local_updated_at, entity, table, ...product } = row
  return { ...product, _newestMs: getApiDateTimeMs(row.created_at || row.updated_at) || 0 }
}

export function isActiveProduct(product: ProductPatch | null | undefined): boolean {
  return !!product && !product.deleted_at && !isSwitchedOff(product)
}

/** A product may be asked for by each of these. 7 and "7" are one id. */
export function productIds(product: Pick<Product, 'id' | 'server_id' | 'local_id'>): string[] {
  const ids = [product.id, product.server_id, product.local_id]
  return [...new Set(ids.filter(id => id != null && id !== '').map(String))]
}
