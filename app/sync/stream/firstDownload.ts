import { nowIsoUtc } from '../../../common/time/time'
import { emitAppEvent, type ServerDataDetail } from '../../foundation/events'
import { inOneWindow } from '../../foundation/inOneWindow'
import type { MetaEntry } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { deleteByPk, startingWith } from '../../storage/reads/queries'
import { importSnapshotFrames, type SnapshotFrame } from '../apply/importSnapshot'
import { hydrateOfflineUsersFromServer } from '../service/offlineUsers'
import { downloadFrames, type FramedFile, readFrames, UnusableFileError } from './files'
import { endProgress, showProgress } from './progress'
import { type StreamUser, stageCacheKey } from './streamKeys'
import type { StreamMessage, StreamSocket } from './streamSocket'
import {
  markInitialDone,
  putMetas,
  readV3State,
  type SnapshotWatermark,
  toPosition,
  writeSnapWm,
} from './streamState'
import { mayHaveLeftovers, sweepStaleEpoch } from './sweep'

const STAGES = 3

/** The message `initial_stage_download`: one of the files that together hold everything. */
interface Stage extends FramedFile {
  stage: number
  epoch: number
  total_rows: number
  tables_done: string[]
  snap_wm: SnapshotWatermark
}

interface LoadedStage {
  stage: Stage
  body: Blob
}

interface Owner {
  user: StreamUser
  /** Ends everything when another person or branch takes over. */
  signal: AbortSignal
  getToken: () => Promise<string>
  /** Everything is here, up to the position from which the changes go on. */
  onDone: () => Promise<void>
}

/**
 * Brings the data of a whole branch to a new device, in three stages. After the first one the till can sell, the others
 * follow behind it. Each stage is kept as it was loaded until it is stored, so that a closed page or a lost connection
 * costs no second download.
 */
export class FirstDownload {
  private epoch = 0
  /** The stage to be stored next. */
  private next = 1
  private storing: Promise<void> = Promise.resolve()
  /** Pieces of work that are not done. */
  private waiting = 0
  private readonly loading = new Map<number, Promise<void>>()
  /** Tells the server that a stage is stored, on the connection where it was last offered. */
  private readonly answers = new Map<number, () => void>()
  private hasOldRows = true
  private rowsStored = 0

  constructor(private readonly owner: Owner) {}

  /** The person works already while the rest is loaded. */
  get isInBackground(): boolean {
    return this.next > 1
  }

  /** Takes up what was loaded before the page was closed, also without a connection. */
  async open(): Promise<void> {
    const { user } = this.owner
    const { snapWm } = await readV3State(user)
    const loaded = await readLoaded(user)
    this.begin(snapWm?.epoch ?? loaded[0]?.stage.epoch ?? 0)
    this.next = 1 + (snapWm?.stage ?? 0)
    if (loaded.length > 0) this.storeLoaded().catch(reportInterruption)
  }

  /** After a failure, also without a connection on which the server would offer the files again. */
  goOn(): void {
    if (this.waiting === 0) this.storeLoaded().catch(reportInterruption)
  }

  /** What the server needs to go on with the files that it has made for this device. */
  async mark(): Promise<SnapshotWatermark | null> {
    const { user } = this.owner
    const { snapWm } = await readV3State(user)
    if (snapWm) {
      const { frames, ...mark } = snapWm
      return mark
    }
    const [first] = await readLoaded(user)
    return first ? { ...first.stage.snap_wm, stage: 0 } : null
  }

  /** The server offers a stage. */
  async receive(message: StreamMessage, socket: StreamSocket): Promise<void> {
    const stage = message as StreamMessage & Stage
    if (stage.epoch !== this.epoch) this.begin(stage.epoch)
    const answer = () => void socket.send({ type: 'ack', wm: stage.snap_wm })
    if (stage.stage < this.next) return answer()
    this.answers.set(stage.stage, answer)
    await this.load(stage)
    await this.storeLoaded()
  }

