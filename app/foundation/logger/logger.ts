import type { LogOptions } from './entry'

const notBuilt = async (): Promise<void> => undefined

/** A durable record of what happens. No operation waits for the network or ever fails towards its caller. */
export const logger = {
  debug: (_message: string, _options?: LogOptions) => notBuilt(),
  info: (_message: string, _options?: LogOptions) => notBuilt(),
  warning: (_message: string, _options?: LogOptions) => notBuilt(),
  error: (_message: string, _error?: unknown, _options?: LogOptions) => notBuilt(),
  critical: (_message: string, _error?: unknown, _options?: LogOptions) => notBuilt(),
  logRequest: (
    _method: string,
    _endpoint: string,
    _statusCode: number,
    _executionTime: number,
    _options?: LogOptions,
  ) => notBuilt(),
  logAction: (_action: string, _details?: Record<string, unknown>) => notBuilt(),
}
