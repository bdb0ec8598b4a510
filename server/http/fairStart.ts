import type { Server, ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { networkOf } from './addressLimit'
import { boundHeld, cut } from './heldBytes'

/** Browsers and proxies wait for each answer before they ask on. */
const MOST_UNANSWERED = 10
const MOST_LISTENERS = 40

/** Node tells the end of a connection only to the answer that it is sending, and whatever waits for the others would stay. */
function tellEnd(unanswered: Set<ServerResponse>): void {
  for (const response of unanswered) {
    if (response.closed) continue
    // As Node marks the one that it tells. Its types do not know this.
    Object.assign(response, { destroyed: true, _closed: true })
    response.emit('close')
  }
}

/** Cuts a connection that asks on and on without waiting. Fastify sees nothing of what it has sent beyond the limit. */
export function cutImpatient(server: Server): void {
  const unanswered = new WeakMap<Socket, Set<ServerResponse>>()
  function open(socket: Socket): Set<ServerResponse> {
    const his = new Set<ServerResponse>()
    unanswered.set(socket, his)
    // Each that it asks for waits for its end.
    socket.setMaxListeners(MOST_LISTENERS)
    socket.once('close', () => tellEnd(his))
    return his
  }
  const [answer] = server.listeners('request')
  server.removeAllListeners('request').on('request', (request, response) => {
    const { socket } = request
    const his = unanswered.get(socket) ?? open(socket)
    if (his.size === MOST_UNANSWERED) return cut(socket)
    his.add(response)
    response.on('close', () => his.delete(response))
    answer?.call(server, request, response)
  })
  // Nobody could answer it, nor hear its end: Node would keep it open for ever.
  server.prependListener('upgrade', (_request, socket: Socket) => {
    if (unanswered.get(socket)?.size) cut(socket)
  })
  // Node refuses those by itself otherwise, however many come.
  server.on('checkExpectation', (...asked) => server.emit('request', ...asked))
}

/** Each turn of the event loop costs something itself. */
const BEGIN_IN_A_TURN = 2
const MOST_WAITING_BYTES = 100e6
/** Beside its address and headers, which may be long. */
const BYTES_OF_A_REQUEST = 8000
/** What an address says is taken apart. */
const BYTES_READ_OF_A_LETTER = 10

/**
 * Lets few begin in each turn of the event loop. Whoever ask take turns, so that each waits for one of every other. Gives
 * the function with which one leaves before his turn.
 */
function fairQueue(): (asker: string, begin: () => void) => () => void {
  const waiting = new Map<string, Set<() => void>>()

  function takeNext(): (() => void) | undefined {
    for (const [asker, his] of waiting) {
      waiting.delete(asker)
      const [next] = his
      if (!next) continue
      his.delete(next)
      // Behind all others.
      if (his.size > 0) waiting.set(asker, his)
      return next
    }
    return undefined
  }
  function beginNext(): void {
    const next = Array.from({ length: BEGIN_IN_A_TURN }, takeNext)
    if (waiting.size > 0) setImmediate(beginNext)
    for (const begin of next) begin?.()
  }

  return (asker, begin) => {
    if (waiting.size === 0) setImmediate(beginNext)
    const his = waiting.get(asker) ?? new Set()
    waiting.set(asker, his.add(begin))
    return () => his.delete(begin)
  }
}

/**
 * However many requests come at once, what has begun goes on in between, and signed-in devices wait for no stranger.
 * The server never idles while somebody waits. Only when the memory would not hold them all, whoever has the most there
 * loses a connection.
 */
export function beginInTurn(
  app: FastifyInstance,
  knownAsker: (request: FastifyRequest) => string | undefined,
): void {
  const place = () => ({ enter: fairQueue(), hold: boundHeld(MOST_WAITING_BYTES) })
  const [devices, strangers] = [place(), place()]
  app.addHook('onRequest', (request, reply, done) => {
    // Asked for first thing: a connection that is cut later still knows its address, but only if it was asked before.
    if (!request.ip) return
    const { raw, socket } = request
    const asker = knownAsker(request)
    const { enter, hold } = asker ? devices : strangers
    const letGo = hold(socket, request.ip, BYTES_OF_A_REQUEST)
    // They stay until it is answered, whatever it waits for, and those of a socket as long as it does.
    const headers = BYTES_READ_OF_A_LETTER * request.url.length + raw.rawHeaders.join().length
    reply.raw.once('close', hold(socket, request.ip, headers))
    const leave = enter(asker ?? networkOf(request.ip), () => {
      if (raw.headers.upgrade) letGo()
      else reply.raw.once('close', letGo)
      // Nobody waits any more for the answer to a connection that has gone.
      if (!socket.destroyed) done()
    })
    // Each that stayed would keep all that its connection has sent.
    raw.once('close', leave)
  })
}
