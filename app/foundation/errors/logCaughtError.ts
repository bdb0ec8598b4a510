import { logger } from '../logger/logger'
import { recordCaughtError } from './debugLog'

/** For an error that the work goes on from: to the console, the device's last errors and the server's log. */
export function logCaughtError(
  tag: string,
  error: unknown,
  { level = 'warn' }: { level?: 'warn' | 'error' } = {},
): void {
  const errorMessage = (error instanceof Error && error.message) || String(error ?? 'unknown')
  const text = `[caught] ${tag}:`
  console[level](text, error)
  recordCaughtError(tag, error instanceof Error ? error : { message: errorMessage })
  const options = { loggerName: tag, extraData: { caught: true, errorMessage } }
  if (level === 'error') void logger.error(`${text} ${errorMessage}`, error, options)
  else void logger.warning(`${text} ${errorMessage}`, options)
}
