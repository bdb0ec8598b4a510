/*
 * Builds lookups from product id to the day of the last stock-in and to the bill and supplier
 * behind it. `buildMaps` goes through the movements, keeps the one that says most for each product
 * id, and only then loads the bills that those name. With `latestStockInOnly` it reads stock-ins
 * alone, and `describeProducts` then adds entries for `cardProducts` and fills in names. Ids serve
 * as text keys throughout, so a number and its text form meet in one entry.
 */
import { firstText } from '../../../common/text/cleanText'
import { getCurrentUserContext } from '../../auth/scope'
import { getLatestStockInDates } from '../../storage/reads/pages'
import { type Product, productIds } from '../products/product'
import { readShopRowsByIds } from '../records/shopRows'
import type { Shop } from '../records/storedRows'
import {
  type BillIndex,
  billKeyForMovement,
  billOfMovement,
  buildSupplierBillIndexes,
  namesBill,
  resolveMovementBillLabel,
} from '../suppliers/billOfMovement'
import { type Dated, isLater } from './laterMovement'
import { readMovementsOfProducts, readStockInsOfProducts } from './movementReads'
import { movedAtMs } from './saleMovements'
import { isDelivery, isStockInMovement, type StockMovement } from './stockMovement'

// What lists of products show of their stock-ins: the last day, the bill, the supplier.

export interface StockReference {
  /** The bill's number as screens show it, and its stable key. */
  label: string
  key: string
  /**
   * The fields from here on are filled only with `latestStockInOnly`.
   */
  has_stock_in?: boolean
  supplier_id?: unknown
  supplier_name?: string
  category_id?: unknown
  category_name?: string
}

export interface StockReferenceMaps {
  /** By product id as text: when goods last came in, in milliseconds. */
  stockInDateMap: Record<string, number>
  /**
   * Without `latestStockInOnly`, a product whose chosen movement gives no bill label is left out.
   */
  billMap: Record<string, StockReference>
}

interface ReferenceOptions {
  /** Such as those on the screen. */
  productIds: readonly unknown[]
  /** Describes each product's latest stock-in, also when it names no bill. */
  latestStockInOnly?: boolean
  /** Products that get an entry although nothing ever came in. */
  cardProducts?: readonly Product[]
}

export async function buildProductStockReferenceMaps({
  productIds,
  latestStockInOnly = false,
  cardProducts = [],
}: ReferenceOptions): Promise<StockReferenceMaps> {
  const shop = await getCurrentUserContext()
  const maps = await buildMaps(shop, productIds, latestStockInOnly)
  // Changes `billMap` in place, so it has to finish before the maps are returned.
  if (latestStockInOnly) await describeProducts(maps.billMap, cardProducts, shop)
  return maps
}

export async function buildLatestStockInDateByProductIdMap(): Promise<Record<string, number>> {
  return getLatestStockInDates(await getCurrentUserContext())
}

