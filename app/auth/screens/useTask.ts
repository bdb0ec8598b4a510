import { useRef, useState } from 'react'

/** One request at a time: a second press is ignored while it runs, and a failure becomes the sentence to show. */
export function useTask() {
  const [isBusy, setBusy] = useState(false)
  const [fault, setFault] = useState('')
  const isRunning = useRef(false)

  /** True when the work was done. */
  async function run(work: () => Promise<void>, fallback: string): Promise<boolean> {
    if (isRunning.current) return false
    isRunning.current = true
    setBusy(true)
    setFault('')
    try {
      await work()
      return true
    } catch (error) {
      setFault((error instanceof Error && error.message) || fallback)
      return false
    } finally {
      isRunning.current = false
      setBusy(false)
    }
  }

  return { isBusy, fault, setFault, run }
}
