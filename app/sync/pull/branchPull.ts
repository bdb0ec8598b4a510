import { authService } from '../../auth/authService'
import { branchScopeId } from '../../auth/scope'
import { isUiBusy } from '../../storage/database/busy'
import { webSocketService } from '../realtime/webSocketService'
import { ensureHeldBillsIntegrity } from '../service/heldBills'
import type { StreamUser } from '../stream/streamKeys'
import { clearForResync, readV3State } from '../stream/streamState'
import { applyLiveChanges, type LiveChanges, pullChanges } from './changePages'
import { backfillHistoryAfterInitial } from './history'
import { inTurn, NotFetchedError, OtherBranchError, type Puller } from './puller'
import { ensureInitialSync } from './wholeDownload'

const PULL_EVERY_MS = 30_000
const LOOK_AGAIN_MS = 1_000
const LONGEST_PUT_OFF_MS = 120_000
const FIRST_RETRY_MS = 2_500
const VERIFY_HELD_BILLS_COOLDOWN_MS = 5 * 60_000
/** More messages than these are not kept in memory: their changes are pulled. */
const MOST_WAITING = 16

/**
 * Follows the data of one branch for one person without the change stream: one download, then pages of changes over
 * HTTP. While the realtime socket is open it brings them at once.
 */
export class BranchPull implements Puller {
  private isStopped = false
  private running: Promise<void> | null = null
  private next: Promise<void> | null = null
  private timer: ReturnType<typeof setTimeout> | undefined
  private failures = 0
  private hasFetched = true
  private waitingMessages = 0
  private hasSeenRows = false
  private hasChangedBranch = false
  private isBackfilling = false
  private verifiedAt = Number.NEGATIVE_INFINITY

  constructor(readonly user: StreamUser) {}

  readonly isCurrent = () => !this.isStopped

  get isBusy(): boolean {
    return this.running !== null || this.waitingMessages > 0 || this.isBackfilling
  }

  /** What the server sends cannot be stored on this device. A single failure says nothing yet. */
  get isStuck(): boolean {
    return this.failures > 1 && this.hasFetched
  }

  stop(): void {
    this.isStopped = true
    clearTimeout(this.timer)
  }

  /** Resolves when all that the server has now is here. Whoever asks during a run gets the one that follows it. */
  catchUp(): Promise<void> {
    if (this.running) {
      const again = () => {
        this.next = null
        return this.catchUp()
      }
      this.next ??= this.running.then(again, again)
      return this.next
    }
    this.running = this.run().finally(() => {
      this.running = null
      this.planNext()
    })
    return this.running
  }

  /** The same for those who do not wait: a failure is tried again by itself. */
  wake(): void {
    this.catchUp().catch(error => this.isStopped || console.warn('[Sync] pull failed:', error))
  }

  /** Loads everything anew. What this device has stays until then, and what it has not sent stays anyway. */
  async restart(): Promise<void> {
    await inTurn(this, () => clearForResync(this.user))
    await this.catchUp()
  }

  async hear(message: LiveChanges): Promise<void> {
    if (this.waitingMessages >= MOST_WAITING) return this.wake()
    this.waitingMessages++
    // A pull that meets the same failure reports it.
    const isStored = await applyLiveChanges(this, message).catch(() => false)
    this.waitingMessages--
    if (!isStored) this.wake()
  }

  private async run(): Promise<void> {
    if (this.isStopped) return
    try {
      await this.fetchAll()
      this.failures = 0
      this.hasChangedBranch = false
    } catch (error) {
      this.failures++
      this.hasFetched = !(error instanceof NotFetchedError)
      if (error instanceof OtherBranchError) await this.changeBranch()
      throw error
    }
    const { position } = await readV3State(this.user)
    if (this.isStopped) return
    if (position) webSocketService.send({ type: 'request_sync', ...position })
    void this.backfill()
    void this.verifyAndSyncMissingData()
  }

  private async fetchAll(): Promise<void> {
    // Looked for once: a shop that has no product yet would be loaded again and again.
    await ensureInitialSync(this, { looksForRows: !this.hasSeenRows })
    this.hasSeenRows = true
    if ((await pullChanges(this)) !== 'lost') return
    await ensureInitialSync(this)
    await pullChanges(this)
  }

  /** A pull that is due waits for the end of the bill, but not for ever: at some tills one always lies there. */
  private planNext(putOffMs = 0): void {
    clearTimeout(this.timer)
    if (this.isStopped) return
    const inMs = this.failures > 0 ? FIRST_RETRY_MS * 2 ** (this.failures - 1) : PULL_EVERY_MS
    const pullUnlessBusy = () => {
      const isBusy = isUiBusy() && putOffMs < LONGEST_PUT_OFF_MS
      if (document.visibilityState === 'visible' && !isBusy) this.wake()
      else this.planNext(putOffMs + LOOK_AGAIN_MS)
    }
    this.timer = setTimeout(pullUnlessBusy, putOffMs > 0 ? LOOK_AGAIN_MS : Math.min(inMs, PULL_EVERY_MS))
  }

  /** The server is told once where this device works; then a person has to look. */
  private async changeBranch(): Promise<void> {
    const branchId = branchScopeId(this.user)
    if (branchId === null || this.hasChangedBranch) return
    await authService.settleBranch(branchId, Number(this.user.business_id))
    // Only now: a request that got lost has told it nothing, and no pull would ever work again.
    this.hasChangedBranch = true
  }

  private async backfill(): Promise<void> {
    if (this.isBackfilling) return
    this.isBackfilling = true
    await backfillHistoryAfterInitial(this)
    this.isBackfilling = false
  }

  /** A held bill that this device has lost comes back. */
  private async verifyAndSyncMissingData(): Promise<void> {
    const isDue = performance.now() - this.verifiedAt >= VERIFY_HELD_BILLS_COOLDOWN_MS
    if (!isDue || document.visibilityState !== 'visible') return
    this.verifiedAt = performance.now()
    await ensureHeldBillsIntegrity({ force: true }).catch(error =>
      console.warn('[Sync] Data verification error:', error),
    )
  }
}
