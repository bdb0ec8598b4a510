import { spawn } from 'node:child_process'
import { constants, setPriority } from 'node:os'

/** Its process has ended without an answer: by a fault of its own, or beyond its time or memory. */
export class EndedEarly extends Error {
  constructor(readonly by: 'fault' | 'time' | 'memory') {
    super(`The process has ended by its ${by}.`)
  }
}

const endOf = (status: number | null, signal: string | null) =>
  new EndedEarly(signal === 'SIGKILL' ? 'time' : status === 1 ? 'fault' : 'memory')

/**
 * Gives `given` to a script (`import code from './job?thread'`) and resolves with the first message that it sends back, from a
 * process with limits of time and memory. A thread that runs out of memory may end the whole server.
 */
export async function runProcess<Result>(
  code: string,
  given: object,
  { mostMs, mostMb = 1024 }: { mostMs: number; mostMb?: number },
): Promise<Result> {
  const child = spawn(process.execPath, [`--max-old-space-size=${mostMb}`, '-'], {
    stdio: ['pipe', 'inherit', 'inherit', 'ipc'],
    // Files travel as they are.
    serialization: 'advanced',
    timeout: mostMs,
    killSignal: 'SIGKILL',
  })
  // Sales go first.
  if (child.pid) setPriority(child.pid, constants.priority.PRIORITY_BELOW_NORMAL)
  const end = () => child.kill('SIGKILL')
  process.once('exit', end)
  try {
    return await new Promise<Result>((resolve, reject) => {
      child.once('message', result => resolve(result as Result))
      child.once('exit', (status, signal) => reject(endOf(status, signal)))
      child.on('error', reject)
      // It may end before it has read them.
      child.stdin?.on('error', reject).end(code)
      child.send(given, error => error && reject(error))
    })
  } finally {
    process.off('exit', end)
    end()
  }
}
