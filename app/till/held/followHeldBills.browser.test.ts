/*
 * Runs `followHeldBills` against a fake server and the device's own storage, and counts the
 * requests while the first download is pretended to last.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { fakeServer } from '../../auth/testing'
import { getHeldBills } from '../../data/heldBills/heldBills'
import { openShop } from '../../data/sales/testing'
import { syncV3Client } from '../../sync/stream/client'
import { followHeldBills } from './followHeldBills'

beforeEach(openShop)

test('a bill that another till holds during the first download of this one is there before its end', async () => {
  // Only intervals are faked: the test moves them by hand, while the polling below still runs in
  // real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const isLoading = vi.spyOn(syncV3Client, 'isInitialInProgress').mockReturnValue(true)
  vi.spyOn(syncV3Client, 'isConnected').mockReturnValue(true)
  const held_bills: object[] = []
  const server = fakeServer()
  server.routes['sync/held_bills'] = () => ({ body: { held_bills } })
  onTestFinished(followHeldBills())
  await expect.poll(() => server.count('sync/held_bills')).toBe(1)

  const cart_data = [{ product_id: 7, quantity: 1 }]
  const updated_at = '2026-03-01T09:30:00.000Z'
  // Held elsewhere after the first request, so only a second one can bring it.
  held_bills.push({ id: 1, business_id: 1, branch_id: 2, status: 'held', cart_data, updated_at })
  vi.advanceTimersByTime(10_000)
  await expect.poll(async () => (await getHeldBills()).map(({ id }) => id)).toEqual([1])

  // Six more intervals pass once loading is over, and none of them may ask again.
  isLoading.mockReturnValue(false)
  vi.advanceTimersByTime(60_000)
  expect(server.count('sync/held_bills')).toBe(2)
})
