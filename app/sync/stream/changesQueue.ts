import { nowIsoUtc } from '../../../common/time/time'
import type { ServerDataDetail } from '../../foundation/events'
import { inOneWindow } from '../../foundation/inOneWindow'
import type { MetaEntry } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { startingWith } from '../../storage/reads/queries'
import { noteServerRows, type ServerRow } from '../apply/applyServerRows'
import { announceBatch } from './applyBatch'
import { type BatchFile, downloadBatch } from './files'
import { endProgress, FEW_CHANGES, showProgress } from './progress'
import { queueKey, type StreamUser, v3Keys } from './streamKeys'
import type { StreamMessage, StreamSocket } from './streamSocket'
import { type ChangesPosition, putMetas, putPosition, readV3State, toPosition } from './streamState'

/** Further batches wait at the server until these are applied. */
const MAX_WAITING = 32
const MAX_CHARACTERS = 16_000_000
/** What cannot be stored now is tried again after this time, and after twice as long with each failure. */
const FIRST_RETRY_MS = 5_000
const LONGEST_RETRY_MS = 5 * 60_000

/** The message `changes_batch`. */
export interface ChangesBatch {
  rows: ServerRow[]
  /** True once the device is up to date. */
  live: boolean
  catchup_sent: number
  catchup_total: number
}

interface ReceivedBatch {
  /** Where the batch is stored until it is applied; one without rows is not. */
  key: string | null
  /** The number after which it begins. */
  start?: number
  /** Whoever has applied the batch is here. */
  end: ChangesPosition
  /** The message as JSON. */
  text: string
  /** How many changes it brings. Earlier versions did not store it. */
  count?: number
  transport?: ServerDataDetail['transport']
  /** The connection that brought it; none for one that was received before the page was opened. */
  socket?: StreamSocket
}

interface Owner {
  user: StreamUser
  /** Ends everything when another person or branch takes over. */
  signal: AbortSignal
  getToken: () => Promise<string>
  apply: (rows: readonly ServerRow[]) => Promise<unknown>
  /** Also when another window of this device was first. */
  onApplied: (batch: ChangesBatch, result: Applied) => void
}

interface Applied {
  applyMs: number
  socket?: StreamSocket
}

/**
 * Changes are stored as they come and applied one batch after the other. The server hears of a batch as soon as it is
 * stored, so that what was received is never sent again, whatever happens to this page.
 */
export class ChangesQueue {
  private readonly waiting: ReceivedBatch[] = []
  private onOpen = () => {}
  /** Changes may come while the end of the first download is still being stored. */
  private receiving: Promise<unknown> = new Promise<void>(resolve => {
    this.onOpen = resolve
  })
  private isApplying = false
  /** The number up to which changes were received. */
  private lastNo = 0
  private onRoom = () => {}
  /** How often in a row the next batch could not be applied. */
  private failures = 0
  private endPause = () => {}

  constructor(private readonly owner: Owner) {}

  get isEmpty(): boolean {
    return this.waiting.length === 0
  }

  /** How many changes were received and are not applied yet. */
  get count(): number {
    return this.waiting.reduce((sum, { count = 0 }) => sum + count, 0)
  }

  /** The next batch cannot be applied here, and all that came after it waits. A single failure says nothing yet. */
  get isStuck(): boolean {
    return this.failures > 1
  }

  /** Tries a batch that could not be applied at once instead of after the pause. */
  tryNow(): void {
    this.endPause()
  }

  /** Begins, with what was received before the page was closed. */
  async open(): Promise<void> {
    const stored = await writeTogether(['meta'], tx =>
      tx.getAll<MetaEntry>('meta', startingWith(`${queueKey(this.owner.user)}:`)),
    )
    // Only this file writes under these keys.
    this.waiting.push(...stored.map(({ key, value }) => ({ ...(value as Omit<ReceivedBatch, 'key'>), key })))
    this.onOpen()
    void this.applyAll()
  }

  /** Where the server has to go on: after the last batch that is stored, applied or not. */
  async end(): Promise<ChangesPosition | null> {
    await this.receiving
    const end = this.waiting.at(-1)?.end ?? (await readV3State(this.owner.user)).position
    this.lastNo = end?.cursor_id ?? 0
    return end
  }

