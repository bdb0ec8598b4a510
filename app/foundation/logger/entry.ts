/*
 * Builds log entries and turns them into the body that is posted. `makeEntry` joins the level,
 * message and options with the user whom `readSessionUser` finds in localStorage, fills the gaps
 * and passes the whole record through `redact`. `toPostedBody` works on such an entry later and
 * leaves out what is empty. The request id is set when the entry is made, so a stored entry that
 * is posted again keeps it.
 */
import { redact } from '../../../common/text/redact'
import { lsUnderscore } from '../slot'

export const LogLevel = {
  DEBUG: 'DEBUG',
  INFO: 'INFO',
  WARNING: 'WARNING',
  ERROR: 'ERROR',
  CRITICAL: 'CRITICAL',
} as const
export type LogLevel = keyof typeof LogLevel

export interface LogOptions {
  loggerName?: string
  endpoint?: string
  method?: string
  statusCode?: number | null
  requestId?: string
  extraData?: Record<string, unknown> | null
  stackTrace?: string | null
  /** Milliseconds. */
  executionTime?: number | null
}

export interface LogEntry {
  /**
   * The store's key. A new entry has none; it is there once the entry is read back from the
   * database.
   */
  id?: number
  level: LogLevel
  message: string
  logger_name: string
  endpoint: string
  method: string
  status_code: number | null
  request_id: string
  user_id: number | string | null
  username: string | null
  ip_address: null
  user_agent: string
  extra_data: Record<string, unknown> | null
  stack_trace: string | null
  execution_time_ms: number | null
  created_at: string
  synced: boolean
  /**
   * Counts refusals, not outages, and puts refused entries behind the others in a run.
   */
  retry_count: number
}

/** What the log needs to know of the signed-in user. The session keeps the record; it stands on a higher floor. */
export interface LoggedUser {
  id?: number | string | null
  username?: string | null
  email?: string | null
  business_id?: number | string | null
  branch_id?: number | string | null
}

export function readSessionUser(): LoggedUser | null {
  try {
    const user = JSON.parse(localStorage.getItem(lsUnderscore('user')) ?? 'null')
    // `typeof null` is 'object', so a missing user passes as null, while a stored number or text
    // becomes null here.
    return typeof user === 'object' ? user : null
  } catch {
    return null
  }
}

const newRequestId = () => `req_${Date.now()}_${Math.random().toString(36).slice(2, 11)}`

/** Nothing secret is in an entry from the moment it exists, so no copy of it can leak anything. */
export function makeEntry(
  level: LogLevel,
  message: unknown,
  options: LogOptions,
  user: LoggedUser | null,
): LogEntry {
  // `||` turns a status code or duration of 0 into null, while `??` keeps a user id of 0.
  return redact<LogEntry>({
    level,
    message: String(message),
    logger_name: options.loggerName || 'pos-frontend',
    endpoint: options.endpoint || (globalThis.location?.pathname ?? ''),
    method: options.method || 'GET',
    status_code: options.statusCode || null,
    request_id: options.requestId || newRequestId(),
    user_id: user?.id ?? null,
    username: user?.username ?? null,
    ip_address: null,
    user_agent: globalThis.navigator?.userAgent ?? '',
    extra_data: options.extraData || null,
    stack_trace: options.stackTrace || null,
    execution_time_ms: options.executionTime || null,
    created_at: new Date().toISOString(),
    synced: false,
    retry_count: 0,
  })
}

/** What the server takes. It stamps its own time, and accounts of the cloud have no number here. */
export function toPostedBody(entry: LogEntry): Record<string, unknown> {
  const filled = Object.fromEntries(
    (['logger_name', 'endpoint', 'method', 'request_id', 'username', 'user_agent', 'stack_trace'] as const)
      .filter(field => entry[field])
      .map(field => [field, entry[field]]),
  )
  const id = entry.user_id
  // Whole numbers without leading zeros count: ' 42 ' becomes 42, but '007' and '42abc' go into
  // the extra data as `firebase_uid`.
  const isNumber = id !== null && /^(0|-?[1-9]\d*)$/.test(String(id).trim())
  const cloudId = !isNumber && typeof id === 'string' && id ? { firebase_uid: id } : null
  // Spreading false or null adds no key, so absent values stay out of the body. `cloudId` comes
  // last and wins over a `firebase_uid` already in the extra data.
  return {
    level: entry.level,
    message: entry.message,
    ...filled,
    ...(entry.status_code !== null && { status_code: entry.status_code }),
    ...(entry.execution_time_ms !== null && { execution_time_ms: entry.execution_time_ms }),
    ...(isNumber && { user_id: Number(id) }),
    ...((entry.extra_data || cloudId) && { extra_data: { ...entry.extra_data, ...cloudId } }),
  }
}
