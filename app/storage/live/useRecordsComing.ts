import { useEffect, useState } from 'react'

const ASK_AGAIN_MS = 2_000

/** Goods come first, with people. Then come the books, with the bills of the last weeks, and then the bills of years. */
export type ComingRecords = 'goods' | 'books' | 'bills'

let source: (records: ComingRecords) => Promise<boolean | undefined> = async () => false

/** Sync lies above; the start-up hands over the function that knows how far the first download is. */
export function setComingSource(given: typeof source): void {
  source = given
}

/** Undefined while nobody can say: a database that does not open is told of by whoever reads the records. */
export const areRecordsComing = (records: ComingRecords): Promise<boolean | undefined> =>
  source(records).catch(() => undefined)

/** Whether a list is empty only because this device is new; undefined until that is known. */
export function useRecordsComing(isEmpty: boolean, records: ComingRecords = 'goods'): boolean | undefined {
  const [areComing, setComing] = useState<boolean>()
  useEffect(() => {
    if (!isEmpty) return
    let timer = 0
    const ask = async () => {
      const answer = await areRecordsComing(records)
      setComing(answer)
      if (answer !== false && timer >= 0) timer = window.setTimeout(ask, ASK_AGAIN_MS)
    }
    void ask()
    return () => {
      window.clearTimeout(timer)
      timer = -1
    }
  }, [isEmpty, records])
  return isEmpty ? areComing : false
}
