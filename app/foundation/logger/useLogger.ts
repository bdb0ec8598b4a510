/*
 * Gives a React component the shared logger with the component's name filled in, together with the
 * number of entries still waiting. The count is read from the store on mount and then every ten
 * seconds; the logging functions pass straight on to `logger`.
 */
import { useEffect, useMemo, useState } from 'react'
import type { LogOptions } from './entry'
import { logger } from './logger'

/** The logger for one screen: its entries carry the screen's name. */
export function useLogger(component = 'Component') {
  const [pendingCount, setPendingCount] = useState(0)

  useEffect(() => {
    const read = () => logger.getPendingLogCount().then(setPendingCount)
    read()
    const timer = setInterval(read, 10_000)
    return () => clearInterval(timer)
  }, [])

  // The functions stay the same objects until `component` changes, so effects may depend on them.
  const operations = useMemo(() => {
    // `options` come last, so a `loggerName` from the caller wins.
    const named = (options?: LogOptions) => ({ loggerName: component, ...options })
    return {
      debug: (message: unknown, options?: LogOptions) => logger.debug(message, named(options)),
      info: (message: unknown, options?: LogOptions) => logger.info(message, named(options)),
      warning: (message: unknown, options?: LogOptions) => logger.warning(message, named(options)),
      error: (message: unknown, error?: unknown, options?: LogOptions) =>
        logger.error(message, error, named(options)),
      critical: (message: unknown, error?: unknown, options?: LogOptions) =>
        logger.critical(message, error, named(options)),
      logRequest: (
        method: string,
        endpoint: string,
        status: number,
        duration: number,
        options?: LogOptions,
      ) => logger.logRequest(method, endpoint, status, duration, named(options)),
      // `logAction` takes no options, so the name goes into the extra data instead.
      logAction: (action: string, details?: Record<string, unknown>) =>
        logger.logAction(action, { component, ...details }),
      syncPendingLogs: () => logger.syncPendingLogs(),
    }
  }, [component])

  return { ...operations, pendingCount, isOnline: logger.isOnline }
}
