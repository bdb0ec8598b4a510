import { type Product, productIds } from '../../data/products/product'
import {
  getCachedProducts,
  onProductsChange,
  type ProductsChange,
  peekCachedProducts,
} from '../../data/products/productCache'
import { findAllProductsByBarcode, findAllProductsByItemCode } from '../../data/products/productLookups'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { acquireUiBusyToken, isUiRecentlyActive } from '../../storage/database/busy'
import { followStored } from '../../storage/live/followStored'
import { areRecordsComing } from '../../storage/live/useRecordsComing'
import { getStreamProgress } from '../../sync/stream/progress'
import { buildIndex, emptyIndex, normalizeLookupKey, type ProductIndex, replaceInIndex } from './productIndex'
import { searchProducts } from './searchProducts'

type MatchType = 'both' | 'item_code' | 'barcode'

export interface ExactMatches {
  matches: readonly Product[]
  matchType: MatchType
}

let index: ProductIndex = emptyIndex()
/** Stands there until the first read has ended. */
let unread: ProductIndex | null = null
let place: Parameters<typeof peekCachedProducts>[0] = {}
let version = 0
const listeners = new Set<() => void>()

function announce(): void {
  version++
  for (const listener of [...listeners]) listener()
}

/** The newest list. An index that is still being built for an older one is thrown away. */
let wanted: readonly Product[] = []

async function follow({ rows, stockOnly, replacements }: ProductsChange): Promise<void> {
  if (stockOnly && rows === wanted) return announce()
  const isCurrent = index.rows === wanted
  wanted = rows
  if (isCurrent && replacements) {
    replaceInIndex(index, rows, replacements)
    return announce()
  }
  const built = await buildIndex(rows, () => wanted === rows)
  if (!built) return
  index = built
  announce()
}

const WHILE_TYPING_MS = 280

/** A first download that was interrupted may have left products with which somebody can sell. */
const LONGEST_DOWNLOAD_MS = 60_000

/** Single products are read again at once, the whole list only while nobody types and no download brings more. */
async function readChanges(shop: Parameters<typeof peekCachedProducts>[0]): Promise<void> {
  const since = performance.now()
  const isDownloading = () =>
    getStreamProgress().phase === 'initial' && performance.now() - since < LONGEST_DOWNLOAD_MS
  const wasWhole = catalogue.isWhole()
  while (!peekCachedProducts(shop)?.isFresh && (isUiRecentlyActive() || isDownloading())) {
    await new Promise(resolve => setTimeout(resolve, WHILE_TYPING_MS))
  }
  await readBeforeOthers()
  // Also where nothing has changed: whoever has found nothing is told so now.
  if (!wasWhole) announce()
}

/** The rest of a first download would make the till wait for its products three times as long. */
async function readBeforeOthers(): Promise<void> {
  const release = acquireUiBusyToken()
  await getCachedProducts().finally(release)
}

function mergeMatches(byItemCode: readonly Product[], byBarcode: readonly Product[]): ExactMatches {
  const distinct = new Map<string, Product>()
  for (const product of [...byItemCode, ...byBarcode]) {
    const [id] = productIds(product)
    if (id !== undefined && !distinct.has(id)) distinct.set(id, product)
  }
  const matchType = byItemCode.length === 0 ? 'barcode' : byBarcode.length === 0 ? 'item_code' : 'both'
  return { matches: [...distinct.values()], matchType }
}

/** The products of the branch, for the whole application: found by id, code and text without a wait. */
export const catalogue = {
  /** Reads the products of the branch and follows their changes until the returned function is called. */
  start(scope: { business_id: unknown; branch_id: unknown }): () => void {
    const shop = { business_id: Number(scope.business_id), branch_id: Number(scope.branch_id) }
    place = shop
    const known = peekCachedProducts(shop)
    if (index.rows !== known?.rows) {
      unread = index = emptyIndex()
      announce()
      if (!known) wanted = index.rows
      else if (wanted !== known.rows) void follow({ rows: known.rows })
    }
    const stops = [
      onProductsChange(change => void follow(change)),
      followStored(['products'], () => readChanges(shop)),
    ]
    readBeforeOthers().catch(error => logCaughtError('Failed to load products', error, { level: 'error' }))
    return () => {
      for (const stop of stops) stop()
    }
  },

  /** Reads them ahead of need: else whoever opens the till and types at once waits for a large shop's. */
  async warm(): Promise<void> {
    // Beside a first download it would hold up the page.
    if (await areRecordsComing('bills')) return
    const rows = await getCachedProducts()
    if (wanted !== rows) await follow({ rows })
  },

  /** Changes with every change of a product, its stock included. */
  version: () => version,

  subscribe(listener: () => void): () => void {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },

  /** False while nothing can be found yet. */
  isRead: () => index !== unread,

  /** False also while more products have been stored than the list knows, as on a new device. */
  isWhole: () => catalogue.isRead() && peekCachedProducts(place)?.isFresh !== false,

  all: () => index.rows,

  byId: (id: unknown): Product | undefined => index.byId.get(String(id ?? '')),

  /** The products with this item code or barcode, as far as they are in memory. */
  byCode(code: string): ExactMatches {
    const key = normalizeLookupKey(code)
    return mergeMatches(index.itemCodes.get(key) ?? [], index.barcodes.get(key) ?? [])
  },

  /** Asks the database too when the memory knows none: the product may have come this very moment. */
  async resolveExactProductMatches(code: string): Promise<ExactMatches> {
    const known = catalogue.byCode(code)
    if (known.matches.length > 0 || !code.trim()) return known
    return mergeMatches(await findAllProductsByItemCode(code), await findAllProductsByBarcode(code))
  },

  /** At most 50 products, exact codes first. */
  search: (text: string): readonly Product[] => searchProducts(index, text),
}
