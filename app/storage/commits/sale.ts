import { moveStock, soldPerProduct, soldProductId, takesStock } from '../../../common/products/stock'
import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import type { VoucherMove } from '../../../common/vouchers/moves'
import { makePk, type OutboxEntry, type RowOf, type TableRow } from '../database/schema'
import { type WriteTransaction, writeTogether } from '../database/writeTogether'
import { type OutboxChange, queueChange } from '../outbox/queueChange'
import { redeemExchangeTokens } from './exchangeTokens'
import { isSameShop } from './shop'
import { noteVoucherMoves } from './vouchers'

type SaleRow = RowOf<StoredSale>
type LineRow = RowOf<StoredSaleLine>

export interface LocalSale {
  sale: SaleRow
  /** In the order of the bill, as the payload of the change lists them. */
  items: LineRow[]
  /** What the server is to learn; null while the sale is held because a product has no server id yet. */
  change?: OutboxChange | null
  /** The gift vouchers that it sells and is paid with. */
  vouchers?: readonly VoucherMove[]
  /** Products that are not on this device keep no bill from being booked: the server takes them off its stock. */
  mayLackGoods?: boolean
  /** What else is written with a new sale, and only once. */
  withIt?: (tx: WriteTransaction) => Promise<void>
}

export interface CommittedSale {
  sale: SaleRow
  items: LineRow[]
  /** The products whose stock changed. */
  products: TableRow[]
  /** The sale was there already: nothing was booked again. */
  replay: boolean
  /** It was there, but held back from the server until now. */
  isReleased: boolean
}

/**
 * Stores a paid sale with its lines, takes its goods off the stock, completes the exchange tokens it redeems and
 * queues it for the server: all of it or nothing. Committing a sale again changes nothing, except that a held sale
 * is released once it comes without its hold.
 */
export async function commitLocalSale({
  sale,
  items,
  change = null,
  vouchers = [],
  mayLackGoods = false,
  withIt,
}: LocalSale): Promise<CommittedSale> {
  if (!sale.business_id || !sale.branch_id || !sale.local_id) {
    throw new Refusal('Sale business, branch and local id are required')
  }
  const localId = sale.local_id
  const now = sale.updated_at || new Date().toISOString()

  return writeTogether(
    ['tables', 'products', 'outbox'],
    async tx => {
      const [[stored], queued, products] = await Promise.all([
        tx.getAllByIndex<SaleRow>('tables', 'table_local_id', ['sales', localId]),
        tx.getAllByIndex<OutboxEntry>('outbox', 'entity_action_local', ['sales', 'create', localId]),
        readSoldProducts(tx, items),
      ])
      if (stored && !isSameShop(stored, sale)) throw new Refusal('Sale belongs to another branch')
      const storedLines = stored
        ? await tx.getAllByIndex<LineRow>('tables', 'table_local_sale_id', ['sale_items', localId])
        : []

      const isReleased = Boolean(stored?._server_sync_hold && !sale._server_sync_hold)
      const replay = Boolean(stored) && !isReleased
      const result: CommittedSale =
        stored && replay
          ? { sale: stored, items: inOrderOf(items, storedLines), products: [], replay, isReleased }
          : {
              ...(await bookSale(tx, { sale, items, products, stored, storedLines, mayLackGoods }, now)),
              replay,
              isReleased,
            }

      if (!stored) await noteVoucherMoves(tx, Number(sale.business_id), vouchers)
      if (!stored) await withIt?.(tx)

      const isQueued = change !== null && queued.length === 0 && !result.sale.server_id
      if (isQueued) {
        const payload = (replay && result.sale._sale_sync_payload) || payloadOf(change, result)
        result.sale = { ...result.sale, _sale_sync_payload: payload }
        const data = payload as OutboxChange['data'] // stored by this very function
        queueChange(tx, sale, { ...change, data }, now)
      }
      if (!replay || isQueued) tx.put('tables', result.sale)
      return result
    },
    { durability: 'strict', failure: 'Sale transaction aborted' },
  )
}

