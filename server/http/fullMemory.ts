import { getHeapStatistics, setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

/** Beyond it the memory is cleared up all the time, and soon the server would end. */
const FULL = 0.8
const LOOK_EVERY_MS = 250
/** What has ended lets go of its memory by then. */
const REST_MS = 2000
/** Of what was read for work that has ended less and less is still here. */
const LEFT_AFTER_A_LOOK = 0.8

/** What is under way for somebody, such as a request or a transaction. */
export interface Work {
  who: string
  end(): void
  /** Read from the database, and kept until it has ended. */
  bytes: number
  begun: number
  /** It was ended before its time: what it still waits for is not begun. */
  isOver?: boolean
  isAnswered?: boolean
}

/** An owner and his staff count together: what one of them keeps may wait for another. */
export const founderOf = ({ who }: Pick<Work, 'who'>) => who.replace('person', 'founder')

const BYTES_OF_A_LETTER = 2

const underWay = new Set<Work>()
const readLately = new Map<string, number>()

/** `letters`: how long a text came with it. */
export function beginWork(who: string, end: () => void, letters = 0): Work {
  const work = { who, end, bytes: letters * BYTES_OF_A_LETTER, begun: performance.now() }
  if (who) underWay.add(work)
  return work
}

export function endWork(work: Work): void {
  if (underWay.delete(work) && work.bytes > 0)
    readLately.set(founderOf(work), (readLately.get(founderOf(work)) ?? 0) + work.bytes)
}

export const LONG_BYTES = 1_000_000
/** Nothing that somebody has sent waits longer for something else. */
export const LONGEST_WAIT_MS = 5 * 60_000

/** For what somebody has sent. It may still wait for its turn, also when he has gone. `end` must not keep it itself. */
export function endWorkLater(work: Work, end = () => {}): void {
  Object.assign(work, { end })
  if (work.bytes > LONG_BYTES) setTimeout(endWork, LONGEST_WAIT_MS, work).unref()
  else endWork(work)
}

/** What a request still begins beside its answer holds nothing that it has read. */
export function endAnswered(request: Work): void {
  // Its own way to end would keep the request, with all that was sent: a notice may wait for its device for an hour.
  Object.assign(request, { isAnswered: true, end: () => {} })
  endWork(request)
}

/** What was read for a request stays until it is answered, whatever it waits for meanwhile, and whether its sender does. */
export function holdRead(request: Work, bytes: number): void {
  if (request.isAnswered) return
  if (bytes > request.bytes) Object.assign(request, { bytes })
  if (request.bytes < LONG_BYTES || underWay.has(request)) return
  underWay.add(request)
  endWorkLater(request)
}

/** With less, something else has filled the memory, and its end would help nobody. */
const LEAST_BYTES = 50_000_000

/** Of those for whom something is under way, the one for whom most was read. */
function findLargest(): string | undefined {
  const read = new Map<string, number>()
  for (const work of underWay) {
    const founder = founderOf(work)
    read.set(founder, (read.get(founder) ?? readLately.get(founder) ?? 0) + work.bytes)
  }
  const [[largest, bytes = 0] = []] = [...read].sort(([, one], [, other]) => other - one)
  return bytes > LEAST_BYTES ? largest : undefined
}

setFlagsFromString('--expose-gc')
const clearUp: () => void = runInNewContext('gc')

/** Photos and answers lie there. What is allowed of them together is less. */
const MOST_OUTSIDE_BYTES = Math.max(1.5e9, getHeapStatistics().heap_size_limit / 2)

function isFull(): boolean {
  const isUsed = () => {
    const { used_heap_size, heap_size_limit, external_memory } = getHeapStatistics()
    return used_heap_size > FULL * heap_size_limit || external_memory > MOST_OUTSIDE_BYTES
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
      const looked = performance.now()
      // To clear up gigabytes takes seconds, in which all others wait.
      restsUntil = looked + Math.max(REST_MS, 4 * (looked - now))
      const largest = findLargest()
      if (largest) console.warn(`The memory was full, and what was under way for ${largest} has ended.`)
      for (const work of underWay) {
        if (founderOf(work) !== largest) continue
        work.isOver = true
        work.end()
      }
    }
    for (const [who, bytes] of readLately)
      if (bytes < 1) readLately.delete(who)
      else readLately.set(who, bytes * LEFT_AFTER_A_LOOK)
  }, lookEveryMs).unref()
  return () => clearInterval(timer)
}
