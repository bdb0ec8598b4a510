import { type ChildProcess, spawn } from 'node:child_process'
import { closeSync, fstatSync, mkdirSync, openSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import pg from 'pg'
import { folderAsFile3, type PostgresFolder, preparePostgresFolder } from './postgresFolder'
import { DatabaseStartError } from './postgresPrograms'
import { claimFolder, clearRemains } from './postgresRemains'

export interface OwnPostgres {
  connection: { host: string; user: string; database: string }
  stop(): Promise<void>
}

/** The server holds this lock of its database on a connection of its own. Any number will do that stays the same. */
const OWNER_LOCK = 726_001
const WITHOUT_DISK_SYNCS = ['fsync=off', 'synchronous_commit=off', 'full_page_writes=off']

/**
 * Runs PostgreSQL with its files in `dataDir`, reachable only through a socket in a closed folder: no port and no
 * password. It is started again when it dies, and what a crash left behind is cleared away first.
 * `durable: false` leaves out the disk syncs and is for tests.
 */
export async function startOwnPostgres(dataDir: string, { durable = true } = {}): Promise<OwnPostgres> {
  mkdirSync(dataDir, { recursive: true })
  const claim = await claimFolder(dataDir)
  if (!claim) throw inUse(dataDir)
  try {
    const folder = await preparePostgresFolder(join(dataDir, 'postgres'))
    const connection = { host: socketFolder(folder), user: 'tavro', database: 'postgres' }
    const logFile = join(dataDir, 'postgres.log')
    await clearRemains(folder.path, await isForsaken(dataDir, connection))

    let stopping = false
    let running = await run(folder, connection, logFile, durable)
    let restart: Promise<void> | null = null
    const watch = () => {
      running.process.once('exit', () => {
        if (!stopping) restart = comeBack()
      })
    }
    /** A database that dies under the living server (no memory, a wrong `kill`) comes back by itself. */
    const comeBack = async () => {
      console.error('The database has ended unexpectedly. It is being started again.')
      for (let waitInMs = 100; !stopping; waitInMs = Math.min(waitInMs * 2, 10_000)) {
        try {
          await clearRemains(folder.path, false)
          running = await run(folder, connection, logFile, durable)
          return watch()
        } catch (error) {
          console.error(String(error))
          await sleep(waitInMs)
        }
      }
    }
    watch()

    return {
      connection,
      async stop() {
        stopping = true
        await restart
        await running.stop()
        closeSync(folder.handle)
        claim.release()
      },
    }
  } catch (error) {
    claim.release()
    throw error
  }
}

const inUse = (dataDir: string) =>
  new DatabaseStartError(
    `Another server already works with the data in ${dataDir}: stop it, or set another DATA_DIR.`,
  )

/** Socket paths may have about 100 characters. The open folder has a short name too. */
function socketFolder({ path, handle }: PostgresFolder): string {
  return path.length < 80 || process.platform !== 'linux' ? path : `/proc/${process.pid}/fd/${handle}`
}

/** True for a database that a killed server left running; one that a living server holds is an error. */
async function isForsaken(dataDir: string, connection: pg.ClientConfig): Promise<boolean> {
  const client = await connect(connection).catch(() => null)
  if (!client) return false
  // The database may need a moment to notice that its server was killed.
  for (let tries = 0; tries < 10; tries++) {
    if (await takesLock(client)) {
      await client.end()
      return true
    }
    await sleep(200)
  }
  await client.end()
  throw inUse(dataDir)
}

async function takesLock(client: pg.Client): Promise<boolean> {
  const { rows } = await client.query('select pg_try_advisory_lock($1) as taken', [OWNER_LOCK])
  return rows[0].taken
}

/** Also waits for a database that answers "starting up". */
async function connect(connection: pg.ClientConfig): Promise<pg.Client> {
  for (;;) {
    const client = new pg.Client(connection)
    client.on('error', () => {})
    try {
      await client.connect()
      return client
    } catch (error) {
      if (!(error instanceof pg.DatabaseError) || error.code !== '57P03') throw error
      await sleep(50)
    }
  }
}

interface Running {
  process: ChildProcess
  stop(): Promise<void>
}

async function run(
  folder: PostgresFolder,
  connection: pg.ClientConfig,
  logFile: string,
  durable: boolean,
): Promise<Running> {
  const settings = ['listen_addresses=', 'unix_socket_directories=.', 'timezone=UTC', 'log_timezone=UTC']
  // The server hears of failed statements itself; nothing cuts this file while it runs.
  settings.push('log_min_messages=log')
  // One question about very many records would fill the disk, and no shop could sell. It fails beyond that, alone.
  settings.push('temp_file_limit=1GB')
  // Else it would work for hours on a question whose asker has gone.
  settings.push('client_connection_check_interval=5s')
  if (!durable) settings.push(...WITHOUT_DISK_SYNCS)
  if ((statSync(logFile, { throwIfNoEntry: false })?.size ?? 0) > 10_000_000) rmSync(logFile)
  // Errors in it name what was to be stored.
  const log = openSync(logFile, 'a', 0o600)
  const logStart = fstatSync(log).size

  // Detached: Ctrl+C reaches the server alone, which then ends the database after its own last write.
  const child = spawn(
    join(folder.programs, 'postgres'),
    ['-D', folderAsFile3(folder.path), ...settings.flatMap(setting => ['-c', setting])],
    { ...folder.runAs, cwd: '/', env: {}, detached: true, stdio: ['ignore', log, log, folder.handle] },
  )
  closeSync(log)
  let ended = false
  const end = new Promise<void>(resolve => {
    child.once('error', () => resolve())
    child.once('exit', () => resolve())
  }).then(() => {
    ended = true
  })

  let owner: pg.Client | null = null
  while (!owner) {
    if (ended) throw new DatabaseStartError(`The database did not start: ${lastReason(logFile, logStart)}`)
    owner = await connect(connection).catch(() => null)
    if (!owner) await sleep(20)
  }
  await takesLock(owner)

  return {
    process: child,
    async stop() {
      await owner.end().catch(() => {})
      child.kill('SIGINT')
      await end
    },
  }
}

function lastReason(logFile: string, from: number): string {
  const lines = readFileSync(logFile).subarray(from).toString().trim().split('\n')
  return lines.findLast(line => /FATAL|PANIC/.test(line)) ?? lines.at(-1) ?? `see ${logFile}`
}
