import { serverIdOf } from '../../storage/database/records'
import {
  formatSupplierBillNumberForDisplay,
  type SupplierBill,
  supplierBillRowStableKey,
} from './billNumbers'

/** The fields by which a stock movement names the bill it was received on. */
interface NamesBill {
  bill_id?: unknown
  supplier_bill_local_id?: unknown
  bill_number?: unknown
  /** Older movements have these two in place of `bill_id`. */
  supplier_bill_id?: unknown
  supplier_bill_numeric_id?: unknown
}

export type BillIndex = ReadonlyMap<string, SupplierBill>

export function buildSupplierBillIndexes(bills: readonly SupplierBill[]): BillIndex {
  const index = new Map<string, SupplierBill>()
  for (const bill of bills) {
    if (bill.local_id) index.set(`local:${bill.local_id}`, bill)
    if (serverIdOf(bill)) index.set(`id:${serverIdOf(bill)}`, bill)
  }
  return index
}

export function billOfMovement(movement: NamesBill, bills: BillIndex): SupplierBill | undefined {
  return bills.get(`id:${Number(movement.bill_id)}`) ?? bills.get(`local:${movement.supplier_bill_local_id}`)
}

const isNamed = (number: unknown) => Boolean(number) && number !== '—'

/** The number of the bill as screens show it; empty when the movement names none. */
export function resolveMovementBillLabel(movement: NamesBill, bills: BillIndex): string {
  if (isNamed(movement.bill_number)) return String(movement.bill_number)
  const bill = billOfMovement(movement, bills)
  const label = formatSupplierBillNumberForDisplay(bill ? bill.bill_number || bill.bill_id : movement.bill_id)
  return isNamed(label) ? label : ''
}

export function billKeyForMovement(movement: NamesBill, bills: BillIndex): string {
  const bill = billOfMovement(movement, bills)
  return supplierBillRowStableKey(bill) || String(movement.bill_id || movement.supplier_bill_local_id || '')
}

export function namesBill(movement: NamesBill): boolean {
  return isNamed(movement.bill_number) || Boolean(movement.bill_id || movement.supplier_bill_local_id)
}

/** Whether the goods came on this bill. Older movements name it by its text. */
export function movementMatchesSupplierBill(movement: NamesBill, bill: Partial<SupplierBill>): boolean {
  const reference = movement.bill_id || movement.supplier_bill_id || movement.supplier_bill_numeric_id
  const text = bill.bill_id || bill.bill_number
  const id = serverIdOf(bill)
  return (
    (id > 0 && Number(reference) === id) ||
    (Boolean(text) && [reference, movement.bill_number].some(name => String(name ?? '') === text)) ||
    (Boolean(bill.local_id) && String(movement.supplier_bill_local_id ?? '') === bill.local_id)
  )
}
