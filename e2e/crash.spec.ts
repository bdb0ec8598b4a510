/*
 * Kills a running server, its database or both while messages are being written, and checks that
 * whatever was acknowledged is in the database afterwards. Two more tests cover a server that must
 * be brought back after its process dies or freezes, and a second server that must not share the
 * data of the first. The tests work through one temporary folder and a list of started servers,
 * which are set up and cleared around each test.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from '@playwright/test'
import pg from 'pg'
import { type RunningServer, startServer } from './support/server'

let folder: string
const servers: RunningServer[] = []
async function start(settings = {}): Promise<RunningServer> {
  const server = await startServer(folder, settings)
  servers.push(server)
  return server
}

test.beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tavro-crash-'))
})
test.afterEach(async () => {
  // Emptying the list here keeps these servers out of the next test. They must have stopped before
  // their folder is removed, and stop() may come a second time for one that a test stopped itself.
  await Promise.all(servers.splice(0).map(server => server.stop()))
  await rm(folder, { recursive: true, force: true })
})

/**
 * Postgres keeps its main process id in the first line of this file. With no such file the read
 * throws ENOENT, which the last test takes as proof that the database has ended.
 */
const databaseProcess = () =>
  Number(readFileSync(join(folder, 'data/postgres/postmaster.pid'), 'utf8').split('\n')[0])

const crashes = {
  'the server is killed': (server: RunningServer) => server.process.kill('SIGKILL'),
  'the database is killed': () => process.kill(databaseProcess(), 'SIGKILL'),
  'both are killed': (server: RunningServer) => {
    process.kill(databaseProcess(), 'SIGKILL')
    server.process.kill('SIGKILL')
  },
}

for (const [name, crash] of Object.entries(crashes))
  test(`nothing acknowledged is lost when ${name} in the middle of writes`, async () => {
    let server = await start()
    const acknowledged: string[] = []
    const write = async (message: string) => {
      const answer = await fetch(`http://127.0.0.1:${server.port}/api/v1/logs/`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ level: 'INFO', message, request_id: 'crash' }),
      }).catch(() => null)
      // A failed request counts as not acknowledged, even if its message was stored. Only the
      // opposite case, acknowledged but missing, is a loss.
      if (answer?.ok) acknowledged.push(message)
      return answer?.ok ?? false
    }

    for (let round = 1; round <= 3; round++) {
      const writers = Array.from({ length: 4 }, async (_, writer) => {
        // A writer goes on until its first failure, so the crash is what ends it. Messages such as
        // 2-0-17 are unique by round, writer and count.
        for (let count = 0; await write(`${round}-${writer}-${count}`); count++);
      })
      const before = acknowledged.length
      await expect.poll(() => acknowledged.length - before).toBeGreaterThan(20)
      await sleep(Math.random() * 20)
      crash(server)
      await Promise.all(writers)
      // Set only when a signal was sent through this process object, so it stays false if just the
      // database was killed. A killed server must have ended before another may use the folder;
      // otherwise the same server has to recover by itself.
      if (server.process.killed) {
        await server.ended
        server = await start()
      } else await expect.poll(() => write(`${round}-back`)).toBe(true)
    }

    const database = new pg.Client({
      host: join(folder, 'data/postgres'),
      user: 'tavro',
      database: 'postgres',
    })
    await database.connect()
    const { rows } = await database.query('select message from logs')
    await database.end()
    const stored = new Set(rows.map(row => row.message))
    expect(acknowledged.filter(message => !stored.has(message))).toEqual([])
    expect(await server.stop()).toBe(0)
  })

test('a server that ends by itself, or answers nobody any more, is started again', async () => {
  const first = await start()
  // The first run only supplies a port. It is then fixed, so that the restarted process can be
  // asked at the same address.
  const PORT = String(first.port)
  await first.stop()
  const { process: keeper } = await start({ PORT })
  for (const signal of ['SIGKILL', 'SIGSTOP'] as const) {
    // Number() gives a usable id only while the keeper has exactly one child. SIGSTOP leaves that
    // child alive but silent, hence the time limit on each request below.
    process.kill(Number(execFileSync('pgrep', ['-P', String(keeper.pid)])), signal)
    const answers = () =>
      fetch(`http://127.0.0.1:${PORT}/api/v1/health`, { signal: AbortSignal.timeout(1000) })
    await expect(answers()).rejects.toThrow()
    await expect(async () => expect((await answers()).ok).toBe(true)).toPass({ timeout: 100_000 })
  }
})

test('a second server on the same data is refused, and the first one goes on', async () => {
  const first = await start()
  await expect(start()).rejects.toThrow(/^Another server already works with the data in \S+: stop it/)
  expect((await fetch(`http://127.0.0.1:${first.port}/api/v1/health`)).status).toBe(200)
  expect(await first.stop()).toBe(0)
  expect(databaseProcess).toThrow('ENOENT')
})
