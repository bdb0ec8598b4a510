import { isLocalOnlyProduct } from '../../../common/products/productTwins'
import { resolveChangeTable } from '../../../common/records/tableNames'
import { applyRegisterNumberToRow } from '../../../common/register/registers'
import { nowIsoUtc } from '../../../common/time/time'
import { mergeRecord } from '../../data/merge/merge'
import type { Row, Waiting } from '../../data/merge/overlay'
import { indexWaiting, type WaitingLookup } from '../../data/merge/waiting'
import {
  collapseProductLocalTwins,
  isOpeningStock,
  type LocalProduct,
  readLocalProducts,
  remapStockMovementsForProduct,
} from '../../data/products/productLocalTwins'
import { readHeldChanges } from '../../data/sales/pending/records'
import { recordKey, serverIdOf, storeOfTable } from '../../storage/database/records'
import { type OutboxEntry, type TableRow, UNSENT } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { idValueForms } from '../../storage/reads/rows'
import { noteInOutbox } from './noteInOutbox'
import type { IncomingRow, Road } from './readIncoming'
import { replaceGrants } from './replaceGrants'

export const PORTION_STORES = ['tables', 'products', 'stock_movements', 'outbox'] as const

/** Kinds whose rows name their register. */
const OF_REGISTERS = new Set([
  'sales',
  'expenses',
  'refunds',
  'customer_payments',
  'cash_movements',
  'exchange_tokens',
  'exchange_token_items',
  'transactions',
])

/** What a paid bill changes that waits for the ids of its products. */
const OF_HELD_SALES = new Set(['sales', 'sale_items', 'products'])

interface Portion {
  road: Road
  /** The snapshot that brings the rows. */
  epoch?: number
}

/**
 * Gives the records as they lie in the database now, without those that went. Each may be in a portion once: all stored
 * rows are read before the first is written.
 */
export async function storePortion(
  tx: WriteTransaction,
  rows: readonly IncomingRow[],
  portion: Portion,
): Promise<TableRow[]> {
  const hasNamelessProducts = rows.some(({ table, localId }) => table === 'products' && !localId)
  const [unsent, held, locals, copies] = await Promise.all([
    Promise.all(UNSENT.map(status => tx.getAllByIndex<OutboxEntry>('outbox', 'status', status))),
    rows.some(({ table }) => OF_HELD_SALES.has(table)) ? readHeldChanges(tx) : [],
    hasNamelessProducts ? readLocalProducts(tx) : [],
    Promise.all(rows.map(row => readCopies(tx, row, portion.road))),
  ])
  const entries = noteInOutbox(tx, unsent.flat(), rows, portion.road)
  const work = {
    tx,
    locals,
    waiting: indexWaiting([...entries, ...held]),
    registers: await readRegisters(tx, rows),
    ...portion,
  }

  const stored: TableRow[] = []
  for (const [index, row] of rows.entries()) {
    const result = await storeRow(work, row, copies[index] ?? [])
    if (result) stored.push(result)
  }
  return stored
}

interface Work extends Portion {
  tx: WriteTransaction
  locals: LocalProduct[]
  waiting: WaitingLookup
  registers: TableRow[]
}

/** What is stored of a record: under its own key first, then what lies elsewhere under its local id. */
async function readCopies(tx: WriteTransaction, row: IncomingRow, road: Road): Promise<TableRow[]> {
  const { table, id, localId } = row
  const store = storeOfTable(table)
  const formerId = /^recover_[a-z_]+_(\d+)$/.exec(localId ?? '')?.[1]
  const [own, recovered, twins, strays] = await Promise.all([
    tx.get(store, recordKey(table, id, localId)),
    // Of a record without a local id that the server had lost and another till has given back.
    formerId ? tx.get(store, recordKey(table, Number(formerId))) : undefined,
    localId ? readByLocalId(tx, table, localId) : [],
    road === 'repair' ? readByServerId(tx, table, id) : [],
  ])
  const former = recovered?.local_id ? [] : (recovered ?? [])
  const copies = [own ?? [], former, twins, strays].flat()
  return [...new Map(copies.map(copy => [copy.pk, copy])).values()]
}

async function readByLocalId(tx: WriteTransaction, table: string, localId: string): Promise<TableRow[]> {
  const store = storeOfTable(table)
  if (store === 'tables') return tx.getAllByIndex(store, 'table_local_id', [table, localId])
  if (store === 'products') return tx.getAllByIndex(store, 'local_id', localId)
  const movement = await tx.get(store, recordKey(table, null, localId))
  return movement ? [movement] : []
}

/** Older versions stored some kinds under other names. */
async function readByServerId(tx: WriteTransaction, table: string, id: number | null): Promise<TableRow[]> {
  const found = await Promise.all(
    idValueForms(id).map(form => tx.getAllByIndex(storeOfTable(table), 'server_id', form)),
  )
  return found.flat().filter(row => resolveChangeTable({ entity: row.table }).tableName === table)
}

