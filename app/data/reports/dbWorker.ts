import { getBusinessTimeZone } from '../../../common/time/time'
import { isNativeSqliteStorage } from '../../foundation/indexedDb'
import type { Operations, Question, Reply } from './worker/operations'
import type { KeyRange } from './worker/readRows'

const READ_LIMIT_MS = 30_000
/** A year of a busy shop on a slow phone. */
const REPORT_LIMIT_MS = 180_000
const SUMMARY_LIMIT_MS = 60_000

const pending = new Map<number, (reply: Reply) => void>()
let worker: Worker | null = null
let lastId = 0

function start(): Worker {
  if (worker) return worker
  if (isNativeSqliteStorage()) throw new Error('Native SQLite uses the native database worker')
  if (typeof Worker === 'undefined') throw new Error('Web Workers not available in this environment')
  worker = new Worker(new URL('./worker/readWorker.ts', import.meta.url), { type: 'module' })
  worker.onmessage = ({ data }: MessageEvent<Reply>) => pending.get(data.id)?.(data)
  worker.onerror = ({ message }) => {
    console.warn('[dbWorker] worker error:', message)
    stop(message || 'Worker failed')
  }
  return worker
}

/** No worker reaches the desktop shell's SQLite. There the page reads, and lets keys through between the pages. */
function send(question: Question): void {
  if (!isNativeSqliteStorage()) {
    start().postMessage(question)
    return
  }
  import('./worker/operations')
    .then(({ replyTo }) => replyTo(question))
    .then(
      reply => pending.get(reply.id)?.(reply),
      error => stop(String(error)),
    )
}

/** The next request starts a new worker. */
function stop(error: string): void {
  worker?.terminate()
  worker = null
  for (const [id, settle] of pending) settle({ id, ok: false, error })
}

export function askWorker<Op extends keyof Operations>(
  op: Op,
  args: Parameters<Operations[Op]>[0],
  limitInMs = REPORT_LIMIT_MS,
) {
  type Result = Awaited<ReturnType<Operations[Op]>>
  return new Promise<Result>((resolve, reject) => {
    const id = ++lastId
    send({ id, op, args })
    const timer = setTimeout(() => stop(`Worker op '${op}' timed out after ${limitInMs}ms`), limitInMs)
    pending.set(id, reply => {
      pending.delete(id)
      clearTimeout(timer)
      if (reply.ok)
        resolve(reply.result as Result) // what this operation returned over there
      else reject(new Error(reply.error || 'Worker op failed'))
    })
  })
}

type Day = Date | number | string

/** Reads the local database on a thread of its own. */
export const dbWorker = {
  ping: () => askWorker('ping', {}, READ_LIMIT_MS),
  count: (storeName: string) => askWorker('count', { storeName }, READ_LIMIT_MS),
  getByIndexRange: (
    storeName: string,
    indexName: string,
    range: KeyRange | null,
    limit: number | null = null,
    direction: IDBCursorDirection = 'next',
  ) => askWorker('getByIndexRange', { storeName, indexName, range, limit, direction }, READ_LIMIT_MS),
  aggregateSalesReport: (branchId: number, startDate: Day, endDate: Day) =>
    askWorker(
      'aggregateSalesReport',
      { branchId, startDate, endDate, zone: getBusinessTimeZone() },
      SUMMARY_LIMIT_MS,
    ),
  warmUp(): boolean {
    try {
      return Boolean(start())
    } catch {
      return false
    }
  },
  terminate: () => stop('Worker stopped'),
}

// For support, in the browser's console.
Reflect.set(globalThis, 'dbWorker', dbWorker)

/** Starts the worker once the first screen stands, until the returned function is called. */
export function warmUpWhenIdle(): () => void {
  if (typeof requestIdleCallback !== 'function') {
    const timer = setTimeout(dbWorker.warmUp, 2_000)
    return () => clearTimeout(timer)
  }
  const waiting = requestIdleCallback(dbWorker.warmUp, { timeout: 5_000 })
  return () => cancelIdleCallback(waiting)
}
