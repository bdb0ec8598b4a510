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
