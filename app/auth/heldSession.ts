import { emitAppEvent } from '../foundation/events'
import { eraseSession, isStoredSession, keepInWindow, restoreSession, saveSession } from './sessionCopies'
import type { Session, SessionUser } from './types'

/** An offline switch that the server has not confirmed yet. */
export interface PendingBranchSwitch {
  branch_id: number
  business_id: number | null
  user_id: number
}

/** The server says that this session has ended. Nothing else ever signs a device out by itself. */
export class SessionEndedError extends Error {
  constructor() {
    super('401 Unauthorized - Token expired or invalid')
  }
}

/** The session as this window holds it: what everybody asks, and the copies that outlive the page. */
export class HeldSession {
  token: string | null = null
  user: SessionUser | null = null
  /** For whom the screens have read: it outlives the session, since the same person may go on where it ended. */
  private reader: SessionUser | null = null
  branchSwitchInProgress = false
  /** Raised with every branch switch; an answer asked for under an older number is dropped. */
  scopeRevision = 0
  /** Undefined until the offline database was asked. Every call to the server needs it, so it is read once. */
  pendingSwitch: PendingBranchSwitch | null | undefined
  /** The one that the server has refused, once the person has been told. */
  refusedSwitch: PendingBranchSwitch | null | undefined
  /** The server is being asked to confirm an offline switch; calls wait for it instead of failing. */
  confirmation: Promise<boolean> | undefined
  readonly ready: Promise<void> = this.restore()

  private async restore(): Promise<void> {
    const session = await restoreSession()
    this.token = session?.token ?? null
    this.user = this.reader = session?.user ?? null
  }

  private setUser(user: SessionUser | null): void {
    const isOther = (['id', 'business_id', 'branch_id'] as const).some(id => user?.[id] !== this.reader?.[id])
    this.user = this.reader = user
    if (isOther) emitAppEvent('scopeChanged')
  }

  /** Another sign-in or another scope: replaces what was stored, whoever stored it. */
  async keep(session: Session): Promise<void> {
    this.token = session.token
    this.setUser(session.user)
    keepInWindow(session)
    await saveSession(session)
  }

  /** News about the same session. Does not bring back one that another window has ended or replaced. */
  async update(change: Partial<Session>): Promise<void> {
    const former = this.token
    if (!former) return
    const session = { token: change.token ?? former, user: change.user ?? this.user }
    this.token = session.token
    this.setUser(session.user)
    keepInWindow(session)
    if (isStoredSession(former)) await saveSession(session)
  }

  /** Out of memory at once, so that nothing that wakes up now can still use the session. */
  async end(announce: () => void): Promise<void> {
    this.forget(announce)
    await eraseSession()
  }

  /** Leaves the stored copies alone: they may be the next person's by now. */
  forget(announce: () => void): void {
    this.token = null
    this.user = null
    keepInWindow(null)
    announce()
  }

  /** Whether an answer that was asked for with this token and number may still change anything. */
  isCurrent(token: string, revision: number): boolean {
    return this.token === token && this.scopeRevision === revision && !this.branchSwitchInProgress
  }
}
