/*
 * Builds product rows as if the server had sent them, and stores them in bulk for tests.
 */
import { shop } from '../../auth/testing'
import { bulkUpsert } from '../../storage/database/bulk'
import { makePk, type TableRow } from '../../storage/database/schema'

/** A product of the server. */
export function productRow(id: number, fields: object = {}): TableRow {
  const names = { product_name: `Product ${id}`, item_code: `P${id}`, barcode: `479${id}` }
  const figures = { selling_price: 10 * id, average_cost: 5 * id, stock: 10 }
  const created_at = '2026-03-01T09:30:00.000Z'
  // `fields` comes last, so a test can override any value, even the shop's ids; `pk` is made from
  // `id` and does not follow.
  return {
    pk: makePk('product', id),
    entity: 'product',
    table: 'products',
    id,
    server_id: id,
    ...shop,
    ...names,
    ...figures,
    created_at,
    ...fields,
  }
}

export async function storeProducts(...rows: TableRow[]): Promise<void> {
  await bulkUpsert('products', rows)
}
