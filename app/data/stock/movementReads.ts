import type { WriteTransaction } from '../../storage/database/writeTogether'
import { getAllByIndex, getAllByIndexBatch } from '../../storage/reads/queries'
import { idValueForms } from '../../storage/reads/rows'
import { type Product, productIds } from '../products/product'
import { isVisible, type Shop, uniqueRows } from '../records/storedRows'
import type { StockMovement } from './stockMovement'

type Source = Pick<WriteTransaction, 'getAllByIndex'>

/** The movements of one product or several, under any of the given ids, in no order. */
export async function readMovementsOfProducts(
  ids: readonly unknown[],
  shop: Shop,
  source: Source = { getAllByIndex },
): Promise<StockMovement[]> {
  return readMovements('product_id', ids, shop, source)
}

/** The same for goods that came in, without reading the thousands of sales that a product may have. */
export async function readStockInsOfProducts(ids: readonly unknown[], shop: Shop): Promise<StockMovement[]> {
  const keys = formsOf(ids).flatMap(id => ['in', 'In', 'IN'].map(type => [id, type]))
  // In one transaction: the ids may be those of thousands of products.
  const found = await getAllByIndexBatch<StockMovement>('stock_movements', 'product_type', keys, {
    strict: true,
  })
  return ofShop(found, shop)
}

/** Ids are numbers in newer records and text in older ones. */
const formsOf = (ids: readonly unknown[]) => [...new Set(ids.flatMap(idValueForms))]

export async function readMovements(
  index: 'product_id' | 'branch_id' | 'bill_id' | 'supplier_bill_local_id',
  ids: readonly unknown[],
  shop: Shop,
  source: Source = { getAllByIndex },
): Promise<StockMovement[]> {
  return readByIndex(index, formsOf(ids), shop, source)
}

async function readByIndex(index: string, keys: IDBValidKey[], shop: Shop, source: Source) {
  const found = await Promise.all(
    keys.map(key => source.getAllByIndex<StockMovement>('stock_movements', index, key)),
  )
  return ofShop(found, shop)
}

function ofShop(found: StockMovement[][], shop: Shop): StockMovement[] {
  return uniqueRows(found.flat()).filter(row => isVisible(row, shop))
}

/** Under each of these a product's movements may lie, the one asked for among them. */
export function idsOfProduct(product: Product | null, asked?: unknown): unknown[] {
  return [asked, ...(product ? productIds(product) : [])].filter(id => id != null && id !== '')
}
