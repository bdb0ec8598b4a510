/*
 * Takes outbox entries through their life in IndexedDB: queued, listed, moved between statuses,
 * retried, pruned and previewed. Before each test withoutOfflineDB runs, the scope is set to
 * business 1, branch 2 and user 6, and a new listener collects outboxChange events in a shared
 * array. Tests change entries through the outbox functions and mostly read them back with
 * listOutbox, so both the stored state and the announcements are checked.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { onAppEvent } from '../../foundation/events'
import { setScopeSource } from '../database/scope'
import { writeTogether } from '../database/writeTogether'
import { withoutOfflineDB } from '../testing'
import {
  findOutboxByEntityActionLocal,
  getOutboxCounts,
  listOutbox,
  pruneAppliedOutbox,
  resetOutboxForRetry,
  updateOutboxStatus,
} from './outbox'
import { getOutboxHeartbeatPreview } from './outboxPreview'
import type { OutboxChange } from './queueChange'
import { addOutboxChange } from './testing'

const create = (entity: string, data: object = {}, local_id = 'x'): OutboxChange => ({
  entity,
  action: 'create',
  local_id,
  data: { ...data },
})

let announced: object[] = []
/**
 * Does nothing until the first subscription, so that there is always something to call after a
 * test.
 */
let stop = () => {}

beforeEach(async () => {
  await withoutOfflineDB()
  setScopeSource(() => ({ business_id: 1, branch_id: 2, user_id: 6 }))
  announced = []
  stop = onAppEvent('outboxChange', detail => announced.push(detail))
})
afterEach(() => stop())

// In the second row business 9 differs from the scope's business 1, so branch 2 is not filled in,
// though the author still is. For users the payload stays as given.
test.each([
  ['what it lacks', 'expenses', {}, { business_id: 1, branch_id: 2, created_by: 6 }],
  ['never a branch of another business', 'expenses', { business_id: 9 }, { business_id: 9, created_by: 6 }],
  ['nothing for people', 'users', { full_name: 'Ann' }, { full_name: 'Ann' }],
])('a change gets its shop and author: %s', async (_, entity, data, stamped) => {
  const id = await addOutboxChange(create(entity, data))
  const [entry] = await listOutbox()
  // The times depend on the clock, so they are taken out here and compared with the entry's own
  // created_at below.
  const { created_at, updated_at, ...rest } = entry?.data ?? {}
  expect(rest).toEqual(stamped)
  expect([entry?.id, created_at, updated_at]).toEqual([id, entry?.created_at, entry?.created_at])
  expect(announced).toEqual([{ count: 1 }])
})

test('a signed-out device loses no change', async () => {
  setScopeSource(() => Promise.reject(new Error('no session')))
  await addOutboxChange(create('expenses', { amount: 5 }))
  expect(await listOutbox()).toMatchObject([{ data: { amount: 5 } }])
})

test('changes are listed in the order in which they were made, also when the clock was set back', async () => {
  await addOutboxChange(create('customers', {}, 'parent'))
  await addOutboxChange(create('sales', {}, 'child'))
  const [, child] = await listOutbox()
  // Keeps its number but now claims to be older than its parent. Sorting by time would list the
  // child first; the status index goes by number.
  const earlier = { ...child, created_at: '2020-01-01T00:00:00.000Z' }
  await writeTogether(['outbox'], tx => tx.put('outbox', earlier))
  expect((await listOutbox()).map(entry => entry.local_id)).toEqual(['parent', 'child'])
  // Nothing is queued under sale, so the single hit comes from sales.
  expect(await findOutboxByEntityActionLocal(['sale', 'sales'], 'create', 'child')).toHaveLength(1)
})

test('an outbox that cannot be read is never taken for an empty one by whoever decides', async () => {
  await addOutboxChange(create('sales'))
  const reading = vi.spyOn(IDBIndex.prototype, 'getAll').mockImplementation(() => {
    throw new Error('The disk is gone')
  })
  // Restores getAll even when an expectation fails; otherwise later tests could not read the
  // outbox.
  onTestFinished(() => reading.mockRestore())
  expect(await listOutbox('pending')).toEqual([])
  await expect(listOutbox('pending', { strict: true })).rejects.toThrow('The disk is gone')
})

test('only failed changes are put back for another try, and only then is the push told', async () => {
  const waiting = await addOutboxChange(create('sales'))
  const failed = await addOutboxChange(create('pos_v3_printers', { name: ' Bar\u0007 ' }))
  // No entry has the number 999. It is skipped, and the count below stays at one error.
  await updateOutboxStatus([failed, 999], 'error', { reason: 'no', error: 'no', push_unack_count: 5 })
  expect(await getOutboxCounts()).toEqual({ pending: 1, error: 1 })
  announced = []

  // A pending entry is left as it is, so nothing is reset and no event goes out.
  expect(await resetOutboxForRetry([waiting])).toEqual({ reset: 0 })
  expect(await resetOutboxForRetry([waiting, failed])).toEqual({ reset: 1 })
  expect(announced).toEqual([{ count: 1, retry: true }])
  // Both are pending again, and the retried one has kept its higher number, so it comes second.
  const entry = (await listOutbox())[1]
  expect(entry).toMatchObject({ error: 'no', push_unack_count: 5, data: { name: 'Bar' } })
  expect(entry).not.toHaveProperty('reason')
})

test('sent changes are kept while they are young or among the newest', async () => {
  const ids = await Promise.all([1, 2, 3, 4].map(() => addOutboxChange(create('sales'))))
  const old = '2020-01-01T00:00:00.000Z'
  await updateOutboxStatus(ids, 'applied')
  // The given updated_at wins over the current time, which makes three of the four old.
  await updateOutboxStatus(ids.slice(0, 3), 'applied', { updated_at: old })
  // The two newest are the fourth and one of the old three. The other two are past seven days and
  // go.
  expect(await pruneAppliedOutbox({ keepLast: 2 })).toEqual({ deleted: 2 })
  expect(await listOutbox('applied')).toHaveLength(2)
})

test('the preview shows failures first, says each reason once, and never a password', async () => {
  await addOutboxChange({ ...create('customers'), action: 'update', entity_id: 4 })
  await addOutboxChange(create('sales', { sale_number: 'A1' }))
  const failed = await addOutboxChange(
    create('users', { username: 'ann', password: 'hunter2', pos_cashier_pin: '1234' }),
  )
  const error = 'Name is taken'
  // The reason contains the error, so only the error is shown, followed by the status.
  await updateOutboxStatus([failed], 'error', { error, reason: `${error} (attempt 1/5)`, error_status: 200 })

  const preview = await getOutboxHeartbeatPreview(3)
  expect(preview.map(row => [row.label, row.msg])).toEqual([
    ['NO SERVER ID · users · create (#x)', 'Name is taken · HTTP 200'],
    [
      'NO SERVER ID · sales · create (#x) · Bill A1',
      'No server_id yet — waiting for a successful push response',
    ],
    ['customers · update (#4)', ''],
  ])
  expect(preview[0]?.detail_json).toContain('ann')
  expect(preview[0]?.detail_json).not.toMatch(/hunter2|1234/)
  expect(await getOutboxHeartbeatPreview(1)).toHaveLength(1)
})
