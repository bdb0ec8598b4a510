import { expect, test } from 'vitest'
import type { Kind } from '../../../common/records/kinds'
import { pushingShop, type Sent } from './testing'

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
  const inBackup = [create, edit('old', minutesAgo(60))]
  const { new_ids } = await push([...inBackup, edit('new', minutesAgo(30))], { device: 'the same till' })

  expect(await push(inBackup, { device })).toMatchObject({ success: true, new_ids, conflicts: [] })
  expect(await stored(entity)).toMatchObject([{ notes: 'new' }])
})
