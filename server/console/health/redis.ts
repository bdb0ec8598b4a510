/*
 * Looks into the configured Redis for the health figures and for routes that show key groups, keys
 * and single values. Each look runs inside withRedis, which opens a client, hands over a function
 * for raw commands and closes the client again. Both key routes walk the store with scanKeys, one
 * to estimate groups from a sample, the other page by page with a cursor that the caller sends
 * back.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { RedisMetrics } from '../../../common/console/health'
import type { Ground } from '../../http/ground'
import { Refusal } from '../../http/refusal'
import { percentOf } from './machine'
import { reasonOf } from './postgres'

const ANSWER_WITHIN_MS = 3000
const MOST_ITEMS = 200
const MOST_BYTES = 20_000
const SAMPLE_ROUNDS = 10
const NO_COLON = '__other__'

type Ask = <Answer>(...command: (string | number)[]) => Promise<Answer>
type Scan = [cursor: string, items: string[]]

/** The server keeps nothing in Redis and only looks into one, so that a connection lasts for one look. */
async function withRedis<Result>(url: string | null, work: (ask: Ask) => Promise<Result>): Promise<Result> {
  if (!url) throw new Refusal(404, 'This server does not use Redis.')
  // The client library is loaded only once there is a Redis to ask.
  const { createClient } = await import('@redis/client')
  // Without reconnecting, a Redis that is down fails this look at once or within the time limit,
  // and does not keep the request waiting.
  const socket = {
    reconnectStrategy: false,
    connectTimeout: ANSWER_WITHIN_MS,
    socketTimeout: ANSWER_WITHIN_MS,
  } as const
  // An 'error' event that nobody listens to would be thrown and could end the server. The failure
  // still reaches the caller through the rejected promise.
  const client = createClient({ url, socket }).on('error', () => {})
  try {
    await client.connect()
    // Arguments of a raw command must be strings, so numbers such as a COUNT are converted here.
    return await work((...command) => client.sendCommand(command.map(String)))
  } catch (error) {
    throw new Refusal(503, `Redis does not answer: ${reasonOf(error)}`)
  } finally {
    if (client.isOpen) client.destroy()
  }
}

export async function measureRedis(url: string | null): Promise<RedisMetrics> {
  // `in_use` tells a server without Redis from one whose Redis does not answer, which gets an
  // error text below.
  if (!url) return { connected: false, in_use: false }
  return withRedis(url, async ask => {
    const info = await ask<string>('INFO')
    const text = (name: string) => new RegExp(`^${name}:(\\S+)`, 'm').exec(info)?.[1]
    const figure = (name: string) => Number(text(name) ?? 0)
    // Before the first look-up there is no rate, so it stays undefined and does not appear as 0 %.
    const lookUps = figure('keyspace_hits') + figure('keyspace_misses')
    return {
      connected: true,
      in_use: true,
      version: text('redis_version'),
      used_memory_human: text('used_memory_human'),
      maxmemory: figure('maxmemory'),
      maxmemory_human: text('maxmemory_human'),
      total_keys: await ask<number>('DBSIZE'),
      instantaneous_ops_per_sec: figure('instantaneous_ops_per_sec'),
      hit_rate_percent: lookUps ? percentOf(figure('keyspace_hits'), lookUps) : undefined,
      connected_clients: figure('connected_clients'),
    }
  }).catch(error => ({ connected: false, in_use: true, error: reasonOf(error) }))
}

/**
 * "user:1:name" belongs to "user". Keys without a colon share one group.
 */
const prefixOf = (key: string) => (key.includes(':') ? key.slice(0, key.indexOf(':')) : NO_COLON)

