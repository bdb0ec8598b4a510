/*
 * Drives the repair queue with fake timers through two failed requests and on until it is empty.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { queueIncompleteProductRepair, repairIncompleteProducts, setProductRepair } from './productRepairs'

afterEach(() => vi.useRealTimers())

test('incomplete products are fetched whole in portions, at growing intervals while the server is away', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const repair = vi.fn(async (_ids: readonly number[]) => {})
  for (const reason of ['away', 'signed out']) repair.mockRejectedValueOnce(new Error(reason))
  setProductRepair(repair)

  const whole = { id: 2, product_name: 'Tea', item_code: 'P2', selling_price: 1, average_cost: 1, stock: 0 }
  repairIncompleteProducts([{ id: 1, product_name: 'Soap' }, whole])
  queueIncompleteProductRepair(Array.from({ length: 600 }, (_, index) => index + 1))
  // The first request fails after 350 ms, which doubles the wait to 700. The second fails too, so
  // the third is due 1400 ms later and the next 700 ms must bring none.
  await vi.advanceTimersByTimeAsync(350 + 700)
  expect(repair).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(700)
  expect(repair).toHaveBeenCalledTimes(2)
  await vi.runAllTimersAsync()
  // Of the ids 1 to 600 the queue holds 500, which go out in five portions.
  expect(repair.mock.calls.slice(2).map(([ids]) => [ids[0], ids.length])).toEqual([
    [1, 100],
    [101, 100],
    [201, 100],
    [301, 100],
    [401, 100],
  ])
})
