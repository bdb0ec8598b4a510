import { createHook } from 'node:async_hooks'
import type { Socket } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { turnsOfEach } from './turns'

/** What one has of the thread in the long run, while it is busy. */
const SHARE = 0.25
/** A till that comes back after a week has thousands of bills to send. */
const FREE_MS = 10_000
/** Nobody waits longer for what he has had than this takes to be forgiven. */
const MOST_MS = 30_000
const BUSY = 0.7
const LOOK_EVERY_MS = 1000
/** Measuring costs each sale a twentieth. */
const WATCH_MS = 60_000
/** For what has gone on to begin, and to be counted. */
const PAUSE_MS = 5

const spent = new Map<string, { ms: number; at: number }>()
const takeTurn = turnsOfEach(1)
let watchedUntil = 0
let free = FREE_MS

function spentBy(who: string, now: number): number {
  const { ms, at } = spent.get(who) ?? { ms: 0, at: now }
  return Math.max(0, ms - (now - at) * SHARE)
}

/** Counts what he had of the thread since `begun`. */
export function noteWork(who: string, begun: number): void {
  if (watchedUntil === 0 || !who) return
  const now = performance.now()
  spent.set(who, { ms: Math.min(MOST_MS, spentBy(who, now) + now - begun), at: now })
}

const hasTooMuch = (who: string) => watchedUntil > 0 && spentBy(who, performance.now()) > free

/**
 * One thread does everybody's work, and nobody else is heard meanwhile. Whoever has found something that costs much goes on
 * with it only now and then. To be awaited before work begins, while nothing is held for which others wait.
 */
export async function awaitShare(who: string, sender?: Socket): Promise<void> {
  if (!hasTooMuch(who)) return
  const wait = async () => {
    do await sleep(PAUSE_MS)
    while (hasTooMuch(who))
  }
  await takeTurn(who, wait, sender)
}

/** Measures for whom the thread works whenever it has had no rest of late. Gives the function that ends it. */
export function shareThread(
  presentWorker: () => string,
  { freeMs = FREE_MS, lookEveryMs = LOOK_EVERY_MS } = {},
): () => void {
  free = freeMs
  let begun = 0
  const hook = createHook({
    before() {
      begun = performance.now()
    },
    after() {
      noteWork(presentWorker(), begun)
    },
  })
  const end = () => {
    hook.disable()
    watchedUntil = 0
    spent.clear()
  }
  let last = performance.eventLoopUtilization()
  const timer = setInterval(() => {
    const { utilization } = performance.eventLoopUtilization(last)
    last = performance.eventLoopUtilization()
    const now = performance.now()
    if (utilization > BUSY) {
      begun = now
      watchedUntil = now + WATCH_MS
      hook.enable()
    } else if (now > watchedUntil) end()
  }, lookEveryMs).unref()
  return () => {
    clearInterval(timer)
    end()
  }
}
