import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { serverIdOf } from '../../storage/database/records'
import { listRecords } from '../records/listRecords'
import { supplierBillRowStableKey } from './billNumbers'

/** How a stock movement names the bill it was received on. */
export interface MovementBill {
  billId: number | null
  supplierBillLocalId: string | null
}

/** A number is a server id; anything else names a bill of this branch by its stable key or its local id. */
export async function resolveSupplierBillIdsForMovement(reference: unknown): Promise<MovementBill> {
  const text = String(reference ?? '').trim()
  if (!text) return { billId: null, supplierBillLocalId: null }
  const number = readNumber(text)
  if (number !== null) return { billId: number, supplierBillLocalId: null }
  const bills = await listRecords('supplier_bills')
  const bill = bills.find(row => row.local_id === text || supplierBillRowStableKey(row) === text)
  const billId = bill ? serverIdOf(bill) || null : null
  if (!billId && !bill?.local_id) throw new Refusal('Invalid bill')
  return { billId, supplierBillLocalId: billId ? null : (bill?.local_id ?? null) }
}
