import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import type { Database } from '../../database/database'
import { turns } from '../../http/turns'
import type { Notice } from '../deliver'
import { NOT_FOUND } from './eveningNotices'
import type { Given } from './eveningThread'
import code from './eveningThread?thread'
import type { Span } from './strays'

const takeTurn = turns(2)

/**
 * The notices of an evening, from a thread with limits of time and memory: whatever a business has stored, the others' sales
 * go on and their evenings come.
 */
export const lookThrough = (
  { connection }: Database,
  span: Span,
  { mostMs = 120_000, mostMb = 1024 } = {},
): Promise<Notice[]> =>
  takeTurn(async () => {
    const workerData: Given = { connection, span, mostMs }
    const resourceLimits = { maxOldGenerationSizeMb: mostMb }
    const thread = new Worker(code, { eval: true, execArgv: [], workerData, resourceLimits })
    // Unheard, one that comes after the answer would end the server.
    thread.on('error', () => {})
    try {
      const [notices] = await once(thread, 'message', { signal: AbortSignal.timeout(mostMs) })
      return notices
    } catch (error) {
      console.error('evening notices', error)
      return [NOT_FOUND]
    } finally {
      await thread.terminate()
    }
  })
