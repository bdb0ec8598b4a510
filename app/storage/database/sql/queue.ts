import type { SqlRow, SqlStatement } from '../../../foundation/shells/contract'
import { NativeSqliteEventTarget, NativeSqliteRequest } from './events'
import { PAGE, type SqlHost } from './host'
import type { Sequences } from './writes'

interface Step {
  statements?: SqlStatement[]
  /** From the rows of the first statement. It may ask the shell for more. */
  result?: (rows: SqlRow[]) => unknown
}

export type Action = () => Step | Promise<Step>

/** Reads share a call with reads and writes with writes. An `exclusive` write reads for itself, so it runs alone. */
type Kind = 'read' | 'write' | 'exclusive'

interface Operation {
  kind: Kind
  action: Action
  request: NativeSqliteRequest
}

/** One turn of the event loop. A timer would take a second in a window that is minimised. */
function nextTurn(): Promise<void> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => resolve(port1.close())
    port2.postMessage(null)
  })
}

/** The life of a transaction: requests wait, run in rounds, and are committed once nobody asks for more. */
export class RequestQueue extends NativeSqliteEventTarget {
  /** Why it ends without a commit. */
  failure: unknown = null
  private isAborted = false
  readonly sequences: Sequences = new Map()
  /** Grows with every write, so that a cursor knows when the rows that it has read ahead are old. */
  writes = 0
  private queue: Operation[] = []
  private isClosed = false

  constructor(
    readonly host: SqlHost,
    readonly mode: IDBTransactionMode,
  ) {
    super()
  }

  /** As in a browser, null after `abort`: whoever gave up has a reason of his own, which this must not hide. */
  get error(): unknown {
    return this.isAborted ? null : this.failure
  }

  enqueue(source: object, kind: Kind, action: Action, request = new NativeSqliteRequest(source, this)) {
    if (this.isClosed || this.failure)
      throw new DOMException('Database transaction is no longer active', 'TransactionInactiveError')
    if (kind !== 'read' && this.mode === 'readonly')
      throw new DOMException('This database transaction is read-only', 'ReadOnlyError')
    request.readyState = 'pending'
    this.queue.push({ kind, action, request })
    return request
  }

  abort(): void {
    if (this.isClosed || this.failure) return
    this.isAborted = true
    this.failure = new DOMException('Database transaction aborted', 'AbortError')
  }

  /** It commits by itself when nothing more is asked. */
  commit(): void {}

  requireUpgrade(): void {
    if (this.mode !== 'versionchange')
      throw new DOMException('Schema changes require an upgrade', 'InvalidStateError')
  }

  /** Never fails: `failure` and the events tell how it went. */
  async run(first: () => unknown, last?: () => unknown): Promise<void> {
    try {
      await this.host.inTransaction(this.mode !== 'readonly', async () => {
        await first()
        do {
          while (this.queue.length) await this.runRound()
          await nextTurn()
          this.check()
        } while (this.queue.length)
        // What came during the commit would be taken and never stored.
        this.isClosed = true
        await last?.()
      })
    } catch (error) {
      return this.fail(error)
    }
    this.announce('complete')
  }

  fail(error: unknown): void {
    this.failure ??= error
    this.isClosed = true
    for (const { request } of this.queue.splice(0))
      if (request.readyState === 'pending') request.failure(this.failure)
    this.announce('error')
    this.announce('abort')
  }

  private check(): void {
    if (this.failure) throw this.failure
  }

  private async runRound(): Promise<void> {
    this.check()
    const head = this.queue.slice(0, PAGE)
    const other = head.findIndex(({ kind }, at) => at > 0 && (kind === 'exclusive' || kind !== head[0]?.kind))
    const round = other < 0 ? head : head.slice(0, other)

    const steps: (Step & Operation)[] = []
    for (const operation of round) steps.push({ ...operation, ...(await operation.action()) })
    const rows = await this.host.run(steps.flatMap(({ statements = [] }) => statements))
    let at = 0
    for (const { request, result, statements = [] } of steps) {
      const value = await result?.(rows[at] ?? [])
      at += statements.length
      this.check()
      request.success(value)
    }
    this.queue.splice(0, round.length)
  }
}
