/*
 * Defines the log filters, their starting values and the choices that the log panel offers for
 * level and time range.
 */
import type { LogLevel } from '../../../../common/console/logs'

export interface LogFilters {
  /**
   * The two extra values are choices of the panel and not levels of an entry, and the panel
   * translates them before it asks the server.
   */
  level: LogLevel | 'ERROR+CRITICAL' | 'ALL'
  hours: number
  search: string
  skip: number
}

export const FIRST_LOG_FILTERS: LogFilters = { level: 'ERROR+CRITICAL', hours: 24, search: '', skip: 0 }

export const LEVEL_OPTIONS: { value: LogFilters['level']; label: string }[] = [
  { value: 'ERROR+CRITICAL', label: 'Errors only (ERROR + CRITICAL)' },
  { value: 'CRITICAL', label: 'CRITICAL only' },
  { value: 'ERROR', label: 'ERROR only' },
  { value: 'WARNING', label: 'WARNING' },
  { value: 'INFO', label: 'INFO' },
  { value: 'DEBUG', label: 'DEBUG' },
  { value: 'ALL', label: 'All levels' },
]

/**
 * The values are hours, so 3 days is 72 and 7 days is 168.
 */
export const RANGE_OPTIONS = [
  { value: 1, label: 'Last 1 hour' },
  { value: 6, label: 'Last 6 hours' },
  { value: 24, label: 'Last 24 hours' },
  { value: 72, label: 'Last 3 days' },
  { value: 168, label: 'Last 7 days' },
]
