/*
 * Sends changes again that the server already has, from the same till or another one, and checks
 * that the answer carries the ids of the first time and that no record goes back or doubles. Each
 * test pushes once, keeps `new_ids`, pushes the repeat and then reads what is stored.
 */
import { expect, test } from 'vitest'
import type { Kind } from '../../../common/records/kinds'
import { pushingShop, type Sent, sale } from './testing'

const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()

// A backup holds changes that were sent after it was made.
test.each<[Kind, string, object]>([
  ['suppliers', 'the same till', { supplier_name: 'Perera' }],
  ['suppliers', 'a spare till', { supplier_name: 'Perera' }],
  ['cash_registers', 'the same till', { status: 'open', opening_balance: 1000 }],
  ['cash_registers', 'a spare till', { status: 'open', opening_balance: 1000 }],
])('%s: a backup that is restored on %s undoes nothing', async (entity, device, data) => {
  const { push, stored } = await pushingShop()
  const create: Sent = { entity, action: 'create', local_id: 'one', data: { ...data } }
  const edit = (notes: string, client_timestamp: string): Sent => ({
    ...create,
    action: 'update',
    client_timestamp,
    data: { notes },
  })
  // The edit in the backup is 60 minutes old, the one that the backup lacks 30. 'old' thus arrives
  // last, and must still not replace 'new'.
  const inBackup = [create, edit('old', minutesAgo(60))]
  const { new_ids } = await push([...inBackup, edit('new', minutesAgo(30))], { device: 'the same till' })

  expect(await push(inBackup, { device })).toMatchObject({ success: true, new_ids, conflicts: [] })
  expect(await stored(entity)).toMatchObject([{ notes: 'new' }])
})

test('what a till gives back to a server that still has it becomes no second record', async () => {
  const { push, stored, addProduct } = await pushingShop()
  const soap = await addProduct()
  const bill = sale(soap, 2)
  const { new_ids } = await push([bill])
  const id = new_ids[String(bill.local_id)]
  // The id inside `local_id` leads back to the stored bill. This copy has 1 piece instead of 2, so
  // a total of 300 proves that the first bill was kept.
  const again = { ...sale(soap, 1), local_id: `recover_sales_${id}` }
  expect(await push([again])).toMatchObject({ success: true, new_ids: { [again.local_id]: id } })
  expect(await stored('sales')).toMatchObject([{ id, total_amount: 300 }])
})
