import { callServer, type ServerCall } from '../api'
import { onAppEvent } from '../events'
import { type Reading, useReading } from './useReading'

/**
 * What a route of the server answers, asked again when the network returns and, while the window is in sight,
 * `everyMs` after each answer. Nothing is asked while `path` is null. After a change of your own, `reload()`.
 */
export function useServer<Data>(
  path: string | null,
  { everyMs, fallback }: { everyMs?: number } & Pick<ServerCall, 'fallback'> = {},
): Reading<Data> & { reload: () => void } {
  const reading = useReading<Data>(JSON.stringify([path, everyMs]), {
    async read(signal) {
      if (path === null) return {}
      const answer = await callServer<Data>(path, { signal, fallback })
      if (answer.ok) return { data: answer.data }
      return { error: answer.message, isOffline: answer.failure === 'unreachable' }
    },
    follow(askAgain) {
      const stops = [
        // While a switch is under way the session gives no token.
        onAppEvent('userBranchChanged', askAgain),
        everyMs ? repeat(askAgain, everyMs) : () => {},
      ]
      window.addEventListener('online', askAgain)
      return () => {
        window.removeEventListener('online', askAgain)
        for (const stop of stops) stop()
      }
    },
  })
  return { ...reading, reload: reading.forms.onRetry }
}

/** The pause begins with the answer, so that a slow server is not asked over and over without being heard. */
function repeat(ask: () => Promise<void>, everyMs: number): () => void {
  let isStopped = false
  let timer = setTimeout(async function turn() {
    if (!document.hidden) await ask()
    if (!isStopped) timer = setTimeout(turn, everyMs)
  }, everyMs)
  const onSight = () => document.hidden || ask()
  document.addEventListener('visibilitychange', onSight)
  return () => {
    document.removeEventListener('visibilitychange', onSight)
    isStopped = true
    clearTimeout(timer)
  }
}
