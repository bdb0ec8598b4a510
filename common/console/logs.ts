/**
 * Holds the log levels and the shapes of the log entries, counts and worker state that the console
 * deals with. `LogLevel` is derived from the list, so a level added there is at once allowed in
 * entries and in the counts.
 */
export const LOG_LEVELS = ['DEBUG', 'INFO', 'WARNING', 'ERROR', 'CRITICAL'] as const
export type LogLevel = (typeof LOG_LEVELS)[number]

/** How the entry about a crash begins, so that the console can search for it. */
export const CRASH_MESSAGE = 'Server process ended unexpectedly'

export interface ServerLogEntry {
  id: number
  level: LogLevel
  message: string
  created_at: string
  logger_name: string | null
  endpoint: string | null
  method: string | null
  status_code: number | null
  request_id: string | null
  user_id: number | null
  username: string | null
  ip_address: string | null
  execution_time_ms: number | null
  user_agent: string | null
  extra_data: Record<string, unknown> | null
  stack_trace: string | null
}

export interface LogStats {
  /**
   * A level may be absent, so readers need a fallback for its count.
   */
  by_level: Partial<Record<LogLevel, number>>
  total_logs: number
}

export interface WorkerStatus {
  configured_workers: number
  crash_count: number
  healthy: boolean
}
