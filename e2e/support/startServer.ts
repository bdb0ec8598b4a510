/*
 * Runs the start script as a child process, learns the port from what it prints, and passes port
 * and output path on through the environment. The function it returns stops the process and
 * deletes its folder.
 */
import { spawn } from 'node:child_process'
import { openSync, readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/** One real server with an empty database for all journeys, started the way a shop starts it. */
export default async function startServer(): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), 'tavro-e2e-'))
  const outputFile = join(folder, 'output')
  const output = openSync(outputFile, 'a')
  const server = spawn(process.execPath, [join(import.meta.dirname, '../../scripts/start.js')], {
    env: { ...process.env, PORT: '0', HOST: '127.0.0.1', DATA_DIR: join(folder, 'data') },
    stdio: ['ignore', output, output],
  })
  // Registered before any waiting, so an exit at any later time still resolves it.
  const ended = new Promise<void>(resolve => server.once('exit', () => resolve()))

  let port: string | undefined
  while (!port) {
    const text = readFileSync(outputFile, 'utf8')
    if (server.exitCode !== null) throw new Error(`The server did not start:\n${text}`)
    // PORT is 0, so the number is known only once this line is printed.
    port = text.match(/running at http:\/\/127\.0\.0\.1:(\d+)/)?.[1]
    if (!port) await sleep(50)
  }
  // The workers that run the journeys inherit these.
  process.env.E2E_SERVER_PORT = port
  process.env.E2E_SERVER_OUTPUT = outputFile

  return async () => {
    server.kill('SIGTERM')
    // The data directory lies in the folder, so the process must be gone first.
    await ended
    await rm(folder, { recursive: true, force: true })
  }
}