  /** The server sends rows over the socket, for a device that could not load files. */
  async receiveRows(message: StreamMessage, socket: StreamSocket): Promise<void> {
    const { table, rows, epoch, total_rows, snap_wm } = message
    if (epoch !== this.epoch) this.begin(epoch)
    await this.inOrder(async () => {
      if (!socket.isOpen) return
      await this.import([{ table, rows }], epoch, Number(total_rows) || 0, 'websocket')
      await writeSnapWm(this.owner.user, snap_wm)
      socket.send({ type: 'ack', wm: snap_wm })
    })
  }

  /** The rows that came over the socket were the last ones. */
  receiveEnd(message: StreamMessage, socket: StreamSocket): Promise<void> {
    return this.inOrder(async () => {
      if (socket.isOpen) await this.complete(message as StreamMessage & Snapshot)
    })
  }

  private begin(epoch: number): void {
    this.epoch = epoch
    this.next = 1
    this.rowsStored = 0
    this.loading.clear()
    this.answers.clear()
  }

  /** Not bound to the connection that offered it: a long download goes on when only the socket breaks. */
  private load(stage: Stage): Promise<void> {
    const { user, signal, getToken } = this.owner
    const load = async () => {
      const isLoaded = (await readLoaded(user)).some(loaded => isSameStage(loaded.stage, stage))
      if (isLoaded) return
      const body = await downloadFrames(stage, await getToken(), signal)
      signal.throwIfAborted()
      await writeTogether(['meta'], tx => putMetas(tx, [[keyOf(user, stage), { stage, body }]]))
    }
    const { loading } = this
    const running = loading.get(stage.stage) ?? load()
    loading.set(stage.stage, running)
    const forget = () => loading.get(stage.stage) === running && loading.delete(stage.stage)
    running.then(forget, forget)
    return running
  }

  /** Stores the next stages in their order, as far as they are loaded. */
  private storeLoaded(): Promise<void> {
    const storeNext = () => inOneWindow(stageCacheKey(this.owner.user), () => this.storeNext())
    return this.inOrder(async () => {
      while (this.next <= STAGES && (await storeNext()));
    })
  }

  /** False when the next stage is not loaded yet. Other windows of this device store the same files. */
  private async storeNext(): Promise<boolean> {
    const { user, signal, onDone } = this.owner
    signal.throwIfAborted()
    const { initialDone, finishedAt, snapWm } = await readV3State(user)
    if (initialDone) {
      endProgress()
      await onDone()
      announceEnd(finishedAt ?? nowIsoUtc())
      // The server takes this device for a new one until it is greeted again.
      throw new Error('Another window has finished the first download')
    }
    if (snapWm?.epoch === this.epoch && Number(snapWm.stage) >= this.next) {
      this.finishStage()
      return true
    }
    const wanted = { epoch: this.epoch, stage: this.next }
    const isOnItsWay = this.loading.has(this.next)
    const loaded = (await readLoaded(user)).find(({ stage }) => isSameStage(stage, wanted))
    const isBegun = snapWm?.epoch === this.epoch && snapWm.stage === this.next - 1
    if (loaded) await this.storeStage(loaded, (isBegun && snapWm.frames) || 0)
    else if (this.answers.has(this.next) && !isOnItsWay)
      throw new Error('Another window has begun the first download anew')
    return loaded !== undefined
  }

  /** Goes on behind the frames that are stored already. */
  private async storeStage({ stage, body }: LoadedStage, storedFrames: number): Promise<void> {
    const { user } = this.owner
    const { epoch, frames, total_rows, tables_done, snap_wm } = stage
    const check = () => {
      if (epoch !== this.epoch) throw new Error('The server has begun a new download')
    }
    if (stage.stage === 1) {
      if (storedFrames === 0) this.hasOldRows = await mayHaveLeftovers()
      this.rowsStored = Math.round((total_rows * storedFrames) / (frames || 1))
      showProgress('initial', this.rowsStored, total_rows)
    }
    try {
      for await (const frame of readFrames(stage, body, storedFrames)) {
        await this.import([frame], epoch, total_rows, 'http_brotli')
        check()
        await writeSnapWm(user, { ...snap_wm, stage: stage.stage - 1, frames: ++storedFrames })
      }
    } catch (error) {
      if (error instanceof UnusableFileError) await this.forget(stage)
      throw error
    }
    check()
    emitAppEvent('serverDataArrived', {
      entity: 'initial_snapshot',
      action: 'sync',
      data: { stage: stage.stage, total_rows },
      transport: 'http_brotli',
    })
    if (stage.stage < STAGES) await writeSnapWm(user, snap_wm)
    else await this.complete({ epoch, tables_done, changes_wm0: snap_wm.changes_wm0 })
    this.finishStage()
  }

