import { toCents, toRupees } from '../../../common/money'
import { averageCostAfter, moveStock } from '../../../common/products/stock'
import type { RegisterSession } from '../../../common/records/fields/registers'
import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { holdUpdatesDuring } from '../../foundation/saleInProgress'
import { acquireUiBusyToken } from '../database/busy'
import { makePk, type RowOf, type TableRow } from '../database/schema'
import { type WriteTransaction, writeTogether } from '../database/writeTogether'
import { type OutboxChange, queueChange } from '../outbox/queueChange'
import { isSameShop } from './shop'

export interface ReturnedLine {
  product_id: unknown
  quantity: number
  /** Without one the goods come back at the product's average, which stays as it is. */
  cost_price?: number | null
  notes?: string | null
  /** Further product fields that the return sets, such as its sticker status. */
  product_updates?: Record<string, unknown> | null
}

export interface ReturnOperation {
  /** The refund or exchange token that stands for the whole operation. */
  anchor: TableRow
  rows?: readonly TableRow[]
  returns?: readonly ReturnedLine[]
  changes?: readonly OutboxChange[]
  /** The open register session that paid the refund in cash. */
  register?: { pk: string; amount: number } | null
}

/**
 * Stores a refund or an exchange whole or not at all: its records, the goods back in stock at their cost, the cash
 * out of the drawer and everything the server must learn. `plan` works it out within the same transaction, so no
 * other window can give the same goods back in between. The same return again changes nothing.
 */
export function commitReturnOperation(
  table: 'refunds' | 'exchange_tokens',
  localId: string,
  plan: (tx: WriteTransaction) => ReturnOperation | Promise<ReturnOperation>,
): Promise<{ anchor: TableRow; replay: boolean }> {
  const commit = writeTogether(
    ['tables', 'products', 'stock_movements', 'stock_layers', 'outbox'],
    async tx => {
      const [stored] = await tx.getAllByIndex('tables', 'table_local_id', [table, localId])
      if (stored) return { anchor: stored, replay: true }

      const { anchor, rows = [], returns = [], changes = [], register = null } = await plan(tx)
      if (!anchor.business_id || !anchor.branch_id || !anchor.local_id) {
        throw new Refusal('Return business, branch and local id are required')
      }
      const now = anchor.updated_at || new Date().toISOString()
      const back = await takeBack(tx, anchor, returns, now)
      const queue = [...changes, ...back.changes]
      if (register) queue.push(await payFromRegister(tx, anchor, register, now))

      for (const row of [...rows, anchor]) tx.put('tables', row)
      for (const product of back.products) tx.put('products', product)
      // A return is right only as a whole, which is how the server passes it on.
      for (const { data, ...change } of queue) {
        queueChange(
          tx,
          anchor,
          { ...change, data: { created_by: anchor.created_by, ...data }, relay: false },
          now,
        )
      }
      return { anchor, replay: false }
    },
    { durability: 'strict', failure: 'Return save aborted' },
  )
  // A customer waits for it: background sync and updates stand back.
  return holdUpdatesDuring(commit).finally(acquireUiBusyToken())
}

/** Puts the goods back, line by line: a second line of one product starts from what the first one left. */
async function takeBack(
  tx: WriteTransaction,
  anchor: TableRow,
  returns: readonly ReturnedLine[],
  now: string,
) {
  const products = new Map<number, TableRow>()
  const changes: OutboxChange[] = []
  for (const [index, line] of returns.entries()) {
    const id = Number(line.product_id)
    const quantity = Number(line.quantity)
    if (!isServerId(line.product_id) || !Number.isFinite(quantity) || quantity <= 0) {
      throw new Refusal('Invalid returned product or quantity')
    }
    const product = products.get(id) ?? (await tx.get('products', makePk('product', id)))
    // The shop has given it up since the sale: the money goes back all the same.
    if (!product || product.deleted_at) continue
    if (!isSameShop(product, anchor)) throw new Refusal('Returned product is unavailable in this branch')
    const stockIn = stockInOf(product, quantity, line.cost_price)
    const movement = movementOf(anchor, `${anchor.local_id}-return-${index}`, product, id, line, stockIn, now)
    products.set(id, {
      ...product,
      ...line.product_updates,
      stock: stockIn.stock_after,
      average_cost: stockIn.average_cost_after,
      purchased_quantity: 0,
      need_to_purchase: null,
      _last_stock_movement_at: now,
      _stock_updated_at: now,
      _local_updated_at: now,
    })
    tx.put('stock_movements', movement)
    if (quantity >= 1) tx.put('stock_layers', layerOf(movement, Math.floor(quantity), now))
    changes.push(stockInChange(movement, line))
  }
  return { products: [...products.values()], changes }
}

