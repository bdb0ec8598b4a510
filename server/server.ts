import { once } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import multipart from '@fastify/multipart'
import websocket from '@fastify/websocket'
import fastify, { type FastifyInstance } from 'fastify'
import type { WebSocket } from 'ws'
import { ZodError } from 'zod'
import { limitMessages } from './accounts/deviceSockets'
import { guardRoutes, openToAll } from './accounts/gate'
import { isUnreachable } from './database/database'
import type { Ground } from './http/ground'
import { Refusal } from './http/refusal'
import { storable } from './http/storable'
import { CLOSED_ROUTES, OPEN_ROUTES } from './routes'

/** Large enough for one portion of an import or a day's waiting sales. */
const MAX_BODY_BYTES = 25_000_000

export async function createServer(ground: Ground): Promise<FastifyInstance> {
  const app = fastify({
    https: ground.config.tls,
    bodyLimit: MAX_BODY_BYTES,
    // A proxy on this machine is believed when it names the device's address; nobody else is.
    trustProxy: 'loopback',
    routerOptions: { ignoreTrailingSlash: true },
  })

  app.setErrorHandler((error, request, reply) => {
    const { status, detail } = describeError(error)
    // Addresses are logged without their query: sockets carry the session's token in it.
    if (status >= 500 && !(error instanceof Refusal))
      console.error(`${request.method} ${request.url.split('?')[0]}`, error)
    return reply.code(status).send({ success: false, detail })
  })
  app.setNotFoundHandler((_request, reply) =>
    reply.code(404).send({ success: false, detail: 'There is nothing at this address.' }),
  )
  app.addHook('onRequest', async (_request, reply) => {
    reply.headers({
      'x-content-type-options': 'nosniff',
      'x-frame-options': 'SAMEORIGIN',
      'referrer-policy': 'strict-origin-when-cross-origin',
    })
  })
  readJson(app)

  await app.register(multipart, {
    attachFieldsToBody: 'keyValues',
    // All of it is held in memory, so that a form may be as large as any other body.
    limits: { files: 1, fileSize: MAX_BODY_BYTES, fields: 20 },
  })
  await app.register(websocket, {
    preClose() {
      return closeSockets(this.websocketServer.clients)
    },
  })
  limitMessages(app.websocketServer)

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

function describeError(error: unknown): { status: number; detail: string } {
  if (error instanceof Refusal) return { status: error.status, detail: error.detail }
  if (error instanceof ZodError) return { status: 422, detail: describeWrongField(error) }
  if (isUnreachable(error))
    return {
      status: 503,
      detail: 'The server cannot reach its data at the moment. Please try again in a minute.',
    }
  const status = (error as { statusCode?: number }).statusCode ?? 500
  if (status === 413) return { status, detail: 'This is too large to be sent at once.' }
  if (status >= 400 && status < 500) return { status, detail: 'The server could not read this request.' }
  return { status: 500, detail: 'The server could not finish this. Please try again.' }
}

function describeWrongField(error: ZodError): string {
  const [issue] = error.issues
  // Messages of our own are whole sentences; the others only name what is wrong.
  if (issue?.message.endsWith('.')) return issue.message
  const field = issue?.path.join('.')
  return field ? `Please check "${field}": ${issue?.message}.` : 'Some of the sent values are wrong.'
}

function readJson(app: FastifyInstance): void {
  const parse = app.getDefaultJsonParser('error', 'error')
  app.removeContentTypeParser('application/json')
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (request, body, done) => {
    const text = body.toString()
    // Some requests name JSON as their type and send no body.
    if (text === '') return done(null, undefined)
    parse(request, text, (error, value) => done(error, storable(text, value)))
  })
}
