/*
 * Writes log entries to one cloud collection and reads them back. Both ways first pass `ready`,
 * which wants a store, no running pause and a signed-in account; a write then waits in `takeTurn`
 * for a slot and a start time. Failures end in `noteFailure`, which either pauses reading and
 * writing for an hour or complains on the console. Pause, slots and start times live in the
 * instance, so they hold for everybody who shares the exported one.
 */
import type { LogEntry } from '../entry'
import { type CloudAccount, getCloudAccount } from './account'
import { type CloudDocuments, CloudError, type Condition, cloudDocuments } from './documents'
import { cloudProject } from './project'

interface CloudLogFilter {
  level?: string
  user_id?: number | string
  startDate?: Date
  endDate?: Date
  limit?: number
}

const COLLECTION = 'pos_logs'
const MOST_PER_BATCH = 50
const QUOTA_PAUSE_MS = 60 * 60 * 1000
const BETWEEN_STARTS_MS = 100
const MAX_IN_FLIGHT = 5
const MAX_COMPLAINTS = 5

const sleep = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/** Copies log entries to the cloud while a Google account is signed in. Nothing here fails towards its caller. */
export class CloudLog {
  private pausedUntil = 0
  private inFlight = 0
  /**
   * May lie in the future: it is the start promised to the latest write, not only one that has
   * happened.
   */
  private lastStart = 0
  private complaints = 0

  constructor(private readonly documents: CloudDocuments | null) {}

  /** Gives the new document's id, or null when nothing was written. */
  async logToFirebase(entry: LogEntry): Promise<string | null> {
    const ready = await this.ready()
    if (!ready) return null
    await this.takeTurn()
    try {
      // The token is fetched inside the try, so a failing sign-in is noted too and gives its slot
      // back.
      const id = await ready.documents.add(
        COLLECTION,
        toDocument(entry, ready.account),
        await ready.account.idToken(),
      )
      this.complaints = 0
      return id
    } catch (error) {
      this.noteFailure(error)
      return null
    } finally {
      // Pairs with the increment in `takeTurn`. Without it five failed writes would block every
      // later one.
      this.inFlight--
    }
  }

  /** Gives how many were not written. */
  async syncLogsBatch(entries: LogEntry[]): Promise<number> {
    let failed = 0
    for (const entry of entries.slice(0, MOST_PER_BATCH)) {
      // A quota failure within the batch starts the pause, and the loop then stops asking.
      if (!(await this.ready())) break
      if (!(await this.logToFirebase(entry))) failed++
    }
    return failed
  }

  /** Newest first. */
  async queryLogs({ level, user_id, startDate, endDate, limit = 100 }: CloudLogFilter = {}) {
    const ready = await this.ready()
    if (!ready) return []
    const where: Condition[] = []
    if (level) where.push({ field: 'level', is: 'EQUAL', value: level })
    if (user_id) where.push({ field: 'user_id', is: 'EQUAL', value: user_id })
    // The store sets `timestamp` when it receives a document, so both bounds, themselves included,
    // mean that time.
    if (startDate) where.push({ field: 'timestamp', is: 'GREATER_THAN_OR_EQUAL', value: startDate })
    if (endDate) where.push({ field: 'timestamp', is: 'LESS_THAN_OR_EQUAL', value: endDate })
    try {
      return await ready.documents.newest(COLLECTION, where, limit, await ready.account.idToken())
    } catch (error) {
      this.noteFailure(error)
      return []
    }
  }

  private async ready(): Promise<{ documents: CloudDocuments; account: CloudAccount } | null> {
    if (!this.documents || Date.now() < this.pausedUntil) return null
    const account = await getCloudAccount()
    return account && { documents: this.documents, account }
  }

  private async takeTurn(): Promise<void> {
    while (this.inFlight >= MAX_IN_FLIGHT) await sleep(50)
    // Nothing is awaited between the check and this line, so two waiting writes cannot take the
    // same slot.
    this.inFlight++
    // Three writes at time T get T, T + 100 and T + 200, because each reserves its start before it
    // sleeps.
    this.lastStart = Math.max(Date.now(), this.lastStart + BETWEEN_STARTS_MS)
    await sleep(this.lastStart - Date.now())
  }

  private noteFailure(error: unknown): void {
    if (isQuotaError(error)) {
      this.pausedUntil = Date.now() + QUOTA_PAUSE_MS
      console.warn('Cloud logs are paused for 60 minutes. Logs are still stored here and sent to the server.')
    } else if (this.complaints++ < MAX_COMPLAINTS) {
      console.error('Cloud log failed:', error)
    }
  }
}

export const firebaseLoggingService = new CloudLog(cloudProject && cloudDocuments(cloudProject.projectId))

/**
 * Looks at the message as well, since an error that is no CloudError has no code here.
 */
function isQuotaError(error: unknown): boolean {
  const code = error instanceof CloudError ? error.code : ''
  const message = error instanceof Error ? error.message : ''
  return (
    /resource[-_]exhausted|quota[-_]exceeded/i.test(code) ||
    /quota exceeded|resource[- ]exhausted|quota limit|daily limit/i.test(message)
  )
}

/**
 * Leaves out four fields of the entry. A user id of 0 is kept, while an empty username gives way
 * to the account's.
 */
function toDocument(entry: LogEntry, account: CloudAccount): Record<string, unknown> {
  const { id: _id, ip_address: _address, synced: _synced, retry_count: _count, ...logged } = entry
  const { platform, language, cookieEnabled, onLine } = navigator
  return {
    ...logged,
    user_id: entry.user_id ?? account.uid,
    username: entry.username || account.email?.split('@')[0] || null,
    google_email: account.email,
    firebase_uid: account.uid,
    auth_provider: 'google.com',
    created_at: new Date().toISOString(),
    device_info: { platform, language, cookieEnabled, onLine },
  }
}