function stockInOf(product: TableRow, quantity: number, costPrice: ReturnedLine['cost_price']) {
  const stock_before = Number(product.stock ?? 0)
  const average_cost_before = Number(product.average_cost ?? 0)
  const cost = Number(costPrice ?? average_cost_before)
  if (!Number.isFinite(stock_before) || !Number.isFinite(cost) || cost < 0) {
    throw new Refusal('Invalid return cost or stock')
  }
  const average_cost_after = averageCostAfter(stock_before, average_cost_before, quantity, cost)
  if (!Number.isFinite(average_cost_after)) throw new Refusal('Invalid return average cost')
  const stock_after = moveStock(stock_before, quantity)
  return {
    quantity,
    cost,
    total_cost: quantity * cost,
    stock_before,
    stock_after,
    average_cost_before,
    average_cost_after,
  }
}

function movementOf(
  anchor: TableRow,
  movementId: string,
  product: TableRow,
  productId: number,
  line: ReturnedLine,
  stockIn: ReturnType<typeof stockInOf>,
  now: string,
): TableRow {
  const { business_id, branch_id, created_by } = anchor
  const number = anchor.refund_number || anchor.token_number || anchor.local_id
  return {
    pk: makePk('stock_movement', null, movementId),
    table: 'stock_movements',
    entity: 'stock_movement',
    server_id: null,
    local_id: movementId,
    movement_id: movementId,
    business_id,
    branch_id,
    product_id: productId,
    item_code: product.item_code,
    movement_type: 'in',
    ...stockIn,
    notes: line.notes || `Return ${number}`,
    created_by,
    created_at: now,
    updated_at: now,
    _local_updated_at: now,
  }
}

/** Goods that came in together at one cost. Only whole units are counted in layers. */
function layerOf(movement: TableRow, units: number, now: string): TableRow {
  const { business_id, branch_id, product_id, local_id } = movement
  return {
    pk: makePk('stock_layer', null, local_id),
    table: 'stock_layers',
    entity: 'stock_layer',
    server_id: null,
    local_id,
    business_id,
    branch_id,
    product_id,
    supplier_id: null,
    bill_id: null,
    received_at: now,
    movement_local_id: movement.pk,
    qty_initial: units,
    qty_remaining: units,
    unit_cost: movement.cost,
    is_free: false,
    _local_updated_at: now,
  }
}

function stockInChange(movement: TableRow, line: ReturnedLine): OutboxChange {
  const { business_id, branch_id, product_id, item_code, movement_type, movement_id } = movement
  const { quantity, cost, notes, created_by, created_at } = movement
  return {
    entity: 'stock_movement',
    action: 'create',
    entity_id: null,
    local_id: movement.local_id,
    data: {
      ...{ business_id, branch_id, product_id, item_code, movement_type, movement_id },
      ...{ quantity, cost, notes, created_by, created_at },
      product_updates: { purchased_quantity: 0, need_to_purchase: null, ...line.product_updates },
    },
  }
}

async function payFromRegister(
  tx: WriteTransaction,
  anchor: TableRow,
  { pk, amount }: { pk: string; amount: number },
  now: string,
): Promise<OutboxChange> {
  const register = await tx.get<RowOf<RegisterSession>>('tables', pk)
  if (!register || !isSameShop(register, anchor)) throw new Refusal('Refund register is unavailable')
  const expected_balance = toRupees(toCents(Number(register.expected_balance ?? 0)) - toCents(amount))
  if (!Number.isFinite(expected_balance)) throw new Refusal('Invalid refund register balance')
  tx.put('tables', { ...register, expected_balance, updated_at: now, _local_updated_at: now })
  const { business_id, branch_id } = anchor
  return {
    entity: 'cash_registers',
    action: 'update',
    entity_id: [register.server_id, register.id].find(isServerId) ?? null,
    local_id: register.local_id ?? null,
    data: {
      business_id,
      branch_id,
      expected_balance,
      // Several tills may share one drawer: the server needs what was taken, not only what this device has left.
      expected_balance_change: toRupees(-toCents(amount)),
      updated_at: now,
    },
  }
}
