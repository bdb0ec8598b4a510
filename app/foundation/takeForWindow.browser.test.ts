/*
 * Checks that a lock released within the waiting time is still obtained when the page is blocked
 * past its end.
 */
import { expect, test } from 'vitest'
import { takeForWindow } from './takeForWindow'

const isBusyFor = (ms: number) => {
  const until = performance.now() + ms
  while (performance.now() < until);
}

test('what a closing window gives up reaches a page that is too busy to hear of it in time', async () => {
  for (const atMs of [700, 800, 900, 990]) {
    const name = `busy:${atMs}`
    const release = await takeForWindow(name)
    const taking = takeForWindow(name)
    setTimeout(() => release?.(), atMs)
    // Released at 700 ms, the page is blocked until about 1301, beyond the 1000 ms limit.
    setTimeout(isBusyFor, atMs + 1, 600)
    expect(await taking).not.toBeNull()
  }
})
