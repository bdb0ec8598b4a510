import { KINDS, type Kind, localIdField } from '../../../../common/records/kinds'
import { Refusal } from '../../../../common/refusal'
import { dedupeMergeSaleItemRows, linesOfSale } from '../../../data/sales/mergeSaleLines'
import { readLinesToChange } from '../../../data/sales/saleLines'
import { recordKey, serverIdOf, storeOfTable } from '../../../storage/database/records'
import type { MetaEntry, OutboxEntry, TableRow } from '../../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../../storage/database/writeTogether'
import { isRecord } from '../../../storage/outbox/payloadTimes'
import { queueChange } from '../../../storage/outbox/queueChange'
import { noteDoubtfulRecord } from '../../../sync/push/trueRecords'
import type { Row } from '../browse/viewerCells'
import { nameOf, type RecoverCandidate } from './candidates'
import { editedBillOf, isOpeningMovement } from './companions'
import { contentOf, productPayload, salePayload, supplierPayload, wasRefunded } from './payloads'

/** Never a new one: by it the server knows what it has already, from whichever till and however often it comes. */
const localIdOf = ({ local_id, entityKey, server_id, pk }: RecoverCandidate) =>
  local_id || `recover_${entityKey}_${server_id ?? pk}`

export const namesOf = (kind: Kind) => [kind, ...(KINDS[kind].pushedAs ?? [])]

/** Where the local id of a recovered record is noted, for the rows that still name it by its dead server id. */
const movedKey = (kind: Kind, formerId: unknown) => `recovered:${kind}:${formerId}`

/** By this its entry is found in the outbox. */
export interface Queued {
  kind: Kind
  action: 'create' | 'update'
  local_id: unknown
}

/** Queues one candidate, and makes its row in the same transaction one that the server does not know yet. */
export function requeue(candidate: RecoverCandidate): Promise<Queued> {
  const { entityKey, pk, reason } = candidate
  const action = reason === 'data_mismatch' ? 'update' : 'create'
  const queued: Queued = { kind: entityKey, action, local_id: localIdOf(candidate) }
  return writeTogether(
    ['tables', 'products', 'stock_movements', 'outbox', 'meta'],
    async tx => {
      const row = await tx.get(storeOfTable(entityKey), pk)
      // Another window or till was quicker.
      if (!row) return queued
      if ((row.local_id ?? null) !== candidate.local_id)
        throw new Refusal('This row has changed since the scan. Please scan again.')
      if (action === 'update') {
        queueDifferences(tx, candidate, row)
        return queued
      }
      await requireNeeded(tx, candidate)
      if (entityKey === 'sale_items') return queueLostEdit(tx, row)
      await queueCreate(tx, candidate, row)
      return queued
    },
    { durability: 'strict' },
  )
}

function queueDifferences(tx: WriteTransaction, candidate: RecoverCandidate, row: TableRow): void {
  const { entity, server_id: entity_id, local_id, diffs } = candidate
  const data = Object.fromEntries(diffs.map(({ field, local }) => [field, local]))
  if ('name' in data && 'customer_name' in row) data.customer_name = data.name
  queueChange(tx, row, { entity, action: 'update', entity_id, local_id, data, relay: false }, now())
}

const now = () => new Date().toISOString()

async function requireNeeded(tx: WriteTransaction, candidate: RecoverCandidate): Promise<void> {
  for (const pk of candidate.needs) {
    const needed = (await tx.get('products', pk)) ?? (await tx.get('tables', pk))
    if (needed) throw new Refusal(`The server lacks "${nameOf(needed) ?? pk}" too. Select it as well.`)
  }
}

/**
 * A line that is lost from a bill that the server has stems from an edit. By itself it would stand beside the lines
 * that it replaced, under the former total: so the whole edit goes once more, as this device first sent it.
 */
async function queueLostEdit(tx: WriteTransaction, line: TableRow): Promise<Queued> {
  const itemsOf = ({ data }: OutboxEntry) => (Array.isArray(data.items) ? data.items.filter(isRecord) : [])
  const edit = (await tx.getAllByIndex<OutboxEntry>('outbox', 'entity', 'sales')).findLast(
    entry => entry.action === 'update' && itemsOf(entry).some(item => item.local_id === line.local_id),
  )
  if (!edit)
    throw new Refusal(
      `The server has lost an edit of bill ${line.sale_number}. Recover it at the till that made it.`,
    )
  const { id, entity, entity_id, local_id, status } = edit
  if (status !== 'pending' && status !== 'syncing') {
    // The movements of the edit are recovered by themselves.
    const { moved_stock, ...fields } = edit.data
    const items = await Promise.all(itemsOf(edit).map(item => withPresentIds(tx, 'sale_items', item)))
    const data = { ...(await withPresentIds(tx, 'sales', fields)), items }
    // The payments that the edit brought were stored after its lines, and are made anew.
    for (const payment of await tx.getAllByIndex('tables', 'table_sale_id', [
      'sale_payments',
      Number(line.sale_id),
    ]))
      if (serverIdOf(payment) > serverIdOf(line)) tx.delete('tables', payment.pk)
    tx.delete('outbox', id)
    queueChange(tx, line, { entity, action: 'update', entity_id, local_id, data }, now())
  }
  return { kind: 'sales', action: 'update', local_id }
}

