import { readStoredJson } from '../../../common/text/storedJson'
import { formatApiDateNumeric, formatApiDateTime } from '../../../common/time/dateDisplay'
import type { RecordOf } from '../../data/records/listRecords'
import { formatSupplierBillNumberForDisplay } from '../../data/suppliers/billNumbers'

export type Bill = RecordOf<'supplier_bills'>

/** Empty for a bill that has none. */
export function billNumber({ bill_number, bill_id }: Bill): string {
  return bill_number || bill_id ? formatSupplierBillNumberForDisplay(bill_number || bill_id) : ''
}

export const billTitle = (bill: Bill) => billNumber(bill) || `Bill #${bill.id ?? 'N/A'}`

export const billDate = (bill: Bill) =>
  formatApiDateNumeric(bill.bill_date) || formatApiDateTime(bill.created_at, { hour12: true })

/** The stored references of its photos. Imported bills hold records with an address in their place. */
export function billPhotoList(bill: Bill): string[] {
  const list = readStoredJson(bill.bill_images)
  if (!Array.isArray(list)) return []
  return list
    .map(entry => entry?.url ?? entry?.path ?? entry)
    .filter(path => path && typeof path === 'string')
}
