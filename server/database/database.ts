import { getHeapStatistics } from 'node:v8'
import pg from 'pg'
import { beginWork, endWork, founderOf, type Work } from '../http/fullMemory'
import { noteWork } from '../http/threadShare'
import { turns } from '../http/turns'
import { forNobody, inTurn, noteRead, presentAsker, presentWorker } from './askers'

/** Parameters go in as $1, $2 …; a JSON array must be given as text (`JSON.stringify`), or it becomes an SQL array. */
export interface Queries {
  query<Row = Record<string, unknown>>(sql: string, params?: unknown[]): Promise<Row[]>
}

export interface Transaction extends Queries {
  /** A statement whose answer nobody waits for: it travels with the next one. When it fails, the transaction does. */
  send(sql: string, params?: unknown[]): void
}

export interface Database extends Queries {
  /** By which another process connects itself. */
  connection: pg.PoolConfig
  /** Everything that `work` writes through its own `Queries` is stored when this resolves, or nothing is. */
  transaction<Result>(work: (tx: Transaction) => Promise<Result>): Promise<Result>
  /** Calls back for every `select pg_notify(channel, payload)` of any server process, after its commit. */
  listen(channel: string, onMessage: (payload: string) => void): Promise<void>
  close(): Promise<void>
}

// Ids, change numbers, counts and sums are numbers everywhere else; days stay the text that they are.
const { builtins, setTypeParser, getTypeParser } = pg.types
setTypeParser(builtins.INT8, Number)
setTypeParser(builtins.NUMERIC, Number)
setTypeParser(builtins.DATE, String)
// The array types have no names in the driver's list: text, bigint, numeric.
const textArray: (value: string) => (string | null)[] = getTypeParser(1009 as typeof builtins.TEXT)
const numberArray = (value: string) => textArray(value).map(item => (item === null ? null : Number(item)))
setTypeParser(1016 as typeof builtins.INT8, numberArray)
setTypeParser(1231 as typeof builtins.NUMERIC, numberArray)

const preparedNames = new Map<string, string>()

/**
 * Marks a statement that every sale or request runs: a connection plans it once, which takes longer than running it.
 * It names its columns, never `*`, or it fails from the moment that a newer server adds one.
 */
export function prepared(sql: string): string {
  if (!preparedNames.has(sql)) preparedNames.set(sql, `statement_${preparedNames.size}`)
  return sql
}

/**
 * SQL for "is one of this array" in a prepared statement. Where the planner sees how short the array is, it finds
 * planning worth while every time again.
 */
export const oneOf = (parameter: string, type: 'bigint' | 'text') =>
  `= any((select ${parameter}::${type}[])::${type}[])`

/** SQL for the first items of an array. In an update a cluster breaks off at a slice that nothing surrounds. */
export const firstOf = (array: string, most: number) => `coalesce((${array})[:${most}], '{}')`

async function run(client: pg.PoolClient, text: string, values?: unknown[]) {
  return (await client.query({ name: preparedNames.get(text), text, values })).rows
}

/** It serves one after the other, not only whoever was the first. */
class SharedClient extends pg.Client {
  override connect(...done: []): Promise<pg.Client> {
    return forNobody(() => super.connect(...done))
  }
}

/** For whom a connection reads its answers. */
const readers = new WeakMap<pg.Connection, Work>()

/** As long as one lasts, the database clears nothing up that others write, and grows. */
const LONGEST_MS = 60_000
/** A founder may delete a whole branch, say. That of his staff all tills of the shop may wait for. */
const LONGEST_OF_A_FOUNDER_MS = 5 * 60_000

/** For whom each pool has lent its connections, the longest one first. */
const lent = new WeakMap<pg.Pool, Set<Work>>()
const LOOK_EVERY_MS = 1000
const LONG_MS = 3000
const MANY = 3

/** For somebody who waits while all are lent out: whoever has had many of them for long loses one. */
function takeBack(pool: pg.Pool): void {
  const late = [...(lent.get(pool) ?? [])].filter(
    ({ who, begun }) => who && performance.now() - begun > LONG_MS,
  )
  const ofEach = new Map<string, Work[]>()
  for (const work of late) ofEach.set(founderOf(work), [...(ofEach.get(founderOf(work)) ?? []), work])
  const [most = []] = [...ofEach.values()].sort((one, other) => other.length - one.length)
  if (most.length >= MANY) most[0]?.end()
}

