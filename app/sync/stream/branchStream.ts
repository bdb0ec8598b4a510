import { nowIsoUtc } from '../../../common/time/time'
import { authService } from '../../auth/authService'
import { branchScopeId } from '../../auth/scope'
import { findPosDeviceId } from '../../foundation/device'
import { emitAppEvent } from '../../foundation/events'
import { applyBatch } from './applyBatch'
import { type ChangesBatch, ChangesQueue } from './changesQueue'
import { followEarlyChanges, recallEarlyChanges } from './earlyChanges'
import { UnusableFileError } from './files'
import { FirstDownload } from './firstDownload'
import { IntegrityRequests } from './integrityRequests'
import { adaptBatchSize, probeNetworkTier } from './networkTier'
import { endProgress, FEW_CHANGES, showProgress, showWaiting } from './progress'
import { PeerChanges } from './relay'
import type { StreamUser } from './streamKeys'
import { type StreamMessage, StreamSocket } from './streamSocket'
import { ensureStreamVersion, readV3State } from './streamState'

const RECONNECT_MS = 2_000
const FILE_FEATURES = [
  'changes_brotli_http_v1',
  'initial_brotli_http',
  'initial_brotli_snapshot',
  'initial_brotli_staged_v1',
]

/** Some networks let the socket through and spoil downloads. Then everything comes over the socket. */
let canLoadFiles = true

/**
 * Follows the data of one branch for one person: the first download, then every change, over one connection after the
 * other until it is stopped. Whatever was begun ends with its signal; for others there is another stream.
 */
export class BranchStream {
  /** Every change that the server had when we connected is here. */
  isCaughtUp = false
  lastBatchAt = 0
  readonly integrity: IntegrityRequests
  private readonly ended = new AbortController()
  private readonly download: FirstDownload
  private readonly changes: ChangesQueue
  private readonly peers: PeerChanges
  private hasFirstDownload = false
  private isDownloading = false
  private socket: StreamSocket | null = null
  private session: StreamMessage | null = null
  private tier = probeNetworkTier()
  private batchSize = this.tier.batchSize
  /** How often another size was proposed since the last change. */
  private proposals = 0
  private hasChangedBranch = false
  private endPause = () => {}

  constructor(
    readonly user: StreamUser,
    /** The server no longer knows where this device is. */
    private readonly onLost: () => void,
  ) {
    const { signal } = this.ended
    const owner = { user, signal, getToken: needToken }
    this.peers = new PeerChanges(user, signal)
    this.changes = new ChangesQueue({
      ...owner,
      apply: rows => applyBatch(rows, () => !signal.aborted),
      onApplied: (batch, { applyMs, socket }) => {
        if (socket?.isOpen) this.follow(batch, applyMs)
        // Of what a former connection has left here: the next one does not count it.
        else if (!this.session || batch.catchup_sent >= batch.catchup_total) showWaiting(this.changes.count)
      },
    })
    this.download = new FirstDownload({ ...owner, onDone: () => this.beginChanges() })
    const supports = (feature: string) => this.isConnected && !!this.session?.features?.includes(feature)
    this.integrity = new IntegrityRequests({
      send: message => this.send(message),
      canCompare: () => supports('integrity'),
      canRepair: () => supports('integrity_v2'),
      batchSize: () => this.batchSize,
    })
    void this.run()
  }

  /** Some networks let a socket open and carry nothing over it: the server must have been heard. */
  get isConnected(): boolean {
    return this.session !== null && (this.socket?.isOpen ?? false)
  }

  get isStopped(): boolean {
    return this.ended.signal.aborted
  }

  get isLoadingFirst(): boolean {
    return !this.hasFirstDownload
  }

  /** The server's changes cannot be stored on this device. */
  get isStuck(): boolean {
    return this.changes.isStuck
  }

  /** Rows are being stored, or more of them are known to come. Nobody waits for those that cannot be stored. */
  get isBusy(): boolean {
    const isArriving = !this.isCaughtUp || !this.changes.isEmpty
    return (isArriving && !this.isStuck) || this.peers.isBusy
  }