/** Goes on until it has enough, but only so far: a large store is never read whole. */
async function scanKeys(ask: Ask, from: string, count: number, enough: number, prefix?: string) {
  // Signs with a meaning in a pattern are escaped, so the prefix "a*" matches only itself. A
  // pattern cannot ask for keys without a colon, so these need a scan of everything and the filter
  // below.
  const match =
    prefix === undefined || prefix === NO_COLON ? '*' : `${prefix.replace(/[*?[\]\\]/g, '\\$&')}:*`
  const keys: string[] = []
  let cursor = from
  let rounds = 0
  do {
    // While nothing has matched, later rounds look at 1000 keys at a time, to cross a large store
    // with few matches sooner.
    const [next, found] = await ask<Scan>(
      'SCAN',
      cursor,
      'MATCH',
      match,
      'COUNT',
      keys.length || !rounds ? count : 1000,
    )
    keys.push(...found.filter(key => prefix === undefined || prefixOf(key) === prefix))
    cursor = next
    rounds += 1
  } while (cursor !== '0' && keys.length < enough && rounds < 200)
  // SCAN may return a key twice, hence the set. There can be more keys than `enough`: the cursor
  // has already passed them, so cutting them off would lose them for the next page.
  return { keys: [...new Set(keys)], cursor: Number(cursor), done: cursor === '0' }
}

/**
 * ['a', '1', 'b', '2'] becomes { a: '1', b: '2' }: names stand at even places, and odd ones are
 * skipped.
 */
const pairs = (items: string[]) =>
  Object.fromEntries(
    items.flatMap((item, index) => (index % 2 ? [] : [[item, items[index + 1]?.slice(0, MOST_BYTES)]])),
  )

/** For each type the command that tells its size, and a read of its beginning. */
const READERS: Record<string, [size: string, read: (ask: Ask, key: string) => Promise<unknown>]> = {
  string: ['STRLEN', (ask, key) => ask('GETRANGE', key, 0, MOST_BYTES - 1)],
  list: ['LLEN', (ask, key) => ask('LRANGE', key, 0, MOST_ITEMS - 1)],
  set: ['SCARD', (ask, key) => ask('SRANDMEMBER', key, MOST_ITEMS)],
  zset: ['ZCARD', async (ask, key) => pairs(await ask('ZRANGE', key, 0, MOST_ITEMS - 1, 'WITHSCORES'))],
  hash: ['HLEN', async (ask, key) => pairs((await ask<Scan>('HSCAN', key, 0, 'COUNT', MOST_ITEMS))[1])],
  stream: ['XLEN', (ask, key) => ask('XRANGE', key, '-', '+', 'COUNT', MOST_ITEMS)],
}

const keysQuery = z.object({
  prefix: z.string().default(''),
  cursor: z.string().regex(/^\d+$/).default('0'),
  limit: z.coerce.number().int().min(1).max(1000).default(120),
})

export async function redisRoutes(app: FastifyInstance, { config }: Ground): Promise<void> {
  app.get('/api/v1/logs/redis/key-groups', () =>
    withRedis(config.redisUrl, async ask => {
      const { keys, done } = await scanKeys(ask, '0', 1000, SAMPLE_ROUNDS * 1000)
      // A sample of 10,000 keys from a store of 50,000 gives 5, so a group seen 300 times is shown
      // as 1500. A complete scan needs no estimate.
      const scale = done ? 1 : (await ask<number>('DBSIZE')) / keys.length
      const counts = new Map<string, number>()
      for (const prefix of keys.map(prefixOf)) counts.set(prefix, (counts.get(prefix) ?? 0) + 1)
      const groups = [...counts].map(([prefix, count]) => ({
        prefix,
        approx_keys: Math.round(count * scale),
      }))
      return { groups: groups.sort((a, b) => b.approx_keys - a.approx_keys).slice(0, MOST_ITEMS) }
    }),
  )

  app.get('/api/v1/logs/redis/keys', async request => {
    const { prefix, cursor, limit } = keysQuery.parse(request.query)
    return withRedis(config.redisUrl, ask => scanKeys(ask, cursor, limit, limit, prefix))
  })

  app.get('/api/v1/logs/redis/value', async request => {
    const { key } = z.object({ key: z.string() }).parse(request.query)
    return withRedis(config.redisUrl, async ask => {
      const type = await ask<string>('TYPE', key)
      // A key that does not exist has the type 'none', and like other types without a reader it
      // comes back without a value.
      const [sizeCommand, read] = READERS[type] ?? []
      if (!sizeCommand || !read) return { key, type }
      const size = await ask<number>(sizeCommand, key)
      // Strings are measured in bytes, the other types in entries.
      const truncated = size > (type === 'string' ? MOST_BYTES : MOST_ITEMS)
      return { key, type, ttl: await ask('TTL', key), size, truncated, value: await read(ask, key) }
    })
  })
}
