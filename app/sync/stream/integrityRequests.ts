import { isServerId, newLocalId } from '../../../common/records/ids'
import type { StreamMessage } from './streamSocket'

type Row = Record<string, unknown>

/** The server's answers are messages of the stream. */
interface Answer {
  type?: string
}

/** What a table contains, as both sides work it out. */
export interface TableDigest {
  count: number
  fingerprint?: string
  max_id?: number
  error?: string
}

export interface DigestAnswer extends Answer {
  tables?: Record<string, TableDigest>
  generated_at?: string
  error?: string
}

export interface RowHash {
  id: number
  h: string
}

export interface HashesAnswer {
  table?: string
  business_id?: number
  branch_id?: number | null
  count: number
  algorithm: string
  error?: string
  rows: RowHash[]
}

export interface RowsAnswer extends Answer {
  table?: string
  rows?: Row[]
}

export interface RepairTotals extends Answer {
  matched?: string[]
  mismatched?: { table: string; local_count: number; server_count: number; need_ids: number }[]
  need_total?: number
  batch_size?: number
}

export interface RepairBatch extends Answer {
  table?: string
  rows?: Row[]
  snap_wm?: { offset?: number; [field: string]: unknown }
}

export interface RepairResult extends RepairTotals {
  errors?: unknown[]
  repaired_ids?: number
  /** Rows that were stored, by the server's count or else by ours. */
  repaired: number
  totals: RepairTotals | null
  transport: 'v3'
}

export interface RepairOptions {
  /** What this device has: a digest and the hashes of all rows for each table. */
  digests: Record<string, unknown>
  local_hashes: Record<string, unknown>
  tables?: readonly string[]
  window_days?: number
  batch_size?: number
  timeoutMs?: number
  /** Stores the rows and gives how many it stored. The server is answered after it. */
  applyBatch: (table: string, rows: Row[]) => Promise<number>
  onTotals?: (totals: RepairTotals) => unknown
  onBatch?: (batch: RepairBatch, repaired: number) => unknown
}

/** The error of a repair that the server ended. */
class RepairError extends Error {
  constructor(
    message: string,
    readonly integrityV2: RepairTotals,
    readonly repaired: number,
  ) {
    super(message)
  }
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

  get canCompare(): boolean {
    return this.link.canCompare()
  }

  get canRepair(): boolean {
    return this.link.canRepair()
  }

  requestDigest(
    tables?: readonly string[] | null,
    { timeoutMs = 60_000, countOnly = false, windowDays = 0 } = {},
  ): Promise<DigestAnswer> {
    const message = {
      type: 'integrity_digest',
      ...(tables?.length && { tables }),
      ...(countOnly && { count_only: true }),
      ...(windowDays > 0 && { window_days: Math.trunc(windowDays) }),
    }
    // A digest says for each table what went wrong there, so that even one with an error is an answer.
    return this.ask(message, timeoutMs, (answer, resolve) => resolve(answer))
  }

  requestHashes(table: string, { timeoutMs = 120_000 } = {}): Promise<HashesAnswer> {
    const rows: RowHash[] = []
    let first: StreamMessage | undefined
    return this.ask({ type: 'integrity_hashes', table }, timeoutMs, (page, resolve, reject) => {
      first ??= page
      if (Array.isArray(page.rows)) for (const row of page.rows) rows.push(row)
      if (page.done === false) return
      if (page.error) return reject(new Error(String(page.error)))
      const { business_id, branch_id, count, algorithm, error } = first as Partial<HashesAnswer>
      resolve({
        table: String(first.table ?? table),
        business_id,
        branch_id,
        count: Number(count) || rows.length,
        algorithm: algorithm ?? 'sha256-v1',
        error,
        rows,
      })
    })
  }

  requestRows(table: string, ids: readonly unknown[], { timeoutMs = 120_000 } = {}): Promise<RowsAnswer> {
    const wanted = [...new Set(ids.filter(isServerId).map(Number))]
    const message = { type: 'integrity_rows', table, ids: wanted }
    return this.ask(message, timeoutMs, (answer, resolve, reject) =>
      answer.error ? reject(new Error(String(answer.error))) : resolve(answer),
    )
  }

  /** The server compares everything itself and sends the rows that differ, portion by portion. */
  async repair(options: RepairOptions): Promise<RepairResult> {
    const { digests, local_hashes, tables, window_days, batch_size, timeoutMs, applyBatch } = options
    if (!this.link.canRepair()) throw new Error('sync_v3_integrity_v2_unavailable')
    if ([...this.open.values()].some(({ isRepair }) => isRepair)) throw new Error('integrity_v2_busy')

    let totals: RepairTotals | null = null
    let repaired = 0
    const storeBatch = async (batch: RepairBatch) => {
      const stored = Number(await applyBatch(String(batch.table ?? ''), batch.rows ?? [])) || 0
      repaired += stored
      await tell(() => options.onBatch?.(batch, stored))
      if (batch.snap_wm) this.link.send({ type: 'ack', wm: batch.snap_wm })
    }
    const message = {
      type: 'integrity_v2_start',
      digests,
      local_hashes,
      ...(tables?.length && { tables }),
      window_days: window_days || 7,
      batch_size: batch_size || this.link.batchSize(),
    }
    return this.converse<RepairResult>(
      message,
      { timeoutMs: timeoutMs || 600_000, name: 'integrity_v2', timeout: 'integrity_v2_timeout' },
      (answer, resolve, reject) => {
        if (answer.type === 'integrity_v2_totals') {
          totals = answer
          void tell(() => options.onTotals?.(answer))
        } else if (answer.type === 'integrity_v2_batch') {
          storeBatch(answer).catch(reject)
        } else if (answer.type === 'integrity_v2_done') {
          if (answer.error) return reject(new RepairError(String(answer.error), answer, repaired))
          const result = { ...answer, repaired: Number(answer.repaired_ids) || repaired }
          resolve({ ...result, totals, transport: 'v3' })
        }
      },
    )
  }

  /** An answer from the server; false when nobody asked. */
  hear(message: StreamMessage): boolean {
    const conversation = this.open.get(String(message.request_id))
    const isRepair = message.type.startsWith('integrity_v2_')
    if (!conversation || conversation.isRepair !== isRepair) return false
    conversation.hear(message)
    return true
  }

  /** The socket has gone: no answer will come any more. */
  endAll(reason: string): void {
    for (const { end } of this.open.values()) end(new Error(reason))
  }

  private async ask<T>(message: StreamMessage, timeoutMs: number, hear: Hear<T>): Promise<T> {
    if (!this.link.canCompare()) throw new Error('sync_v3_integrity_unavailable')
    const timeout = `integrity_timeout:${message.type}`
    return this.converse(message, { timeoutMs, name: 'integrity', timeout }, hear)
  }

  private converse<T>(
    message: StreamMessage,
    { timeoutMs, name, timeout }: { timeoutMs: number; name: string; timeout: string },
    hear: Hear<T>,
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

type Hear<T> = (answer: StreamMessage, resolve: (result: T) => void, reject: (error: Error) => void) => void

/** A listener's fault must not end the repair. */
async function tell(listener: () => unknown): Promise<void> {
  try {
    await listener()
  } catch (error) {
    console.warn('[SyncV3] integrity listener failed', error)
  }
}