  get takesRelays(): boolean {
    return this.session?.relay_enabled !== false
  }

  send(message: StreamMessage): boolean {
    return this.socket?.send(message) ?? false
  }

  async answers(withinMs: number): Promise<boolean> {
    return (await this.socket?.answers(withinMs)) ?? false
  }

  /** Tries at once instead of after a pause, and looks whether an open connection still lives. */
  connectNow(): void {
    this.endPause()
    this.changes.tryNow()
    if (this.socket?.isOpen) this.socket.check()
  }

  stop(reason = 'sync_v3_stopped'): void {
    this.integrity.endAll(reason)
    this.ended.abort()
    this.socket?.close()
    this.endPause()
    this.changes.tryNow()
    endProgress()
  }

  private async run(): Promise<void> {
    while (!this.isStopped) {
      try {
        await this.open()
        await this.connect()
      } catch (error) {
        if (!this.isStopped) console.warn('[SyncV3] connect failed', error)
      }
      await this.pause()
    }
  }

  /** What this device has already goes on by itself, also without a connection. */
  private async open(): Promise<void> {
    await ensureStreamVersion(this.user)
    const { initialDone } = await readV3State(this.user)
    if (initialDone) return this.beginChanges()
    if (this.isDownloading) return this.download.goOn()
    // Also when another window of this device has begun to load everything anew: either may finish it.
    this.hasFirstDownload = false
    const { user, ended } = this
    await recallEarlyChanges(user)
    await this.download.open()
    this.isDownloading = true
    followEarlyChanges({ user, isCurrent: () => !ended.signal.aborted }).catch(error =>
      console.warn('[SyncV3] changes come after the first download', error),
    )
  }

  private async beginChanges(): Promise<void> {
    if (this.hasFirstDownload) return
    await this.changes.open()
    this.hasFirstDownload = true
    this.isDownloading = false
  }

  private async connect(): Promise<void> {
    const token = await needToken()
    if (this.isStopped) return
    const socket = new StreamSocket(token, this.user, message => this.hear(message, socket))
    this.socket = socket
    try {
      await socket.opened()
      socket.send(await this.hello())
      await socket.closed
    } finally {
      socket.close()
      this.isCaughtUp = false
      // Cut off, a till tells what it knows. Where no connection opens, changes are fetched in another way.
      if (this.session && this.hasFirstDownload) showWaiting(this.changes.count)
      this.session = null
      this.integrity.endAll('sync_v3_disconnected')
    }
  }

