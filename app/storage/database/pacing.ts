const LONGEST_STRETCH_MS = 8

/** The scheduler puts long work before everything but keys and paint: a payment would wait for its end. */
const LONGEST_PRECEDENCE_MS = 12

let isSchedulerSlow = false
let lastOpenTurn = 0

/** Lets the page answer keys and paint before long work goes on, and now and then the local database too. */
export async function yieldToMain(): Promise<void> {
  if (globalThis.scheduler?.postTask && performance.now() - lastOpenTurn > LONGEST_PRECEDENCE_MS) {
    await globalThis.scheduler.postTask(() => {})
    lastOpenTurn = performance.now()
    return
  }
  const timer = new Promise<string>(resolve => setTimeout(resolve, 0, 'timer'))
  // Older browsers lack the scheduler, some let it wait longer than a timer.
  const turn = isSchedulerSlow ? undefined : globalThis.scheduler?.yield?.().catch(() => timer)
  if (!turn) return void (await timer)
  isSchedulerSlow = (await Promise.race([turn, timer])) === 'timer'
}

/** `items.map(fn)` for long lists: pauses between slices once 8 ms have passed. */
export async function mapInSlices<T, R>(
  items: readonly T[],
  fn: (item: T, index: number) => R,
  { size = 256, pause = yieldToMain } = {},
): Promise<R[]> {
  const results: R[] = []
  let since = performance.now()
  for (let start = 0; start < items.length; start += size) {
    if (start && performance.now() - since >= LONGEST_STRETCH_MS) {
      await pause()
      since = performance.now()
    }
    const slice = items.slice(start, start + size)
    results.push(...slice.map((item, i) => fn(item, start + i)))
  }
  return results
}

/** Runs work that pauses by itself, and yields at a pause once 8 ms have passed. */
export async function runInSlices<T>(steps: Generator<void, T>): Promise<T> {
  let since = performance.now()
  for (let step = steps.next(); ; step = steps.next()) {
    if (step.done) return step.value
    if (performance.now() - since < LONGEST_STRETCH_MS) continue
    await yieldToMain()
    since = performance.now()
  }
}
