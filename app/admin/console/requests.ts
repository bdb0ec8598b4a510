import { callServer, type ServerAnswer, type ServerCall } from '../../foundation/api'
import { type Reading, useReading } from '../../foundation/reading/useReading'

export type Failure = Extract<ServerAnswer<unknown>, { ok: false }>

/** "Sales API failed (HTTP 503): …". What never reached the server keeps its own sentence. */
export function describeHttpFailure(answer: Failure, prefix: string): string {
  if (answer.failure !== 'refused') return answer.message
  const detail = detailOf(answer.data)
  return `${prefix} (HTTP ${answer.status})${detail && `: ${detail}`}`
}

/** "HTTP 422: …", for places that say by themselves what failed. */
export function describeStatus(answer: Failure): string {
  if (answer.failure !== 'refused') return answer.message
  const detail = detailOf(answer.data).slice(0, 250)
  return `HTTP ${answer.status}${detail && `: ${detail}`}`
}

function detailOf(body: unknown): string {
  if (body === null || body === undefined) return ''
  const { detail, message, error } = Object(body)
  const said = detail ?? message ?? error ?? body
  return typeof said === 'string' ? said.trim() : JSON.stringify(said)
}

/** The address with those of the keys that have a value. */
export function withQuery(path: string, keys: Record<string, string | number | null | undefined>): string {
  const given = Object.entries(keys).filter(([, value]) => (value ?? '') !== '')
  const query = new URLSearchParams(given.map(([key, value]) => [key, String(value)])).toString()
  return query ? `${path}?${query}` : path
}

/** The answer, or a thrown sentence: for the work of `useTask`. */
export async function askServer<Data>(
  path: string,
  call?: ServerCall,
  describe = describeStatus,
): Promise<Data> {
  const answer = await callServer<Data>(path, call)
  if (!answer.ok) throw new Error(describe(answer))
  return answer.data
}

interface Options {
  /** The prefix of a refusal, or the whole sentence for it. */
  failure?: string | ((answer: Failure) => string)
  /** Asks again so often while the page is in sight, and at once when it comes back. */
  everyMs?: number
  alsoHidden?: boolean
  /** Adds `start_date`, so long before each request, to an address that has a query. */
  sinceHours?: number
}

export type ConsoleReading<Data> = Reading<Data> & {
  isLoading: boolean
  updatedAt?: number
  reload: () => void
}

/** As `useServer`, for somebody who mends faults: a failure names its status. Nothing is asked while `path` is null. */
export function useConsole<Data>(path: string | null, options: Options = {}): ConsoleReading<Data> {
  const { failure = describeStatus, everyMs, alsoHidden, sinceHours } = options
  let isAsking = false
  const { data, error, forms } = useReading<{ body: Data; at: number }>(`${path} ${sinceHours}`, {
    async read(signal) {
      if (path === null) return {}
      const since = sinceHours
        ? `&start_date=${new Date(Date.now() - sinceHours * 3_600_000).toISOString()}`
        : ''
      const answer = await callServer<Data>(path + since, { signal })
      if (answer.ok) return { data: { body: answer.data, at: Date.now() } }
      return { error: typeof failure === 'string' ? describeHttpFailure(answer, failure) : failure(answer) }
    },
    follow(askAgain) {
      if (!everyMs) return () => {}
      async function turn() {
        if (isAsking || (document.hidden && !alsoHidden)) return
        isAsking = true
        await askAgain()
        isAsking = false
      }
      const timer = setInterval(turn, everyMs)
      document.addEventListener('visibilitychange', turn)
      return () => {
        clearInterval(timer)
        document.removeEventListener('visibilitychange', turn)
      }
    },
  })
  const isLoading = path !== null && forms.status === 'loading'
  return { data: data?.body, updatedAt: data?.at, error, forms, isLoading, reload: forms.onRetry }
}
