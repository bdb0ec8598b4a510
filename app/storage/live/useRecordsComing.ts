import { useEffect, useState } from 'react'
import { onAppEvent } from '../../foundation/events'

const ASK_AGAIN_MS = 2_000

/**
 * To a new device goods come first, with people. Then come the books, with the bills of the last weeks, and then the
 * bills of years. `changes` are what a device has missed that was away for long: they bring all of these but goods.
 */
export type ComingRecords = 'goods' | 'books' | 'bills' | 'changes'

let source: (records: ComingRecords) => Promise<boolean | undefined> = async () => false

/** Sync lies above; the start-up hands over the function that knows how far the device is. */
export function setComingSource(given: typeof source): void {
  source = given
}

/** Undefined while nobody can say: a database that does not open is told of by whoever reads the records. */
export const areRecordsComing = (records: ComingRecords): Promise<boolean | undefined> =>
  source(records).catch(() => undefined)

/** Whether a list is empty only because its records are not here yet; undefined until that is known. */
export function useRecordsComing(isEmpty: boolean, records: ComingRecords = 'goods'): boolean | undefined {
  const [areComing, setComing] = useState<boolean>()
  useEffect(() => {
    if (!isEmpty) return
    let timer = 0
    const ask = async () => {
      const answer = await areRecordsComing(records)
      if (timer < 0) return
      setComing(answer)
      window.clearTimeout(timer)
      if (answer !== false) timer = window.setTimeout(ask, ASK_AGAIN_MS)
    }
    void ask()
    // Whoever has everything may be away for long, and miss some again.
    const stop = onAppEvent('syncV3Progress', ({ phase }) => phase !== 'initial' && void ask())
    return () => {
      stop()
      window.clearTimeout(timer)
      timer = -1
    }
  }, [isEmpty, records])
  return isEmpty ? areComing : false
}
