/*
 * Measures the import of a large spreadsheet while a till of the same shop goes on selling. The
 * file is parsed by the server and its rows are sent back in batches, as one user, while another
 * pushes single sales. The same file is then imported a second time, without sales beside it. For
 * comparison, one batch of finished records is inserted straight into the database as often as
 * there were batches.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { IMPORT_BATCH_SIZE } from '../common/console/productImport'
import { postSheet } from '../server/console/imports/testing'
import { newPlatformOwner } from '../server/console/testing'
import { sale } from '../server/sync/push/testing'
import { startShop } from '../server/testingShop'

const PRODUCTS = 100_000

/**
 * The columns follow the header of the file: c1 is the code and c7 the category. Cells come as
 * text, so price, cost and stock are made numbers: '1250.5' becomes 1250.5.
 */
const toProduct = ({ c1, c2, c3, c4, c5, c6, c7 }: Record<string, string>) => ({
  ...{ item_code: c1, product_name: c2, barcode: c3, category_name: c7 },
  ...{ selling_price: Number(c4), average_cost: Number(c5), initial_stock: Number(c6) },
})

async function timed<Result>(work: () => Promise<Result>): Promise<[number, Result]> {
  const start = performance.now()
  const result = await work()
  return [performance.now() - start, result]
}

test('100,000 products from a spreadsheet, beside a till that sells', { timeout: 600_000 }, async () => {
  const { server, database, owner, businessId, branchId } = await startShop()
  const place = { business_id: businessId, branch_id: branchId }
  const admin = await newPlatformOwner(server)
  const push = async (change: object) =>
    (await owner.call('POST', '/api/v1/sync/push', { changes: [change] })).body
  const data = { ...place, product_name: 'Soap', initial_stock: 1e6 }
  const { soap } = (await push({ entity: 'product', action: 'create', local_id: 'soap', data })).new_ids
  const lines = Array.from(
    { length: PRODUCTS },
    (_, n) => `P${n},Milk powder ${n},479${n},1250.5,1000,12,Shelf ${n % 40}`,
  )
  const file = new File([['Code,Name,Barcode,Price,Cost,Stock,Category', ...lines].join('\n')], 'goods.csv')

  const saleTimes: number[] = []
  let isImporting = true
  async function sell() {
    // The pause comes after each sale and before the flag is read again. A sale starts only when
    // the one before is answered, so a slow server gets fewer of them.
    for (; isImporting; await sleep(200)) {
      const [ms, answer] = await timed(() => push(sale(soap, 1, place)))
      expect(answer.success).toBe(true)
      saleTimes.push(ms)
    }
  }

  async function importFile() {
    const { body: sheet } = await postSheet(server, admin.token, 'products/parse-inventory', file)
    for (let start = 0; start < PRODUCTS; start += IMPORT_BATCH_SIZE) {
      const products = sheet.rows.slice(start, start + IMPORT_BATCH_SIZE).map(toProduct)
      const { body } = await admin.call('POST', '/api/v1/backoffice/products/import-batch', {
        ...place,
        products,
      })
      // Holds for the second import as well: rows that are there already count in the answer,
      // though they add no product.
      expect(body.created).toBe(products.length)
    }
  }

  // Not awaited yet, so that the sales run beside the import.
  const selling = sell()
  const [ours] = await timed(importFile)
  isImporting = false
  // Waits for the last sale, which keeps it out of the second import's time and brings up an error
  // from the selling loop.
  await selling
  const [again] = await timed(importFile)
  // The one more is the soap. The second import must not have doubled anything.
  expect(await database.query('select count(*) from products')).toEqual([{ count: PRODUCTS + 1 }])

  // The rows of one batch with their movements, as often as there were batches.
  const rows = await database.query(
    `select * from records where changed_at = (select max(changed_at) from products where id <> $1)`,
    [soap],
  )
  const [bare] = await timed(async () => {
    // The batch number is added to each local_id, so that the copies differ from each other and
    // from the originals.
    for (let batch = 0; batch < PRODUCTS / IMPORT_BATCH_SIZE; batch++)
      await database.query(
        `insert into records (kind, business_id, branch_id, local_id, created_at, updated_at, created_no, change_no, changed_at, data, fingerprint)
         select kind, business_id, branch_id, local_id || $2, created_at, updated_at, created_no, change_no, changed_at, data, fingerprint
           from jsonb_populate_recordset(null::records, $1)`,
        [JSON.stringify(rows), batch],
      )
  })

  // 100,000 products in 50,000 ms are 2,000 a second.
  const rate = (ms: number) => Math.round((PRODUCTS / ms) * 1000)
  // Without a comparison, sort would order the numbers as text, and 100 would come before 20.
  saleTimes.sort((a, b) => a - b)
  console.log(
    `${PRODUCTS} imported products: ${(ours / bare).toPrecision(3)} × bare (${rate(ours)} a second, ${rate(bare)}); the same file again ${rate(again)} a second\n` +
      `${saleTimes.length} sales meanwhile: ${saleTimes[saleTimes.length >> 1]?.toFixed(0)} ms in the middle, ${saleTimes.at(-1)?.toFixed(0)} ms at most`,
  )
})
