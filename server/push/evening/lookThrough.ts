import { spawn } from 'node:child_process'
import type { Database } from '../../database/database'
import { turns } from '../../http/turns'
import type { Notice } from '../deliver'
import { NOT_FOUND } from './eveningNotices'
import type { Given } from './eveningProcess'
import code from './eveningProcess?thread'
import type { Span } from './strays'

const takeTurn = turns(2)

/**
 * The notices of an evening, from a process with limits of time and memory: whatever a business has stored, the others' sales
 * go on and their evenings come. A thread that runs out of memory may end the whole server.
 */
export const lookThrough = (
  { connection }: Database,
  span: Span,
  { mostMs = 120_000, mostMb = 1024 } = {},
): Promise<Notice[]> =>
  takeTurn(async () => {
    const child = spawn(process.execPath, [`--max-old-space-size=${mostMb}`, '-'], {
      stdio: ['pipe', 'inherit', 'inherit', 'ipc'],
      timeout: mostMs,
      killSignal: 'SIGKILL',
    })
    const end = () => child.kill('SIGKILL')
    process.once('exit', end)
    try {
      return await new Promise<Notice[]>((resolve, reject) => {
        child.once('message', notices => resolve(notices as Notice[]))
        child.once('exit', (status, signal) => reject(new Error(`ended with ${signal ?? status}`)))
        child.on('error', reject)
        // It may end before it has read them.
        child.stdin?.on('error', reject).end(code)
        const given: Given = { connection, span, mostMs }
        child.send(given, error => error && reject(error))
      })
    } catch (error) {
      console.error('evening notices', error)
      return [NOT_FOUND]
    } finally {
      process.off('exit', end)
      end()
    }
  })
