import { readSessionUser } from '../logger/entry'
import { logger } from '../logger/logger'

const SAME_ERROR_MS = 30_000
const MOST_KEYS = 200
const MINUTE_MS = 60_000
const MOST_PER_MINUTE = 30

export interface CapturedError {
  message: string
  stack: string | null
  endpoint: string
  timestamp: number
  extra: Record<string, unknown> | null
  severity: 'ERROR' | 'CRITICAL'
}

export interface ReportOptions {
  endpoint?: string
  severity?: CapturedError['severity']
  extra?: Record<string, unknown>
  /** Sent by a person: goes out even when the same error has just been reported. */
  always?: boolean
}

let lastError: CapturedError | null = null
const listeners = new Set<(error: CapturedError) => void>()

export const getLastCapturedError = () => lastError

function setLastCapturedError(error: CapturedError): void {
  lastError = error
  for (const listener of listeners) {
    try {
      listener(error)
    } catch {
      // A faulty listener must not keep the others from hearing.
    }
  }
}

export function subscribeLastCapturedError(listener: (error: CapturedError) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Where and for whom it happened. The logger takes secrets out of the address. */
function buildErrorContext(): Record<string, unknown> {
  const user = readSessionUser()
  return {
    url: location.href,
    online: navigator.onLine,
    viewport: `${innerWidth}x${innerHeight}`,
    userAgent: navigator.userAgent,
    ...(user && {
      user_id: user.id ?? null,
      business_id: user.business_id ?? null,
      branch_id: user.branch_id ?? null,
    }),
  }
}

const reportedAt = new Map<string, number>()
let minute = { began: 0, count: 0 }

/** An error that repeats, or a storm of them, must not fill the log. */
function isWorthReporting(message: string, stack: string | null): boolean {
  const now = Date.now()
  const key = `${message.slice(0, 200)}::${(stack ?? '').split('\n').slice(0, 3).join('|')}`
  if (now - (reportedAt.get(key) ?? -SAME_ERROR_MS) < SAME_ERROR_MS) return false
  reportedAt.delete(key)
  reportedAt.set(key, now)
  const [oldest] = reportedAt.keys()
  if (reportedAt.size > MOST_KEYS && oldest !== undefined) reportedAt.delete(oldest)

  if (now - minute.began > MINUTE_MS) minute = { began: now, count: 0 }
  return minute.count++ < MOST_PER_MINUTE
}

/** Offers the error to the screen and logs it. Never fails. */
export function reportClientError(message: unknown, error?: unknown, options: ReportOptions = {}): void {
  try {
    const { severity = 'ERROR', extra = null } = options
    const text = String(message)
    const stack = error instanceof Error ? (error.stack ?? null) : null
    const context = buildErrorContext()
    const endpoint = options.endpoint || String(context.url || 'unknown')
    setLastCapturedError({ message: text, stack, endpoint, timestamp: Date.now(), extra, severity })
    if (!options.always && !isWorthReporting(text, stack)) return
    const log = severity === 'CRITICAL' ? 'critical' : 'error'
    logger[log](text, error, { endpoint, extraData: { ...context, ...extra } })
  } catch {
    // Reporting an error must not cause the next one.
  }
}

const NOISE = /WebSocket|^ResizeObserver loop|chrome-extension:\/\/|Non-Error promise rejection captured/i

let isInstalled = false

/** Reports whatever nobody caught, from now on. */
export function installErrorCapture(): void {
  if (isInstalled) return
  isInstalled = true

  window.addEventListener('error', event => {
    const message = event.message || event.error?.message || String(event.error ?? 'Unknown error')
    if (NOISE.test(message)) return
    const { filename = null, lineno = null, colno = null } = event
    reportClientError(message, event.error ?? new Error(message), {
      endpoint: 'window.error',
      extra: { filename, lineno, colno },
    })
  })

  window.addEventListener('unhandledrejection', ({ reason }) => {
    const said = reason?.message || reason
    const message = typeof said === 'string' && said ? said : 'Unhandled promise rejection'
    if (NOISE.test(message)) return
    reportClientError(message, reason instanceof Error ? reason : new Error(message), {
      endpoint: 'unhandledrejection',
    })
  })
}
