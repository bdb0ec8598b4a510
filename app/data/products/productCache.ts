import { dedupeInSteps } from '../../../common/products/productTwins'
import { plainText } from '../../../common/text/cleanText'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { onAppEvent } from '../../foundation/events'
import { mapInSlices, runInSlices } from '../../storage/database/pacing'
import { serverIdOf } from '../../storage/database/records'
import { onStored } from '../../storage/live/onStored'
import { getProductsInPages } from '../../storage/reads/pages'
import { addToIndex, isSameProduct, type PatchResult, type ProductList, patchProducts } from './patchProducts'
import { isActiveProduct, type Product, productIds, toProduct } from './product'
import { readProductsByIds } from './productLookups'

// The active products of the signed-in branch, read once and then patched with what any window stores. Till and
// catalogue share this one list: whatever either builds on it (maps of codes, searches) follows it with
// `onProductsChange`.

/** With more changed products than this, reading the list anew is faster than reading each of them. */
const MOST_STALE = 2_000
const MOST_ATTEMPTS = 3

interface CachedList extends ProductList {
  key: string
  /** False once everything may have changed. The list is still shown until the next read has replaced it. */
  isFresh: boolean
}

let cached: CachedList | null = null
let work: { key: string; result: Promise<void> } | null = null
/** Counts the calls that declared everything outdated: a list that was being read meanwhile is outdated too. */
let invalidations = 0
const staleIds = new Set<string>()

onStored(['products'], ({ products: keys = [] }) => {
  if (keys === 'all' || staleIds.size + keys.length > MOST_STALE) return invalidateProductsCache()
  for (const key of keys) staleIds.add(key.replace(/^[^:]*:(local:)?/, ''))
})
// Products that are being read at that moment would seem to be gone.
onAppEvent('scopeChanged', invalidateProductsCache)

/** A list that is new as a whole comes without `replacements`. */
export type ProductsChange = Pick<PatchResult, 'rows'> & Partial<PatchResult>
const listeners = new Set<(change: ProductsChange) => void>()

/** Calls the listener after each change of the list until the returned function is called. */
export function onProductsChange(listener: (change: ProductsChange) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

type Shop = Partial<Pick<UserContext, 'business_id' | 'branch_id'>>

function productScopeKey({ business_id, branch_id }: Shop): string {
  return `${business_id ?? ''}:${branch_id ?? ''}`
}

/** The products of the signed-in branch. Do not change the list: it belongs to everyone. */
export async function getCachedProducts(): Promise<readonly Product[]> {
  for (let attempt = 1; ; attempt++) {
    const shop = await getCurrentUserContext()
    if (!shop.business_id || !shop.branch_id) return []
    const key = productScopeKey(shop)
    const isFresh = cached?.key === key && cached.isFresh
    // When everything changes all the time, the last list read is as good as the next one.
    const isEnough = cached?.key === key && attempt > MOST_ATTEMPTS
    const isCurrent = isFresh && staleIds.size === 0 && work?.key !== key
    if (cached && (isEnough || isCurrent)) return cached.rows
    if (work?.key !== key) {
      const result = cached && isFresh ? readStale(cached) : readAll(shop, key)
      const begun = { key, result }
      const end = () => {
        if (work === begun) work = null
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
  return { rows: cached.rows, isFresh: cached.isFresh }
}

/** Whether a product that is in memory bears this code, for whoever cannot wait for the database. */
export function isCodeInMemory(code: string): boolean {
  const wanted = plainText(code)
  return (
    cached?.rows.some(row => plainText(row.item_code) === wanted || plainText(row.barcode) === wanted) ??
    false
  )
}

async function readAll(shop: Shop, key: string): Promise<void> {
  const begunAt = invalidations
  staleIds.clear()
  if (cached) cached.isFresh = false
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
  cached = { key, rows, byId, isFresh: begunAt === invalidations }
  if (rows !== former?.rows) announce({ rows })
}

async function readStale(list: CachedList): Promise<void> {
  // A product that the server has numbered is asked for by that number, also when a local copy of it changed.
  const ids = [...new Set([...staleIds].map(id => productIds(list.byId.get(id) ?? {})[0] ?? id))]
  staleIds.clear()
  const products = await readProductsByIds(ids).catch(error => {
    for (const id of ids) staleIds.add(id)
    throw error
  })
  if (!list.isFresh) return
  const stored = products.map((product, i) => product ?? { id: ids[i], deleted_at: 'missing' })
  // Where both copies of a product are stored, that of the server has the last word.
  const result = patchProducts(
    list,
    stored.sort((a, b) => Math.sign(serverIdOf(a)) - Math.sign(serverIdOf(b))),
  )
  if (result.changedIds.length > 0) announce(result)
}

/** The whole list is read again when it is next asked for. */
export function invalidateProductsCache(): void {
  invalidations++
  staleIds.clear()
  if (cached) cached.isFresh = false
}

function announce(change: ProductsChange): void {
  for (const listener of [...listeners]) listener(change)
}
