import { useEffect, useState } from 'react'
import { areProductsComing } from './arrival'

const ASK_AGAIN_MS = 2_000

/** Whether a list is empty only because this device is new; undefined until that is known. */
export function useProductsComing(isEmpty: boolean): boolean | undefined {
  const [areComing, setComing] = useState<boolean>()
  useEffect(() => {
    if (!isEmpty) return
    let timer = 0
    const ask = async () => {
      const answer = await areProductsComing()
      setComing(answer)
      if (answer && timer >= 0) timer = window.setTimeout(ask, ASK_AGAIN_MS)
    }
    void ask()
    return () => {
      window.clearTimeout(timer)
      timer = -1
    }
  }, [isEmpty])
  return areComing
}
