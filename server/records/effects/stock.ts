import { pendingStickersOf, readCount, stickersWith } from '../../../common/products/stickers'
import { averageCostAfter, averageOfPaid, moveStock } from '../../../common/products/stock'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { readNumber } from '../../../common/text/numbers'
import { Refusal } from '../../http/refusal'
import { addLocalId, findByLocalIds } from '../localIds'
import { findRecord, type RecordRow, toRecord } from '../read'
import { without } from '../without'
import type { NewRow, RecordWriter } from '../write'
import type { Fields, Place } from './effects'
import { isTakenOut, removalOf } from './removals'

/** Each movement starts from what the one before has left. */
export async function moveStocks(records: RecordWriter, rows: NewRow[]): Promise<ShopRecord[]> {
  const movements: NewRow[] = []
  for (const row of rows) movements.push(await moveOneStock(records, row))
  const created = await records.createAll(movements)
  for (const movement of created)
    for (const name of otherNames(movement)) await addLocalId(records, 'stock_movements', movement, name)
  return created
}

/** A till that prepares a movement anew gives it a new local id. These still tell that it is the same one. */
function otherNames({ local_id, movement_id, notes }: Fields): string[] {
  const tag = /\[pos-ref:([^[\]]+)]/.exec(String(notes ?? ''))?.[1]
  return [...new Set([movement_id, tag])].flatMap(name => (name && name !== local_id ? String(name) : []))
}

/** Lists show these as the bill that sold the goods and as who moved them: no device may choose either. */
const SERVERS_OWN = new Set([
  ...['source', 'sale_number', 'added_by_name', 'created_by_name', 'cashier_name', 'employee_name'],
])

/**
 * A movement changes the stock that is there now, whatever the device believed: two tills that sell at once are both
 * counted. Gives the movement as it really happened.
 */
async function moveOneStock(records: RecordWriter, row: NewRow): Promise<NewRow> {
  const { total_cost, product_updates, stickers_added, ...movement } = without(row, SERVERS_OWN)
  const product = isServerId(row.product_id)
    ? await findRecord(records, 'products', row.business_id, Number(row.product_id))
    : undefined
  if (!product) throw new Refusal(422, 'This stock movement names a product that the server does not have.')
  if ((product.branch_id ?? row.branch_id) !== row.branch_id)
    throw new Refusal(422, 'This stock movement names a product of another branch.')

  const quantity = readNumber(row.quantity) ?? 0
  const direction = String(row.movement_type).toLowerCase()
  if (quantity <= 0 || !['in', 'out'].includes(direction))
    throw new Refusal(422, 'This stock movement needs a quantity and whether the goods came in or went out.')

  const updates = isFields(product_updates) ? { ...product_updates } : {}
  Object.assign(updates, movedStickers(product, updates, readCount(stickers_added)))
  // A supplier who was new on the device has his id by now.
  if (updates.supplier_local_id) updates.supplier_id = row.supplier_id ?? null
  const stock_before = readNumber(product.stock) ?? 0
  const stock_after = moveStock(stock_before, direction === 'in' ? quantity : -quantity)
  if (Math.abs(stock_after) > Math.max(MOST_IN_STOCK, Math.abs(stock_before)))
    throw new Refusal(422, 'This quantity is too large. Please enter it again.')
  const average_cost_before = readNumber(product.average_cost) ?? 0
  const cost = readNumber(row.cost)
  // Of goods that came partly free only the paid ones add value.
  const paidShare = Math.min(1, Math.max(0, (readNumber(row.paid_quantity) ?? quantity) / quantity))
  const average_cost_after =
    direction === 'in' && cost !== null && !row.preserve_product_average
      ? averageCostAfter(stock_before, average_cost_before, quantity, cost * paidShare)
      : average_cost_before

  await setStock(records, product, updates, { stock: stock_after, average_cost: average_cost_after })
  return {
    ...movement,
    ...(direction === 'out' && (await removalOf(records, row, product.id, quantity))),
    kind: 'stock_movements',
    business_id: row.business_id,
    product_id: product.id,
    movement_type: direction,
    quantity,
    // Only what comes in may be free.
    cost: (direction === 'in' ? cost : cost || null) ?? average_cost_before,
    stock_before,
    stock_after,
    average_cost_before,
    average_cost_after,
  }
}

/** As a scanned bar code. Far more cannot be counted, and would read as no stock at all. */
const MOST_IN_STOCK = 1e13

const isFields = (value: unknown): value is Fields => typeof value === 'object' && value !== null

/**
 * The count that a device sends may be hours old. A delivery must not bring back what was printed since, and returned
 * goods, which have their stickers, must not wipe those of a delivery.
 */
function movedStickers(product: ShopRecord, updates: Fields, added: number): Fields {
  if (added > 0) return stickersWith(product, added)
  const wouldWipe = updates.barcode_sticker_status === 'printed' && pendingStickersOf(product) > 0
  const { barcode_sticker_status, barcode_sticker_count } = product
  return wouldWipe ? { barcode_sticker_status, barcode_sticker_count } : {}
}

