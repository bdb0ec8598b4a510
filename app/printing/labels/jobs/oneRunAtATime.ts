import { lsColon } from '../../../foundation/slot'

let last: Promise<unknown> = Promise.resolve()

/**
 * Pending stickers are printed by one run at a time, whichever window began it and whether by hand or by itself. A run
 * reads in here what still waits, so that no sticker comes out twice. Plain http has no locks between windows.
 */
export function oneRunAtATime<Result>(run: () => Promise<Result>): Promise<Result> {
  if (navigator.locks) return navigator.locks.request(lsColon('label-run'), run)
  const result = last.then(run)
  last = result.catch(() => {})
  return result
}
