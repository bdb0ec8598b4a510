import { lsColon } from './slot'

const LOCK = lsColon('sale-in-progress')

let marks = 0
let freeLock = () => {}

/**
 * From the first line of a bill to the end of its receipt, no update may reload a window of this device. The mark
 * stands until the returned function is called, or the window is closed.
 */
export function markSaleInProgress(): () => void {
  if (marks++ === 0) {
    const isOver = new Promise<void>(resolve => {
      freeLock = resolve
    })
    // Plain http has no locks, and no offline copy that windows would share.
    globalThis.navigator?.locks?.request(LOCK, { mode: 'shared' }, () => isOver).catch(() => undefined)
  }
  let isMarked = true
  return () => {
    if (isMarked && --marks === 0) freeLock()
    isMarked = false
  }
}

/** The same for other work that a reload would cut in half: a refund, a slip, a run of labels. */
export const holdUpdatesDuring = <Result>(work: Promise<Result>) => work.finally(markSaleInProgress())

export const isSaleInThisWindow = () => marks > 0

/** In any window. */
export async function isSaleInProgress(): Promise<boolean> {
  const { held = [] } = (await navigator.locks?.query()) ?? {}
  return isSaleInThisWindow() || held.some(({ name }) => name === LOCK)
}
