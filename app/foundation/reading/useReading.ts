import { useEffect, useRef, useState } from 'react'
import type { ListForms, ListStatus } from '../../ui/lists/ListNotice'
import { onAppEvent } from '../events'

export interface Reading<Data> {
  /** Undefined until the first answer. It stays while it is read again, and when that fails. */
  data: Data | undefined
  /** Why the last read failed, as a sentence for staff. */
  error: string | undefined
  /** For a `List` or `Table`: `<List {...forms} />`. */
  forms: Required<Pick<ListForms, 'status' | 'onRetry'>> & Pick<ListForms, 'fault'>
}

interface Outcome<Data> {
  data?: Data
  error?: string
  isOffline?: boolean
}

interface Source<Data> {
  /** Never throws. */
  read(signal: AbortSignal): Promise<Outcome<Data>>
  /** Calls `readAgain` whenever the answer may have changed, until the returned function is called. */
  follow(readAgain: () => Promise<void>): () => void
}

/** What `useLive` and `useServer` share: only an answer to the present question, in the present shop, is shown. */
export function useReading<Data>(question: string, source: Source<Data>): Reading<Data> {
  const [shown, setShown] = useState<(Outcome<Data> & { question: string }) | null>(null)
  const latest = useRef(source)
  const retry = useRef(() => {})
  useEffect(() => {
    latest.current = source
  })

  useEffect(() => {
    let asking = new AbortController()
    async function read(): Promise<void> {
      asking.abort()
      asking = new AbortController()
      const { signal } = asking
      const outcome = await latest.current.read(signal)
      if (signal.aborted) return
      setShown(former => {
        const next = { data: former?.data, ...outcome, question }
        // The same yes or no, or the same count, draws nothing again.
        return former && former.data === next.data && former.error === next.error ? former : next
      })
    }
    function beginAnew(): void {
      setShown(null)
      void read()
    }
    retry.current = () => {
      setShown(former => (former?.data === undefined ? null : former))
      void read()
    }
    const stops = [latest.current.follow(read), onAppEvent('scopeChanged', beginAnew)]
    beginAnew()
    return () => {
      asking.abort()
      for (const stop of stops) stop()
    }
  }, [question])

  const outcome = shown?.question === question ? shown : null
  const status = statusOf(outcome)
  return {
    data: outcome?.data,
    error: outcome?.error,
    forms: { status, fault: status === 'error' ? outcome?.error : undefined, onRetry: () => retry.current() },
  }
}

function statusOf(outcome: Outcome<unknown> | null): ListStatus {
  if (!outcome) return 'loading'
  if (outcome.isOffline) return 'offline'
  return outcome.error === undefined ? 'ready' : 'error'
}
