import { onAppEvent } from '../../foundation/events'

const LONGEST_WAIT_MS = 8_000

/** Resolves once the next push has ended, however it ended: for whoever would like the server's id of a new record. */
export function nextPush(): Promise<void> {
  if (!navigator.onLine) return Promise.resolve()
  return new Promise(resolve => {
    const end = () => {
      stop()
      clearTimeout(timer)
      resolve()
    }
    const stop = onAppEvent('outboxChange', detail => {
      if (detail?.pushFinished) end()
    })
    const timer = setTimeout(end, LONGEST_WAIT_MS)
  })
}
