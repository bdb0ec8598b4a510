/*
 * Creates, edits, deletes and lists the bills that suppliers have sent, working on the local
 * records. Each write does its lookups and its change inside one saveRecords callback, and input
 * that is missing or names no stored bill ends in a Refusal. Both lists share one order, newest
 * first, but differ in length and in whether the store's own fields are stripped.
 */
import type { Id } from '../../../common/records/fields/stored'
import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { stripStoreFields } from '../../storage/database/records'
import { linkTo } from '../records/links'
import { listRecords, type RecordOf } from '../records/listRecords'
import { saveRecords } from '../records/saveRecords'
import { type EntityReference, listRowsOfSupplier } from '../records/shopRows'
import {
  compareSupplierBillsNewestFirst,
  computeNextBranchBillNumber,
  type SupplierBill,
} from './billNumbers'

/**
 * Limits the list of the whole branch; the list of one supplier is not cut.
 */
export const LISTED_BILLS = 100

/** As a form hands them over. */
export interface BillFields
  extends Pick<Partial<SupplierBill>, 'supplier_local_id' | 'bill_date' | 'description' | 'bill_images'> {
  supplier_id?: Id | null
  /**
   * Null means "not given" to an edit, which then passes no amount on, but creating a bill without
   * an amount is refused.
   */
  bill_amount?: number | null
}
export type NewBill = BillFields & Pick<Partial<SupplierBill>, 'bill_id' | 'bill_number'>

export async function createLocalSupplierBill(given: NewBill): Promise<Partial<SupplierBill>> {
  const supplier = linkToSupplier(given)
  const bill_date = requireDate(given.bill_date)
  const bill_amount = requireAmount(given.bill_amount)
  const number = String(given.bill_number ?? '').trim()
  // The next number is worked out from the list read within the save itself. Read beforehand, two
  // creations at once could both see an empty list and both become Bill-01. A typed number wins
  // over the computed one.
  const bill = await saveRecords(async records =>
    records.create('supplier_bills', {
      ...supplier,
      bill_id: given.bill_id || newBillId(bill_date),
      bill_number: number || computeNextBranchBillNumber(await records.list('supplier_bills')),
      bill_date,
      bill_amount,
      bill_images: Array.isArray(given.bill_images) ? given.bill_images : [],
      description: given.description ?? null,
    }),
  )
  return stripStoreFields(bill)
}

/** Pickers name a supplier by whichever id he has. */
function linkToSupplier({ supplier_id: id, supplier_local_id }: BillFields) {
  // A supplier_id that is no server id is taken for a local id, unless supplier_local_id is given
  // as well. With neither, the text is empty and the bill is refused.
  const local_id = supplier_local_id || (isServerId(id) ? null : String(id || ''))
  if (!isServerId(id) && !local_id) throw new Refusal('Supplier is required')
  return linkTo('supplier_id', { id, local_id })
}

/**
 * The date loses its dashes and the random part is padded to four digits: 2026-08-01 with 42 gives
 * SB-20260801-0042.
 */
const newBillId = (date: string) =>
  `SB-${date.replaceAll('-', '')}-${String(Math.ceil(Math.random() * 9999)).padStart(4, '0')}`

function requireDate(date: unknown): string {
  const text = String(date ?? '').trim()
  if (!text) throw new Refusal('Bill date is required')
  return text
}

function requireAmount(given: unknown): number {
  const amount = readNumber(given) ?? 0
  // Text that is no number has become 0 by now and is refused here. The negated test would also
  // catch NaN, which `amount <= 0` lets through.
  if (!(amount > 0)) throw new Refusal('Bill amount must be greater than 0')
  return amount
}

export async function updateLocalSupplierBill(
  bill: Partial<SupplierBill>,
  changes: BillFields,
): Promise<Partial<SupplierBill>> {
  const { bill_amount, bill_date, description, bill_images } = changes
  const edited = await saveRecords(async records => {
    if (!(await records.get('supplier_bills', bill))) throw new Refusal('Bill not found')
    // Undefined stands for a field that was not given. A null date is not the same: it reaches
    // requireDate and is refused. An edit can replace the supplier but not clear him, because the
    // link is built only when one of his ids is filled in.
    return records.update('supplier_bills', bill, {
      ...(changes.supplier_id || changes.supplier_local_id ? linkToSupplier(changes) : {}),
      bill_amount: bill_amount == null ? undefined : requireAmount(bill_amount),
      bill_date: bill_date === undefined ? undefined : requireDate(bill_date),
      description: description === '' ? null : description,
      bill_images,
    })
  })
  return stripStoreFields(edited)
}

/** What was received on the bill stays in stock and keeps pointing at it. */
export function deleteLocalSupplierBill(bill: Partial<SupplierBill>): Promise<void> {
  return saveRecords(async records => {
    // Looked up first, so that deleting a bill that is already gone is reported to the caller.
    if (!(await records.get('supplier_bills', bill))) throw new Refusal('Bill not found')
    await records.remove('supplier_bills', bill)
  })
}

/** The newest bills of the branch. */
export async function getLocalSupplierBills(): Promise<RecordOf<'supplier_bills'>[]> {
  const bills = await listRecords('supplier_bills')
  // Sorting has to come before the cut, or the hundred kept would not be the newest.
  return bills.sort(compareSupplierBillsNewestFirst).slice(0, LISTED_BILLS)
}

/** All bills of one supplier, newest first. */
export async function listLocalSupplierBills(
  supplier: EntityReference,
  otherId?: string | number | null,
): Promise<Partial<SupplierBill>[]> {
  const bills = await listRowsOfSupplier<SupplierBill>('supplier_bills', supplier, otherId)
  return bills.sort(compareSupplierBillsNewestFirst).map(stripStoreFields)
}
