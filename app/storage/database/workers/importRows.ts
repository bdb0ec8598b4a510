import { isNativeSqliteStorage } from '../../../foundation/indexedDb'
import { untilUiRests } from '../busy'
import type { WriteMessage, WriteReply } from './importMessages'
import { isPlainData } from './plainData'

/** Whoever else wants the database waits until the slices under way are stored. */
const ROWS_PER_SLICE = 250
const SLICE_LIMIT_MS = 240_000

interface PendingSlice {
  resolve: () => void
  reject: (error: unknown) => void
  timer: ReturnType<typeof setTimeout>
}

interface ImportOptions {
  /** False once the import no longer belongs to the signed-in scope. */
  isCurrent?: () => boolean
  preserveNewer?: boolean
  /** Called once the worker is done, with what it has stored, and what may be stored after a failure. */
  onWritten?: (rows: readonly object[]) => void
}

const pending = new Map<number, PendingSlice>()
let worker: Worker | null = null
let lastId = 0
/**
 * True once every row is written. False when the worker can't take these rows; nothing is written then. After a
 * failure the portions written before it stay.
 */
export async function importRowsInWorker(
  database: string,
  store: string,
  rows: readonly object[],
  { isCurrent, preserveNewer = false, onWritten }: ImportOptions = {},
): Promise<boolean> {
  if (isNativeSqliteStorage() || !isPlainData(rows) || !startInitialImportWorker()) return false

  const inFlight = new Set<Promise<void>>()
  let start = 0
  try {
    while (start < rows.length) {
      // A sale needs the database several times in a row: none of them waits for further slices.
      await untilUiRests()
      if (isCurrent && !isCurrent()) throw new Error('Initial import scope changed')
      const slice = postInitialImportSlice(
        database,
        store,
        rows.slice(start, start + ROWS_PER_SLICE),
        preserveNewer,
      )
      start += ROWS_PER_SLICE
      inFlight.add(slice)
      const forget = () => inFlight.delete(slice)
      slice.then(forget, () => {}) // A failed one stays, to be met by the next wait.
      // While the worker writes one slice, the page prepares the next.
      if (inFlight.size === 2) await Promise.race(inFlight)
    }
    await Promise.all(inFlight)
    return true
  } catch (error) {
    failInitialImports(error)
    throw error
  } finally {
    onWritten?.(rows.slice(0, start))
  }
}

function startInitialImportWorker(): Worker | null {
  if (worker) return worker
  try {
    worker = new Worker(new URL('./importWorker.ts', import.meta.url), { type: 'module' })
  } catch {
    return null
  }
  worker.onmessage = ({ data }: MessageEvent<WriteReply>) => settle(data)
  worker.onerror = () => failInitialImports(new Error('Initial import worker failed'))
  return worker
}

function postInitialImportSlice(
  database: string,
  store: string,
  rows: readonly object[],
  preserveNewer: boolean,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const id = ++lastId
    const timer = setTimeout(
      () => failInitialImports(new Error('Initial import worker timed out')),
      SLICE_LIMIT_MS,
    )
    pending.set(id, { resolve, reject, timer })
    try {
      const { buffer } = new TextEncoder().encode(JSON.stringify(rows))
      const message: WriteMessage = { type: 'write', id, database, store, buffer, preserveNewer }
      const target = startInitialImportWorker()
      if (!target) throw new Error('Initial import worker failed')
      target.postMessage(message, [buffer])
    } catch (error) {
      failInitialImports(error)
    }
  })
}

function settle(reply: WriteReply): void {
  const slice = pending.get(reply.id)
  if (!slice) return
  pending.delete(reply.id)
  clearTimeout(slice.timer)
  if (reply.ok) slice.resolve()
  else
    slice.reject(
      Object.assign(new Error(reply.error || 'Initial import failed'), { name: reply.name || 'Error' }),
    )
}

/** The worker may be in any state after a failure, so the next import starts a new one. */
function failInitialImports(error: unknown): void {
  worker?.terminate()
  worker = null
  const slices = [...pending.values()]
  pending.clear()
  for (const { reject, timer } of slices) {
    clearTimeout(timer)
    reject(error)
  }
}