  private pause(): Promise<void> {
    return new Promise(resolve => {
      const timer = setTimeout(resolve, RECONNECT_MS)
      this.endPause = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }

  private async hello(): Promise<StreamMessage> {
    const { user, hasFirstDownload } = this
    const { epoch } = await readV3State(user)
    const end = hasFirstDownload ? await this.changes.end() : null
    const changesMark = end && { phase: 'changes', since: end.since, next_cursor_id: end.cursor_id }
    this.tier = probeNetworkTier()
    this.batchSize = this.tier.batchSize
    return {
      type: 'hello',
      client_device_id: findPosDeviceId(),
      protocol_version: 3,
      initial_done: hasFirstDownload,
      last_ack_wm: hasFirstDownload ? changesMark : await this.download.mark(),
      since: end?.since,
      next_cursor_id: end?.cursor_id ?? 0,
      epoch,
      batch_size: this.batchSize,
      business_id: user.business_id,
      branch_id: branchScopeId(user) ?? undefined,
      features: [
        'ack',
        'reauth',
        'checksum',
        'newest_first',
        'updated_at',
        'integrity',
        'integrity_v2',
        'branch_scope',
        'changes_durable_queue_v1',
        ...(canLoadFiles ? FILE_FEATURES : []),
      ],
    }
  }

  private async hear(message: StreamMessage, socket: StreamSocket): Promise<void> {
    try {
      await this.handle(message, socket)
    } catch (error) {
      // It is tried again on the next connection, from what is stored.
      if (this.isStopped) return
      console.warn(`[SyncV3] ${message.type} failed`, error)
      if (error instanceof UnusableFileError) canLoadFiles = false
      socket.close()
    }
  }

  private async handle(message: StreamMessage, socket: StreamSocket): Promise<void> {
    if (message.type.startsWith('integrity_')) this.integrity.hear(message)
    switch (message.type) {
      case 'session_ready':
        return this.begin(message, socket)
      case 'initial_stage_download':
        return this.download.receive(message, socket)
      case 'initial_batch':
        return this.download.receiveRows(message, socket)
      case 'initial_done':
        return this.download.receiveEnd(message, socket)
      case 'changes_batch':
      case 'changes_batch_download':
        this.lastBatchAt = Date.now()
        return this.changes.receive(message, socket)
      case 'relay_change':
        this.peers.receive(message)
        break
      case 'resync_required':
        console.warn('[SyncV3] resync_required', message.reason)
        this.onLost()
        break
      case 'error':
        console.warn('[SyncV3] server error', message.message)
        // This socket is the first to hear that a member was deactivated; a "no" to the question signs out.
        if (message.code === 'SESSION_ENDED') authService.getCurrentUser().catch(() => {})
        if (message.fatal) socket.close()
    }
  }

  private async begin(session: StreamMessage, socket: StreamSocket): Promise<void> {
    if (session.scope?.mismatch) return this.changeBranch(session.scope.branch_id, socket)
    this.hasChangedBranch = false
    this.session = session
    // The server goes by what the hello has said, whatever was stored since.
    if (session.changes_wm0) socket.send({ type: 'start_initial' })
    // Before the first of them is here, the figures lack them already.
    if (session.catchup_total > FEW_CHANGES) showProgress('catchup', 0, session.catchup_total)
  }

  /** The server has this person in another branch than the device: it is told once, then a person has to look. */
  private async changeBranch(serverBranchId: number | null, socket: StreamSocket): Promise<void> {
    socket.close()
    const branchId = branchScopeId(this.user)
    if (branchId !== null && !this.hasChangedBranch) {
      this.hasChangedBranch = true
      const { business_id } = this.user
      return authService.settleBranch(branchId, business_id == null ? null : Number(business_id))
    }
    console.error('[SyncV3] branch scope still mismatched after repair — sync paused for this branch')
    emitAppEvent('syncV3ScopeMismatch', { client_branch_id: branchId, server_branch_id: serverBranchId })
    this.stop()
  }

  private follow({ rows, live, catchup_sent, catchup_total }: ChangesBatch, applyMs: number): void {
    if (!live) {
      showProgress('catchup', catchup_sent, catchup_total)
      this.adaptBatchSize(applyMs, rows.length)
      return
    }
    const isNews = !this.isCaughtUp || rows.length > 0
    const source = this.isCaughtUp ? 'sync_v3_live' : 'sync_v3_catchup'
    this.isCaughtUp = true
    // Others may send more at once than this device can store: then it is behind again.
    showWaiting(this.changes.count)
    const time = nowIsoUtc()
    if (isNews) emitAppEvent('syncCompleted', { lastSync: time, lastPullAt: time, source })
  }

  private adaptBatchSize(applyMs: number, rowCount: number): void {
    const batch_size = adaptBatchSize(this.batchSize, { applyMs, rowCount, tierMax: this.tier.batchSize })
    if (batch_size === this.batchSize) return
    this.proposals += 1
    // One quick batch proves little, a slow one holds up the person at once.
    if (batch_size > this.batchSize && this.proposals < 2) return
    this.proposals = 0
    this.batchSize = batch_size
    this.send({ type: 'set_batch_size', batch_size })
  }
}

async function needToken(): Promise<string> {
  const token = await authService.getToken()
  if (!token) throw new Error('Nobody is signed in')
  return token
}
