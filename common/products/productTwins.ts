import { isServerId } from '../records/ids'
import { plainText } from '../text/cleanText'
import { readNumber } from '../text/numbers'
import { getApiDateTimeMs } from '../time/time'

/** What tells one product from another. A record made offline and the server's copy of it may meet on a device. */
export interface ProductIdentity {
  pk?: string
  id?: unknown
  server_id?: unknown
  local_id?: unknown
  branch_id?: unknown
  product_name?: unknown
  name?: unknown
  variant_name?: unknown
  variantName?: unknown
  barcode?: unknown
  item_code?: unknown
  selling_price?: unknown
  average_cost?: unknown
  cost_price?: unknown
  created_at?: unknown
  updated_at?: unknown
}

const MADE_TOGETHER_MS = 15 * 60_000
const SLICE = 256

const plain = (value: unknown) => String(value ?? '').trim()
/** Names are compared without regard to capitals and to how many blanks stand between the words. */
const words = (value: unknown) => plainText(value).replace(/\s+/g, ' ')
const isSameId = (a: unknown, b: unknown) => plain(a) !== '' && plain(a) === plain(b)
const timeOf = (...times: unknown[]) => getApiDateTimeMs(times.find(time => plain(time))) || 0

const nameOf = (product: ProductIdentity) => words(product.product_name || product.name)
const variantOf = (product: ProductIdentity) => words(product.variant_name || product.variantName)

export function productServerIdText(product: ProductIdentity): string | null {
  const id = [product.server_id, product.id].find(isServerId)
  return id === undefined ? null : String(Number(id))
}

export function isLocalOnlyProduct(product: ProductIdentity): boolean {
  const hasLocalKey = product.pk?.startsWith('product:') && !/^product:\d+$/.test(product.pk)
  return hasLocalKey || productServerIdText(product) === null
}

/** Branch, name and variant; empty for a product without name. */
export function productIdentity(product: ProductIdentity): string {
  const name = nameOf(product)
  return name && [plain(product.branch_id), name, variantOf(product)].join('|')
}

/** Of two records of one product the fuller one is better, then the newer one. */
function productRowRank(product: ProductIdentity): [score: number, time: number] {
  const score =
    (productServerIdText(product) ? 100 : 0) +
    (product.pk && !product.pk.startsWith('product:local:') ? 20 : 0) +
    (plainText(product.item_code) ? 15 : 0) +
    (plain(product.local_id) ? 10 : 0) +
    (nameOf(product) ? 2 : 0)
  return [score, timeOf(product.updated_at, product.created_at)]
}

function isBetter(a: ProductIdentity, b: ProductIdentity): boolean {
  const [scoreA, timeA] = productRowRank(a)
  const [scoreB, timeB] = productRowRank(b)
  return scoreA === scoreB ? timeA > timeB : scoreA > scoreB
}

/** Whether a product that has no server id here is this one of the server's. */
function areTwins(a: ProductIdentity, b: ProductIdentity): boolean {
  // The server keeps the local id that a device gave. Only without one is it a guess: products may share a name.
  if (plain(a.local_id) && plain(b.local_id)) return isSameId(a.local_id, b.local_id)
  if (!nameOf(a) || nameOf(a) !== nameOf(b)) return false
  if (plain(a.branch_id) && plain(b.branch_id) && !isSameId(a.branch_id, b.branch_id)) return false
  const [variantA, variantB] = [variantOf(a), variantOf(b)]
  if (variantA && variantB && variantA !== variantB) return false

  const [barcodeA, barcodeB] = [plainText(a.barcode), plainText(b.barcode)]
  if (barcodeA && barcodeB) return barcodeA === barcodeB
  const isSameAmount = (x: unknown, y: unknown) => readNumber(x) !== null && readNumber(x) === readNumber(y)
  if (isSameAmount(a.selling_price, b.selling_price)) return true
  if (isSameAmount(a.average_cost ?? a.cost_price, b.average_cost ?? b.cost_price)) return true
  const [madeA, madeB] = [timeOf(a.created_at, a.updated_at), timeOf(b.created_at, b.updated_at)]
  if (madeA && madeB && Math.abs(madeA - madeB) <= MADE_TOGETHER_MS) return true
  return !barcodeA && !barcodeB
}

/**
 * The list with every product once, in steps, between which a till may answer its cashier. A list that needs no change
 * comes back as it is.
 */
export function* dedupeInSteps<T extends ProductIdentity>(
  products: readonly T[],
): Generator<void, readonly T[]> {
  const best = new Map<unknown, T>()
  for (const [index, product] of products.entries()) {
    if (index % SLICE === SLICE - 1) yield
    const serverId = productServerIdText(product)
    const key = serverId ? Number(serverId) : plain(product.local_id) || product.pk || product
    const held = best.get(key)
    if (!held || isBetter(product, held)) best.set(key, product)
  }
  const distinct = best.size === products.length ? products : [...best.values()]
  const local = distinct.filter(isLocalOnlyProduct)
  if (local.length === 0) return distinct

  // Only what could stand for one of the few local products is compared with them.
  const isLocal = new Set(local)
  const localNames = new Set(local.map(nameOf))
  const synced = new Map<string, T[]>()
  const syncedLocalIds = new Set<string>()
  const itemCodes = new Set<string>()
  for (const [index, product] of distinct.entries()) {
    if (index % SLICE === SLICE - 1) yield
    if (isLocal.has(product)) continue
    syncedLocalIds.add(plain(product.local_id))
    itemCodes.add(plainText(product.item_code))
    const name = nameOf(product)
    if (name && localNames.has(name)) synced.set(name, [...(synced.get(name) ?? []), product])
  }
  const dropped = new Set<T>()
  for (const product of local) {
    const [localId, itemCode] = [plain(product.local_id), plainText(product.item_code)]
    const isKnown =
      (localId && syncedLocalIds.has(localId)) ||
      (itemCode && itemCodes.has(itemCode)) ||
      synced.get(nameOf(product))?.some(other => areTwins(product, other))
    if (isKnown) dropped.add(product)
    else itemCodes.add(itemCode)
  }
  return dropped.size ? distinct.filter(product => !dropped.has(product)) : distinct
}
