import { Refusal } from '../../../common/refusal'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { getMeta } from '../../storage/database/meta'
import { isSameScope } from '../tillScope'
import { isActiveProduct, type Product } from './product'
import { getCachedProducts } from './productCache'
import { readProductsByIds } from './productLookups'
import { createProduct, type NewProduct } from './productWrites'

type Scope = Pick<UserContext, 'user_id' | 'business_id' | 'branch_id'>

// The list as last shown: the same object while neither the products nor the dismissed ones changed.
let shown: { rows: readonly Product[]; dismissed: string; list: readonly Product[] } | null = null

/** Products whose labels were cancelled because nothing was behind them. They would only confuse. */
export const dismissedKey = (branchId: number | null) => `barcode_dismissed_ids:${branchId}`

const readDismissedIds = async (branchId: number | null) =>
  parseDismissedIds(await getMeta(dismissedKey(branchId)))

export function parseDismissedIds(stored: unknown): Set<string> {
  try {
    const ids: unknown = typeof stored === 'string' ? JSON.parse(stored) : stored
    return new Set(Array.isArray(ids) ? ids.map(String) : [])
  } catch {
    return new Set()
  }
}

const isDismissed = (product: Product, ids: Set<string>) => ids.has(String(product.id ?? product.server_id))

function withoutDismissed(rows: readonly Product[], ids: Set<string>): readonly Product[] {
  const dismissed = [...ids].join()
  if (shown?.rows !== rows || shown.dismissed !== dismissed) {
    const list = ids.size > 0 ? rows.filter(product => !isDismissed(product, ids)) : rows
    shown = { rows, dismissed, list }
  }
  return shown.list
}

/** The products of the branch as the back office lists them. */
export async function getLocalProducts(): Promise<readonly Product[]> {
  const { branch_id } = await getCurrentUserContext()
  const [rows, dismissed] = await Promise.all([getCachedProducts(), readDismissedIds(branch_id)])
  return withoutDismissed(rows, dismissed)
}

/** A few of them, in the order of their ids, without waiting for all the others. */
export async function getProductsOfList(ids: string[]): Promise<Product[]> {
  const { branch_id } = await getCurrentUserContext()
  const [found, dismissed] = await Promise.all([readProductsByIds(ids), readDismissedIds(branch_id)])
  return found.filter(one => !!one).filter(one => isActiveProduct(one) && !isDismissed(one, dismissed))
}

/** An import names the shop that it was prepared for: somebody may have switched meanwhile. */
export async function createLocalProduct(product: NewProduct, expected?: Scope): Promise<Product> {
  const context = await getCurrentUserContext()
  const identify = (scope: Scope) => ({ ...scope, id: scope.user_id })
  if (expected && !isSameScope(identify(context), identify(expected))) {
    throw new Refusal('The selected business or branch changed. Reopen the import before saving.')
  }
  const isBought =
    Number(product.initial_stock ?? product.stock) > 0 && (product.supplier_id || product.supplier_local_id)
  return createProduct(isBought ? { need_to_purchase: 'purchased', ...product } : product, context)
}
