/*
 * Lists, checks and creates suppliers in the till's local records. Creating one checks the name,
 * saves a single record, waits for the next push and then reads the list again, so the result can
 * carry what the push changed. The duplicate-name check is a separate step that a caller runs
 * beforehand.
 */
import { Refusal } from '../../../common/refusal'
import { plainText } from '../../../common/text/cleanText'
import { stripStoreFields } from '../../storage/database/records'
import { listRecords, type RecordOf } from '../records/listRecords'
import { nextPush } from '../records/nextPush'
import { saveRecords } from '../records/saveRecords'

export type Supplier = RecordOf<'suppliers'>

const DETAILS = ['contact_person', 'phone', 'email', 'address', 'city', 'country'] as const

export type NewSupplier = Pick<Supplier, 'supplier_name' | 'supplier_code'> &
  Partial<Record<(typeof DETAILS)[number], string | null>>

export async function listLocalSuppliers(): Promise<Partial<Supplier>[]> {
  const suppliers = await listRecords('suppliers')
  // Only an explicit false hides a supplier; a record without the flag counts as active.
  return suppliers
    .filter(supplier => supplier.is_active !== false)
    .sort((a, b) => (a.supplier_name ?? '').localeCompare(b.supplier_name ?? ''))
    .map(stripStoreFields)
}

/** Also an inactive one. */
export async function hasOtherSupplierNamed(name: string, than?: Supplier): Promise<boolean> {
  const key = plainText(name)
  // A name that comes out empty matches nobody, and the list is not read for it.
  const suppliers = key ? await listRecords('suppliers') : []
  return suppliers.some(one => plainText(one.supplier_name) === key && one.pk !== than?.pk)
}

/** Waits for the server's id when it comes soon: bills and products of the supplier are sent with it. */
export async function createLocalSupplier(given: NewSupplier): Promise<Partial<Supplier>> {
  const supplier_name = given.supplier_name?.trim()
  if (!supplier_name) throw new Refusal('Supplier name is required')
  const fields = {
    supplier_name,
    supplier_code: given.supplier_code || codeFor(supplier_name),
    ...Object.fromEntries(DETAILS.map(field => [field, given[field] || null])),
    is_active: true,
  }
  const created = await saveRecords(records => records.create('suppliers', fields))
  await nextPush()
  // Found again by local_id, which is known before the server answers; if the row is gone, the
  // record as first saved is returned.
  const suppliers = await listRecords('suppliers')
  return stripStoreFields(suppliers.find(({ local_id }) => local_id === created.local_id) ?? created)
}

function codeFor(name: string): string {
  // "A1 Stores" gives "A1S"; the time in milliseconds tells apart names that start alike.
  const letters = name.replace(/[^a-z0-9]/gi, '').slice(0, 3)
  return `SUP-${letters.toUpperCase()}-${Date.now()}`
}