  /** Takes a message `changes_batch` or `changes_batch_download`; they are stored in the order of their arrival. */
  receive(message: StreamMessage, socket: StreamSocket): Promise<void> {
    const received = this.receiving.then(() => this.store(message, socket))
    // What has come behind a lost batch must not be taken: nobody would ask for the lost one again.
    this.receiving = received.catch(() => socket.close())
    return received
  }

  private async store(message: StreamMessage, socket: StreamSocket): Promise<void> {
    const { user, getToken } = this.owner
    while (this.isFull() && socket.isOpen) await this.room(socket.signal)
    if (!socket.isOpen) return
    const text =
      message.type === 'changes_batch'
        ? JSON.stringify(message)
        : await downloadBatch(message as StreamMessage & BatchFile, await getToken(), socket.signal)
    const end = toPosition(message.wm?.next_since, message.wm?.next_cursor_id)
    if (!end) throw new Error('A batch of changes came without its position')

    const count: number = message.type === 'changes_batch' ? message.rows.length : message.batch_rows
    const key = count !== 0 ? `${queueKey(user)}:${String(end.cursor_id).padStart(16, '0')}` : null
    // The next connection has asked for these changes again.
    if (!socket.isOpen) return
    const transport = message.type === 'changes_batch' ? 'websocket' : 'http_brotli'
    const batch = { start: this.lastNo, end, text, count, transport } as const
    if (key) await writeTogether(['meta'], tx => putMetas(tx, [[key, batch]]))
    this.lastNo = end.cursor_id
    socket.send({ type: 'changes_received', wm: message.wm })
    this.waiting.push({ ...batch, key, socket })
    void this.applyAll()
  }

  private isFull(): boolean {
    const size = this.waiting.reduce((sum, { text }) => sum + text.length, 0)
    return this.waiting.length >= MAX_WAITING || size >= MAX_CHARACTERS
  }

  private room(signal: AbortSignal): Promise<void> {
    return new Promise(resolve => {
      this.onRoom = resolve
      signal.addEventListener('abort', () => resolve(), { once: true })
    })
  }

  private async applyAll(): Promise<void> {
    if (this.isApplying) return
    this.isApplying = true
    const { signal } = this.owner
    for (let next = this.waiting[0]; next && !signal.aborted; next = this.waiting[0]) {
      try {
        await this.applyOne(next)
        this.failures = 0
      } catch (error) {
        if (signal.aborted) break
        console.error('[SyncV3] changes import paused; saved queue retained', error)
        this.failures++
        if (this.isStuck) endProgress()
        await this.pause()
      }
    }
    this.isApplying = false
  }

  private pause(): Promise<void> {
    const inMs = Math.min(FIRST_RETRY_MS * 2 ** (this.failures - 1), LONGEST_RETRY_MS)
    return new Promise(resolve => {
      setTimeout(resolve, inMs)
      this.endPause = resolve
    })
  }

  private async applyOne({
    key,
    start: after = 0,
    end,
    text,
    transport,
    socket,
  }: ReceivedBatch): Promise<void> {
    const { user, signal, apply, onApplied } = this.owner
    const batch: ChangesBatch = JSON.parse(text)
    const { rows, live, catchup_sent, catchup_total } = batch
    // It may take long to store, and the figures lack it already.
    if (!live && catchup_total > FEW_CHANGES)
      showProgress('catchup', catchup_sent - rows.length, catchup_total)
    const start = performance.now()
    await inOneWindow(queueKey(user), async () => {
      const { initialDone, position } = await readV3State(user)
      const lastNo = position?.cursor_id ?? 0
      const isAhead = !position || end.cursor_id > lastNo
      // Another window has loaded everything anew, perhaps over newer rows: the changes before this batch come again.
      const followsPosition = initialDone && after <= lastNo
      if (isAhead) await apply(batch.rows)
      else noteServerRows(batch.rows)
      await writeTogether(['meta'], tx => {
        signal.throwIfAborted()
        if (isAhead && followsPosition) putPosition(tx, user, end)
        putMetas(tx, [[v3Keys(user).lastPullAt, nowIsoUtc()]])
        if (key) tx.delete('meta', key)
      })
    })
    this.waiting.shift()
    this.onRoom()
    announceBatch(batch.rows, transport)
    onApplied(batch, { applyMs: performance.now() - start, socket })
  }
}
