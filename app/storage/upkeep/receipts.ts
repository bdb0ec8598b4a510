import { newLocalId } from '../../../common/records/ids'
import { getApiDateTimeMs } from '../../../common/time/time'
import { openOfflineTransaction } from '../database/connection'
import { allOrNothing } from '../database/requests'
import type { TableRow } from '../database/schema'
import { startingWith } from '../reads/queries'
import {
  cachedReceipt,
  cacheReceipts,
  loadSnapshotReceipts,
  RECEIPT_PREFIX,
  RECEIPT_VERSION_KEY,
  type SnapshotReceipt,
} from './receiptCache'

/**
 * A snapshot leaves a stored record alone when nothing in it changed. Its receipt notes that the record was
 * seen, so that it is not taken for a leftover of an older snapshot.
 */

/** Of a group of records that has a receipt of its own. It is stored in parts, so that a long one never is rewritten. */
function snapshotReceiptKey(table: string, businessId: unknown, branchId: unknown): string {
  return `${RECEIPT_PREFIX}${table}:${businessId}:${branchId ?? 'all'}`
}

/**
 * Notes which of the imported rows were not written. `unchanged` maps their keys to the stored records, with the
 * epoch under which each is to count.
 */
export async function saveInitialSnapshotReceipts(
  table: string,
  rows: readonly TableRow[],
  unchanged: ReadonlyMap<string, TableRow>,
  epoch: number | string,
): Promise<void> {
  const groups = new Map<string, TableRow[]>()
  for (const row of rows) {
    if (row.business_id == null) continue
    const key = snapshotReceiptKey(table, row.business_id, row.branch_id)
    const group = groups.get(key)
    if (group) group.push(row)
    else groups.set(key, [row])
  }
  if (!groups.size) return

  const version = `${epoch}:${newLocalId()}`
  const parts: [key: string, SnapshotReceipt][] = []
  const transaction = await openOfflineTransaction('meta', 'readwrite')
  const write = async () => {
    await loadSnapshotReceipts(transaction)
    const meta = transaction.objectStore('meta')
    for (const [key, group] of groups) {
      // A new snapshot starts a new receipt.
      if (String(cachedReceipt(key)?.epoch) !== String(epoch)) {
        meta.delete(key)
        meta.delete(startingWith(`${key}:`))
      }
      const entries = group.flatMap((row): SnapshotReceipt['entries'] => {
        const kept = unchanged.get(row.pk)
        return kept ? [[row.pk, [kept.snapshot_epoch]]] : []
      })
      parts.push([`${key}:${group[0]?.pk}`, { epoch, entries }])
    }
    for (const [key, value] of parts) meta.put({ key, value })
    meta.put({ key: RECEIPT_VERSION_KEY, value: version })
  }
  await allOrNothing(transaction, write, 'Snapshot receipt aborted')
  cacheReceipts(parts, version)
}

const NOT_COMPARED = ['snapshot_epoch', '_local_updated_at']

/** Whether a row of a snapshot says the same as the stored one, so that it need not be written again. */
export function isSnapshotRowUnchanged(stored: TableRow, incoming: TableRow, table: string): boolean {
  if (stored.snapshot_epoch == null || !Number.isFinite(Number(stored.snapshot_epoch))) return false
  const isCompared = (field: string) =>
    !NOT_COMPARED.includes(field) && !(table === 'products' && field === '_stock_snapshot_at')
  const fields = new Set([...Object.keys(stored), ...Object.keys(incoming)].filter(isCompared))
  return [...fields].every(field => isSameValue(field, stored[field], incoming[field]))
}

function isSameValue(field: string, stored: unknown, incoming: unknown): boolean {
  if (stored === incoming) return true
  if (field.endsWith('_at') && stored && incoming) {
    const ms = getApiDateTimeMs(stored)
    if (ms && ms === getApiDateTimeMs(incoming)) return true
  }
  return typeof stored === 'object' && JSON.stringify(stored) === JSON.stringify(incoming)
}

/** True when the snapshot of this epoch has seen the record without writing it. */
export function matchesSnapshotReceipt(record: TableRow, table: string, epoch: number | string): boolean {
  if (record.snapshot_epoch == null) return false
  const receipt = cachedReceipt(snapshotReceiptKey(table, record.business_id, record.branch_id))
  const details = receipt?.byPk.get(record.pk)
  if (!receipt || !details || String(details[0]) !== String(record.snapshot_epoch)) return false
  return String(receipt.epoch) === String(epoch)
}
