/*
 * Checks that repeated readings of a drawer's expenses within one write follow its changes and its
 * undoing, without fetching again what is known.
 */
import { expect, test } from 'vitest'
import type { ShopRecord } from '../../../common/records/kinds'
import { pushingShop } from '../../sync/push/testing'
import { writeRecords } from '../write'
import { readTakings } from './closeFigures'

test('late changes read the drawer once, and then only what their transaction has changed or undone', async () => {
  const { server, place } = await pushingShop()
  await writeRecords(server.database, place.business_id, async records => {
    const opened_at = records.time.toISOString()
    const [drawer] = await records.createAll([
      { kind: 'cash_registers', ...place, register_number: 'REG-1', opened_at },
    ])
    const read = () => readTakings(records, 'expenses', drawer as ShopRecord)
    const pay = (amount: number) =>
      records.createAll([{ kind: 'expenses', ...place, cash_register_id: 'REG-1', amount }])
    await pay(1)
    const [first] = await read()
    records.send('savepoint late')
    // Made as 2 and changed to 3 after the savepoint, so undoing must take back both steps.
    await records.updateAll('expenses', [{ record: (await pay(2))[0] as ShopRecord, changes: { amount: 3 } }])
    const both = await read()
    expect(both.map(({ amount }) => amount)).toEqual([1, 3])
    // The very same object, not an equal one, shows that the first expense was not read anew.
    expect(both[0]).toBe(first)
    await records.undo('late')
    expect(await read()).toEqual([first])
  })
})
