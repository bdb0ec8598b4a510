/*
 * Tests the clearing of leftovers after a new download: first the ratio that permits it, then one
 * run over a single leftover among rows that must stay.
 */
import { beforeEach, expect, test } from 'vitest'
import { writeTogether } from '../../storage/database/writeTogether'
import { getAll } from '../../storage/reads/queries'
import { withoutOfflineDB } from '../../storage/testing'
import { isSafeEpochSweep, sweepStaleEpoch } from './sweep'

const user = { id: 6, business_id: 1, branch_id: 2 }
const snapshot = { epoch: 9, cut: '2026-03-01T10:00:00.000' }

beforeEach(withoutOfflineDB)

test('a snapshot that came in half clears nothing', () => {
  // 39 passes for being below 40, whatever the fresh count; from there on 8 × 10 = 80 is the last
  // count allowed.
  const counts = [
    [10, 39],
    [10, 80],
    [10, 81],
  ] as const
  expect(counts.map(([fresh, stale]) => isSafeEpochSweep(fresh, stale))).toEqual([true, true, false])
})

test('what the server has deleted since the last download goes, and nothing else', async () => {
  const row = (name: string, fields: object) => ({
    pk: `customers:${name}`,
    table: 'customers',
    business_id: 1,
    updated_at: '2026-02-01T10:00:00.000Z',
    snapshot_epoch: 8,
    ...fields,
  })
  await writeTogether(['tables'], tx => {
    // Epoch 8 is below 9 and the last change lies before the cut, so this row is stale.
    tx.put('tables', row('deleted', {}))
    // Also the one fresh row that lets the sweep go ahead: with a fresh count of 0 it returns
    // before deleting.
    tx.put('tables', row('in the snapshot', { snapshot_epoch: 9 }))
    tx.put('tables', row('changed since', { updated_at: '2026-03-01T10:00:01.000Z' }))
    tx.put('tables', row('of another business', { business_id: 5 }))
    tx.put('tables', row('made here', { snapshot_epoch: undefined }))
    tx.put('tables', row('of an unfinished table', { pk: 'sales:of an unfinished table', table: 'sales' }))
  })
  await sweepStaleEpoch(['customers'], snapshot, user)
  expect((await getAll('tables')).map(({ pk }) => pk.split(':')[1])).toEqual([
    'changed since',
    'in the snapshot',
    'made here',
    'of another business',
    'of an unfinished table',
  ])
})
