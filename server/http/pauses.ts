import { setImmediate as othersTurn } from 'node:timers/promises'
import type { Steps } from '../../common/steps'

const MOST_MS = 10

/**
 * Nobody else is heard while somebody works through a list. For those that a shop may make as long as it likes:
 *
 *     const pause = pauses()
 *     for (const row of rows) {
 *       add(row)
 *       await pause()
 *     }
 */
export function pauses(): () => Promise<void> {
  let since = performance.now()
  return async () => {
    if (performance.now() - since < MOST_MS) return
    await othersTurn()
    since = performance.now()
  }
}

export async function withPauses<Result>(steps: Steps<Result>): Promise<Result> {
  const pause = pauses()
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
    await pause()
  }
}
