/*
 * Runs the report worker against a real browser database, and the report preferences against a
 * faked server answer. The first test moves from no database to a filled one and back to none, so
 * its steps depend on their order.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { authService } from '../../auth/authService'
import { fill, row, shop } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { dbWorker } from './dbWorker'
import { reportPreferences, updateReportPreferences } from './preferences'

test('the worker makes no database, reads the days of the business, and lets the database be deleted', async () => {
  await withoutOfflineDB()
  onTestFinished(dbWorker.terminate)
  await expect(dbWorker.count('tables')).rejects.toThrow('Failed to open DB in worker')
  const sale = (id: number, at: string, more = {}) =>
    row('sales', id, { total_amount: id, created_at: `2024-05-${at}:00:00.000Z`, ...more })
  // Business days run ahead of UTC here: 19:00Z on the 9th belongs to the 10th, and 20:00Z on the
  // 10th to the 11th. Bill 4 is deleted, which leaves bill 1.
  await fill({ tables: [sale(1, '09T19'), sale(2, '10T20'), sale(4, '10T10', { deleted_at: 'then' })] })

  expect(await dbWorker.aggregateSalesReport(shop.branch_id, '2024-05-10', '2024-05-10')).toMatchObject({
    totalSales: 1,
    byDay: { '2024-05-10': 1 },
  })
  // The open upper bound shuts out 4, so the first row backwards is 2.
  expect(
    await dbWorker.getByIndexRange('tables', 'server_id', { upper: 4, upperOpen: true }, 1, 'prev'),
  ).toMatchObject([{ id: 2 }])
  await withoutOfflineDB()
  await expect(dbWorker.count('tables')).rejects.toThrow()
})

test('a preference that the server refuses is taken back', async () => {
  onTestFinished(() => void vi.restoreAllMocks())
  // Without a token the update would return before asking the server.
  vi.spyOn(authService, 'getToken').mockResolvedValue('token')
  vi.spyOn(window, 'fetch').mockResolvedValue(Response.json({ detail: 'Not now.' }, { status: 422 }))
  // Not awaited yet, because the next line checks that the change shows before the answer comes.
  const saving = updateReportPreferences({ tableView: true })
  expect(reportPreferences.read().tableView).toBe(true)
  await expect(saving).rejects.toThrow('Not now.')
  expect(reportPreferences.read().tableView).toBe(false)
})
