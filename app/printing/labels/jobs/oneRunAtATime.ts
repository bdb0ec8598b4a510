import { askBeforeUnload } from '../../../foundation/askBeforeUnload'
import { inOneWindow } from '../../../foundation/inOneWindow'
import { holdUpdatesDuring } from '../../../foundation/saleInProgress'
import { lsColon } from '../../../foundation/slot'

/**
 * Pending stickers are printed by one run at a time, whichever window began it and whether by hand or by itself. A run
 * reads in here what still waits, so that no sticker comes out twice.
 */
export const oneRunAtATime = <Result>(run: () => Promise<Result>): Promise<Result> =>
  inOneWindow(lsColon('label-run'), () => keepWindowDuring(run))

/** A reload between the labels and their count would have them printed twice. No update makes one, and staff are asked. */
async function keepWindowDuring<Result>(run: () => Promise<Result>): Promise<Result> {
  const stopAsking = askBeforeUnload()
  try {
    return await holdUpdatesDuring(run())
  } finally {
    stopAsking()
  }
}
