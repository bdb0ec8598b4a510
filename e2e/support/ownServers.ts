import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import pg from 'pg'
import { startOwnPostgres } from '../../server/database/ownPostgres'
import { type RunningServer, startServer } from './server'

/** The servers of one test, which may crash; devices are spread over their ports. */
export interface OwnServers {
  ports: number[]
  /** Ends one of them at once, and starts it again after a while. */
  crash(index: number, downInMs: number): Promise<void>
  /** Ends the database under the living servers, in order or at once, and waits until it answers again. */
  restartDatabase(how: 'shutdown' | 'crash'): Promise<void>
  /** Stops the one server, copies all its data, and starts it. Gives the function that puts that copy back. */
  backUp(): Promise<() => Promise<void>>
  query<Row>(sql: string, values?: unknown[]): Promise<Row[]>
  stop(): Promise<void>
}

/** One server with the database that it starts itself, or two that share one named by DATABASE_URL. */
export async function startOwnServers(
  database: 'own' | 'shared',
  further: Record<string, string> = {},
): Promise<OwnServers> {
  const folder = await mkdtemp(join(tmpdir(), 'tavro-servers-'))
  const shared = database === 'shared' ? await startOwnPostgres(join(folder, 'shared')) : null
  const { host, user } = shared?.connection ?? { host: join(folder, 'data/postgres'), user: 'tavro' }
  const settings: Record<string, string> = shared
    ? { ...further, DATABASE_URL: `postgres://${user}@localhost/postgres?host=${encodeURIComponent(host)}` }
    : further
  const servers: RunningServer[] = []
  for (let count = shared ? 2 : 1; count > 0; count--) servers.push(await startServer(folder, settings))
  const client = new pg.Pool({ host, user, database: 'postgres', max: 1 })
  client.on('error', () => {})
  // Text messages are read there.
  const { E2E_SERVER_OUTPUT } = process.env
  process.env.E2E_SERVER_OUTPUT = join(folder, 'output')

  /** It comes back, which would hide that it has ended by itself. */
  const requireAlive = (server: RunningServer) => {
    const output = readFileSync(join(folder, 'output'), 'utf8')
    if (server.process.exitCode !== null || output.includes('The server has ended unexpectedly'))
      throw new Error(`A server has ended by itself:\n${output.slice(-3000)}`)
  }

  return {
    ports: servers.map(({ port }) => port),
    async crash(index, downInMs) {
      const server = servers[index]
      if (!server) return
      requireAlive(server)
      server.process.kill('SIGKILL')
      await server.ended
      await sleep(downInMs)
      servers[index] = await startServer(folder, { ...settings, PORT: String(server.port) })
    },
    async restartDatabase(how) {
      const startedAt = () =>
        client.query('select pg_postmaster_start_time()::text as time').then(
          ({ rows }) => rows[0].time,
          () => null,
        )
      let before = await startedAt()
      while (!before) before = await sleep(50).then(startedAt)
      const pidFile = join(folder, shared ? 'shared' : 'data', 'postgres/postmaster.pid')
      process.kill(Number.parseInt(readFileSync(pidFile, 'utf8'), 10), how === 'crash' ? 'SIGQUIT' : 'SIGINT')
      // Whoever has started it does so again.
      while ([before, null].includes(await startedAt())) await sleep(50)
    },
    async backUp() {
      const copy = async (from: string, to: string) => {
        const [server] = servers
        await server?.stop()
        await rm(join(folder, to), { recursive: true, force: true })
        // With their owners: the database may run as another user.
        execFileSync('cp', ['-a', join(folder, from), join(folder, to)])
        servers[0] = await startServer(folder, { ...settings, PORT: String(server?.port) })
      }
      await copy('data', 'backup')
      return () => copy('backup', 'data')
    },
    async query(sql, values) {
      servers.forEach(requireAlive)
      return (await client.query(sql, values)).rows
    },
    async stop() {
      Object.assign(process.env, { E2E_SERVER_OUTPUT })
      await client.end()
      await Promise.all(servers.map(server => server.stop()))
      await shared?.stop()
      await rm(folder, { recursive: true, force: true })
    },
  }
}
