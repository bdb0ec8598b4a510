/*
 * Reads the lines of one bill twice within one `writeRecords` call, with a change to one line
 * between, and compares both results.
 */
import { expect, test } from 'vitest'
import type { ShopRecord } from '../../../common/records/kinds'
import { pushingShop } from '../../sync/push/testing'
import { writeRecords } from '../write'
import { linesOfSale } from './returns'

test('what comes back of a bill reads its lines once, and then only what their transaction has changed', async () => {
  const { server, place } = await pushingShop()
  await writeRecords(server.database, place.business_id, async records => {
    // No bill 7 needs to exist, as `linesOfSale` goes by business and `sale_id` alone.
    const line = { kind: 'sale_items' as const, ...place, sale_id: 7 }
    const [kept, edited] = await records.createAll([line, line])
    const read = () => linesOfSale(records, place.business_id, 7)
    const [first] = await read()
    await records.updateAll('sale_items', [{ record: edited as ShopRecord, changes: { quantity: 2 } }])
    const again = await read()
    expect(again).toMatchObject([{ id: kept?.id }, { id: edited?.id, quantity: 2 }])
    // `toBe` asks for the same object, so an equal copy built by a second full read fails.
    expect(again[0]).toBe(first)
  })
})
