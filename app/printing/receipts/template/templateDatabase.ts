/*
 * Keeps one receipt template per business in IndexedDB, under the business string as key; what is
 * read comes back unchecked as unknown, so the caller has to narrow it.
 */
import type { StoredReceiptSettings } from '../../../../common/receipt/receiptSettings'
import { IDB_NAMES } from '../../../foundation/slot'
import { inSmallDatabase } from '../../../storage/database/smallDatabase'

/** Templates carry logos of some hundred kilobytes. */
const inStore = <T>(mode: IDBTransactionMode, run: (store: IDBObjectStore) => IDBRequest<T>) =>
  inSmallDatabase(IDB_NAMES.businessReceipt, mode, run, 'Receipt settings were not saved on this device')

export const loadTemplate = (business: string): Promise<unknown> =>
  inStore('readonly', store => store.get(business))

/**
 * Putting under an existing key replaces the whole template, nothing is merged.
 */
export const saveTemplate = (business: string, template: StoredReceiptSettings) =>
  inStore('readwrite', store => store.put({ ...template }, business))
