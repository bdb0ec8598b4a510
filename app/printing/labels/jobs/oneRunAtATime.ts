import { keepWindowDuring } from '../../../foundation/askBeforeUnload'
import { inOneWindow } from '../../../foundation/inOneWindow'
import { lsColon } from '../../../foundation/slot'

/**
 * Pending stickers are printed by one run at a time, whichever window began it and whether by hand or by itself. A run
 * reads in here what still waits, so that no sticker comes out twice.
 */
export const oneRunAtATime = <Result>(run: () => Promise<Result>): Promise<Result> =>
  inOneWindow(lsColon('label-run'), () => keepWindowDuring(run()))
