/*
 * Keeps a socket open to a paired phone and hands it the messages it is to send. Once the token
 * has opened a line, the server looks for a job about once a second and sends what it finds. The
 * phone asks before it sends and gets "go" or "stop"; its later reports are stored and answered
 * with "noted". Pongs keep the line alive, and closing the socket ends the timers and the line.
 */
import { randomUUID } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { GATEWAY_PATH } from '../../../common/messages/gateway'
import { tokenOf } from '../../accounts/gate'
import { digestOf } from '../../accounts/sessions'
import type { Database } from '../../database/database'
import { askersOf, limitOpen } from '../../http/addressLimit'
import { readCleanJson } from '../../http/cleanJson'
import { hearMessages } from '../../http/socketMessages'
import { socketWork } from '../../http/socketWork'
import { allowSending, closeLine, keepLine, type Line, leaseNext, openLine, takeReport } from './delivery'
import { SILENCE_SECONDS } from './queue'

/** Those of many shops may have one of their carrier's addresses. */
const MOST_OF_AN_ADDRESS = 300
const LOOK_EVERY_MS = 1000
const PING_EVERY_MS = 15_000

const reportForm = z.object({
  type: z.enum(['sending', 'sent', 'delivered', 'failed']),
  id: z.number().int(),
  error: z.string().optional(),
})

/**
 * Gives null for broken JSON as well as for a wrong shape; the caller then drops the message
 * without an answer and keeps the socket.
 */
function readReport(text: string) {
  try {
    return reportForm.parse(readCleanJson(text))
  } catch {
    return null
  }
}

/** The line of a gateway phone; docs/gateway-phone.md tells its side. */
export function acceptPhones(app: FastifyInstance, database: Database): void {
  const workOf = socketWork(app, 'Socket of a gateway phone')
  const takePlace = limitOpen(MOST_OF_AN_ADDRESS)

  app.get(`${GATEWAY_PATH}/socket`, { websocket: true, config: { public: true } }, (socket, request) => {
    const leave = takePlace(request)
    if (!leave) return socket.terminate()
    const send = (message: object) => socket.send(JSON.stringify(message))
    let line: Line | null = null
    const next = workOf(socket, askersOf(request), leave)
    // Looks at `line` when the work runs, not when it is handed in, so work for a socket that
    // never got a line does nothing.
    const onLine = (work: (line: Line) => Promise<unknown>) => next(async () => line && work(line))

    let looking: NodeJS.Timeout | undefined
    async function look(line: Line) {
      // Leasing for a closed socket would tie a job to a phone that cannot receive it. Returning
      // here also ends the chain of looks.
      if (socket.readyState !== socket.OPEN) return
      const job = await leaseNext(database, line)
      if (job) send({ type: 'job', ...job })
      // Set after the query has ended, so slow queries do not pile up as they would with an
      // interval.
      looking = setTimeout(() => onLine(look), LOOK_EVERY_MS)
    }
    // Nothing of a phone is read before it is known to be paired.
    socket.pause()
    next(async () => {
      // Resumed in `finally`, because a socket left paused after a failed query would read neither
      // pongs nor the closing handshake.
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
      // Reading rests while a report is stored, so a phone that reports quickly is held back
      // instead of filling memory.
      socket.pause()
      await onLine(async line => {
        if (type === 'sending')
          return send({ type: (await allowSending(database, line, id)) ? 'go' : 'stop', id })
        // `type` is repeated because the check above narrowed the variable, not the property of
        // `report`.
        await takeReport(database, line, { ...report, type })
        send({ type: 'noted', id, status: type })
      })
      socket.resume()
    })

    // Runs from the connection on, so it also ends a socket that never answers. 45 seconds are
    // three rounds of pings, and an answered ping starts them afresh.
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
      // In Node `clearTimeout` ends intervals too, and it accepts the undefined `looking` of a
      // phone that never got as far as a look.
      for (const timer of [silence, pinging, looking]) clearTimeout(timer)
      onLine(line => closeLine(database, line))
    })
  })
}
