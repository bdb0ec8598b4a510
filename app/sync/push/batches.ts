import { embeddedIn, PICTURE_FIELDS } from '../../../common/pictures/embedded'
import { type Kind, kindNamed } from '../../../common/records/kinds'
import { readStoredList } from '../../../common/text/storedJson'
import type { OutboxEntry } from '../../storage/database/schema'
import { isRecord } from '../../storage/outbox/payloadTimes'

const USUAL_SIZE = 10
const MOST_PRODUCTS = 40
const MOST_PERMISSIONS = 80

const USUAL_RANK = 5

/** What others refer to goes first; everything not named here has the usual rank. */
const RANKS: Partial<Record<`${Kind} ${OutboxEntry['action']}`, number>> = {
  'cash_registers create': -1,
  'sales create': 0,
  // It comes after the bill of its goods, and ahead of the one that it pays for.
  'exchange_tokens create': 0,
  'sale_items create': 1,
  'refunds create': 2,
  'refund_items create': 3,
  'categories create': 4,
  'pos_v3_printers create': 4,
  'stock_movements create': 6,
  // A corrected cost counts the deliveries before it, and not yet those that came later.
  'stock_movements update': 6,
  'exchange_tokens update': 7,
}

export const kindOf = ({ entity }: Pick<OutboxEntry, 'entity'>) => kindNamed(entity)

function rankOf(entry: OutboxEntry): number {
  const kind = kindOf(entry)
  return (kind && RANKS[`${kind} ${entry.action}`]) ?? USUAL_RANK
}

/** The ids by which a movement names its goods. */
export const goodsOf = ({ data }: OutboxEntry) =>
  [data.product_id, data.product_local_id].filter(Boolean).map(String)

/** Those of all goods on a bill. */
export const soldOn = ({ data }: OutboxEntry) =>
  readStoredList<Record<string, unknown>>(data.items)
    .flatMap(line => [line.product_id, line.source_product_id])
    .filter(Boolean)
    .map(String)

/**
 * Movements of goods that came in and were sold since. They go among the sales, as it happened: the average cost after a
 * delivery depends on what was still there.
 */
function movesAmongSales(entries: readonly OutboxEntry[]): Set<OutboxEntry> {
  const is = (entry: OutboxEntry, kind: Kind) => entry.action === 'create' && kindOf(entry) === kind
  const soldLater = new Set<string>()
  const soldSince = new Set<string>()
  for (const entry of [...entries].reverse()) {
    if (is(entry, 'sales')) {
      for (const id of soldOn(entry)) soldLater.add(id)
    } else if (is(entry, 'stock_movements') && entry.data.movement_type === 'in')
      for (const id of goodsOf(entry)) if (soldLater.has(id)) soldSince.add(id)
  }
  const moves = entries.filter(entry => is(entry, 'stock_movements'))
  const moved = new Set(moves.filter(entry => goodsOf(entry).some(id => soldSince.has(id))))
  const others = new Set(moves.flatMap(entry => (moved.has(entry) ? [] : (entry.local_id ?? []))))
  // A corrected cost stays ahead of the deliveries that came after it.
  const isCorrected = ({ action, local_id, entity_id }: OutboxEntry) =>
    action === 'update' && !others.has(String(local_id ?? entity_id))
  for (const entry of moved.size > 0 ? entries : [])
    if (kindOf(entry) === 'stock_movements' && isCorrected(entry)) moved.add(entry)
  return moved
}

/** An edit of a bill that names its goods. */
export const changesGoods = (entry: OutboxEntry) =>
  kindOf(entry) === 'sales' && entry.action === 'update' && Boolean(entry.data?.items)

/**
 * What comes back of an edited bill, without whose edit the server does not know its goods, and then what an exchange
 * token of it has paid for, and what comes back of that.
 */
export class Followers {
  private readonly ids = new Set<string>()

  add({ entity_id, local_id, data }: OutboxEntry): void {
    for (const id of [entity_id, local_id, data?.token_id]) if (id) this.ids.add(String(id))
  }

  has({ data }: OutboxEntry): boolean {
    const { sale_id, local_sale_id, items } = data ?? {}
    const tokens = readStoredList<Record<string, unknown>>(items).map(line => line.exchange_token_id)
    return [sale_id, local_sale_id, ...tokens].some(id => Boolean(id) && this.ids.has(String(id)))
  }
}

/**
 * Within a rank the changes keep the order in which they were made. The edits of a product stay behind a delivery that
 * asked for its stickers: ahead of it, a print would be undone, and the stickers be printed once more. What comes back
 * of an edited bill stays behind the edit, without which the server does not know its lines.
 */
