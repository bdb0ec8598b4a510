import { isServerId } from '../../../common/records/ids'
import { KINDS, type Kind, localIdField } from '../../../common/records/kinds'
import { listPendingSales, type PendingSale } from '../../data/sales/pending/records'
import { serverIdOf } from '../../storage/database/records'
import type { OutboxEntry } from '../../storage/database/schema'
import { changesGoods, Followers, goodsOf, groupOf, kindOf, soldOn, wouldOvertake } from './batches'
import { sendPictures } from './pictures'
import { type LocalReference, readByLocalIds, type StoredRecords } from './storedRecords'

/** What the server must know before it can take a record of this kind. Everything else it links by itself later. */
const NEEDED: Partial<Record<Kind, readonly string[]>> = {
  products: ['category_id'],
  stock_movements: ['product_id'],
  refunds: ['sale_id'],
  refund_items: ['refund_id'],
  transactions: ['customer_id', 'from_account_id', 'to_account_id'],
}

const WAITS_FOR_CREATE = 'Waiting for create to sync; entity_id will be updated from new_ids'
const WAITS_FOR_OTHERS = 'Waiting for dependency sync before create'
const WAITS_FOR_SALE = 'Waiting for an earlier sale of the same goods'
const WAITS_FOR_PICTURES = 'Waiting for product image upload'
const INVALID = 'Invalid outbox item (entity/action/id/data)'
const LACKS_PIN = 'A PIN is not kept after a refusal. Please open the employee, enter the PIN again and save.'

export interface PreparedBatch {
  /** With the server's ids in place of local ones. */
  ready: OutboxEntry[]
  /** They stay in the queue until the server knows what they refer to. */
  held: { entry: OutboxEntry; reason: string; isWorthRetrying: boolean }[]
  /** Nothing that any server could understand. */
  invalid: { entry: OutboxEntry; reason: string }[]
}

export async function prepareBatch(batch: readonly OutboxEntry[]): Promise<PreparedBatch> {
  const references = batch.flatMap(entry => [ownReference(entry), ...neededBy(entry).map(need => need.to)])
  const stored = await readByLocalIds(references.filter(reference => reference !== null))
  const sold = batch.some(isStockMove) ? await listPendingSales() : []
  const prepared: PreparedBatch = { ready: [], held: [], invalid: [] }
  const followers = new Followers()
  for (const entry of batch) {
    const follows = followers.has(entry)
    const hold = (reason: string) => {
      prepared.held.push({ entry, reason, isWorthRetrying: true })
      // This request brings the id for which the edit waits.
      if (follows || (changesGoods(entry) && brings(prepared, entry))) followers.add(entry)
    }
    if (!isSound(entry)) {
      prepared.invalid.push({ entry, reason: INVALID })
      continue
    }
    if (lacksPin(entry)) {
      prepared.invalid.push({ entry, reason: LACKS_PIN })
      continue
    }
    const known = withServerId(entry, stored)
    const complete = known && withNeeded(known, stored, prepared.ready)
    if (!known) hold(WAITS_FOR_CREATE)
    else if (sold.some(sale => wouldOvertakeSale(entry, sale))) hold(WAITS_FOR_SALE)
    else if (!complete || follows || wouldOvertakeEdit(entry, prepared)) hold(WAITS_FOR_OTHERS)
    else prepared.ready.push(complete)
  }
  const { ready, waiting } = await sendPictures(prepared.ready)
  prepared.held.push(...waiting.map(entry => ({ entry, reason: WAITS_FOR_PICTURES, isWorthRetrying: false })))
  return wholeGroups(batch, { ...prepared, ready })
}

/**
 * In, out and in again: the clock-out waits for the id that this request will bring. A new timecard that went ahead of
 * it would find the first one open, and the server would take both for one stay. In the same way a delivery would go
 * ahead of the corrected cost of the one before, and the average would be another one. The count of a drawer would go
 * ahead of an edited bill, and the owner read of a difference that there is not. A product that got a new category and a
 * mistyped price would keep that price, though it was put right.
 */
function wouldOvertakeEdit(entry: OutboxEntry, prepared: PreparedBatch): boolean {
  const { ready, held } = prepared
  const kind = kindOf(entry)
  if (entry.action === 'update')
    return held.some(
      late => wouldOvertake(entry, late.entry) || (kind === 'cash_registers' && brings(prepared, late.entry)),
    )
  if (entry.action !== 'create') return false
  if (kind === 'sales') return held.some(late => late.reason === WAITS_FOR_OTHERS && sells(entry, late.entry))
  if (kind !== 'timecards' && kind !== 'stock_movements') return false
  return held.some(({ entry: edit }) => {
    const edited = ownReference(edit)
    return (
      edited?.kind === kind &&
      ready.some(
        ({ local_id, data }) =>
          local_id === edited.localId && (kind === 'timecards' || data.item_code === entry.data.item_code),
      )
    )
  })
}

