/*
 * Applies one set of field changes to the selected products and, where a bill or supplier is
 * edited, to the latest stock-in of each. Scope, product rows, chosen records and server ids are
 * checked first, and a failed check throws a Refusal before the commit is called. The products
 * share one patch, while each movement gets its own, because the bill it may keep depends on its
 * present supplier. Rows and outbox changes then go to a single commit.
 */
import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { getApiDateTimeMs, nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { commitProductBatchEdit } from '../../storage/commits/products'
import { serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import type { OutboxChange } from '../../storage/outbox/queueChange'
import { productIds } from '../products/product'
import { findProductRows } from '../products/productLookups'
import { type Identified, isLinked, keyOf, linkTo } from '../records/links'
import { listRecords } from '../records/listRecords'
import type { Shop } from '../records/storedRows'
import { belongsToScope } from '../tillScope'
import { readStockInsOfProducts } from './movementReads'
import type { StockMovement } from './stockMovement'

/** What is missing stays as it is; an empty text clears. Records are named by `keyOf`. */
export interface BulkEdit {
  category?: string
  supplier?: string
  bill?: string
  brand?: string
  productName?: string
  variantName?: string
}

export interface BulkEditResult {
  updated: number
  /**
   * Counts movements changed by a supplier alone too, not only those put on a bill.
   */
  billMovementsUpdated: number
  /** Products that have no stock-in to put on the bill. */
  skippedBill: number
}

type Fields = Record<string, unknown>

/** One edit of many products and of the latest stock-in of each: all or nothing, here and on the server. */
export async function applyProductBulkEdit(keys: readonly string[], edit: BulkEdit): Promise<BulkEditResult> {
  const shop = await getCurrentUserContext()
  const { business_id, branch_id } = shop
  if (!business_id || !branch_id) throw new Refusal('Select a business and branch first')
  const found = await findProductRows(keys)
  // Keyed by `pk`, so two keys that lead to the same row count as one product in the edit and in
  // the result.
  const products = new Map<string, TableRow>()
  for (const row of found) {
    // One key without a usable row refuses the whole selection; nothing is skipped silently.
    if (!row || row.deleted_at || !belongsToScope(row, shop))
      throw new Refusal('A selected product is unavailable in this branch')
    if (!serverIdOf(row)) throw new Refusal('Wait for new products to sync before using Batch Edit')
    products.set(row.pk, row)
  }

  const category = await findChosen('categories', edit.category, 'Selected category is unavailable')
  const supplier = await findChosen('suppliers', edit.supplier, 'Selected supplier is unavailable')
  const bill = await findChosen('supplier_bills', edit.bill, 'Invalid bill')
  // Undefined passes, as the name is then not edited. A blank brand or variant becomes null, but a
  // product must keep a name.
  if (edit.productName?.trim() === '') throw new Refusal('Product name is required')
  const patch: Fields = {
    ...(category !== undefined && {
      ...linkTo('category_id', category),
      category_name: category?.category_name ?? null,
    }),
    ...(supplier !== undefined && {
      ...linkTo('supplier_id', supplier),
      supplier_name: supplier?.supplier_name ?? null,
    }),
    ...(edit.brand !== undefined && { brand: edit.brand.trim() || null }),
    ...(edit.productName !== undefined && { product_name: edit.productName.trim() }),
    ...(edit.variantName !== undefined && { variant_name: edit.variantName.trim() || null }),
  }

  // With only a bill chosen the patch is empty: no product is written and `updated` is 0, though
  // movements may change.
  const edited = Object.keys(patch).length > 0 ? [...products.values()] : []
  const movements =
    bill || supplier !== undefined ? await readLatestStockIns([...products.values()], shop) : []
  // Each change names its row by server id, which an unsynced movement lacks.
  if (!movements.every(serverIdOf))
    throw new Refusal('Wait for stock history to sync before using Batch Edit')

  const [bulk_edit_id, now] = [newLocalId(), nowIsoUtc()]
  // Scope and time are spread after the fields, so no patch can override them.
  const changeOf = (entity: string, row: TableRow, fields: Fields): OutboxChange => ({
    entity,
    action: 'update',
    entity_id: serverIdOf(row),
    bulk_edit_id,
    data: { ...fields, business_id, branch_id, updated_at: now },
  })
  const stamp = (row: TableRow) => ({ ...row, updated_at: now, _local_updated_at: now })
  await commitProductBatchEdit({
    products: edited.map(stamp),
    movements: movements.map(stamp),
    changes: [
      ...edited.map(row => changeOf('product', row, patch)),
      ...movements.map(row => changeOf('stock_movement', row, movementPatch(row, supplier, bill))),
    ],
  })
  // There is at most one movement per product, so 5 products with 3 movements found give 2
  // skipped.
  const skippedBill = bill ? products.size - movements.length : 0
  return { updated: edited.length, billMovementsUpdated: movements.length, skippedBill }
}

/** Undefined when the field is not edited, null when it is cleared. */
async function findChosen<Kind extends 'categories' | 'suppliers' | 'supplier_bills'>(
  kind: Kind,
  key: string | undefined,
  missing: string,
) {
  if (!key) return key === undefined ? undefined : null
  // Every record has the ids, which the compiler cannot see through `Kind`.
  const record = (await listRecords(kind)).find(one => keyOf(one as Identified) === key)
  if (!record) throw new Refusal(missing)
  return record
}

async function readLatestStockIns(products: readonly TableRow[], shop: Shop): Promise<StockMovement[]> {
  const latest = new Map<string, StockMovement>()
  // A time that cannot be read counts as 0, so such a movement loses to any dated one.
  const timeOf = (movement: StockMovement) => getApiDateTimeMs(movement.created_at) || 0
  // Equal times give 0 and fall through to the server ids: of 41 and 42 made in the same
  // millisecond, 42 is later.
  const isLater = (a: StockMovement, b: StockMovement) =>
    timeOf(a) - timeOf(b) || serverIdOf(a) - serverIdOf(b)
  // Leads every id of a product to its one `pk`, so movements booked under different ids of it
  // compete for the same place.
  const keys = new Map(products.flatMap(row => productIds(row).map(id => [id, row.pk])))
  for (const movement of await readStockInsOfProducts([...keys.keys()], shop)) {
    const key = keys.get(String(movement.product_id)) ?? ''
    const known = latest.get(key)
    if (!known || isLater(movement, known) > 0) latest.set(key, movement)
  }
  return [...latest.values()]
}

/** Goods never stand on the bill of another supplier: a bill brings its supplier, another supplier ends the bill. */
function movementPatch(
  movement: StockMovement,
  supplier: Identified | null | undefined,
  bill: (Identified & { supplier_id?: number | null; supplier_local_id?: string | null }) | null | undefined,
): Fields {
  // The supplier comes from the bill here; the `supplier` argument is not used.
  if (bill) {
    const billed = { id: bill.supplier_id, local_id: bill.supplier_local_id }
    return { ...linkTo('supplier_id', billed), ...linkTo('bill_id', bill) }
  }
  // For a movement of supplier 7, choosing 7 leaves the bill fields out of the patch and the bill
  // stays; choosing 8 clears them.
  const isSame = isLinked(movement, 'supplier_id', supplier)
  return { ...linkTo('supplier_id', supplier), ...(!isSame && linkTo('bill_id', null)) }
}
