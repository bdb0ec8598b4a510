import { newLocalId } from '../../../common/records/ids'
import type { StreamMessage } from './streamSocket'

/** What a table contains, as both sides work it out. */
export interface TableDigest {
  count: number
  fingerprint?: string
  error?: string
}

export interface DigestAnswer {
  type?: string
  tables?: Record<string, TableDigest>
  generated_at?: string
}

interface Comparison {
  tables: readonly string[]
  /** What this device has: a digest and the hashes of all rows for each table. */
  digests: Record<string, unknown>
  local_hashes: Record<string, unknown>
  window_days: number
  /** Stores rows that differ. The server is answered after it. */
  applyBatch: (table: string, rows: Record<string, unknown>[]) => Promise<unknown>
}

interface Link {
  /** False when there is no open socket. */
  send: (message: StreamMessage) => boolean
  canCompare: () => boolean
  canRepair: () => boolean
  batchSize: () => number
}

interface Conversation {
  isRepair: boolean
  hear: (message: StreamMessage) => void
  end: (error: Error) => void
}

/** Comparing this device's tables with the server's over the change stream. Each answer names its request. */
export class IntegrityRequests {
  private readonly open = new Map<string, Conversation>()

  constructor(private readonly link: Link) {}

  async requestDigest(tables: readonly string[], window_days: number): Promise<DigestAnswer> {
    if (!this.link.canCompare()) throw new Error('sync_v3_integrity_unavailable')
    return this.converse<DigestAnswer>(
      { type: 'integrity_digest', tables, window_days },
      { timeoutMs: 60_000, name: 'integrity', timeout: 'integrity_timeout:integrity_digest' },
      // It says for each table what went wrong there, so that even one with an error is an answer.
      (answer, resolve) => resolve(answer),
    )
  }

  /** The server compares everything itself and sends the rows that differ, portion by portion. */
  async repair({ applyBatch, ...comparison }: Comparison): Promise<void> {
    if (!this.link.canRepair()) throw new Error('sync_v3_integrity_v2_unavailable')
    if ([...this.open.values()].some(({ isRepair }) => isRepair)) throw new Error('integrity_v2_busy')

    const storeBatch = async ({ table, rows, snap_wm }: StreamMessage) => {
      await applyBatch(table, rows)
      this.link.send({ type: 'ack', wm: snap_wm })
    }
    return this.converse<void>(
      { type: 'integrity_v2_start', ...comparison, batch_size: this.link.batchSize() },
      { timeoutMs: 600_000, name: 'integrity_v2', timeout: 'integrity_v2_timeout' },
      (answer, resolve, reject) => {
        if (answer.type === 'integrity_v2_batch') storeBatch(answer).catch(reject)
        if (answer.type !== 'integrity_v2_done') return
        if (answer.error) reject(new Error(String(answer.error)))
        else resolve()
      },
    )
  }

  /** An answer from the server; nobody may have asked for it any more. */
  hear(message: StreamMessage): void {
    const conversation = this.open.get(String(message.request_id))
    const isRepair = message.type.startsWith('integrity_v2_')
    if (conversation?.isRepair === isRepair) conversation.hear(message)
  }

  /** The socket has gone: no answer will come any more. */
  endAll(reason: string): void {
    for (const { end } of this.open.values()) end(new Error(reason))
  }

  private converse<T>(
    message: StreamMessage,
    { timeoutMs, name, timeout }: { timeoutMs: number; name: string; timeout: string },
    hear: (answer: StreamMessage, resolve: (result: T) => void, reject: (error: Error) => void) => void,
  ): Promise<T> {
    const id = `int_${newLocalId()}`
    return new Promise<T>((resolve, reject) => {
      const forget = () => {
        clearTimeout(timer)
        this.open.delete(id)
      }
      const fail = (error: Error) => {
        forget()
        reject(error)
      }
      const timer = setTimeout(() => fail(new Error(`sync_v3_${timeout}`)), timeoutMs)
      const succeed = (result: T) => {
        forget()
        resolve(result)
      }
      this.open.set(id, {
        isRepair: name === 'integrity_v2',
        hear: answer => hear(answer, succeed, fail),
        end: fail,
      })
      if (!this.link.send({ ...message, request_id: id })) fail(new Error(`sync_v3_${name}_send_failed`))
    })
  }
}