async function lend(
  pool: pg.Pool,
  kind: 'question' | 'transaction',
): Promise<{ client: pg.PoolClient; giveBack(isBroken?: boolean): void }> {
  const isFull = pool.idleCount === 0 && pool.totalCount === pool.options.max
  const looks = isFull ? setInterval(takeBack, LOOK_EVERY_MS, pool) : undefined
  const client = await pool.connect().finally(() => clearInterval(looks))
  const end = () => client.connection.stream.destroy()
  const work = beginWork(presentWorker(), end)
  const all = lent.get(pool) ?? new Set()
  lent.set(pool, all.add(work))
  readers.set(client.connection, work)
  // What a start or the server itself does for all may take as long as it needs.
  const isOfFounder = kind === 'transaction' && work.who.startsWith('person ')
  const timer = work.who && setTimeout(end, isOfFounder ? LONGEST_OF_A_FOUNDER_MS : LONGEST_MS)
  return {
    client,
    giveBack(isBroken) {
      clearTimeout(timer || undefined)
      all.delete(work)
      endWork(work)
      noteRead(work.bytes)
      client.release(isBroken)
    },
  }
}

export function connectDatabase(connection: pg.PoolConfig, mostBytes = MOST_ANSWER_BYTES): Database {
  const pool = new pg.Pool({
    ...{ max: 20, connectionTimeoutMillis: 10_000, pipeline: true, Client: SharedClient },
    ...connection,
  })
  // A connection that breaks while idle is replaced by the pool; unheard, its error would end the server.
  pool.on('error', () => {})
  // While it is lent out, the pool does not hear it. Whoever has it learns of the break from his next statement.
  const watchAnswers = boundAnswers(mostBytes)
  pool.on('connect', client => {
    client.on('error', () => {})
    watchAnswers(client)
  })
  const listener = new Listener(connection)
  const takeTurnToRead = turns(MOST_READERS)

  return {
    connection,
    query(sql, params) {
      const ask = async () => {
        const { client, giveBack } = await lend(pool, 'question')
        try {
          return await run(client, sql, params)
        } finally {
          giveBack()
        }
      }
      return inTurn('question', presentAsker().startsWith('founder ') ? () => takeTurnToRead(ask) : ask)
    },
    transaction: work => inTurn('transaction', () => inTransaction(pool, work)),
    listen: (channel, onMessage) => listener.listen(channel, onMessage),
    async close() {
      await listener.close()
      await pool.end()
    },
  }
}

/** Of 20 connections, however many people read slow lists: the others are for changes, and for finding out who asks. */
const MOST_READERS = 12

/**
 * Of all that come at a time, or that transactions have read. With more, the server would end for want of memory: what is
 * read takes up to ten times as much. No shop's day comes near.
 */
const MOST_ANSWER_BYTES = getHeapStatistics().heap_size_limit / 16

/** What is read takes memory beside the time, and whoever reads hundreds of megabytes waits before he reads on. */
const BYTES_OF_A_MS = 50_000

/** Somebody may store large records and have thousands of them read at once: that ends his question, not the server. */
function boundAnswers(mostBytes: number): (client: pg.Client) => void {
  const coming = new Map<pg.Connection, { bytes: number }>()
  let all = 0
  const forget = (connection: pg.Connection) => {
    all -= coming.get(connection)?.bytes ?? 0
    coming.delete(connection)
  }
  const endLargest = () => {
    const [[largest] = []] = [...coming].sort(([, one], [, other]) => other.bytes - one.bytes)
    if (!largest) return
    forget(largest)
    largest.stream.destroy()
  }
  return ({ connection }) => {
    let begun = 0
    connection.stream.on('data', ({ length }: Buffer) => {
      const work = readers.get(connection)
      if (!work) return
      work.bytes += length
      noteWork(work.who, begun - length / BYTES_OF_A_MS)
    })
    // As they come: a single value of half a gigabyte would end the server when it is read.
    connection.stream.prependListener('data', ({ length }: Buffer) => {
      begun = performance.now()
      const answer = coming.get(connection) ?? { bytes: 0 }
      answer.bytes += length
      all += length
      coming.set(connection, answer)
      if (all > mostBytes) endLargest()
    })
    // What a transaction has read it still holds.
    connection.on('readyForQuery', ({ status }) => status === 'I' && forget(connection))
    connection.on('end', () => forget(connection))
  }
}

