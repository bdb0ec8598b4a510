import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { queueRecordEdit } from '../../storage/outbox/unsyncedEdits'
import { announceRecord, createRecord } from '../records/saveRecord'
import { type EntityReference, listRowsOfSupplier, listShopRows, readShopRows } from '../records/shopRows'
import {
  compareSupplierBillsNewestFirst,
  computeNextBranchBillNumber,
  type SupplierBill,
} from './billNumbers'

const ENTITIES = ['supplier_bill', 'supplier_bills'] as const
const LISTED_BILLS = 100
const SAVE = { durability: 'strict', failure: 'Supplier bill save aborted' } as const

export type BillFields = Pick<
  Partial<SupplierBill>,
  'supplier_id' | 'bill_date' | 'bill_amount' | 'description' | 'bill_images'
>
export type NewBill = BillFields &
  Pick<Partial<SupplierBill>, 'supplier_local_id' | 'bill_id' | 'bill_number'>

export async function createLocalSupplierBill(given: NewBill): Promise<Partial<SupplierBill>> {
  const context = await getCurrentUserContext()
  const supplier_id = serverIdOf({ id: given.supplier_id }) || null
  const supplier_local_id = given.supplier_local_id || (supplier_id ? null : String(given.supplier_id || ''))
  if (!supplier_id && !supplier_local_id) throw new Refusal('Supplier is required')
  const bill_date = requireDate(given.bill_date)
  const bill_amount = requireAmount(given.bill_amount)
  const number = String(given.bill_number ?? '').trim()

  const { bill, isNew } = await writeTogether(
    ['tables', 'outbox'],
    async tx => {
      const bills = await readShopRows<SupplierBill>('supplier_bills', context, tx)
      const saved = number && bills.find(bill => !serverIdOf(bill) && isSameBill(bill))
      if (saved) return { bill: saved, isNew: false }
      const fields = {
        supplier_id,
        ...(supplier_local_id && { supplier_local_id }),
        bill_id: given.bill_id || newBillId(bill_date),
        bill_number: number || computeNextBranchBillNumber(bills),
        bill_date,
        bill_amount,
        bill_images: Array.isArray(given.bill_images) ? given.bill_images : [],
        description: given.description ?? null,
      }
      return { bill: createRecord(tx, 'supplier_bills', ENTITIES[0], fields, context), isNew: true }
    },
    SAVE,
  )
  if (isNew) announceRecord(bill, ENTITIES[0], 'create', stripStoreFields(bill))
  return stripStoreFields(bill)

  /** Pressed twice: the same bill of the same supplier, which the server does not know yet. */
  function isSameBill(bill: SupplierBill): boolean {
    return (
      bill.bill_number === number &&
      bill.bill_date === bill_date &&
      Number(bill.bill_amount) === bill_amount &&
      (Number(bill.supplier_id) || null) === supplier_id &&
      (bill.supplier_local_id || null) === (supplier_local_id || null)
    )
  }
}

const newBillId = (date: string) =>
  `SB-${date.replaceAll('-', '')}-${String(Math.ceil(Math.random() * 9999)).padStart(4, '0')}`

function requireDate(date: unknown): string {
  const text = String(date ?? '').trim()
  if (!text) throw new Refusal('Bill date is required')
  return text
}

function requireAmount(given: unknown): number {
  const amount = readNumber(given) ?? 0
  if (!(amount > 0)) throw new Refusal('Bill amount must be greater than 0')
  return amount
}

export async function updateLocalSupplierBill(
  bill: Partial<SupplierBill>,
  changes: BillFields,
): Promise<Partial<SupplierBill>> {
  return edit(bill, 'update', stored => {
    const supplier_id = serverIdOf({ id: changes.supplier_id || stored.supplier_id })
    if (!supplier_id) throw new Refusal('Supplier is required')
    const storedDate = stored.bill_date?.split('T')[0] || stored.bill_date
    return {
      supplier_id,
      bill_amount: requireAmount(changes.bill_amount ?? stored.bill_amount),
      bill_date: changes.bill_date === undefined ? storedDate : requireDate(changes.bill_date),
      description: (changes.description === undefined ? stored.description : changes.description) || null,
      bill_images:
        changes.bill_images === undefined ? (stored.bill_images ?? []) : (changes.bill_images ?? []),
    }
  })
}

/** What was received on the bill stays in stock and keeps pointing at it. */
export async function deleteLocalSupplierBill(bill: Partial<SupplierBill>): Promise<void> {
  await edit(bill, 'delete', () => ({}))
}

async function edit(
  { local_id, ...bill }: Partial<SupplierBill>,
  action: 'update' | 'delete',
  toFields: (stored: SupplierBill) => Partial<SupplierBill>,
): Promise<Partial<SupplierBill>> {
  const context = await getCurrentUserContext()
  const id = serverIdOf(bill)
  const { edited, fields } = await writeTogether(
    ['tables', 'outbox'],
    async tx => {
      const bills = await readShopRows<SupplierBill>('supplier_bills', context, tx)
      const stored =
        bills.find(row => local_id && row.local_id === local_id) ??
        bills.find(row => id && serverIdOf(row) === id)
      if (!stored) throw new Refusal('Bill not found')
      const fields = toFields(stored)
      const edited = await storeEdit(tx, stored, action, fields)
      return { edited, fields }
    },
    SAVE,
  )
  announceRecord(edited, ENTITIES[0], action, fields)
  return stripStoreFields(edited)
}

async function storeEdit(
  tx: WriteTransaction,
  stored: SupplierBill,
  action: 'update' | 'delete',
  fields: Partial<SupplierBill>,
): Promise<SupplierBill> {
  const now = nowIsoUtc()
  const deletion = action === 'delete' ? { deleted_at: now } : {}
  const edited = { ...stored, ...fields, ...deletion, updated_at: now, _local_updated_at: now }
  if (action === 'delete' && !serverIdOf(stored)) tx.delete('tables', stored.pk)
  else tx.put('tables', edited)
  await queueRecordEdit(tx, stored, { entities: ENTITIES, action, data: fields }, now)
  return edited
}

/** The newest bills of the branch, or of one supplier. */
export async function getLocalSupplierBills(
  supplierId?: number | string | null,
): Promise<Partial<SupplierBill>[]> {
  const bills = await listShopRows<SupplierBill>('supplier_bills')
  const isWanted = (bill: SupplierBill) =>
    supplierId == null || Number(bill.supplier_id) === Number(supplierId)
  return bills
    .filter(isWanted)
    .sort(compareSupplierBillsNewestFirst)
    .slice(0, LISTED_BILLS)
    .map(stripStoreFields)
}

/** All bills of one supplier, newest first. */
export async function listLocalSupplierBills(
  supplier: EntityReference,
  otherId?: string | number | null,
): Promise<Partial<SupplierBill>[]> {
  const bills = await listRowsOfSupplier<SupplierBill>('supplier_bills', supplier, otherId)
  return bills.sort(compareSupplierBillsNewestFirst).map(stripStoreFields)
}