const brings = ({ ready }: PreparedBatch, edit: OutboxEntry) =>
  ready.some(({ action, local_id }) => action === 'create' && local_id === ownReference(edit)?.localId)

/** The goods of this delivery, which waits: its average counts what was there before they were sold. */
const sells = (sale: OutboxEntry, delivery: OutboxEntry) =>
  isStockMove(delivery) && soldOn(sale).some(id => goodsOf(delivery).includes(id))

const isStockMove = (entry: OutboxEntry) => kindOf(entry) === 'stock_movements' && entry.action === 'create'

/** A bill waits for the id of a new product, and its goods have to be gone before the next ones are averaged in. */
function wouldOvertakeSale(entry: OutboxEntry, { saleData, savedAt, refusal }: PendingSale): boolean {
  if (!isStockMove(entry) || refusal || savedAt > entry.created_at) return false
  const ids = goodsOf(entry)
  return (saleData.items ?? []).some(line => ids.includes(String(line.source_product_id)))
}

function isSound(entry: OutboxEntry): boolean {
  if (!kindOf(entry)) return /^[a-z]\w*$/i.test(entry.entity)
  if (entry.action === 'create') return Object.keys(entry.data ?? {}).length > 0
  return isServerId(entry.entity_id) || ownReference(entry) !== null
}

/** Tried again without it, the change would count as done while the former PIN still opens the till. */
const lacksPin = ({ action, data }: OutboxEntry) =>
  action === 'update' && Boolean(data._pin_given) && !data.pos_cashier_pin

/** The record of an edit that does not name it by its server id. */
function ownReference({ entity, action, local_id, entity_id, data }: OutboxEntry): LocalReference | null {
  const kind = kindOf({ entity })
  const localId = local_id ?? data?.local_id ?? entity_id
  if (!kind || !localId || action === 'create' || isServerId(entity_id)) return null
  return { kind, localId: String(localId).replace(/^temp-/, '') }
}

/** Null while the record's own create has not arrived. One that is not stored here any more the server may still know. */
function withServerId(entry: OutboxEntry, stored: StoredRecords): OutboxEntry | null {
  const reference = ownReference(entry)
  if (!reference) return entry
  const record = stored(reference)
  if (!record) return { ...entry, local_id: reference.localId }
  const entity_id = serverIdOf(record)
  return entity_id ? { ...entry, entity_id } : null
}

function neededBy(entry: OutboxEntry): { field: string; to: LocalReference }[] {
  const kind = kindOf(entry)
  return ((kind && NEEDED[kind]) || []).flatMap(field => {
    const localId = entry.data?.[localIdField(field)] || entry.data?.[field]
    const referred = kind && KINDS[kind].refersTo?.[field]
    if (!referred || !localId || isServerId(entry.data[field])) return []
    return [{ field, to: { kind: referred, localId: String(localId).replace(/^temp-/, '') } }]
  })
}

/** Null while something that it refers to has no server id. The lines of a refund may travel with it. */
function withNeeded(
  entry: OutboxEntry,
  stored: StoredRecords,
  before: readonly OutboxEntry[],
): OutboxEntry | null {
  const data = { ...entry.data }
  for (const { field, to } of neededBy(entry)) {
    const record = stored(to)
    const serverId = record && serverIdOf(record)
    const isAlong =
      to.kind === 'refunds' &&
      before.some(other => kindOf(other) === 'refunds' && other.local_id === to.localId)
    if (record && !serverId && !isAlong) return null
    if (serverId) data[field] = serverId
  }
  return { ...entry, data }
}

/** A group goes out whole or not at all. */
function wholeGroups(batch: readonly OutboxEntry[], prepared: PreparedBatch): PreparedBatch {
  const [first] = batch
  if (!first || !groupOf(first) || prepared.held.length === 0) return prepared
  const reason = first.bulk_edit_id
    ? 'Batch edit waits for all dependencies'
    : 'Waiting for all payment schedule dependencies'
  const others = prepared.ready.map(entry => ({ entry, reason, isWorthRetrying: true }))
  return { ...prepared, ready: [], held: [...prepared.held, ...others] }
}
