import { getAPIConfig } from '../api'
import { lsUnderscore } from '../slot'
import type { CloudLog } from './cloud/cloudLog'
import { cloudProject } from './cloud/project'
import { type LogEntry, LogLevel, type LogOptions, makeEntry, readSessionUser, toPostedBody } from './entry'
import { addLog, deleteLogs, getAllLogs, openLogDB, updateLogs } from './logDatabase'

const RESEND_EVERY_MS = 30_000
const MOST_TRIES = 3
const MOST_PER_RUN = 100
const NETWORK_FAILURE = 'Network error: Failed to connect to logging API'

/** The server is away, restarting or has had enough for now: everything after this entry would meet the same, so the run ends here. */
class ServerAway extends Error {}

/**
 * A durable record of what happens. Each entry is posted at once, stored, and posted again until the server has it.
 * No logging operation waits for that or ever fails towards its caller.
 */
export class Logger {
  private syncing = false
  private cloud: CloudLog | null = null
  private loadingCloud: Promise<CloudLog | null> | null = null

  get isOnline(): boolean {
    return globalThis.navigator?.onLine ?? false
  }

  /** Resends what earlier runs of the application left behind, from now on. Called once, by start-up. */
  start(): void {
    openLogDB().catch(error => console.error('Failed to initialize log database:', error))
    window.addEventListener('online', () => this.syncPendingLogs())
    setInterval(() => this.syncPendingLogs(), RESEND_EVERY_MS)
  }

  async log(level: LogLevel, message: unknown, options: LogOptions = {}): Promise<void> {
    try {
      const entry = makeEntry(level, message, options, readSessionUser())
      this.copyToCloud(entry).catch(() => undefined)
      if (this.isOnline) this.sendLogToAPI(entry).catch(() => undefined)
      addLog(entry).catch(error => console.error('Failed to store log locally:', error))
    } catch (error) {
      console.error('Failed to store log locally:', error)
    }
  }

  debug(message: unknown, options?: LogOptions) {
    return this.log(LogLevel.DEBUG, message, options)
  }

  info(message: unknown, options?: LogOptions) {
    return this.log(LogLevel.INFO, message, options)
  }

  warning(message: unknown, options?: LogOptions) {
    return this.log(LogLevel.WARNING, message, options)
  }

  error(message: unknown, error?: unknown, options?: LogOptions) {
    return this.log(LogLevel.ERROR, message, withError(error, options))
  }

  critical(message: unknown, error?: unknown, options?: LogOptions) {
    return this.log(LogLevel.CRITICAL, message, withError(error, options))
  }

  logRequest(
    method: string,
    endpoint: string,
    statusCode: number,
    executionTime: number,
    options?: LogOptions,
  ) {
    const message = `${method} ${endpoint} - ${statusCode}`
    return this.info(message, { method, endpoint, statusCode, executionTime, ...options })
  }

  logAction(action: string, details?: Record<string, unknown>) {
    return this.info(`User action: ${action}`, { extraData: { action, ...details } })
  }

  /**
   * Posts one entry. `null` means that the server will never take it, so that it need not be sent again.
   * It does not go through `callServer`: the log must work while the session has no token to give.
   */
  async sendLogToAPI(entry: LogEntry): Promise<unknown> {
    const { baseURL, endpoints } = getAPIConfig()
    const token = localStorage.getItem(lsUnderscore('token'))
    const response = await fetch(baseURL + endpoints.logs.create, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        Accept: 'application/json',
        ...(token && { Authorization: `Bearer ${token}` }),
      },
      body: JSON.stringify(toPostedBody(entry)),
      credentials: 'omit',
      signal: AbortSignal.timeout(getAPIConfig().timeout),
    }).catch(() => {
      throw new ServerAway(NETWORK_FAILURE)
    })
    if (response.ok) return response.json()
    const text = await response.text()
    if (response.status === 400 || response.status === 422) return null
    const reason = detailOf(text) || text || `Log API error: ${response.status} ${response.statusText}`
    throw [429, 502, 503, 504].includes(response.status) ? new ServerAway(reason) : new Error(reason)
  }

  /** Sends waiting entries, oldest first, one after another. Does nothing while a run is active or offline. */
  async syncPendingLogs(): Promise<void> {
    if (this.syncing || !this.isOnline) return
    this.syncing = true
    try {
      const waiting = (await getAllLogs()).filter(entry => !entry.synced)
      // Entries that the server refused before stand back, so that they never hold up the others.
      waiting.sort((a, b) => a.retry_count - b.retry_count)
      const delivered: LogEntry[] = []
      const failed: LogEntry[] = []
      for (const entry of waiting.slice(0, MOST_PER_RUN)) {
        try {
          await this.sendLogToAPI(entry)
          delivered.push(entry)
        } catch (error) {
          if (error instanceof ServerAway) break
          console.warn(`Failed to sync log ${entry.id}:`, error)
          const retried = { ...entry, retry_count: entry.retry_count + 1 }
          if (retried.retry_count < MOST_TRIES) failed.push(retried)
          else console.error(`Log ${entry.id} exceeded max retries, keeping for manual review`)
        }
      }
      await deleteLogs(delivered.flatMap(entry => entry.id ?? []))
      await updateLogs(failed)
      const failedCopies = await this.cloud?.syncLogsBatch(delivered)
      if (failedCopies) console.warn(`${failedCopies} logs were not copied to the cloud`)
    } catch (error) {
      console.error('Error syncing logs:', error)
    } finally {
      this.syncing = false
    }
  }

  async getPendingLogCount(): Promise<number> {
    try {
      return (await getAllLogs()).filter(entry => !entry.synced).length
    } catch {
      return 0
    }
  }

  private async copyToCloud(entry: LogEntry): Promise<void> {
    if (!cloudProject) return
    const isGrave = entry.level === LogLevel.ERROR || entry.level === LogLevel.CRITICAL
    if (!isGrave && localStorage.getItem('firebase_log_all') !== '1') return
    this.loadingCloud ??= import('./cloud/cloudLog').then(
      module => module.firebaseLoggingService,
      () => null,
    )
    this.cloud = await this.loadingCloud
    // A failed load is tried again with the next entry.
    if (!this.cloud) this.loadingCloud = null
    await this.cloud?.logToFirebase(entry)
  }
}

export const logger = new Logger()

function withError(error: unknown, options: LogOptions = {}): LogOptions {
  const { name, message, stack } =
    error instanceof Error ? error : { name: undefined, message: error, stack: undefined }
  return {
    ...options,
    stackTrace: stack ?? null,
    extraData: {
      ...options.extraData,
      ...(error != null && { errorName: name, errorMessage: String(message) }),
    },
  }
}

function detailOf(text: string): string {
  try {
    const { detail, message } = JSON.parse(text)
    return String(detail || message || '')
  } catch {
    return ''
  }
}