async function queueCreate(tx: WriteTransaction, candidate: RecoverCandidate, row: TableRow): Promise<void> {
  const { entityKey: kind, entity, reason, server_id } = candidate
  const local_id = localIdOf(candidate)
  if (row._server_sync_hold)
    throw new Refusal('This bill waits for its new products, and is sent after them.')
  const read = (name: string) =>
    tx.getAllByIndex<OutboxEntry>('outbox', 'entity_action_local', [name, 'create', local_id])
  const creates = (await Promise.all(namesOf(kind).map(read))).flat()
  if (creates.some(({ status }) => status === 'pending' || status === 'syncing')) return

  // What never arrived goes as it was first written: its later edits wait behind it.
  const first = server_id ? null : (creates.at(-1)?.data ?? row._sale_sync_payload)
  const payload = isRecord(first) ? first : await takeBack(tx, kind, row, local_id)
  const data = {
    ...(await withPresentIds(tx, kind, payload)),
    local_id,
    _recover_from_device: true,
    _recover_reason: reason,
    _recover_old_server_id: server_id,
  }
  for (const { id } of creates) tx.delete('outbox', id)
  queueChange(tx, row, { entity, action: 'create', entity_id: null, local_id, data }, now())
  putUnderLocalKey(tx, kind, { ...row, ...(kind === 'sales' && { _local_created: true }) }, local_id)
  // What the lost movement had set on its product, such as the quantity to buy, is not set there a second time.
  const product =
    kind === 'stock_movements' && (await tx.get('products', recordKey('products', Number(row.product_id))))
  if (product) await noteDoubtfulRecord(tx, 'products', product)
  if (server_id) tx.put('meta', { key: movedKey(kind, server_id), value: local_id })
}

/** From there the server's answer moves it to its new id. */
function putUnderLocalKey(tx: WriteTransaction, kind: Kind, row: TableRow, local_id: string): void {
  const { snapshot_epoch, ...fields } = row
  const store = storeOfTable(kind)
  tx.delete(store, row.pk)
  tx.put(store, { ...fields, pk: recordKey(kind, null, local_id), id: null, server_id: null, local_id })
}

/** Gives what to send, and removes the rows that the server will make anew from it. */
async function takeBack(tx: WriteTransaction, kind: Kind, row: TableRow, localId: string): Promise<Row> {
  if (kind === 'sales') return takeBackSale(tx, row, localId)
  if (kind === 'suppliers') return supplierPayload(row)
  // His account may be lost as well, and nobody could be paid without him.
  if (kind === 'employees') return { ...contentOf(row), linked_user_id: null }
  if (kind === 'cash_registers') return { ...contentOf(row), is_recovered: true }
  if (kind !== 'products') return contentOf(row)
  const opening = (await movementsOf(tx, [serverIdOf(row)])).find(isOpeningMovement)
  if (opening) tx.delete('stock_movements', opening.pk)
  return productPayload(row, opening && (await withPresentIds(tx, 'stock_movements', opening)))
}

async function movementsOf(tx: WriteTransaction, productIds: readonly unknown[]): Promise<TableRow[]> {
  const ids = [...new Set(productIds.map(Number))].filter(id => id > 0)
  return (await Promise.all(ids.map(id => tx.getAllByIndex('stock_movements', 'product_id', id)))).flat()
}

async function takeBackSale(tx: WriteTransaction, sale: TableRow, localId: string): Promise<Row> {
  const stored = await readLinesToChange(tx, sale)
  const own = new Set(dedupeMergeSaleItemRows(linesOfSale(sale, stored)).map(line => line.pk))
  const rows = stored.filter(line => own.has(line.pk)).sort((a, b) => serverIdOf(a) - serverIdOf(b))
  // Booked without them it would take no goods, and could never be booked again.
  if (rows.length === 0) throw new Refusal('This device does not have the lines of this bill.')

  const lines: Row[] = []
  for (const [position, row] of rows.entries()) {
    const local_id = row.local_id || `${localId}-item-${position}`
    const line = { ...row, local_id, sale_id: null, local_sale_id: localId }
    putUnderLocalKey(tx, 'sale_items', line, local_id)
    if (serverIdOf(row)) tx.put('meta', { key: movedKey('sale_items', serverIdOf(row)), value: local_id })
    const sent = await withPresentIds(tx, 'sale_items', line)
    if (row.product_id && !sent.product_id)
      throw new Refusal(`"${row.product_name}" has not reached the server yet. Please try again.`)
    lines.push(sent)
    if (!wasRefunded(row)) continue
    const behind = {
      entity_id: `temp-${local_id}`,
      local_id,
      data: { is_refund: true },
    } as const
    queueChange(tx, row, { entity: 'sale_items', action: 'update', ...behind }, now())
  }

  const formerId = serverIdOf(sale)
  if (formerId) {
    for (const { pk } of await tx.getAllByIndex('tables', 'table_sale_id', ['sale_payments', formerId]))
      tx.delete('tables', pk)
    const productIds = stored.map(line => line.product_id)
    const isOfSale = (movement: TableRow) =>
      String(movement.movement_id).startsWith(`SALE-${formerId}-`) ||
      editedBillOf(movement) === sale.sale_number
    for (const movement of await movementsOf(tx, productIds))
      if (serverIdOf(movement) && isOfSale(movement)) tx.delete('stock_movements', movement.pk)
  }
  return salePayload(sale, lines)
}

/** What was recovered before has another server id by now, or is known by its local id alone. */
async function withPresentIds(tx: WriteTransaction, kind: Kind, given: Row): Promise<Row> {
  const fields = { ...given }
  for (const [field, to] of Object.entries(KINDS[kind].refersTo ?? {})) {
    const moved = fields[field] && (await tx.get<MetaEntry>('meta', movedKey(to, fields[field])))
    if (!isRecord(moved)) continue
    const localId = String(moved.value)
    const copies = await (to === 'products'
      ? tx.getAllByIndex('products', 'local_id', localId)
      : tx.getAllByIndex('tables', 'table_local_id', [to, localId]))
    fields[field] = copies.map(serverIdOf).find(Boolean) ?? null
    fields[localIdField(field)] = localId
  }
  return fields
}
