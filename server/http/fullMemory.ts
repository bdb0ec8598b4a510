import { getHeapStatistics, setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

/** Beyond it the memory is cleared up all the time, and soon the server would end. */
const FULL = 0.8
const LOOK_EVERY_MS = 250
/** What has ended lets go of its memory by then. */
const REST_MS = 2000
/** Of what was read some time ago less and less is still here. */
const LEFT_AFTER_A_LOOK = 0.95

const read = new Map<string, number>()
const open = new Map<string, Set<() => void>>()

/** Counts the bytes that were read from the database for somebody. */
export function noteRead(who: string, bytes: number): void {
  if (who) read.set(who, (read.get(who) ?? 0) + bytes)
}

/** Names what keeps memory for somebody as long as it goes on. Gives the function that says it has ended. */
export function mayEnd(who: string, end: () => void): () => void {
  const his = open.get(who) ?? new Set()
  open.set(who, his.add(end))
  return () => {
    his.delete(end)
    if (his.size === 0) open.delete(who)
  }
}

setFlagsFromString('--expose-gc')
const clearUp: () => void = runInNewContext('gc')

function isFull(): boolean {
  const isUsed = () => {
    const { used_heap_size, heap_size_limit } = getHeapStatistics()
    return used_heap_size > FULL * heap_size_limit
  }
  if (!isUsed()) return false
  // Some of it may only wait to be cleared up.
  clearUp()
  return isUsed()
}

/**
 * The last resort: before the server ends for want of memory, and all shops with it, whoever has read the most of late
 * loses his connections and what is under way for him. His devices come back by themselves.
 */
export function guardMemory(isShort = isFull, lookEveryMs = LOOK_EVERY_MS): () => void {
  let restsUntil = 0
  const timer = setInterval(() => {
    const now = performance.now()
    if (now > restsUntil && isShort()) {
      restsUntil = now + REST_MS
      const [[who] = []] = [...read]
        .filter(([one]) => open.has(one))
        .sort(([, one], [, other]) => other - one)
      if (who !== undefined) {
        read.delete(who)
        console.warn(`The memory was full, and what was under way for ${who} has ended.`)
        for (const end of open.get(who) ?? []) end()
      }
    }
    for (const [who, bytes] of read)
      if (bytes < 1) read.delete(who)
      else read.set(who, bytes * LEFT_AFTER_A_LOOK)
  }, lookEveryMs).unref()
  return () => clearInterval(timer)
}