interface Booking {
  sale: SaleRow
  items: LineRow[]
  /** By the id that the lines know them under. */
  products: Map<string, TableRow>
  stored?: SaleRow
  storedLines: LineRow[]
  mayLackGoods: boolean
}

async function bookSale(tx: WriteTransaction, booking: Booking, now: string) {
  const { sale, items, stored } = booking
  const booked = takeStock(booking, now)
  for (const line of booked.items) tx.put('tables', line)
  for (const product of booked.products) tx.put('products', product)
  // A held sale has redeemed them. That another till did so too must not keep its goods from the server.
  if (!stored) await redeemExchangeTokens(tx, sale, items, now)
  // What the customer owed before is worked out anew each time, and by now holds this very bill.
  const kept = stored && {
    pk: stored.pk,
    created_at: stored.created_at,
    customer_due_before: stored.customer_due_before,
  }
  return { ...booked, sale: { ...sale, ...kept, _local_stock_applied: true } }
}

async function readSoldProducts(tx: WriteTransaction, items: LineRow[]): Promise<Map<string, TableRow>> {
  const products = new Map<string, TableRow>()
  await Promise.all(
    [...soldPerProduct(items).keys()].map(async id => {
      // A product made on this device moves to its server key while it may still lie in a cart under its local id.
      const product =
        (await tx.get('products', makePk('product', id))) ??
        (await tx.get('products', makePk('product', null, id))) ??
        (await tx.getAllByIndex('products', 'local_id', id))[0]
      if (product) products.set(id, product)
    }),
  )
  return products
}

/** Takes the lines off one after the other, so that two lines of one product each start from what is left. */
function takeStock(
  { sale, items, products, stored: booked, storedLines, mayLackGoods }: Booking,
  now: string,
): Pick<CommittedSale, 'items' | 'products'> {
  const storedByPk = new Map(storedLines.map(line => [line.pk, line]))
  const changed = new Map<string, TableRow>()
  const lines = items.map(line => {
    const stored = storedByPk.get(line.pk)
    if (stored?._local_stock_applied) {
      const { stock_before, stock_after } = stored
      return { ...line, stock_before, stock_after, _local_stock_applied: true }
    }
    if (!takesStock(line)) return line

    const found = products.get(soldProductId(line))
    if (!found) {
      // Deleted elsewhere, or still on its way: the server knows the product.
      if (sale._server_sync_hold || ((booked || mayLackGoods) && isServerId(line.product_id))) return line
      throw new Refusal(`Product ${line.item_code || line.product_id} is unavailable locally`)
    }
    if (!isSameShop(found, sale)) throw new Refusal('Product belongs to another branch')

    const product = changed.get(found.pk) ?? found
    const stock_before = Number(product.stock ?? 0)
    const stock_after = moveStock(stock_before, -Number(line.quantity))
    if (!Number.isFinite(stock_after)) throw new Refusal('Invalid sale stock or quantity')
    changed.set(found.pk, {
      ...product,
      stock: stock_after,
      _stock_updated_at: sale.created_at,
      _local_updated_at: now,
    })
    return { ...line, stock_before, stock_after, _local_stock_applied: true }
  })
  return { items: lines, products: [...changed.values()] }
}

/** What the server receives. It is kept with the sale, so that a lost entry can be queued again as it was. */
function payloadOf(change: OutboxChange, { sale, items }: CommittedSale): Record<string, unknown> {
  const given = Array.isArray(change.data?.items) ? change.data.items : []
  return {
    ...change.data,
    created_at: sale.created_at,
    items: given.map((item, index) => ({
      ...item,
      stock_before: items[index]?.stock_before ?? null,
      stock_after: items[index]?.stock_after ?? null,
    })),
  }
}

/** The database gives lines in the order of their keys, where line 10 comes before line 2. */
function inOrderOf(items: LineRow[], storedLines: LineRow[]): LineRow[] {
  const position = new Map(items.map((line, index) => [line.pk, index]))
  const positionOf = (line: LineRow) => position.get(line.pk) ?? items.length
  return storedLines.sort((a, b) => positionOf(a) - positionOf(b))
}
