import { redact } from '../../common/text/redact'

const WORDS = ['1', 'true', 'api', 'sync', 'all']
const LONGEST_BODY = 180

/** A developer asks for a trace of all calls to the server: `?debug=api`. */
export function isApiDebugEnabled(): boolean {
  if (typeof window === 'undefined') return false
  return WORDS.includes(new URLSearchParams(location.search).get('debug')?.toLowerCase() ?? '')
}

export function traceApi(...values: unknown[]): void {
  if (isApiDebugEnabled()) console.log('[SyncV3 API]', ...values)
}

/** Prints each request and its answer while the trace is asked for. The rest of the application notices nothing. */
export function installApiFetchLogger(): void {
  if (!isApiDebugEnabled()) return
  const send = window.fetch.bind(window)
  window.fetch = async (input, init) => {
    const request = input instanceof Request ? input : null
    const method = (init?.method ?? request?.method ?? 'GET').toUpperCase()
    const { pathname, search } = new URL(request?.url ?? String(input), location.href)
    const call = redact(`${method} ${pathname}${search}`)
    // Shortened first, half a secret would no longer be recognised.
    const body = typeof init?.body === 'string' ? redact(init.body) : ''
    console.log(`[API →] ${call}`, body.length > LONGEST_BODY ? `${body.slice(0, LONGEST_BODY)}…` : body)
    const start = performance.now()
    const took = () => `(${Math.round(performance.now() - start)}ms)`
    try {
      const answer = await send(input, init)
      console.log(`[API ←] ${call} → ${answer.status} ${took()}`)
      return answer
    } catch (error) {
      console.error(`[API ✕] ${call} failed ${took()}`, error)
      throw error
    }
  }
  console.log('[API debug] ON — logging fetch + Sync V3 WS (?debug=api)')
}
