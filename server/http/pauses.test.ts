/*
 * Checks that pauses lets other callbacks run during a long loop, with a clock that moves one
 * millisecond at each look.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { pauses } from './pauses'

test('others are heard before a long list has ended', async () => {
  let now = 0
  // The clock starts at 1, so the tenth pause sees 10 ms gone and gives way, with `looked` at 9.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 1))
  onTestFinished(() => clock.mockRestore())
  let looked = 0
  const heardAfter = new Promise(resolve => setImmediate(() => resolve(looked)))
  const pause = pauses()
  for (; looked < 1000; looked++) await pause()
  expect(await heardAfter).toBeLessThan(20)
})
