import { averageOfPaid } from '../../../common/products/stock'
import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext, matchesScope, type UserContext } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import type { OutboxEntry, TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { isRecord } from '../../storage/outbox/payloadTimes'
import { isUnknownToServer, queueRecordEdit } from '../../storage/outbox/unsyncedEdits'
import { findProductRow } from '../products/productLookups'
import { linkTo } from '../records/links'
import { listRecords } from '../records/listRecords'
import { resolveSupplierBillIdsForMovement } from '../suppliers/billReference'
import { belongsToScope } from '../tillScope'
import { findStockMovementByAnyId } from './findMovement'
import { idsOfProduct, readMovementsOfProducts } from './movementReads'
import { isStockInMovement, type StockMovement } from './stockMovement'

type Fields = Record<string, unknown>

/** The server books it under an id that this device does not know yet, and a correction would be lost. */
const OPENING_ON_ITS_WAY = 'This stock-in is on its way to the server. Correct it after the next sync.'

interface MovementEdit {
  /** What is stored with the movement. */
  movement: Partial<StockMovement>
  /** What the server is told of it. */
  sent: Fields
  /** What changes about its product with it. What `isDerived` is not sent: the server works it out itself. */
  product?: { row: TableRow; fields: Fields; isDerived?: boolean } | null
  /** The same correction in the words of a new product, from which the server books its first goods. */
  opening?: Fields
  /** A delivery after it. Its cost, told once more, has the server work the average out anew. */
  later?: StockMovement
}

/** Whether goods that were taken out go back to their supplier, or have gone. */
export async function updateStockRemoveReturnTracking(
  movementId: unknown,
  status: string,
): Promise<StockMovement> {
  const wanted = status.trim().toLowerCase()
  if (!['none', 'need_return', 'returned'].includes(wanted)) throw new Refusal('Invalid return status')
  const { movement } = await edit(movementId, async stored => {
    const sent = { stock_remove_return_status: wanted === 'none' ? null : wanted }
    const returnedAt = wanted === 'returned' ? nowIsoUtc() : (stored.stock_remove_returned_at ?? null)
    return { movement: { ...sent, stock_remove_returned_at: returnedAt }, sent }
  })
  return movement
}

/** Corrects what goods cost, and with it the average of their product. */
export async function updateStockMovementCost(
  movementId: unknown,
  cost: unknown,
  productId?: unknown,
): Promise<{ updated_movement: StockMovement; new_average_cost: number }> {
  const unitCost = readNumber(cost)
  if (unitCost === null || unitCost < 0) throw new Refusal('Invalid cost value')
  const { movement, product } = await edit(movementId, async (stored, tx, context) => {
    if (!isStockInMovement(stored)) throw new Refusal('Can only edit cost for stock-in movements')
    const row = await findProduct(tx, context, productId, stored.product_id)
    if (!row) throw new Refusal('Product not found for average cost update')
    const others = await readMovementsOfProducts(idsOfProduct(row, stored.product_id), context, tx)
    const stockIns = others.filter(other => other.pk !== stored.pk && isStockInMovement(other))
    const average_cost = averageOfPaid([{ ...stored, cost: unitCost }, ...stockIns]) ?? unitCost
    return {
      movement: { cost: unitCost, total_cost: unitCost * Number(stored.quantity) },
      sent: { cost: unitCost },
      // The server may know deliveries that this device does not.
      product: { row, fields: { average_cost }, isDerived: true },
      opening: { average_cost: unitCost, cost_price: unitCost },
      later: stockIns.at(-1),
    }
  })
  return { updated_movement: movement, new_average_cost: Number(product?.average_cost) }
}

/** Corrects from whom and on which bill goods came. Their product then has this supplier too. */
export async function updateStockMovementSupplierAndBill(
  movementId: unknown,
  given: { supplier_id?: unknown; bill_id?: unknown },
  productId?: unknown,
  { quietActivity = false } = {},
): Promise<{ updated_movement: StockMovement }> {
  const supplier = await linkToSupplier(given.supplier_id)
  const bill = await resolveSupplierBillIdsForMovement(given.bill_id)
  const { movement } = await edit(
    movementId,
    async (stored, tx, context) => {
      if (!isStockInMovement(stored)) {
        throw new Refusal('Can only edit supplier/bill for stock-in movements')
      }
      const row = await findProduct(tx, context, productId, stored.product_id)
      const sent = { ...supplier, bill_id: bill.billId, supplier_bill_local_id: bill.supplierBillLocalId }
      const names = { supplier_name: undefined, bill_number: undefined }
      return {
        movement: { ...sent, ...names },
        sent,
        product: row && { row, fields: supplier },
        opening: {
          ...supplier,
          supplier_bill_id: null,
          supplier_bill_numeric_id: bill.billId,
          supplier_bill_local_id: bill.supplierBillLocalId,
        },
      }
    },
    quietActivity,
  )
  return { updated_movement: movement }
}

/** A supplier whom the server does not know yet is named by his local id. */
async function linkToSupplier(reference: unknown) {
  if (!reference || isServerId(reference)) return linkTo('supplier_id', { id: reference })
  const supplier = (await listRecords('suppliers')).find(({ local_id }) => local_id === reference)
  if (!supplier) throw new Refusal('Invalid supplier')
  return linkTo('supplier_id', supplier)
}

async function findProduct(tx: WriteTransaction, context: UserContext, ...ids: unknown[]) {
  for (const id of ids) {
    const row = await findProductRow(id, tx)
    if (row && !row.deleted_at && belongsToScope(row, context)) return row
  }
  return null
}

/** Changes a stored movement, its product and what the server is to learn of both, all or nothing. */
async function edit(
  movementId: unknown,
  toEdit: (stored: StockMovement, tx: WriteTransaction, context: UserContext) => Promise<MovementEdit>,
  isQuiet = false,
) {
  const context = await getCurrentUserContext()
  const now = nowIsoUtc()
  const times = { _local_updated_at: now, ...(!isQuiet && { updated_at: now }) }
  return writeTogether(
    ['stock_movements', 'products', 'outbox'],
    async tx => {
      const stored = await findStockMovementByAnyId(movementId, tx)
      if (!stored || !matchesScope(stored, context.business_id, context.branch_id)) {
        throw new Refusal('Stock movement not found')
      }
      const change = await toEdit(stored, tx, context)
      const movement: StockMovement = { ...stored, ...change.movement, ...times }
      tx.put('stock_movements', movement)
      const { row, fields = {}, isDerived = false } = change.product ?? {}
      const inCreate = row && !isDerived ? await productUpdatesInCreate(tx, stored, fields) : null
      const data = { ...change.sent, ...inCreate }
      // From a new delivery the server works out another average than from a corrected one.
      const queued = { entities: ['stock_movement'], action: 'update', data, is_apart: isDerived } as const
      await queueRecordEdit(tx, stored, queued, now)
      if (!row) return { movement, product: null }
      const product: TableRow = { ...row, ...fields, ...times }
      tx.put('products', product)
      const isOpening = stored._initial_from_product_create === true && !serverIdOf(stored)
      const isNew = await isUnsentProduct(tx, row)
      if (isOpening && !isNew) throw new Refusal(OPENING_ON_ITS_WAY)
      if (isOpening && change.later) {
        const data = { cost: change.later.cost }
        await queueRecordEdit(tx, change.later, { ...queued, data }, now)
      }
      // What goes into the create of a product is taken for its first goods, so a later stock-in tells its own.
      if (isOpening || !(isDerived || (isNew && inCreate))) {
        const told = isOpening ? { ...change.opening } : fields
        await queueRecordEdit(
          tx,
          row,
          { entities: ['product', 'products'], action: 'update', data: told },
          now,
        )
      }
      return { movement, product }
    },
    { durability: 'strict', failure: 'Stock save aborted' },
  )
}

/** A movement that was not sent yet brings changes of its product along, which arrive after the product's own. */
async function productUpdatesInCreate(tx: WriteTransaction, movement: StockMovement, changes: Fields) {
  if (serverIdOf(movement) || !movement.local_id) return null
  const key = ['stock_movement', 'create', movement.local_id]
  const [create] = await tx.getAllByIndex<OutboxEntry>('outbox', 'entity_action_local', key)
  const known = create?.data.product_updates
  return isRecord(known) && !create?.last_sent_at ? { product_updates: { ...known, ...changes } } : null
}

async function isUnsentProduct(tx: WriteTransaction, product: TableRow): Promise<boolean> {
  if (serverIdOf(product) || !product.local_id) return false
  const key = ['product', 'create', product.local_id]
  const creates = await tx.getAllByIndex<OutboxEntry>('outbox', 'entity_action_local', key)
  return creates.some(isUnknownToServer)
}