export function sortOutboxForPush(entries: readonly OutboxEntry[]): OutboxEntry[] {
  const deliveryRanks = new Map<string, number>()
  const amongSales = movesAmongSales(entries)
  // What they name goes ahead of them. A bill with photos would hold up the sales, and is linked later.
  const named = new Set(
    [...amongSales].flatMap(({ data }) => [data.supplier_local_id, data.supplier_bill_local_id]),
  )
  const isNamed = (entry: OutboxEntry) =>
    entry.action === 'create' &&
    Boolean(entry.local_id) &&
    named.has(entry.local_id) &&
    !hasEmbeddedImages(entry)
  const followers = new Followers()
  const ranked = entries.map(entry => {
    const { product_id, product_local_id, product_updates } = entry.data ?? {}
    const rank = amongSales.has(entry) ? 0 : isNamed(entry) ? -1 : rankOf(entry)
    const follows = followers.has(entry)
    if (follows || changesGoods(entry)) followers.add(entry)
    if (follows) return { entry, rank: Math.max(rank, USUAL_RANK) }
    if (isRecord(product_updates) && 'barcode_sticker_count' in product_updates) {
      for (const id of [product_id, product_local_id]) if (id) deliveryRanks.set(String(id), rank)
    }
    if (kindOf(entry) !== 'products' || entry.action !== 'update') return { entry, rank }
    const behind = deliveryRanks.get(String(entry.entity_id)) ?? deliveryRanks.get(String(entry.local_id))
    return { entry, rank: Math.max(behind ?? rank, rank) }
  })
  return ranked.sort((a, b) => a.rank - b.rank).map(({ entry }) => entry)
}

/** Sent before an `earlier` edit that still waits, this one would be undone by it. */
export function wouldOvertake(entry: OutboxEntry, earlier: OutboxEntry): boolean {
  if (earlier.id >= entry.id || earlier.action !== 'update' || entry.action !== 'update') return false
  if (kindOf(entry) !== kindOf(earlier)) return false
  const isSame = (field: 'entity_id' | 'local_id') => Boolean(entry[field]) && entry[field] === earlier[field]
  return (
    (isSame('entity_id') || isSame('local_id')) &&
    Object.keys(entry.data).some(field => !SAYS_WHICH.has(field) && field in earlier.data)
  )
}

/** Those that can go while the `earlier` edits wait. Of a group all entries can, or none. */
export function notOvertaking(entries: readonly OutboxEntry[], earlier: readonly OutboxEntry[]) {
  const early = new Set(entries.filter(entry => earlier.some(other => wouldOvertake(entry, other))))
  const groups = new Set([...early].map(groupOf))
  return entries.filter(entry => !early.has(entry) && !(groupOf(entry) && groups.has(groupOf(entry))))
}

/** The name of the group that a change belongs to: such a group reaches the server whole. */
export const groupOf = (entry: OutboxEntry) => entry.bulk_edit_id || entry.ledger_batch_id

/** The next changes to be sent in one request, from a sorted queue. */
export function selectPushBatch(sorted: readonly OutboxEntry[]): OutboxEntry[] {
  const [first] = sorted
  if (!first) return []
  const group = groupOf(first)
  if (group) return sorted.filter(entry => groupOf(entry) === group)

  const single = leading(sorted, entry => !groupOf(entry))
  const products = leading(single, isNewProduct)
  // Pictures are uploaded one by one, and nobody else has to wait for that.
  const withoutPictures = products.filter(entry => !hasEmbeddedImages(entry))
  if (withoutPictures.length > 0) return withoutPictures.slice(0, MOST_PRODUCTS)
  return single.slice(0, limitOf(single, products.length))
}

function limitOf(entries: readonly OutboxEntry[], newProducts: number): number {
  if (entries.every(entry => kindOf(entry) === 'user_permissions')) return MOST_PERMISSIONS
  if (entries.every(isStickerEdit)) return entries.length
  return Math.min(newProducts, MOST_PRODUCTS) || USUAL_SIZE
}

function leading(entries: readonly OutboxEntry[], test: (entry: OutboxEntry) => boolean): OutboxEntry[] {
  const end = entries.findIndex(entry => !test(entry))
  return entries.slice(0, end < 0 ? entries.length : end)
}

const isNewProduct = (entry: OutboxEntry) => kindOf(entry) === 'products' && entry.action === 'create'

/** The fields for pictures that a change names. */
export function pictureFieldsOf(entry: OutboxEntry): string[] {
  const kind = kindOf(entry)
  return ((kind && PICTURE_FIELDS[kind]?.fields) || []).filter(field => entry.data?.[field] !== undefined)
}

export const hasEmbeddedImages = (entry: OutboxEntry) =>
  pictureFieldsOf(entry).some(field => embeddedIn(entry.data[field]).length > 0)

/** Fields that change nothing: they only say which record is meant. */
export const SAYS_WHICH = new Set([
  'updated_at',
  '_local_updated_at',
  'id',
  'server_id',
  'business_id',
  'branch_id',
  'local_id',
  'created_by',
])

const STICKER_FIELDS = new Set([
  'barcode_sticker_status',
  'barcode_sticker_batch',
  'barcode_sticker_count',
  'barcode_last_print_count',
  ...SAYS_WHICH,
])

/** Printing labels marks hundreds of products at once, with next to nothing in each change. */
function isStickerEdit(entry: OutboxEntry): boolean {
  const fields = Object.keys(entry.data)
  return (
    kindOf(entry) === 'products' &&
    entry.action === 'update' &&
    fields.length > 0 &&
    fields.every(field => STICKER_FIELDS.has(field))
  )
}
