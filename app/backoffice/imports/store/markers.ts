import type { ImportReceipt } from '../../../../common/imports/receipts'
import { openOfflineTransaction } from '../../../storage/database/connection'
import { getMeta, setMeta } from '../../../storage/database/meta'
import { answer } from '../../../storage/database/requests'
import { IMPORT_MARKS } from '../../../storage/database/schema'
import { writeTogether } from '../../../storage/database/writeTogether'

/** Stored in one transaction with the product or the stock: the proof that an import has happened on this device. */
type Marker = ImportReceipt & { status: 'local_saved' | 'shared' }

const receiptOf = ({ status, ...receipt }: Marker): ImportReceipt => receipt

/** The receipt of this id, if its goods are booked here. */
export async function findSavedReceipt(id: string) {
  const marker = await getMeta<Marker>(IMPORT_MARKS + id, null, { strict: true })
  return marker && { receipt: receiptOf(marker), isShared: marker.status === 'shared' }
}

/**
 * The token with which this device last claimed a row. The client keeps it among the device's settings, but a browser
 * writes those to disk seconds later: after a power cut nobody could give the row back, and it stayed locked for a day.
 */
export function lastClaimOf(userId: number, sourceBusinessId: unknown, fileId: string, rowId: string) {
  const key = `product-import-claim:${userId}:${sourceBusinessId}:${fileId}:${rowId}`
  return {
    read: () => getMeta<string>(key, null, { strict: true }),
    write: (value: string) =>
      writeTogether(['meta'], tx => tx.put('meta', { key, value, updated_at: new Date().toISOString() }), {
        durability: 'strict',
      }),
  }
}

export async function listUnsharedReceipts(): Promise<ImportReceipt[]> {
  const meta = (await openOfflineTransaction('meta', 'readonly')).objectStore('meta')
  const entries: { value: Marker }[] = await answer(
    meta.getAll(IDBKeyRange.bound(IMPORT_MARKS, `${IMPORT_MARKS}\uffff`)),
  )
  return entries.filter(({ value }) => value.status === 'local_saved').map(({ value }) => receiptOf(value))
}

export const markShared = (receipt: ImportReceipt) =>
  setMeta(IMPORT_MARKS + receipt.id, { ...receipt, status: 'shared' })
