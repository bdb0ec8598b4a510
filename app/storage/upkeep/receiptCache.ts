import { answer } from '../database/requests'

export const RECEIPT_PREFIX = 'sync_initial_receipt:'
export const RECEIPT_VERSION_KEY = 'sync_initial_receipt_version'

/** Epoch of the stored record. Older receipts say more. */
export type ReceiptDetails = [epoch: unknown]

/** Some records of one table, business and branch that a snapshot confirmed without writing them again. */
export interface SnapshotReceipt {
  epoch: unknown
  entries: [pk: string, details: ReceiptDetails][]
}

/** All of them. */
export interface CachedReceipt {
  epoch: unknown
  byPk: Map<string, ReceiptDetails>
}

const cache = new Map<string, CachedReceipt>()
/** Of a stored part: table, business and branch, without the record with which the part begins. */
const RECEIPT_OF_PART = new RegExp(`^${RECEIPT_PREFIX}(?:[^:]*:){2}[^:]*`)
/** `undefined` until the receipts are loaded; null when the store holds none. */
let cachedVersion: unknown

export function cachedReceipt(key: string): CachedReceipt | undefined {
  return cache.get(key)
}

export function cacheReceipts(parts: Iterable<[string, SnapshotReceipt]>, version: unknown): void {
  for (const [part, { epoch, entries }] of parts) {
    const key = RECEIPT_OF_PART.exec(part)?.[0] ?? part
    const cached = cache.get(key)
    const byPk = cached && String(cached.epoch) === String(epoch) ? cached.byPk : new Map()
    for (const [pk, details] of entries) byPk.set(pk, details)
    cache.set(key, { epoch, byPk })
  }
  cachedVersion = version
}

export function clearSnapshotReceiptCache(): void {
  cache.clear()
  cachedVersion = undefined
}

/**
 * Brings the receipts up to date inside a transaction that covers `meta`. Another window may have written
 * new ones; each write changes the version, so that the usual case costs one read.
 */
export async function loadSnapshotReceipts(transaction: IDBTransaction): Promise<void> {
  const meta = transaction.objectStore('meta')
  const version = (await answer(meta.get(RECEIPT_VERSION_KEY)))?.value ?? null
  if (version === cachedVersion) return
  const rows = await answer(meta.getAll(IDBKeyRange.bound(RECEIPT_PREFIX, `${RECEIPT_PREFIX}\uffff`)))
  cache.clear()
  cacheReceipts(
    rows.filter(row => row.value?.entries).map(row => [row.key, row.value]),
    version,
  )
}
