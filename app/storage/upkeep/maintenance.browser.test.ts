import { expect, test, vi } from 'vitest'
import { writeTogether } from '../database/writeTogether'
import { getAll } from '../reads/queries'
import { withoutOfflineDB } from '../testing'
import { runOfflineDBMaintenance } from './maintenance'

test('maintenance runs once, removes old finished entries and warns before storage is full', async () => {
  await withoutOfflineDB()
  const warn = vi.spyOn(console, 'warn')
  vi.spyOn(navigator.storage, 'estimate').mockResolvedValue({ usage: 85, quota: 100 })
  await writeTogether(['outbox'], tx => {
    tx.put('outbox', { id: 1, status: 'synced', created_at: '2020-01-01T00:00:00.000Z' })
    tx.put('outbox', { id: 2, status: 'pending', created_at: '2020-01-01T00:00:00.000Z' })
  })
  expect(await runOfflineDBMaintenance()).toMatchObject({
    prunedOutbox: 1,
    prunedLogs: 0,
    quota: { usage: 85 },
  })
  expect(await getAll('outbox')).toMatchObject([{ id: 2 }])
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('using 85.0% of quota'))
  expect(await runOfflineDBMaintenance()).toEqual({ skipped: true })
})
