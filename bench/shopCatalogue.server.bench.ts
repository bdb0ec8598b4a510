/*
 * Times a page of 60 products from the online catalogue, asked for through the server's route,
 * against the two SQL queries that read such a page and its total. A server on a new database in a
 * temporary folder gets one shop, whose shopfront is switched on. Its 20,000 products are then
 * inserted with one statement, and four kinds of request are compared in turn.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished, test } from 'vitest'
import { newShop } from '../server/accounts/testing'
import { readConfig } from '../server/config'
import { openDatabase } from '../server/database/openDatabase'
import { createServer } from '../server/server'
import { compare } from './compare'

const PRODUCTS = 20_000

test('a page of the online catalogue', { timeout: 300_000 }, async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'tavro-bench-'))
  const config = { ...readConfig({}), dataDir }
  const database = await openDatabase(config)
  const app = await createServer({ config, database, applicationDir: '', sendSms: async () => {} })
  // Registered before the shop is made, so that a failure further down still cleans up. The folder
  // goes last, after the server and the database have been closed.
  onTestFinished(async () => {
    await app.close()
    await database.close()
    await rm(dataDir, { recursive: true, force: true })
  })
  await app.ready()
  const { owner, businessId } = await newShop({ app, database, config, texts: [], listen: async () => '' })
  await owner.call('PATCH', '/api/v1/shopfront-manage/settings', {
    shopfront_enabled: true,
    shopfront_slug: 'big',
  })
  // The values vary with n: product 1234 costs 100 + 334 = 434, has a stock of 14 and belongs to
  // 'Brand 34'.
  await database.query(
    `insert into records (kind, business_id, created_at, updated_at, created_no, change_no, changed_at, data)
     select 'products', $1, now(), now(), n, n, now(), jsonb_build_object(
       'product_name', 'Tea ' || md5(n::text), 'brand', 'Brand ' || n % 50, 'item_code', n::text, 'stock', n % 20,
       'selling_price', 100 + n % 900, 'shopfront_published', true, 'is_active', true, 'tags', '["New"]'::jsonb,
       'product_images', jsonb_build_array('/pos/upload/products/' || n || '.jpg'), 'notes', repeat('note ', 40))
       from generate_series(1, ${PRODUCTS}) n`,
    [businessId],
  )
  // Gives the planner statistics that count the new rows, before anything is timed.
  await database.query('vacuum analyze products')

  const shown = `from products where business_id = $1 and deleted_at is null
    and data->>'shopfront_published' in ('true', 't', '1') and coalesce(data->>'is_active', 'true') not in ('false', 'f', '0')`
  // The id settles equal names, so that the order of the rows is fixed and a page holds the same
  // 60 each time.
  const byName = `lower(data->>'product_name'), id`
  // The query goes to the route; the condition, order and skip say the same in SQL for the bare
  // side.
  const cases: [query: string, condition: string, order: string, skip: number][] = [
    ['skip=0', '', byName, 0],
    ['skip=6000', '', byName, 6000],
    ['search=ab1', `and (data->>'product_name' ilike '%ab1%' or data->>'brand' ilike '%ab1%')`, byName, 0],
    ['sort=price_asc', '', `(data->>'selling_price')::numeric, id`, 0],
  ]
  for (const [query, condition, order, skip] of cases)
    await compare(
      `60 of ${PRODUCTS} products of an online shop, ${query}`,
      {
        async ours() {
          const answer = await app.inject(`/api/v1/shopfront/big/products?${query}`)
          // An error answer may come quickly and would otherwise be timed as a page.
          if (answer.statusCode !== 200) throw new Error(answer.body)
        },
        bare: () =>
          Promise.all([
            database.query(
              `select id, data ${shown} ${condition} order by ${order} limit 60 offset ${skip}`,
              [businessId],
            ),
            database.query(`select count(*) ${shown} ${condition}`, [businessId]),
          ]),
      },
      100,
    )
})
