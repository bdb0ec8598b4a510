/*
 * Checks when opening an old bill asks the server and when the till goes by what it has. The same
 * bill goes through fetchComing three times while the download state and the connection change,
 * and the count of requests to the records route shows which calls went out.
 */
import { expect, test, vi } from 'vitest'
import { authService } from '../../auth/authService'
import { fakeServer, newToken, person } from '../../auth/testing'
import { contents, shop } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { syncV3Client } from '../stream/client'
import { markInitialDone, writeSnapWm } from '../stream/streamState'
import { fetchComing } from './comingBill'

test('while the bills of years are on their way, one that is opened comes at once with what came back of it', async () => {
  await withoutOfflineDB()
  const user = person({ id: 6, ...shop })
  await authService.signIn({ token: newToken(), user })
  const server = fakeServer()
  const since = '2026-03-01T09:30:00.000'
  const data = { id: 9, ...shop, sale_item_id: 4, quantity: 1, updated_at: `${since}Z` }
  const rows = [{ entity: 'refund_items', entity_id: 9, action: 'update', data }]
  server.routes['sync/records'] = () => ({ body: { rows } })
  vi.spyOn(syncV3Client, 'isActive').mockReturnValue(true)
  const isConnected = vi.spyOn(syncV3Client, 'isConnected').mockReturnValue(true)
  const bill = { id: 3, ...shop }
  // Bills are complete only from stage 3, so at stage 2 with an active stream they still count as
  // coming, and the till asks although it is connected.
  await writeSnapWm(user, { epoch: 9, stage: 2 })
  await fetchComing(bill)
  expect((await contents()).tables).toMatchObject([{ sale_item_id: 4 }])

  await markInitialDone(user, 9, { since, cursor_id: 0 })
  await fetchComing(bill)
  expect(server.count('sync/records')).toBe(1)
  // Nor has the till heard of the others while it is connected to none.
  isConnected.mockReturnValue(false)
  await fetchComing(bill)
  expect(server.count('sync/records')).toBe(2)
})
