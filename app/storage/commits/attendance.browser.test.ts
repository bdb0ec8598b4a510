/*
 * Checks when a timecard from the server may replace the device's copy, and when it must leave it
 * alone. Each case stores at most one copy and one outbox entry, applies the same server row and
 * compares the stores. The second test covers duplicate copies and the two errors that must leave
 * everything as it was.
 */
import { beforeEach, expect, test } from 'vitest'
import { withoutOfflineDB } from '../testing'
import { applyAttendanceServerRows } from './attendance'
import { contents, fill, row, shop } from './testing'

const day = { employee_id: 3, work_date: '2026-03-01', updated_at: '2026-03-01T09:59:00.000Z' }
const fromServer = row('timecards', 12, { ...day, minutes: 480 })
const own = (fields: object = {}) => row('timecards', 12, { ...day, minutes: 100, ...fields })
/**
 * The status is an error unless a case sets another: a change that failed still counts as waiting,
 * and just an applied one does not.
 */
const waiting = (fields: object) => ({
  entity: 'timecards',
  status: 'error',
  data: {},
  ...fields,
})

beforeEach(withoutOfflineDB)

test.each<[string, object | null, object | null, 'applied' | 'skipped']>([
  ['a new timecard', null, null, 'applied'],
  ['an older one here', own(), null, 'applied'],
  [
    'edited here before the server was asked',
    own({ _local_updated: true, _local_updated_at: 'v1' }),
    null,
    'applied',
  ],
  ['edited here since', own({ _local_updated: true, _local_updated_at: 'v2' }), null, 'skipped'],
  ['newer here', own({ updated_at: '2026-03-01 10:00:00' }), null, 'skipped'],
  ['of another branch here', own({ branch_id: 5 }), null, 'skipped'],
  ['a waiting change by id', own(), waiting({ action: 'update', entity_id: 12 }), 'skipped'],
  [
    'a waiting create of that day',
    null,
    waiting({ action: 'create', entity_id: null, data: day }),
    'skipped',
  ],
  ['a waiting change of another', own(), waiting({ entity_id: 13, data: day }), 'applied'],
  ['a sent change', own(), waiting({ entity_id: 12, status: 'applied' }), 'applied'],
])('the server’s timecard replaces only what it knows better: %s', async (_, copy, entry, outcome) => {
  await fill({ tables: copy ? [copy] : [], outbox: entry ? [entry] : [] })
  const before = await contents()
  // The device's edit stood at v1 when the server was asked. A copy still at v1 may be replaced,
  // one at v2 was edited meanwhile.
  const versions = new Map([['timecards:12', 'v1']])
  const counts = await applyAttendanceServerRows([fromServer], { ...shop, versions })
  // The computed key overwrites one of the two zeros, so a skipped case expects applied 0 and
  // skipped 1.
  expect(counts).toEqual({ applied: 0, skipped: 0, [outcome]: 1 })
  if (outcome === 'skipped') expect(await contents()).toEqual(before)
  else
    expect((await contents()).tables).toMatchObject([
      { pk: 'timecards:12', minutes: 480, _local_updated: false },
    ])
})

test('copies of one timecard become one, and a foreign row or a switched branch stops everything', async () => {
  await fill({ tables: [{ ...own(), pk: 'timecard:12' }, own()] })
  const before = await contents()
  const foreign = row('timecards', 13, { ...day, branch_id: 5 })
  await expect(applyAttendanceServerRows([fromServer, foreign], shop)).rejects.toThrow('another business')
  let asked = 0
  // True at the first question, before the transaction, and false at the second, inside it after
  // the reads. So the switch falls between reading and writing.
  const isCurrent = () => ++asked < 2
  await expect(applyAttendanceServerRows([fromServer], { ...shop, isCurrent })).rejects.toThrow(
    'scope changed',
  )
  expect(await contents()).toEqual(before)

  await applyAttendanceServerRows([fromServer], shop)
  expect((await contents()).tables.map(row => row.pk)).toEqual(['timecards:12'])
})
