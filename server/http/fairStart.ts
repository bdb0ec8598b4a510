import type { Server } from 'node:http'
import type { Socket } from 'node:net'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { networkOf } from './addressLimit'

/** Browsers and proxies wait for each answer before they ask on. */
const MOST_UNANSWERED = 10

/** Node makes an error of each request that is still there, and those with a stack would cost far more than the requests. */
export function cut(socket: Socket): void {
  if (socket.destroyed) return
  const { stackTraceLimit } = Error
  socket.prependOnceListener('close', () => {
    Error.stackTraceLimit = 0
  })
  socket.once('close', () => {
    Error.stackTraceLimit = stackTraceLimit
  })
  socket.destroy()
  // It would go on through all that it has read, with a request and a response for each. Its types do not know this.
  Object.assign(Reflect.get(socket, 'parser') ?? {}, { onIncoming: () => -1 })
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
const MOST_WAITING_BYTES = 100e6
/** Beside its address and headers, which may be long. */
const BYTES_OF_A_REQUEST = 8000

interface Waiting {
  socket: Socket
  bytes: number
  begin: () => unknown
}

/**
 * Lets few begin in each turn of the event loop. Whoever ask take turns, so that each waits for one of every other. Gives
 * the function with which one leaves before his turn.
 */
function fairQueue(): (asker: string, one: Waiting) => () => void {
  const waiting = new Map<string, Set<Waiting>>()
  let bytes = 0

  function takeFirst(his: Set<Waiting>): Waiting | undefined {
    const [first] = his
    if (first) leave(his, first)
    return first
  }
  function leave(his: Set<Waiting>, one: Waiting): void {
    if (his.delete(one)) bytes -= one.bytes
  }
  function takeNext(): Waiting | undefined {
    for (const [asker, his] of waiting) {
      waiting.delete(asker)
      const next = takeFirst(his)
      // Behind all others.
      if (his.size > 0) waiting.set(asker, his)
      if (next) return next
    }
    return undefined
  }
  function beginNext(): void {
    const next = Array.from({ length: BEGIN_IN_A_TURN }, takeNext)
    if (waiting.size > 0) setImmediate(beginNext)
    for (const one of next) one?.begin()
  }

  return (asker, one) => {
    if (waiting.size === 0) setImmediate(beginNext)
    const his = waiting.get(asker) ?? new Set()
    waiting.set(asker, his.add(one))
    bytes += one.bytes
    if (bytes > MOST_WAITING_BYTES) {
      const longest = [...waiting.values()].reduce((most, other) => (other.size > most.size ? other : most))
      const cutOff = takeFirst(longest)
      if (cutOff) cut(cutOff.socket)
    }
    return () => leave(his, one)
  }
}

/**
 * However many requests come at once, what has begun goes on in between, and signed-in devices wait for no stranger.
 * The server never idles while somebody waits. Only when the memory would not hold them all, whoever has the most there
 * loses a connection.
 */
export function beginInTurn(
  app: FastifyInstance,
  deviceOf: (request: FastifyRequest) => string | undefined,
): void {
  const [devices, strangers] = [fairQueue(), fairQueue()]
  app.addHook('onRequest', (request, _reply, done) => {
    // Asked for first thing: a connection that is cut later still knows its address, but only if it was asked before.
    if (!request.ip) return
    const { raw, socket } = request
    const one = {
      socket,
      bytes: BYTES_OF_A_REQUEST + request.url.length + raw.rawHeaders.join().length,
      // Nobody waits any more for the answer to a connection that has gone.
      begin: () => socket.destroyed || done(),
    }
    const device = deviceOf(request)
    const leave = device ? devices(device, one) : strangers(networkOf(request.ip), one)
    // Each that stayed would keep all that its connection has sent.
    raw.once('close', leave)
  })
}
