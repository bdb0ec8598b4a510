/*
 * Turns a product row and a request into the rows and the outbox change that one stock movement
 * calls for, without reading or writing the database. The checks and the pricing come first, then
 * the movement row; the product, the cost layers and the server payload take their quantities, ids
 * and times from the same values, so they agree. A request that cannot be carried out raises a
 * `Refusal` and yields no plan. The caller passes the product as it is stored now and saves the
 * parts of the plan together.
 */
import { stickersWith } from '../../../common/products/stickers'
import { averageCostAfter, moveStock } from '../../../common/products/stock'
import { isServerId, newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { readNumber } from '../../../common/text/numbers'
import type { UserContext } from '../../auth/scope'
import { makePk, type TableRow } from '../../storage/database/schema'
import type { OutboxChange } from '../../storage/outbox/queueChange'
import type { StockMovement } from './stockMovement'

/** A stock-in of which some pieces were paid and some came free. */
export interface LayerSplit {
  /**
   * A count that is missing, no number or negative is taken as 0.
   */
  paid_qty?: unknown
  free_qty?: unknown
  /**
   * Without it the request's `cost` counts, and after that the product's known average.
   */
  unit_cost_paid?: unknown
}

export interface MovementRequest {
  movement_type?: unknown
  quantity?: unknown
  cost?: unknown
  /** His server id, or his local id while the server does not know him. */
  supplier_id?: number | string | null
  bill_id?: number | null
  supplier_bill_local_id?: string | null
  notes?: string | null
  /** A customer has the goods already, whatever the stock says. */
  is_sold?: boolean
  /** No price stickers are to be printed for these goods. */
  skip_sticker?: boolean
  stock_remove_category?: string | null
  stock_remove_return_status?: string | null
  layer_split?: LayerSplit | null
  /**
   * Matters only for a stock-in with a layer split: the product's average then stays as it was.
   */
  preserve_product_average?: boolean
}

export interface PlannedMovement {
  movement: StockMovement & { local_id: string; created_at: string }
  product: TableRow
  layers: TableRow[]
  change: OutboxChange
  stickersAdded: number
}

/** Works out everything that one movement changes, from the product as it is stored at this moment. */
export function planMovement(
  product: TableRow,
  request: MovementRequest,
  context: UserContext,
  localId = newLocalId(),
): PlannedMovement {
  const isIn = request.movement_type === 'in'
  const quantity = Number(request.quantity)
  if (!isIn && request.movement_type !== 'out') throw new Refusal('Movement type must be "in" or "out"')
  // Written as a negation so that NaN, which text that is no number turns into, is refused as
  // well.
  if (!(quantity > 0)) throw new Refusal('Quantity must be greater than 0')

  const stock = readNumber(product.stock) ?? 0
  // With 3 in stock, taking 3 passes and taking 5 is refused, unless the goods are sold already.
  if (!isIn && !request.is_sold && quantity > stock)
    throw new Refusal('Cannot remove more than available stock')
  // Comes before any row is built, because a split that doesn't add up is refused in there.
  const { split, cost, average } = priceOf(product, request, stock, quantity)
  const { business_id, branch_id, user_id } = context
  const now = new Date().toISOString()
  const item_code = String(product.item_code ?? '')
  const name = String(product.name || product.product_name || item_code).trim() || null
  const supplier = linkToSupplier(request.supplier_id)
  // `cost` is the price of one paid piece, not the price spread over the free ones, and 0 when the
  // whole split was free. The spread price goes into the product's average alone. `supplier` is
  // spread after the null `supplier_id` so that a given supplier replaces it.
  const movement = {
    pk: makePk('stock_movement', null, localId),
    local_id: localId,
    server_id: null,
    entity: 'stock_movement',
    table: 'stock_movements',
    business_id,
    branch_id,
    product_id: idOf(product),
    product_name: name,
    name,
    item_code,
    movement_type: isIn ? 'in' : 'out',
    supplier_id: null,
    ...supplier,
    bill_id: request.bill_id ?? null,
    supplier_bill_local_id: request.supplier_bill_local_id ?? null,
    quantity,
    cost: split?.paid === 0 ? 0 : cost,
    stock_before: stock,
    stock_after: moveStock(stock, isIn ? quantity : -quantity),
    notes: request.notes ?? '',
    stock_remove_category: request.stock_remove_category ?? null,
    stock_remove_return_status: request.stock_remove_return_status ?? null,
    created_by: user_id,
    created_at: now,
    updated_at: now,
    _local_updated_at: now,
    _local_created: true,
    ...(split?.free && {
      is_free_issue: true,
      free_issue_paid_qty: split.paid,
      free_issue_free_qty: split.free,
      free_issue_unit_cost: cost,
    }),
  }

  const stickers = isIn ? stickersFor(product, request, quantity) : null
  // These fields go into the stored product and, as `product_updates`, to the server. A removal
  // resets the two purchase fields as well, but only goods that come in can change the supplier.
  const updates = {
    purchased_quantity: 0,
    need_to_purchase: null,
    ...stickers?.fields,
    ...(isIn && supplier),
  }
  // From quantity and cost alone the server would take the free pieces for paid ones, and goods of unknown cost for free.
  const keepsAverage = split ? request.preserve_product_average : isIn && cost === 0
  // For 8 paid and 2 free pieces `paid_quantity` is 8. A split that is all paid or all free sends
  // none.
  const pricing = {
    ...(split && split.paid > 0 && split.free > 0 && { paid_quantity: split.paid }),
    ...(keepsAverage && { preserve_product_average: true }),
  }
  // Another device may print meanwhile, so the server adds to its own count. Nobody else knows a new product.
  const counting = stickers && isServerId(idOf(product)) && { stickers_added: stickers.added }
  return {
    movement,
    product: {
      ...product,
      ...updates,
      ...(isIn && { average_cost: average }),
      stock: movement.stock_after,
      _last_stock_movement_at: now,
      updated_at: now,
      _local_updated_at: now,
    },
    layers: split ? layersOf(movement, product, split, cost) : [],
    change: {
      entity: 'stock_movement',
      action: 'create',
      entity_id: null,
      local_id: localId,
      data: { ...payloadOf(movement, product, updates), ...pricing, ...counting },
    },
    stickersAdded: stickers?.added ?? 0,
  }
}

/**
 * Without a supplier the result is null, and spreading null adds nothing: the product keeps the
 * supplier it had.
 */
function linkToSupplier(id: MovementRequest['supplier_id']) {
  if (!id) return null
  // Both, or the product would go on naming its former supplier beside the new one.
  return isServerId(id)
    ? { supplier_id: Number(id), supplier_local_id: null }
    : { supplier_id: null, supplier_local_id: String(id) }
}

/**
 * Neither number is negative, and once `priceOf` has accepted them they add up to the movement's
 * quantity.
 */
interface Split {
  paid: number
  free: number
}

/**
 * Finds the unit cost and the average that the product has afterwards. With 8 pieces paid at 50
 * and 2 free ones, `cost` stays 50, while the average is worked out as if all 10 had cost 8 * 50 /
 * 10 = 40. For goods that leave, the caller doesn't store the average.
 */
function priceOf(product: TableRow, request: MovementRequest, stock: number, quantity: number) {
  const known = readNumber(product.average_cost) ?? 0
  const split = request.movement_type === 'in' && request.layer_split ? readSplit(request.layer_split) : null
  if (!split) {
    // A cost of 0 counts as not given here, so the known average stands in. If that is 0 too,
    // nothing is known of the price and the average is left alone.
    const cost = readNumber(request.cost) || known
    return { split, cost, average: cost > 0 ? averageCostAfter(stock, known, quantity, cost) : known }
  }
  if (moveStock(split.paid, split.free) !== quantity) {
    throw new Refusal('Stock-in layer split: paid_qty + free_qty must equal quantity')
  }
  // Unlike above, a price of 0 counts as given when there is a split: only a missing one falls
  // through to the next.
  const paidCost = readNumber(request.layer_split?.unit_cost_paid) ?? readNumber(request.cost) ?? known
  const cost = Math.max(0, paidCost)
  // `planMovement` has refused a quantity of 0 by now, so the division holds.
  const spread = (split.paid * cost) / quantity
  const isKept = request.preserve_product_average
  return { split, cost, average: isKept ? known : averageCostAfter(stock, known, quantity, spread) }
}

function readSplit({ paid_qty, free_qty }: LayerSplit): Split {
  const count = (value: unknown) => Math.max(0, readNumber(value) ?? 0)
  return { paid: count(paid_qty), free: count(free_qty) }
}

/**
 * Counts whole pieces: 2.5 received give 2 stickers, 0.4 give none. Null means that the product's
 * sticker fields stay as they are and the server is told of no added stickers; exchange returns
 * are recognised by their notes.
 */
function stickersFor(product: TableRow, request: MovementRequest, quantity: number) {
  const added = Math.floor(quantity)
  if (added === 0 || request.skip_sticker || /exchange return/i.test(request.notes ?? '')) return null
  return { added, fields: stickersWith(product, added) }
}

/** What each received piece cost. Only this device keeps it. */
function layersOf(movement: StockMovement, product: TableRow, split: Split, unitCost: number): TableRow[] {
  const parts = [
    { quantity: split.paid, unit_cost: unitCost, is_free: false },
    { quantity: split.free, unit_cost: 0, is_free: true },
  ]
  return parts.flatMap(({ quantity, ...price }) => {
    // An empty part makes no layer: 0 paid and 5 free pieces give one layer, of 5 at cost 0.
    if (quantity === 0) return []
    const local_id = newLocalId()
    return {
      pk: makePk('stock_layer', null, local_id),
      local_id,
      server_id: null,
      entity: 'stock_layer',
      table: 'stock_layers',
      business_id: movement.business_id,
      branch_id: movement.branch_id,
      product_id: idOf(product),
      supplier_id: movement.supplier_id,
      bill_id: movement.bill_id ?? movement.supplier_bill_local_id,
      received_at: movement.created_at,
      movement_local_id: movement.pk,
      qty_initial: quantity,
      qty_remaining: quantity,
      ...price,
      _local_updated_at: movement._local_updated_at,
    }
  })
}

/** The server works out stock and average itself; ids travel as text. */
function payloadOf(movement: StockMovement, product: TableRow, product_updates: Record<string, unknown>) {
  // Keeps a missing or empty id null; `String` alone would send the text "null".
  const text = (id: unknown) => (id == null || id === '' ? null : String(id))
  // This id may be a local one. A product without a `local_id` field then sends it as
  // `product_local_id` too, unless it is a server id.
  const productId = idOf(product)
  return {
    business_id: text(movement.business_id),
    branch_id: text(movement.branch_id),
    product_id: text(productId),
    product_local_id: product.local_id || (isServerId(productId) ? null : text(productId)),
    item_code: movement.item_code,
    movement_type: movement.movement_type,
    quantity: movement.quantity,
    cost: Math.max(0, Number(movement.cost)),
    supplier_id: text(movement.supplier_id),
    ...(movement.supplier_local_id && { supplier_local_id: movement.supplier_local_id }),
    bill_id: text(movement.bill_id),
    ...(movement.supplier_bill_local_id && { supplier_bill_local_id: movement.supplier_bill_local_id }),
    // By this mark a movement is recognised when it is sent twice.
    notes: `${movement.notes?.trim() ?? ''} [pos-ref:${movement.local_id}]`.trim(),
    created_by: text(movement.created_by),
    product_updates,
    ...(movement.stock_remove_category && { stock_remove_category: movement.stock_remove_category }),
    ...(movement.stock_remove_return_status && {
      stock_remove_return_status: movement.stock_remove_return_status,
    }),
  }
}

/**
 * The server's id goes before the local one, and empty values are passed over.
 */
const idOf = (product: TableRow) => product.server_id || product.id || product.local_id || null
