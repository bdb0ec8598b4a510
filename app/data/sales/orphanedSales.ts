import { isServerId } from '../../../common/records/ids'
import { toSalePayload } from '../../../common/sale/newSale'
import type { NewSaleLineRecord, NewSaleRecord, StoredSale } from '../../../common/sale/records'
import { normalizeSaleNumberKey } from '../../../common/sale/saleNumber'
import { serverIdOf } from '../../storage/database/records'
import type { OutboxEntry } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { findOutboxByEntityActionLocal, updateOutboxStatus } from '../../storage/outbox/outbox'
import { queueChange } from '../../storage/outbox/queueChange'
import { deleteByPk, getRowsByPkPrefix } from '../../storage/reads/queries'
import { readByIndex, uniqueRows } from '../records/storedRows'
import { belongsToScope } from '../tillScope'
import { saleNumberLookupKeys } from './findSale'
import { linesOfSale } from './mergeSaleLines'
import { readLinesToChange } from './saleLines'
import { SALE_TABLES, type SaleRow } from './storedSales'

// A sale made here reaches the server through its outbox entry. When the answer is lost, or the entry, the sale would
// stay on this device for ever: it is tied to the server's copy where there is one, and sent again where there is none.

const SALES_PER_LOOKUP = 80
const ENTITIES = ['sales', 'sale'] as const

/** What only sync can do for these sales. */
export interface SaleUploads {
  /** The server ids of those that the server has, by local id. Empty when it can't be asked. */
  findOnServer(sales: readonly SaleRow[]): Promise<ReadonlyMap<string, number>>
  /** Gives a stored sale and its lines their server id, as after a push. */
  applyServerId(localId: string, serverId: number): Promise<unknown>
}

const isLocalKey = (row: StoredSale) => Boolean(row.pk?.includes(':local:'))

function isLocalOnlySaleRow(row: StoredSale): boolean {
  return Boolean(row.local_id) && !isServerId(row.server_id) && isLocalKey(row)
}

/** Another till sold it and told this one: only that till sends it. */
function isPeerReceivedSaleRow(row: StoredSale): boolean {
  return row._peer_received === true || (isLocalOnlySaleRow(row) && row._local_created !== true)
}

/** A held sale is sent by the till once its products are known. */
function isSaleOutboxUploadCandidate(row: StoredSale): boolean {
  return isLocalOnlySaleRow(row) && !isPeerReceivedSaleRow(row) && !row._server_sync_hold
}

async function listLocalOnlySaleRows(): Promise<SaleRow[]> {
  const rows = await Promise.all(
    ENTITIES.map(kind => getRowsByPkPrefix('tables', `${kind}:local:`).catch(() => [])),
  )
  return uniqueRows(rows.flat()).filter(isLocalOnlySaleRow)
}

/** The server's copy of a sale. Two tills can draw the same number, so it tells only where no local id does. */
function findServerTwinForLocalSale(
  sale: StoredSale,
  candidates: readonly StoredSale[],
): StoredSale | undefined {
  const number = normalizeSaleNumberKey(sale.sale_number)
  return candidates.find(
    row =>
      !isLocalKey(row) &&
      serverIdOf(row) > 0 &&
      belongsToScope(row, sale) &&
      (row.local_id
        ? row.local_id === sale.local_id
        : number !== '' && normalizeSaleNumberKey(row.sale_number) === number),
  )
}

async function findIndexedServerTwin(sale: SaleRow): Promise<StoredSale | undefined> {
  const { business_id = null, branch_id = null } = sale
  const read = (index: string, values: readonly unknown[]) =>
    readByIndex<StoredSale>(index, SALE_TABLES, values, { business_id, branch_id })
  const found = await Promise.all([
    read('table_local_id', [sale.local_id]),
    read('table_sale_number', saleNumberLookupKeys(sale.sale_number)),
  ])
  return findServerTwinForLocalSale(sale, found.flat())
}

