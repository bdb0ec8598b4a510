/*
 * Checks the console's pure helpers by plain values, without drawing a component: health tone,
 * outbox grouping, time display, saved table views and ages. The cases sit on the edges of each
 * rule, so they also tell where its limits lie.
 */
import { expect, test } from 'vitest'
import type { SystemMetrics } from '../../../common/console/health'
import { type OutboxDeviceSnapshot, toPreviewItem } from '../../../common/console/people'
import { formatDbTimeValue, orderColumns } from './database/cells'
import { cleanView } from './database/viewState'
import { formatAgo } from './format'
import { overallHealthTone } from './health/healthRules'
import { branchesWith, labelOf, splitOutboxPreview, statusOf } from './queues/queues'

const cpu = (percent: number) => ({ cpu: { percent, cores_logical: 1 } })

// The CPU cases pin the lower edge of the warning: 74.9 is good and 75 warns, while 130 is bad. A
// replica that is still catching up with a lag of one second stays good, but a replication error
// is bad.
test.each<[SystemMetrics, string]>([
  [cpu(74.9), 'good'],
  [cpu(75), 'warn'],
  [cpu(130), 'bad'],
  [{ redis: undefined }, 'bad'],
  [{ redis: { connected: false, in_use: true } }, 'bad'],
  [{ database: { connected: false } }, 'bad'],
  [{ replication: { error: 'no right' } }, 'bad'],
  [
    {
      replication: {
        replicas: [{ client_addr: null, state: 'catchup', replay_lag_sec: 1, sync_state: null }],
      },
    },
    'good',
  ],
])('a server without Redis and with %j is %s', (metrics, tone) => {
  // The case is spread last and replaces whole keys, so { redis: undefined } removes the default
  // entry. That default is disconnected yet not in use, which alone does not spoil the tone.
  expect(
    overallHealthTone({
      redis: { connected: false, in_use: false },
      database: { connected: true },
      ...metrics,
    }),
  ).toBe(tone)
})

test('a branch stands among the live and the absent with the sums of each, and a change once', () => {
  const device = (is_online: boolean, outbox_pending: number): OutboxDeviceSnapshot => ({
    ...{
      user_id: 1,
      session_id: '1',
      full_name: null,
      username: 'asha',
      device: 'Windows',
      last_seen_at: '',
    },
    ...{ is_online, from_snapshot: !is_online, outbox_pending, outbox_error: 0, outbox_preview: [] },
  })
  const rows = [
    {
      branch_id: 1,
      branch_name: 'Kandy',
      pending_rows: 5,
      error_rows: 0,
      devices: [device(true, 2), device(false, 3)],
    },
  ]
  // The row's total of 5 is not copied to both sides: the online device gives 2 to the live branch
  // and the offline one 3 to the absent branch.
  expect([true, false].map(isLive => branchesWith(rows, isLive)[0]?.pending_rows)).toEqual([2, 3])

  const waiting = { label: 'NO SERVER ID · sale · create', entity: { odd: true } }
  // Two equal changes without an id count once. The number 1 and the text '1' are the same id, and
  // the entry with the ERROR state decides that this change is listed as failed.
  const { Pending, Failed } = splitOutboxPreview(
    [waiting, waiting, { outbox_id: 1, st: 'ERROR' }, { outbox_id: '1' }].map(toPreviewItem),
  )
  expect(Pending.map(row => [statusOf(row), labelOf(row)])).toEqual([['NO SERVER ID', 'sale · create']])
  expect(Failed.map(statusOf)).toEqual(['FAILED'])
})

// A time without a zone is read as UTC and shown at +05:30, so 10:00 becomes 03:30 PM. A value
// that is no real moment, or a column of another type, gives empty text.
test.each([
  ['timestamp without time zone', '2024-05-01 10:00:00', '01.05.2024 · 03:30:00 PM'],
  ['timestamp with time zone', '2024-05-01T10:00:00.123456+05:30', '01.05.2024 · 10:00:00 AM'],
  ['timestamp with time zone', 'infinity', ''],
  ['date', '2024-05-01', '01.05.2024'],
  ['text', '2024-05-01', ''],
])('a %s of %s reads "%s"', (type, value, shown) => expect(formatDbTimeValue(type, value)).toBe(shown))

test('what an earlier visit has saved is made sound', () => {
  expect(cleanView({ pageSize: 250, zoom: 0.75, skip: -3, orderDir: 'up' })).toMatchObject({
    pageSize: 200,
    zoom: 0.8,
    skip: 0,
    orderDir: 'desc',
  })
  // Zoom is held between 0.8 and 1.6, and a value that is no number falls back to 1.
  expect([2, 'big'].map(zoom => cleanView({ zoom }).zoom)).toEqual([1.6, 1])
  const columns = ['id', 'name', 'updated_at'].map(name => ({
    name,
    type: 'text',
    nullable: true,
    writable: true,
  }))
  // The unknown name and the number are ignored. Columns the saved order leaves out follow it,
  // with updated_at ahead of id although the table lists id first.
  expect(orderColumns(columns, ['gone', 'name', 7]).map(column => column.name)).toEqual([
    'name',
    'updated_at',
    'id',
  ])
})

test('ages are told in their largest whole unit', () => {
  // The second argument stands in for the present, in milliseconds. Parts of a unit are cut off,
  // so 86,399 seconds is still 23 hours, and a moment in the future reads as 0 seconds.
  expect([-5, 59, 60, 86_399, 86_400].map(seconds => formatAgo(0, seconds * 1000))).toEqual([
    '0s ago',
    '59s ago',
    '1m ago',
    '23h ago',
    '1d ago',
  ])
  expect([null, 'soon'].map(time => formatAgo(time))).toEqual(['', ''])
})
