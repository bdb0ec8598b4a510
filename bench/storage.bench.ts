/*
 * Times two writes of the till's storage against plain puts: a sale of ten lines and 50,000
 * products at once. Both sides of a comparison get records from the same builders. For the sale,
 * the round is part of the key, so no bill replaces an earlier one.
 */
import { test } from 'vitest'
import { commitLocalSale } from '../app/storage/commits/sale'
import { bulkUpsert } from '../app/storage/database/bulk'
import { openOfflineDB } from '../app/storage/database/connection'
import { makePk } from '../app/storage/database/schema'
import { compare } from './compare'

const shop = { business_id: 1, branch_id: 2 }

/** The same records into the same stores, with nothing around them. */
async function writeBare(
  records: Record<string, object[]>,
  durability: IDBTransactionDurability,
): Promise<void> {
  const database = await openOfflineDB()
  // One transaction covers all the stores, so the records are stored together or not at all.
  const transaction = database.transaction(Object.keys(records), 'readwrite', { durability })
  for (const [store, rows] of Object.entries(records))
    for (const row of rows) transaction.objectStore(store).put(row)
  // Waits for the whole transaction, as a put that succeeded can still be undone by an abort. A
  // failed put aborts the transaction too, and so rejects here.
  await new Promise((resolve, reject) => {
    transaction.oncomplete = resolve
    transaction.onabort = reject
  })
}

function product(id: number) {
  const times = { created_at: '2026-01-02T03:04:05.678Z', updated_at: '2026-01-02T03:04:05.678Z' }
  const names = { name: `Milk powder ${id}`, sku: `SKU-${id}`, barcode: `4790000${id}` }
  return {
    pk: makePk('product', id),
    table: 'products',
    server_id: id,
    id,
    ...shop,
    ...times,
    ...names,
    stock: 1e6,
    price: 1250.5,
  }
}

function sale(key: string) {
  const created_at = new Date().toISOString()
  // The lines name products 1 to 10, the same that the test stores beforehand.
  const items = Array.from({ length: 10 }, (_, line) => {
    const local_id = `${key}-item-${line}`
    const goods = {
      product_id: line + 1,
      product_name: `Milk powder ${line + 1}`,
      quantity: 2,
      unit_price: 1250.5,
    }
    return {
      pk: `sale_items:local:${local_id}`,
      table: 'sale_items',
      local_id,
      local_sale_id: key,
      ...shop,
      ...goods,
      created_at,
    }
  })
  // The total is that of the lines: 10 × 2 × 1250.5 = 25,010.
  const bill = { local_id: key, sale_number: key, total: 25_010, created_at, updated_at: created_at, ...shop }
  const data = { ...bill, items }
  return {
    sale: { pk: `sales:local:${key}`, table: 'sales', ...bill },
    items,
    change: { entity: 'sales', action: 'create' as const, entity_id: null, local_id: key, data },
  }
}

test('the sale of a ten-line bill', async () => {
  const products = Array.from({ length: 10 }, (_, index) => product(index + 1))
  await bulkUpsert('products', products)
  await compare(
    'Sale of ten lines',
    {
      ours: round => commitLocalSale(sale(`ours-${round}`)),
      bare: round => {
        const { sale: bill, items, change } = sale(`bare-${round}`)
        const outbox = [{ ...change, status: 'pending', created_at: bill.created_at }]
        // Makes 22 puts: the bill and its ten lines, ten products and one outbox entry. 'strict'
        // asks the browser to report completion only after the data has been flushed to the disk.
        return writeBare({ tables: [bill, ...items], products, outbox }, 'strict')
      },
    },
    100,
  )
})

test('50,000 rows at once', async () => {
  // Built once outside the timed functions, so that making the rows does not count. Later rounds
  // write the same keys again, and the bare puts then replace rows instead of adding them.
  const rows = Array.from({ length: 50_000 }, (_, index) => product(index + 1))
  await compare(
    'Bulk write of 50,000 rows',
    {
      ours: () => bulkUpsert('products', rows, { initialImport: true }),
      bare: () => writeBare({ products: rows }, 'relaxed'),
    },
    2,
  )
})