/** Ties sales that only this device knows to the server's copies, stored here or known to the server. */
export async function reconcileOrphanedSales(
  uploads: SaleUploads,
): Promise<{ mapped: number; cleaned: number }> {
  const result = { mapped: 0, cleaned: 0 }
  const orphans: SaleRow[] = []
  for (const sale of await listLocalOnlySaleRows()) {
    const twin = await findIndexedServerTwin(sale)
    if (!twin) orphans.push(sale)
    else if (await tie(sale, serverIdOf(twin), uploads)) {
      result.mapped++
      result.cleaned++
    }
  }
  for (let start = 0; start < orphans.length; start += SALES_PER_LOOKUP) {
    const group = orphans.slice(start, start + SALES_PER_LOOKUP)
    const serverIds = await uploads.findOnServer(group).catch(() => new Map<string, number>())
    for (const sale of group) {
      const serverId = serverIds.get(String(sale.local_id))
      if (serverId && (await tie(sale, serverId, uploads))) result.mapped++
    }
  }
  return result
}

async function tie(sale: SaleRow, serverId: number, uploads: SaleUploads): Promise<boolean> {
  const localId = String(sale.local_id)
  try {
    await uploads.applyServerId(localId, serverId)
    await markLocalSaleCreatesApplied(localId, serverId)
    return true
  } catch (error) {
    console.warn('[Sales] twin map failed', localId, error)
    return false
  }
}

/** The server has the sale: what still waits to create it must not be sent. */
async function markLocalSaleCreatesApplied(localId: string, serverId: number): Promise<number> {
  const creates = await findOutboxByEntityActionLocal(ENTITIES, 'create', localId)
  const waiting = creates.filter(entry => entry.status !== 'applied').map(entry => entry.id)
  if (waiting.length === 0) return 0
  await updateOutboxStatus(waiting, 'applied', {
    entity_id: serverId,
    server_timestamp: new Date().toISOString(),
    reason: `Mapped local sale to server_id=${serverId} after initial sync`,
    error: null,
    error_status: null,
  })
  return waiting.length
}

/** Queues every sale again that the server does not have and nothing would send. Never fails. */
export async function requeueOrphanedSales(
  uploads: SaleUploads,
): Promise<{ requeued: number; cleaned: number; mapped: number }> {
  try {
    const { mapped, cleaned } = await reconcileOrphanedSales(uploads)
    const result = { requeued: 0, cleaned, mapped }
    for (const sale of (await listLocalOnlySaleRows()).filter(isSaleOutboxUploadCandidate)) {
      if (await findIndexedServerTwin(sale)) {
        await deleteByPk('tables', sale.pk)
        result.cleaned++
      } else if (await requeue(String(sale.local_id))) result.requeued++
    }
    return result
  } catch (error) {
    console.warn('[Sales] requeueOrphanedSales failed:', error)
    return { requeued: 0, cleaned: 0, mapped: 0 }
  }
}

function requeue(localId: string): Promise<boolean> {
  const now = new Date().toISOString()
  return writeTogether(['tables', 'outbox'], async tx => {
    const [[sale], ...entries] = await Promise.all([
      tx.getAllByIndex<SaleRow>('tables', 'table_local_id', ['sales', localId]),
      ...ENTITIES.map(entity =>
        tx.getAllByIndex<OutboxEntry>('outbox', 'entity_action_local', [entity, 'create', localId]),
      ),
    ])
    const creates = entries.flat()
    // One that waits will be sent; one that was refused is shown to a person, with the reason.
    if (!sale || !isSaleOutboxUploadCandidate(sale) || creates.some(({ status }) => status !== 'applied'))
      return false

    // As it was sent the first time, with payments and vouchers.
    const payload = sale._sale_sync_payload ?? creates.at(-1)?.data
    const lines = payload ? [] : linesOfSale(sale, await readLinesToChange(tx, sale))
    const data = (payload ??
      // Rows that this device has made have all the fields of their kind.
      toSalePayload(sale as unknown as NewSaleRecord, lines as NewSaleLineRecord[])) as OutboxEntry['data']
    for (const entry of creates) tx.delete('outbox', entry.id)
    queueChange(
      tx,
      sale,
      { entity: 'sales', action: 'create', entity_id: null, local_id: localId, data },
      now,
    )
    return true
  }).catch(error => {
    console.warn('[Sales] requeueOrphanedSales: failed to requeue', localId, error)
    return false
  })
}