/** The further fields that a movement may set on its product. */
const SET_BY_MOVEMENT = /^(purchased_quantity|need_to_purchase|supplier_(local_)?id|barcode_sticker_\w+)$/

async function setStock(
  records: RecordWriter,
  product: ShopRecord,
  updates: Fields,
  stock: { stock?: number; average_cost: number },
): Promise<void> {
  const others = Object.entries(updates).filter(
    ([name, value]) => SET_BY_MOVEMENT.test(name) && value !== product[name],
  )
  const changes = { ...Object.fromEntries(others), ...stock, _stock_updated_at: records.time.toISOString() }
  await records.updateAll('products', [{ record: product, changes }], { keepUpdatedAt: others.length === 0 })
}

const OPENING_NOTE = 'Initial stock'
/** As devices write it. Staff may call a later delivery of as many pieces "Initial stock" too. */
const IS_OPENING_NOTE = /^Initial stock (entry|\(Excel import\))/

/** The stock that a new product begins with, as the first movement of its history. */
export function openingMovement(
  product: NewRow & Fields & { id: number },
  bill: { id: number | null; localId: unknown; name: unknown },
): NewRow & Fields {
  const { business_id, branch_id, created_at, stock, average_cost } = product
  return {
    kind: 'stock_movements',
    business_id,
    branch_id,
    created_at,
    product_id: product.id,
    movement_type: 'in',
    quantity: stock,
    cost: average_cost,
    stock_before: 0,
    stock_after: stock,
    average_cost_before: average_cost,
    average_cost_after: average_cost,
    supplier_id: product.supplier_id ?? null,
    ...(Boolean(product.supplier_local_id) && { supplier_local_id: product.supplier_local_id }),
    bill_id: bill.id,
    ...(Boolean(bill.localId) && { supplier_bill_local_id: bill.localId }),
    notes: `${OPENING_NOTE} entry${bill.name ? ` - Bill: ${bill.name}` : ''}`,
    created_by: product.created_by ?? null,
  }
}

/** Imports also send the opening stock twice: with the new product, and as a movement of its own. */
export async function findSameMovement(
  records: RecordWriter,
  data: Fields,
  place: Place,
): Promise<ShopRecord | undefined> {
  const [earlier] = (
    await findByLocalIds(records, 'stock_movements', place.business_id, otherNames(data))
  ).values()
  if (earlier || data.movement_type === 'out' || !IS_OPENING_NOTE.test(String(data.notes ?? '')))
    return earlier
  const [opening] = await records.query<RecordRow>(
    `select * from stock_movements
      where business_id = $1 and data->>'product_id' = $2 and local_id is null
        and starts_with(data->>'notes', $3) and (data->>'quantity')::numeric = $4 limit 1`,
    [place.business_id, String(data.product_id), OPENING_NOTE, readNumber(data.quantity)],
  )
  return opening && toRecord<'stock_movements'>(opening)
}

/** Of a delivery cost, supplier and bill can be corrected. What moved has moved, and for the reason that it says. */
export async function correctMovement(
  records: RecordWriter,
  movement: ShopRecord,
  changes: Fields,
): Promise<Fields> {
  if (movement.movement_type === 'out') {
    // What a bill took stands in its lines, too.
    const isCorrected = (name: string) =>
      name === 'deleted_at' ? !isTakenOut(movement) : CORRECTED_OF_OUT.test(name)
    return Object.fromEntries(Object.entries(changes).filter(([name]) => isCorrected(name)))
  }
  const { product_id, quantity, movement_type, notes, stock_before, stock_after, total_cost, ...others } =
    changes
  const cost = readNumber(others.cost)
  if (cost !== null) await correctAverage(records, movement, cost)
  return without(others, SERVERS_OWN)
}

/** Goods that went out stay in the history and among the removed ones as they were, but may go back to their supplier. */
const CORRECTED_OF_OUT = /^(stock_remove_return\w+|supplier_(local_)?id|(supplier_)?bill_(local_)?id)$/

/** From all deliveries, also those that the correcting device has not heard of. */
async function correctAverage(records: RecordWriter, movement: ShopRecord, cost: number): Promise<void> {
  const { business_id, product_id, id } = movement
  const product = await findRecord(records, 'products', business_id, Number(product_id))
  if (!product) return
  const others = await records.query<Fields>(
    `select data->>'quantity' as quantity, data->>'cost' as cost, data->>'notes' as notes from stock_movements
      where business_id = $1 and data->>'product_id' = $2 and data->>'movement_type' = 'in'
        and id <> $3 and deleted_at is null`,
    [business_id, String(product_id), id],
  )
  await setStock(
    records,
    product,
    {},
    { average_cost: averageOfPaid([{ ...movement, cost }, ...others]) ?? cost },
  )
}
