import { getApiDateTimeMs, isCalendarDay } from '../../../common/time/time'
import { serverIdOf } from '../../storage/database/records'
import type { RecordOf } from '../records/listRecords'

export type SupplierBill = RecordOf<'supplier_bills'>

type Bill = Partial<SupplierBill>

export function writtenBillNumber(number: number): string {
  return `Bill-${String(number).padStart(2, '0')}`
}

function readBillNumber(text: unknown): number | null {
  const digits = /^\s*bill-(\d{1,6})\s*$/i.exec(String(text ?? ''))?.[1]
  return digits ? Number(digits) : null
}

export function computeNextBranchBillNumber(bills: readonly Bill[]): string {
  return writtenBillNumber(
    bills.reduce((top, bill) => Math.max(top, readBillNumber(bill.bill_number) ?? 0), 0) + 1,
  )
}

export function formatSupplierBillNumberForDisplay(text: unknown): string {
  const number = readBillNumber(text)
  return number === null ? String(text ?? '').trim() || '—' : writtenBillNumber(number)
}

/** From before bills had running numbers: it has none, or one made of the time. */
export function lacksRunningNumber({ bill_number }: Bill): boolean {
  const text = bill_number?.trim()
  return !text || timeInNumber(text) !== null
}

/** By this id screens tell bills apart. It changes once, when the server has given the bill its own. */
export function supplierBillRowStableKey(bill: Bill | null | undefined): string {
  return String(bill?.server_id || bill?.id || bill?.local_id || '')
}

/** When the bill was entered; null when nothing tells. Older bills have only a day, or a time within their number. */
export function getSupplierBillAddedSortMs(bill: Bill): number | null {
  const createdAt = bill.created_at
  const isOnlyDay = isCalendarDay(String(createdAt ?? '').trim())
  const read = (time: unknown) => getApiDateTimeMs(time) || null
  return (
    (isOnlyDay ? null : read(createdAt)) ??
    read(bill._local_updated_at) ??
    timeInNumber(String(bill.bill_number || bill.bill_id || '').trim()) ??
    read(bill.updated_at) ??
    read(bill.bill_date) ??
    read(createdAt)
  )
}

function timeInNumber(text: string): number | null {
  const ms = Number(/^bill-(\d{13,})$/i.exec(text)?.[1])
  if (ms > 1e12 && ms < 5e12) return ms
  const [, ...parts] = /^bill-(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)(\d\d)$/i.exec(text) ?? []
  const [year = 0, month = 0, day, hour, minute, second] = parts.map(Number)
  return year ? new Date(year, month - 1, day, hour, minute, second).getTime() : null
}

export function compareSupplierBillsNewestFirst(a: Bill, b: Bill): number {
  const [addedA, addedB] = [getSupplierBillAddedSortMs(a), getSupplierBillAddedSortMs(b)]
  const numberOf = (bill: Bill) => String(bill.bill_number || bill.bill_id || '')
  return (
    (addedB ?? 0) - (addedA ?? 0) || serverIdOf(b) - serverIdOf(a) || numberOf(b).localeCompare(numberOf(a))
  )
}
