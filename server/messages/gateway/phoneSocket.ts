import { randomUUID } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { GATEWAY_PATH } from '../../../common/messages/gateway'
import { tokenOf } from '../../accounts/gate'
import { digestOf } from '../../accounts/sessions'
import { askFor } from '../../database/askers'
import type { Database } from '../../database/database'
import { askersOf } from '../../http/addressLimit'
import { readCleanJson } from '../../http/cleanJson'
import { hearMessages } from '../../http/socketMessages'
import { allowSending, closeLine, keepLine, type Line, leaseNext, openLine, takeReport } from './delivery'
import { SILENCE_SECONDS } from './queue'

const LOOK_EVERY_MS = 1000
const PING_EVERY_MS = 15_000

const reportForm = z.object({
  type: z.enum(['sending', 'sent', 'delivered', 'failed']),
  id: z.number().int(),
  error: z.string().optional(),
})

function readReport(text: string) {
  try {
    return reportForm.parse(readCleanJson(text))
  } catch {
    return null
  }
}

/** The line of a gateway phone; docs/gateway-phone.md tells its side. */
export function acceptPhones(app: FastifyInstance, database: Database): void {
  const unfinished = new Set<Promise<void>>()
  app.addHook('onClose', async () => {
    await Promise.all(unfinished)
  })

  app.get(`${GATEWAY_PATH}/socket`, { websocket: true, config: { public: true } }, (socket, request) => {
    const send = (message: object) => socket.send(JSON.stringify(message))
    let line: Line | null = null
    let last = Promise.resolve()
    function next(work: () => Promise<unknown>): Promise<void> {
      const done = last
        .then(() => askFor(askersOf(request), work))
        .then(
          () => void unfinished.delete(done),
          error => {
            console.error('Socket of a gateway phone', error)
            unfinished.delete(done)
            socket.close(1011, 'The server could not finish this')
          },
        ) as Promise<void> // it names itself, so its type cannot be inferred
      unfinished.add(done)
      last = done
      return done
    }
    const onLine = (work: (line: Line) => Promise<unknown>) => next(async () => line && work(line))

    let looking: NodeJS.Timeout | undefined
    async function look(line: Line) {
      if (socket.readyState !== socket.OPEN) return
      const job = await leaseNext(database, line)
      if (job) send({ type: 'job', ...job })
      looking = setTimeout(() => onLine(look), LOOK_EVERY_MS)
    }
    // Nothing of a phone is read before it is known to be paired.
    socket.pause()
    next(async () => {
      line = await openLine(database, digestOf(tokenOf(request) ?? ''), randomUUID()).finally(() =>
        socket.resume(),
      )
      if (!line) return socket.close(1008, 'This phone is not paired')
      send({ type: 'ready' })
      await look(line)
    })

    hearMessages(socket, async data => {
      const report = readReport(String(data))
      if (!report) return
      const { type, id } = report
      socket.pause()
      await onLine(async line => {
        if (type === 'sending')
          return send({ type: (await allowSending(database, line, id)) ? 'go' : 'stop', id })
        await takeReport(database, line, { ...report, type })
        send({ type: 'noted', id, status: type })
      })
      socket.resume()
    })

    const silence = setTimeout(() => socket.terminate(), SILENCE_SECONDS * 1000)
    // A phone may answer more often than it is asked, and each answer is a question to the database.
    let isAsked = false
    const pinging = setInterval(() => {
      isAsked = true
      socket.ping()
    }, PING_EVERY_MS)
    socket.on('pong', () => {
      if (!isAsked) return
      isAsked = false
      silence.refresh()
      onLine(async line => (await keepLine(database, line)) || socket.close(1001, 'This line has ended'))
    })
    socket.on('close', () => {
      for (const timer of [silence, pinging, looking]) clearTimeout(timer)
      onLine(line => closeLine(database, line))
    })
  })
}