async function inTransaction<Result>(
  pool: pg.Pool,
  work: (tx: Transaction) => Promise<Result>,
): Promise<Result> {
  const { client, giveBack } = await lend(pool, 'transaction')
  let broken = false
  const sent: Promise<unknown>[] = []
  const tx: Transaction = {
    query: (sql, params) => run(client, sql, params),
    send(sql, params) {
      const answer = run(client, sql, params)
      answer.catch(() => {}) // It is looked at with the commit.
      sent.push(answer)
    },
  }
  try {
    tx.send('begin')
    const result = await work(tx)
    // After a failed statement PostgreSQL answers `commit` with a silent rollback.
    const [end] = await Promise.all([client.query('commit'), ...sent])
    if (end.command !== 'COMMIT')
      throw new Error('The transaction was rolled back: one of its statements failed.')
    return result
  } catch (error) {
    await client.query('rollback').catch(() => {
      broken = true
    })
    throw error
  } finally {
    giveBack(broken)
  }
}

/** One connection of its own hears all channels, and comes back when the database does. */
class Listener {
  private readonly heard = new Map<string, ((payload: string) => void)[]>()
  private client: Promise<pg.Client> | null = null
  private closed = false

  constructor(private readonly connection: pg.ClientConfig) {}

  async listen(channel: string, onMessage: (payload: string) => void): Promise<void> {
    this.heard.set(channel, [...(this.heard.get(channel) ?? []), onMessage])
    const client = await this.connected()
    await client.query(`listen ${pg.escapeIdentifier(channel)}`)
  }

  async close(): Promise<void> {
    this.closed = true
    await (await this.client?.catch(() => null))?.end()
  }

  private connected(): Promise<pg.Client> {
    this.client ??= this.connect()
    return this.client
  }

  private async connect(): Promise<pg.Client> {
    const client = new pg.Client(this.connection)
    client.on('notification', ({ channel, payload }) => {
      for (const onMessage of this.heard.get(channel) ?? []) onMessage(payload ?? '')
    })
    client.on('error', () => {})
    client.once('end', () => this.comeBack())
    try {
      await client.connect()
      for (const channel of this.heard.keys()) await client.query(`listen ${pg.escapeIdentifier(channel)}`)
      return client
    } catch (error) {
      client.connection.stream.destroy()
      throw error
    }
  }

  private comeBack(): void {
    this.client = null
    if (this.closed) return
    const retry = () => {
      // A try that fails ends its connection, which leads here again.
      if (!this.closed) this.connected().catch(() => {})
    }
    setTimeout(retry, 1000).unref()
  }
}

/**
 * True for the database's "this value is taken", also for one named unique index only. Of a cluster's machines only the
 * message names it.
 */
export function isTaken(error: unknown, uniqueIndex?: string): boolean {
  return (
    error instanceof pg.DatabaseError &&
    error.code === '23505' &&
    (!uniqueIndex || (error.constraint ?? error.message).includes(uniqueIndex))
  )
}

/** True when the database did not answer, as opposed to refusing a statement. */
export function isUnreachable(error: unknown): boolean {
  if (error instanceof pg.DatabaseError) return /^(08|53|57P)/.test(error.code ?? '')
  if (!(error instanceof Error)) return false
  const code = (error as NodeJS.ErrnoException).code ?? ''
  return (
    /^(ECONNREFUSED|ECONNRESET|ENOENT|EPIPE|ETIMEDOUT|ENOTFOUND)$/.test(code) ||
    /^Connection terminated|^timeout exceeded when trying to connect|not queryable/.test(error.message)
  )
}

/** True when transactions stood in each other's way: the same one again will most likely pass. */
export function isContention(error: unknown): boolean {
  return error instanceof pg.DatabaseError && /^(40|55P03)/.test(error.code ?? '')
}
