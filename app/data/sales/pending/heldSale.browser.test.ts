/*
 * Follows one bill whose product has no server id, and a paid edit of it, from remembering to the
 * outbox. The bill and edit are stored first, flushed while the product is still unnumbered, and
 * flushed again once the product has id 9. Both waiting records share the database that the checks
 * read through `contents`.
 */
import { expect, test } from 'vitest'
import { contents, fill, row, shop } from '../../../storage/commits/testing'
import { deleteByPk } from '../../../storage/queries'
import { makePk } from '../../../storage/schema'
import { openShop } from '../testing'
import { flushPendingSales } from './flush'
import { listPendingSales, type PendingSale, rememberPendingSale } from './records'

test('the edit of a sale that waits for its product is written once, and follows the sale', async () => {
  await openShop()
  const tea = { ...row('product', 9, { local_id: 'tea', product_name: 'Tea', stock: 4 }) }
  const ownKey = makePk('product', null, 'tea')
  await fill({ products: [{ ...tea, pk: ownKey, id: null, server_id: null }] })
  const pay = (commit_id: string, time: string, bill: Partial<PendingSale>, item: object) => {
    const items = [{ quantity: 1, unit_price: 100, ...item }]
    const saleData = { _scope: { id: 6, ...shop }, _commit_id: commit_id, _local_id: 'bill', items }
    return rememberPendingSale({ commit_id, kind: 'create', savedAt: time, saleData, ...bill })
  }
  const unresolved = { product_id: null, source_product_id: 'tea', _local_product_unresolved: true }
  await pay('bill', '2026-03-01T09:30:00.000Z', {}, unresolved)
  await pay('edit', '2026-03-01T09:31:00.000Z', { kind: 'update', sale_id: 'bill' }, { product_id: 7 })

  // Were a later pass to write the lines again, the count of `sale_items` below would exceed two.
  for (let flush = 0; flush < 3; flush++) await flushPendingSales()
  const waiting = await contents()
  expect(waiting.tables.filter(({ table }) => table === 'sale_items')).toHaveLength(2)
  expect(waiting.outbox).toEqual([])

  // The numbered row has another key, so the row under the local key has to go, or the tea would
  // stand there twice.
  await deleteByPk('products', ownKey)
  await fill({ products: [tea] })
  await flushPendingSales()
  await flushPendingSales()
  expect((await contents()).outbox.map(({ action, data }) => ({ action, data }))).toMatchObject([
    { action: 'create', data: { items: [{ product_id: 9 }] } },
    { action: 'update', data: { items: [{ product_id: 7 }] } },
  ])
  expect(await listPendingSales()).toEqual([])
})
