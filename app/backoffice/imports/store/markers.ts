import type { ImportReceipt } from '../../../../common/imports/receipts'
import { openOfflineTransaction } from '../../../storage/database/connection'
import { getMeta, setMeta } from '../../../storage/database/meta'
import { answer } from '../../../storage/database/requests'

/** Stored in one transaction with the product or the stock: the proof that an import has happened on this device. */
type Marker = ImportReceipt & { status: 'local_saved' | 'shared' }

const PREFIX = 'product-import-operation:'

const receiptOf = ({ status, ...receipt }: Marker): ImportReceipt => receipt

/** The receipt of this id, if its goods are booked here. */
export async function findSavedReceipt(id: string): Promise<ImportReceipt | null> {
  const marker = await getMeta<Marker>(PREFIX + id, null, { strict: true })
  return marker && receiptOf(marker)
}

export async function listUnsharedReceipts(): Promise<ImportReceipt[]> {
  const meta = (await openOfflineTransaction('meta', 'readonly')).objectStore('meta')
  const entries: { value: Marker }[] = await answer(meta.getAll(IDBKeyRange.bound(PREFIX, `${PREFIX}\uffff`)))
  return entries.filter(({ value }) => value.status === 'local_saved').map(({ value }) => receiptOf(value))
}

export const markShared = (receipt: ImportReceipt) =>
  setMeta(PREFIX + receipt.id, { ...receipt, status: 'shared' })