async function buildMaps(
  shop: Shop,
  wanted: readonly unknown[],
  latestStockInOnly: boolean,
): Promise<StockReferenceMaps> {
  // Goods that went back can name a bill too, so without the flag movements of both directions are
  // read.
  const readOfProducts = latestStockInOnly ? readStockInsOfProducts : readMovementsOfProducts
  const movements = await readOfProducts(wanted, shop)
  const latest = new Map<string, Dated>()
  const stockInDateMap: Record<string, number> = {}
  for (const movement of movements) {
    const id = String(movement.product_id ?? '')
    if (!id) continue
    const at = movedAtMs(movement)
    const isIn = isStockInMovement(movement)
    // The movements come in no order, hence the maximum. Each stock-in counts for the day, even
    // one that is no candidate for the bill below.
    if (isIn) stockInDateMap[id] = Math.max(stockInDateMap[id] ?? 0, at)
    const isCandidate = latestStockInOnly ? isDelivery(movement) : namesBill(movement)
    // Time alone doesn't decide: a stock-in at 100 replaces a return at 200, and the return can't
    // take the place back.
    if (isCandidate && isLater({ movement, at }, latest.get(id))) latest.set(id, { movement, at })
  }
  const billIds = [...latest.values()].flatMap(({ movement }) => [
    movement.bill_id,
    movement.supplier_bill_local_id,
  ])
  const bills = buildSupplierBillIndexes(await readShopRowsByIds('supplier_bills', billIds, shop))
  const billMap: Record<string, StockReference> = {}
  for (const [id, { movement }] of latest) {
    const label = resolveMovementBillLabel(movement, bills)
    // Without a label there is no bill to show, but with the flag the entry still tells that goods
    // came in and from whom.
    if (!label && !latestStockInOnly) continue
    const reference = { label, key: billKeyForMovement(movement, bills) || label }
    billMap[id] = latestStockInOnly ? { ...reference, ...supplierOf(movement, bills) } : reference
  }
  return { stockInDateMap, billMap }
}

function supplierOf(movement: StockMovement, bills: BillIndex) {
  // The order sets the precedence: the movement's own supplier before that of its bill, and for
  // each the server id before the local one.
  const ids = [movement, billOfMovement(movement, bills)].flatMap(row => [
    row?.supplier_id,
    row?.supplier_local_id,
  ])
  // The name may be empty here; `describeProducts` looks it up by the id.
  return {
    has_stock_in: true,
    supplier_id: ids.find(Boolean) ?? null,
    supplier_name: String(movement.supplier_name ?? '').trim(),
  }
}

/** Gives every product an entry under each of its ids, with the names of its supplier and category. */
async function describeProducts(
  billMap: Record<string, StockReference>,
  products: readonly Product[],
  shop: Shop,
): Promise<void> {
  for (const product of products) {
    const ids = productIds(product)
    const stockIn = ids.map(id => billMap[id]).find(Boolean)
    // `stockIn` is spread over the product's own supplier, so what the last stock-in says of the
    // supplier takes its place. The category stands after it and comes from the product.
    const entry = {
      label: '',
      key: '',
      has_stock_in: false,
      supplier_id: product.supplier_id || product.supplier_local_id || null,
      supplier_name: String(product.supplier_name ?? '').trim(),
      ...stockIn,
      category_id: product.category_id || product.category_local_id || null,
      category_name: String(product.category_name ?? '').trim(),
    }
    // One shared object lies under all the ids, so a name filled in below shows under each of
    // them.
    for (const id of ids) billMap[id] = entry
  }
  const entries = Object.values(billMap)
  const [suppliers, categories] = await Promise.all([
    readNames('supplier', entries, shop),
    readNames('category', entries, shop),
  ])
  for (const entry of entries) {
    // Names that are there already stay, and an entry met a second time under another id is not
    // changed again.
    entry.supplier_name ||= suppliers.get(String(entry.supplier_id)) ?? ''
    entry.category_name ||= categories.get(String(entry.category_id)) ?? ''
  }
}

async function readNames(
  subject: 'supplier' | 'category',
  entries: readonly StockReference[],
  shop: Shop,
): Promise<Map<string, string>> {
  // Rows are looked up only for entries that still lack the name.
  const nameless = entries.filter(entry => !entry[`${subject}_name`])
  const kind = subject === 'supplier' ? 'suppliers' : 'categories'
  const ids = nameless.map(entry => entry[`${subject}_id`])
  const rows = await readShopRowsByIds(kind, ids, shop)
  return new Map(
    rows.flatMap(row => {
      const name = firstText('supplier_name' in row ? row.supplier_name : row.category_name)
      // An entry may hold a server id or a local one, so each row's name is filed under every id
      // the row has.
      return [row.server_id, row.id, row.local_id].flatMap(id => (id ? [[String(id), name] as const] : []))
    }),
  )
}
