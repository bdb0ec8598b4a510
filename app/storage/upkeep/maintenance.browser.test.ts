/*
 * Checks which rows the upkeep of the offline database deletes and which it must leave. Each test
 * fills a new database with rows that differ in one respect, such as status, origin or age, and
 * compares the number of deletions with what remains.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { bulkUpsert } from '../database/bulk'
import { writeTogether } from '../database/writeTogether'
import { getAll } from '../reads/queries'
import { withoutOfflineDB } from '../testing'
import { runOfflineDBMaintenance } from './maintenance'
import { pruneOldMovements } from './oldMovements'

test('maintenance runs once, removes old finished entries and warns before storage is full', async () => {
  await withoutOfflineDB()
  const warn = vi.spyOn(console, 'warn')
  // 85 of 100 gives the 85.0% that the warning must name.
  vi.spyOn(navigator.storage, 'estimate').mockResolvedValue({ usage: 85, quota: 100 })
  // Both entries are equally old, so only the status can decide: the pending one must stay
  // whatever its age.
  await writeTogether(['outbox'], tx => {
    tx.put('outbox', { id: 1, status: 'synced', created_at: '2020-01-01T00:00:00.000Z' })
    tx.put('outbox', { id: 2, status: 'pending', created_at: '2020-01-01T00:00:00.000Z' })
  })
  const _relayed_at = '2020-01-01T00:00:00.000Z'
  // Only the first row is both local and relayed long ago. The second lacks the relay date, and
  // the third has a key with a server number, so one relay is pruned.
  await bulkUpsert('tables', [
    { pk: 'customers:local:heard', table: 'customers', _relayed_at },
    { pk: 'customers:local:own', table: 'customers' },
    { pk: 'customers:4', table: 'customers', _relayed_at },
  ])
  expect(await runOfflineDBMaintenance()).toMatchObject({
    prunedOutbox: 1,
    prunedRelays: 1,
    prunedLogs: 0,
    quota: { usage: 85 },
  })
  expect(await getAll('outbox')).toMatchObject([{ id: 2 }])
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('using 85.0% of quota'))
  expect(await runOfflineDBMaintenance()).toEqual({ skipped: true })
})

test('what bills took from the stock goes after some months, other goods that left stay', async () => {
  await withoutOfflineDB()
  // The rows have fixed dates, so today is fixed too. Only Date is faked; real timers go on
  // running for the database.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2027-06-01') })
  onTestFinished(() => void vi.useRealTimers())
  const moved = (id: number, day: string, fields: object) => ({
    pk: `stock_movement:${id}`,
    table: 'stock_movements',
    movement_type: 'out',
    created_at: `${day}T10:00:00.000Z`,
    updated_at: `${day}T10:00:00.000Z`,
    ...fields,
  })
  const ofBill = { movement_id: 'SALE-7-1' }
  const sold = Array.from({ length: 600 }, (_, i) => moved(i + 10, '2026-09-02', ofBill))
  await bulkUpsert('stock_movements', [
    moved(1, '2026-09-01', { stock_remove_category: 'Damaged' }),
    moved(2, '2026-09-03', { movement_type: 'in' }),
    moved(3, '2027-05-01', ofBill),
    ...sold,
  ])
  // The 600 sold rows are about nine months old. Rows 1 and 2 are as old but belong to no bill,
  // and row 3 belongs to one but is a month old.
  expect(await pruneOldMovements()).toBe(600)
  expect((await getAll('stock_movements')).map(row => row.pk)).toEqual([
    'stock_movement:1',
    'stock_movement:2',
    'stock_movement:3',
  ])

  // Three months later row 3 is four months old and goes as well, while the rows without a bill
  // still stay.
  vi.setSystemTime(Date.parse('2027-09-01'))
  expect(await pruneOldMovements()).toBe(1)
})