  private finishStage(): void {
    const stage = this.next++
    this.answers.get(stage)?.()
    if (stage > 1) return
    endProgress()
    emitAppEvent('initialSyncReady', { epoch: this.epoch, background: true })
  }

  /** What was loaded is no longer what the server sent: it is loaded once more. */
  private async forget(stage: Stage): Promise<void> {
    await deleteByPk('meta', keyOf(this.owner.user, stage))
    this.loading.delete(stage.stage)
  }

  private async import(
    frames: SnapshotFrame[],
    epoch: number,
    total: number,
    transport: ServerDataDetail['transport'],
  ): Promise<void> {
    const { signal } = this.owner
    await importSnapshotFrames(frames, epoch, {
      isCurrent: () => !signal.aborted,
      onApplied: ({ table }, count) => {
        this.rowsStored += count
        emitAppEvent('serverDataArrived', { entity: table, action: 'sync', data: { count }, transport })
        if (!this.isInBackground) showProgress('initial', this.rowsStored, total, table)
      },
    })
    signal.throwIfAborted()
  }

  private async complete({ epoch, tables_done, changes_wm0 }: Snapshot): Promise<void> {
    const { user, signal, onDone } = this.owner
    const position = toPosition(changes_wm0, 0)
    // Beginning at this moment instead would lose what has changed since the rows were read.
    if (!position) throw new Error('The first download ended without its position')
    if (this.hasOldRows) await sweepStaleEpoch(tables_done, { epoch, cut: position.since }, user)
    signal.throwIfAborted()
    const lastSync = await markInitialDone(user, epoch, position)
    endProgress()
    await onDone()
    void hydrateOfflineUsersFromServer({ force: true })
    emitAppEvent('serverDataArrived', { entity: 'sync', action: 'sync', data: { tables: tables_done } })
    announceEnd(lastSync)
  }

  /** One piece of work after the other, also after one that failed. */
  private inOrder(work: () => Promise<void>): Promise<void> {
    this.waiting++
    const done = this.storing.then(work).finally(() => this.waiting--)
    this.storing = done.catch(() => {})
    return done
  }
}

async function readLoaded(user: StreamUser): Promise<LoadedStage[]> {
  const stages = startingWith(`${stageCacheKey(user)}:`)
  const entries = await writeTogether(['meta'], tx => tx.getAll<MetaEntry>('meta', stages))
  // A restored backup has no files, and what stands there is loaded anew.
  return entries
    .map(({ value }) => value as LoadedStage)
    .filter(({ body }) => typeof body?.slice === 'function')
}

/** Whether it ends by itself: everything that it still has to store lies on this device. */
export async function isDownloadHere(user: StreamUser): Promise<boolean> {
  const { initialDone, snapWm } = await readV3State(user)
  if (initialDone || !snapWm?.stage) return false
  const loaded = (await readLoaded(user)).filter(({ stage }) => stage.epoch === snapWm.epoch)
  return loaded.filter(({ stage }) => stage.stage > Number(snapWm.stage)).length === STAGES - snapWm.stage
}

type StageName = Pick<Stage, 'epoch' | 'stage'>
const isSameStage = (a: StageName, b: StageName) => a.epoch === b.epoch && a.stage === b.stage
const keyOf = (user: StreamUser, { epoch, stage }: StageName) => `${stageCacheKey(user)}:${epoch}:${stage}`

interface Snapshot {
  epoch: number
  tables_done: string[]
  /** The moment of the snapshot: what has changed since follows as changes. */
  changes_wm0?: string
}

function announceEnd(lastSync: string): void {
  const detail = { lastSync, lastPullAt: lastSync, initial: true }
  emitAppEvent('syncCompleted', { ...detail, source: 'sync_v3_initial' })
  emitAppEvent('initialSyncCompleted', { ...detail, source: 'sync_v3' })
}

function reportInterruption(error: unknown): void {
  console.warn('[SyncV3] initial download interrupted; retaining downloaded data', error)
}
