import { type ChildProcess, spawn } from 'node:child_process'
import { openSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

export interface RunningServer {
  port: number
  process: ChildProcess
  /** Ends it as a service manager does, and gives its exit code. */
  stop(): Promise<number | null>
  ended: Promise<number | null>
}

/** Starts the server the way a shop does, with its data and its output in `folder`. A refused start throws its text. */
export async function startServer(
  folder: string,
  settings: Record<string, string> = {},
): Promise<RunningServer> {
  const { PATH, HOME } = process.env
  const outputFile = join(folder, 'output')
  const output = openSync(outputFile, 'a')
  const earlierLength = readFileSync(outputFile).length
  const server = spawn(process.execPath, [join(import.meta.dirname, '../../scripts/start.js')], {
    // Nothing else from outside: a DATABASE_URL of this machine would lead the tests to a real shop.
    env: { PATH, HOME, PORT: '0', HOST: '127.0.0.1', DATA_DIR: join(folder, 'data'), ...settings },
    stdio: ['ignore', output, output],
  })
  const ended = new Promise<number | null>(resolve => server.once('exit', resolve))

  for (;;) {
    const text = readFileSync(outputFile).subarray(earlierLength).toString()
    const port = text.match(/running at https?:\/\/127\.0\.0\.1:(\d+)/)?.[1]
    if (port) {
      const stop = () => {
        server.kill('SIGTERM')
        return ended
      }
      return { port: Number(port), process: server, stop, ended }
    }
    if (server.exitCode !== null || server.signalCode) throw new Error(text.trim())
    await sleep(20)
  }
}