/** Read only when a row names its register by an id, which the server's own rows never do. */
async function readRegisters(tx: WriteTransaction, rows: readonly IncomingRow[]): Promise<TableRow[]> {
  const isNeeded = rows.some(
    ({ table, fields }) => OF_REGISTERS.has(table) && /^\d+$/.test(String(fields.cash_register_id)),
  )
  return isNeeded ? tx.getAllByIndex('tables', 'table', 'cash_registers') : []
}

async function storeRow(work: Work, incoming: IncomingRow, copies: TableRow[]): Promise<TableRow | null> {
  const { tx, road } = work
  const { table, id, localId, action, fields } = incoming
  const store = storeOfTable(table)
  const former = copies[0] ?? null
  // Any member can write such a field into a record of another kind.
  if (table === 'user_permissions' && (fields._replace_set || fields.replace_set)) {
    await replaceGrants(tx, fields, work.waiting)
    return null
  }
  // A part of a record that is not here says nothing.
  if ((road === 'answer' || road === 'relay') && !former) return null
  // Only the server's own word replaces a record that it has numbered by one with another number, or with none.
  const isAnother = copies.some(copy => serverIdOf(copy) > 0 && serverIdOf(copy) !== id)
  if (isAnother && (road === 'relay' || (road === 'truth' && id === null))) return null

  const waits = work.waiting(table, { ...fields, id, local_id: localId }, former)
  const isGone = action === 'delete' || Boolean(fields.deleted_at)
  const pk = recordKey(table, id, localId)
  const removeOthers = () => {
    for (const copy of copies) if (copy.pk !== pk) tx.delete(store, copy.pk)
  }
  const isWithdrawn = road === 'truth' && id === null
  // Held bills that were closed are shown for a while; of other records only those that something here may refer to stay.
  const isForgotten = isWithdrawn || table === 'products' || (!former && table !== 'held_bills')
  if (isGone && isForgotten) {
    removeOthers()
    if (former) tx.delete(store, pk)
    return null
  }

  // A product that keeps a field which the server's lacks would differ again at every check.
  const isWhole = road === 'truth' || (road === 'repair' && table === 'products')
  const kept = isWhole && !waits.isDeleted ? whatStillWaits(former, waits) : former
  const said = incomingFields(road, incoming, isGone)
  // Before it is merged: the number that is stored here would count over another register's.
  const named = OF_REGISTERS.has(table) ? applyRegisterNumberToRow(former, said, work.registers) : said
  const merged = mergeRecord(table, kept, named, waits)
  if (!merged) return null
  const row = envelope(incoming, merged, former, work.epoch)
  removeOthers()
  const stored = store === 'products' ? await collapse(work, row, incoming.localId ? copies : null) : row
  if (store === 'stock_movements' && id && isOpeningStock(row)) {
    await remapStockMovementsForProduct(tx, Number(row.product_id), [], row)
  }
  tx.put(store, stored)
  return stored
}

/** A field that the server's record lacks, or a mark that merges never take back, may stem from the failed change. */
function whatStillWaits(former: TableRow | null, { fields }: Waiting): Row | null {
  return former && { ...fields, snapshot_epoch: former.snapshot_epoch }
}

function incomingFields(road: Road, { table, fields }: IncomingRow, isGone: boolean): Row {
  const { stock, average_cost, ...rest } = fields
  // Stock is the server's to say. Another till knows only its own.
  const given = road === 'relay' && table === 'products' ? rest : fields
  return isGone ? { ...given, deleted_at: fields.deleted_at ?? fields.updated_at } : given
}

/** What every stored row carries, whichever road it came. */
export function envelope(
  { table, id, localId }: IncomingRow,
  merged: Row,
  former: TableRow | null,
  epoch?: number,
): TableRow {
  const pk = recordKey(table, id, localId)
  return {
    ...merged,
    pk,
    table,
    entity: storeOfTable(table) === 'tables' && table !== 'held_bills' ? table : pk.slice(0, pk.indexOf(':')),
    server_id: id,
    id,
    local_id: localId ?? former?.local_id ?? null,
    ...(epoch !== undefined && { snapshot_epoch: epoch }),
    _local_updated_at: nowIsoUtc(),
  }
}

/** A product made here may have arrived without its local id; then it is recognised by what it is. */
async function collapse({ tx, locals }: Work, row: TableRow, copies: TableRow[] | null): Promise<TableRow> {
  const own = copies?.filter(isLocalOnlyProduct).map(copy => ({ row: copy, isUnsent: false }))
  const twins = own ?? locals
  if (!row.server_id || twins.length === 0) return row
  return (await collapseProductLocalTwins(tx, row, twins)).row
}
