import { dedupeInSteps } from '../../../common/products/productTwins'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { mapInSlices, runInSlices } from '../../storage/database/pacing'
import { getProductsInPages } from '../../storage/reads/pages'
import { addToIndex, isSameProduct, type PatchResult, type ProductList, patchProducts } from './patchProducts'
import { isActiveProduct, type Product, type ProductPatch, productIds, toProduct } from './product'
import { readProductsByIds } from './productLookups'

// The active products of the signed-in branch, read once and then patched. Till and catalogue share this one list:
// whatever either builds on it (maps of codes, searches) follows it with `onProductsChange`.

const LIFETIME_MS = 10 * 60_000
const MOST_ATTEMPTS = 3

interface CachedList extends ProductList {
  key: string
  /** 0 once everything may have changed. The list is still shown until the next read has replaced it. */
  freshUntil: number
}

let cached: CachedList | null = null
let work: { key: string; result: Promise<void> } | null = null
/** Counts the calls that declared everything outdated: a list that was being read meanwhile is outdated too. */
let invalidations = 0
const staleIds = new Set<string>()
/** What changed while a list was being read, which may have passed these products before. */
let patchedMeanwhile: ProductPatch[] = []

/** A list that is new as a whole comes without `replacements`. */
export type ProductsChange = Pick<PatchResult, 'rows'> & Partial<PatchResult>
const listeners = new Set<(change: ProductsChange) => void>()

/** Calls the listener after each change of the list until the returned function is called. */
export function onProductsChange(listener: (change: ProductsChange) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

type Shop = Partial<Pick<UserContext, 'business_id' | 'branch_id'>>

export function productScopeKey({ business_id, branch_id }: Shop): string {
  return `${business_id ?? ''}:${branch_id ?? ''}`
}

/** The products of the signed-in branch. Do not change the list: it belongs to everyone. */
export async function getCachedProducts(): Promise<readonly Product[]> {
  for (let attempt = 1; ; attempt++) {
    const shop = await getCurrentUserContext()
    if (!shop.business_id || !shop.branch_id) return []
    const key = productScopeKey(shop)
    const isFresh = cached?.key === key && cached.freshUntil > Date.now()
    // When everything changes all the time, the last list read is as good as the next one.
    const isEnough = cached?.key === key && attempt > MOST_ATTEMPTS
    if (cached && (isEnough || (isFresh && staleIds.size === 0))) return cached.rows
    if (work?.key !== key) {
      const result = isFresh ? readStale(key) : readAll(shop, key)
      const begun = { key, result }
      const end = () => {
        if (work !== begun) return
        work = null
        patchedMeanwhile = []
      }
      work = begun
      result.then(end, end)
    }
    await work.result
  }
}

/** What is shown of a branch until the next read: at once, perhaps outdated. */
export function peekCachedProducts(shop: Shop): { rows: readonly Product[]; isFresh: boolean } | null {
  if (!cached || cached.key !== productScopeKey(shop)) return null
  return { rows: cached.rows, isFresh: cached.freshUntil > Date.now() }
}

async function readAll(shop: Shop, key: string): Promise<void> {
  const begunAt = invalidations
  staleIds.clear()
  patchedMeanwhile = []
  const stored = await getProductsInPages(shop)
  const distinct = await runInSlices(dedupeInSteps(stored.filter(isActiveProduct)))
  const former = cached?.key === key ? cached : null
  const byId = new Map<string, Product>()
  // An unchanged product keeps its object, so that screens draw only what is new.
  const read = await mapInSlices(distinct, row => {
    const product = toProduct(row)
    const known = former?.byId.get(productIds(product)[0] ?? '')
    const kept = known && isSameProduct(known, product) ? known : product
    addToIndex(byId, kept)
    return kept
  })
  if (work?.key !== key) return
  const isUnchanged = former?.rows.length === read.length && read.every((row, i) => row === former.rows[i])
  const rows = isUnchanged ? former.rows : read
  cached = { key, rows, byId, freshUntil: begunAt === invalidations ? Date.now() + LIFETIME_MS : 0 }
  if (rows !== former?.rows) announce({ rows })
  patchCachedProducts(patchedMeanwhile.splice(0))
}

async function readStale(key: string): Promise<void> {
  const ids = [...staleIds]
  staleIds.clear()
  try {
    const products = await readProductsByIds(ids)
    if (cached?.key !== key) return
    patchCachedProducts(products.map((product, i) => product ?? { id: ids[i], deleted_at: 'missing' }))
  } catch (error) {
    for (const id of ids) staleIds.add(id)
    throw error
  }
}

/**
 * Brings stored changes into the list. They may be whole records or, with an id, only the changed fields. Null while
 * nothing is cached: the next read finds them in the database.
 */
export function patchCachedProducts(patches: readonly ProductPatch[]): PatchResult | null {
  if (work) patchedMeanwhile.push(...patches)
  if (!cached) return null
  const { key } = cached
  const ofShop = patches.filter(patch => patch.business_id == null || productScopeKey(patch) === key)
  const result = patchProducts(cached, ofShop)
  if (result.changedIds.length > 0) announce(result)
  return result
}

/** For changes of which only the products are known, or not even those: they are read again when next asked for. */
export function invalidateProductsCache(ids: readonly unknown[] = []): void {
  for (const id of ids) staleIds.add(String(id))
  if (ids.length > 0) return
  invalidations++
  staleIds.clear()
  if (cached) cached.freshUntil = 0
}

function announce(change: ProductsChange): void {
  for (const listener of [...listeners]) listener(change)
}
