import type { Server } from 'node:http'
import type { Socket } from 'node:net'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { networkOf } from './addressLimit'

/** Browsers and proxies wait for each answer before they ask on. */
const MOST_UNANSWERED = 10

/** Node makes an error of each request that is still there, and those with a stack would cost far more than the requests. */
function cut(socket: Socket): void {
  if (socket.destroyed) return
  const { stackTraceLimit } = Error
  socket.prependOnceListener('close', () => {
    Error.stackTraceLimit = 0
  })
  socket.once('close', () => {
    Error.stackTraceLimit = stackTraceLimit
  })
  socket.destroy()
}

/** Cuts a connection that asks on and on without waiting. Fastify sees nothing of what it has sent beyond the limit. */
export function cutImpatient(server: Server): void {
  const unanswered = new WeakMap<Socket, number>()
  const [answer] = server.listeners('request')
  server.removeAllListeners('request').on('request', (request, response) => {
    const { socket } = request
    const count = (unanswered.get(socket) ?? 0) + 1
    if (count > MOST_UNANSWERED) return cut(socket)
    unanswered.set(socket, count)
    response.on('close', () => unanswered.set(socket, (unanswered.get(socket) ?? 1) - 1))
    answer?.call(server, request, response)
  })
}

/** Each turn of the event loop costs something itself. */
const BEGIN_IN_A_TURN = 2

/** Lets few begin in each turn of the event loop. Whoever ask take turns, so that each waits for one of every other. */
function fairQueue(): (asker: string, begin: () => void) => void {
  const waiting = new Map<string, (() => void)[]>()

  function takeNext(): (() => void) | undefined {
    const [first] = waiting
    if (!first) return undefined
    const [asker, his] = first
    waiting.delete(asker)
    const next = his.shift()
    // Behind all others.
    if (his.length > 0) waiting.set(asker, his)
    return next
  }
  function beginNext(): void {
    const next = Array.from({ length: BEGIN_IN_A_TURN }, takeNext)
    if (waiting.size > 0) setImmediate(beginNext)
    for (const begin of next) begin?.()
  }

  return (asker, begin) => {
    if (waiting.size === 0) setImmediate(beginNext)
    const his = waiting.get(asker)
    if (his) his.push(begin)
    else waiting.set(asker, [begin])
  }
}

/**
 * However many requests come at once, what has begun goes on in between, and signed-in devices wait for no stranger.
 * Nobody is refused, and the server never idles while somebody waits.
 */
export function beginInTurn(
  app: FastifyInstance,
  deviceOf: (request: FastifyRequest) => string | undefined,
): void {
  const [devices, strangers] = [fairQueue(), fairQueue()]
  app.addHook('onRequest', (request, _reply, done) => {
    // Asked for first thing: a connection that is cut later still knows its address, but only if it was asked before.
    if (!request.ip) return
    // Nobody waits any more for the answer to a connection that has gone.
    const begin = () => request.socket.destroyed || done()
    const device = deviceOf(request)
    if (device) devices(device, begin)
    else strangers(networkOf(request.ip), begin)
  })
}
