import { useRef, useState } from 'react'
import { Refusal } from '../../../common/refusal'

/** One piece of work at a time: a second press is ignored while it runs, and a failure becomes the sentence to show. */
export function useTask() {
  const [isBusy, setBusy] = useState(false)
  const [fault, setFault] = useState('')
  const isRunning = useRef(false)

  /** True when the work was done. `fallback` stands for a failure that has no words of its own. */
  async function run(
    work: () => unknown,
    fallback = 'That did not work. Please try again.',
  ): Promise<boolean> {
    if (isRunning.current) return false
    isRunning.current = true
    setBusy(true)
    setFault('')
    try {
      await work()
      return true
    } catch (error) {
      if (!(error instanceof Refusal)) console.warn(fallback, error)
      setFault((error instanceof Error && error.message) || fallback)
      return false
    } finally {
      isRunning.current = false
      setBusy(false)
    }
  }

  return { isBusy, fault, setFault, run }
}
