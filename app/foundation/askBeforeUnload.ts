import { holdUpdatesDuring } from './saleInProgress'

/** Until the returned function is called, the browser asks before this window is closed or loaded anew. */
export function askBeforeUnload(): () => void {
  const ask = (event: Event) => event.preventDefault()
  window.addEventListener('beforeunload', ask)
  return () => window.removeEventListener('beforeunload', ask)
}

/** A reload between paper and its mark would have it printed twice. No update makes one, and staff are asked. */
export const keepWindowDuring = <Result>(work: Promise<Result>) =>
  holdUpdatesDuring(work).finally(askBeforeUnload())
