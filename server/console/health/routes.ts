/*
 * Serves the server's health over HTTP and over a socket that sends it again and again. Both take
 * their metrics from one sampler, which keeps the last processor counters and the latest
 * measurement between calls. The list of processes is measured anew for each request. A socket
 * lives with two timers, one for sending and one for checking the session, until it closes.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { SystemMetrics } from '../../../common/console/health'
import { askedBy } from '../../accounts/gate'
import type { Ground } from '../../http/ground'
import { hearMessages } from '../../http/socketMessages'
import { type CpuTimes, measureMachine, readCpuTimes } from './machine'
import { measureDatabase, measureReplication } from './postgres'
import { listProcesses } from './processes'
import { measureRedis } from './redis'

const CHECK_SESSION_EVERY_MS = 30_000
/** Somewhat less than the shortest interval of a socket. */
const FRESH_FOR_MS = 900

/**
 * An interval that is missing or out of range becomes 1000 and is no error: 500 does, and so does
 * 90000.
 */
const socketQuery = z.object({ interval_ms: z.coerce.number().min(1000).max(60_000).catch(1000) })
const processQuery = z.object({
  sort: z.enum(['cpu', 'memory']).default('cpu'),
  sample: z.coerce.number().min(0.1).max(2).default(0.35),
})

export async function systemHealthRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const sample = createSampler(ground)

  app.get('/api/v1/logs/system-metrics', sample)

  app.get('/api/v1/logs/system-metrics/processes', async request => {
    const { sort, sample } = processQuery.parse(request.query)
    return listProcesses(sort, sample * 1000)
  })

  app.get('/api/v1/sync/ws-health', { websocket: true }, (socket, request) => {
    const send = (message: object) => socket.send(JSON.stringify(message))
    async function sendMetrics() {
      // A client that has not yet taken the last message misses this round, so that messages do
      // not pile up in memory.
      if (socket.bufferedAmount === 0) send({ type: 'system_metrics', data: await sample() })
    }
    async function checkSession() {
      // A database that is away ends no session, and is just what he wants to see.
      const session = await askedBy(ground, request).catch(() => request.session)
      if (!session?.isPlatformOwner) socket.close(1008, 'The session has ended')
    }
    const timers = [
      setInterval(sendMetrics, socketQuery.parse(request.query).interval_ms),
      setInterval(checkSession, CHECK_SESSION_EVERY_MS),
    ]
    hearMessages(socket, data => String(data) === 'ping' && send({ type: 'pong' }))
    // Without this the timers would go on measuring for a socket that is gone.
    socket.on('close', () => timers.forEach(clearInterval))
    // The first figures go out at once, as the timer fires only after a full interval, which may
    // be a minute.
    void sendMetrics()
  })
}

/** All who watch share one measurement, and nothing is measured while nobody does. It never fails. */
function createSampler({ database, config }: Ground): () => Promise<SystemMetrics> {
  let times: CpuTimes | undefined
  let latest: { at: number; isDone: boolean; metrics: Promise<SystemMetrics> } | undefined

  async function measure(): Promise<SystemMetrics> {
    // With no earlier reading, or one over 20 seconds old, a new start is taken and given 200 ms.
    // Otherwise the load would be an average over a long pause. More frequent calls measure from
    // the previous reading without waiting.
    if (!times || performance.now() - times.at > 20_000) {
      times = await readCpuTimes()
      await sleep(200)
    }
    const before = times
    times = await readCpuTimes()
    const [machine, postgres, replication, redis] = await Promise.all([
      measureMachine(before, times),
      measureDatabase(database),
      measureReplication(database),
      measureRedis(config.redisUrl),
    ])
    return { ...machine, database: postgres, replication, redis, generated_at: new Date().toISOString() }
  }

  return () => {
    // A running measurement is shared however long it takes, a finished one until 900 ms after its
    // start. So two never run at once and overwrite each other's `times`.
    if (latest && (!latest.isDone || performance.now() - latest.at < FRESH_FOR_MS)) return latest.metrics
    const started = { at: performance.now(), isDone: false, metrics: measure() }
    // This is set before anything is awaited, so that a call arriving meanwhile joins in.
    latest = started
    return started.metrics.finally(() => {
      started.isDone = true
    })
  }
}
