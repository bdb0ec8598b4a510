import { once } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import websocket from '@fastify/websocket'
import fastify, { type FastifyInstance, type FastifyRequest } from 'fastify'
import type { WebSocket } from 'ws'
import { guardRoutes, openToAll, shownAsker } from './accounts/gate'
import { isContention, isUnreachable } from './database/database'
import { limitPerMinute } from './http/addressLimit'
import { boundMemory } from './http/boundMemory'
import { beginInTurn, cutImpatient } from './http/fairStart'
import type { Ground } from './http/ground'
import { boundReading } from './http/readingTime'
import { readQuery } from './http/readQuery'
import { isFormUnread, NOT_FOUND, readRequests, refuseAddress, UNREADABLE } from './http/readRequests'
import { Refusal, refusalOf } from './http/refusal'
import { cutSilent } from './http/silentConnections'
import { limitMessages } from './http/socketMessages'
import { logFault } from './logs/writeLog'
import { CLOSED_ROUTES, OPEN_ROUTES } from './routes'
import { guardShopHosts } from './shopfront/hosts'

/** Large enough for one portion of an import or a day's waiting sales. */
const MAX_BODY_BYTES = 25_000_000
/** With its stack a fault stands in the log that the console shows. The same one may come with every request. */
const FAULTS_PER_MINUTE = 60
const HTTP = {
  /** The import page names every chosen file in its address. */
  maxHeaderSize: 64 * 1024,
  /** Node would answer thousands of requests without one by itself, and nobody would count them. */
  requireHostHeader: false,
}

export async function createServer(ground: Ground): Promise<FastifyInstance> {
  const app = fastify({
    https: ground.config.tls && { ...ground.config.tls, ...HTTP },
    // Fastify's types allow only one of the two; it reads this one when there is no TLS.
    ...{ http: HTTP },
    bodyLimit: MAX_BODY_BYTES,
    // A proxy on this machine is believed when it names the device's address; nobody else is.
    trustProxy: 'loopback',
    routerOptions: { ignoreTrailingSlash: true, querystringParser: readQuery },
    frameworkErrors: refuseAddress,
  })

  cutImpatient(app.server)
  boundReading(app.server)
  const endSilent = cutSilent(app.server)
  beginInTurn(app, shownAsker)
  boundMemory(app)

  const mayNote = limitPerMinute(app, FAULTS_PER_MINUTE)
  app.setErrorHandler((error, request, reply) => {
    const { status, detail } = describeError(error, request)
    // Addresses are logged without their query: sockets carry the session's token in it.
    if (status >= 500 && !(error instanceof Refusal) && mayNote('faults')) {
      console.error(`${request.method} ${request.url.split('?')[0]}: ${String(error).split('\n')[0]}`)
      if (status === 500) void logFault(ground.database, request, error)
    }
    return reply.code(status).send({ success: false, detail })
  })
  app.setNotFoundHandler((_request, reply) => reply.code(404).send({ success: false, detail: NOT_FOUND }))
  app.addHook('onRequest', async (_request, reply) => {
    reply.headers({
      'x-content-type-options': 'nosniff',
      'x-frame-options': 'SAMEORIGIN',
      'referrer-policy': 'strict-origin-when-cross-origin',
    })
  })
  // Connections whose answer was still on its way would hold up the server's end for more than a minute.
  app.addHook('preClose', async () => {
    const closing = setInterval(() => {
      app.server.closeIdleConnections()
      // Node takes those that browsers have opened ahead for busy ones.
      endSilent()
    }, 100).unref()
    app.server.once('close', () => clearInterval(closing))
  })
  // All of a form is held in memory, so that it may be as large as any other body.
  await readRequests(app, { files: 1, fileSize: MAX_BODY_BYTES, fields: 20, parts: 30 })

  await app.register(websocket, {
    preClose() {
      return closeSockets(this.websocketServer.clients)
    },
  })
  limitMessages(app.websocketServer)

  guardShopHosts(app, ground)
  guardRoutes(app, ground)
  await app.register(async open => {
    openToAll(open)
    for (const routes of OPEN_ROUTES) await open.register(routes, ground)
  })
  for (const routes of CLOSED_ROUTES) await app.register(routes, ground)
  return app
}

/** Devices are told to come back in a moment. One that sleeps never answers and would hold up the server's end. */
async function closeSockets(sockets: Set<WebSocket>): Promise<void> {
  const closed = [...sockets].map(socket => once(socket, 'close'))
  for (const socket of sockets) socket.close(1001, 'The server restarts')
  await Promise.race([Promise.all(closed), setTimeout(300)])
  for (const socket of sockets) socket.terminate()
}

function describeError(error: unknown, request: FastifyRequest): { status: number; detail: string } {
  const refusal = refusalOf(error)
  if (refusal) return refusal
  const isUnread = isFormUnread(request)
  if ((isUnreachable(error) || isContention(error)) && !isUnread)
    return {
      status: 503,
      detail: 'The server cannot reach its data at the moment. Please try again in a minute.',
    }
  const status = (error as { statusCode?: number }).statusCode ?? (isUnread ? 400 : 500)
  if (status === 413) return { status, detail: 'This is too large to be sent at once.' }
  if (status >= 400 && status < 500) return { status, detail: UNREADABLE }
  return { status: 500, detail: 'The server could not finish this. Please try again.' }
}
