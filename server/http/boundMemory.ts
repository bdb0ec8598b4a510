import type { Socket } from 'node:net'
import type { FastifyInstance } from 'fastify'
import { networkOf } from './addressLimit'
import { PIECE_BYTES } from './byteRange'
import { cut } from './fairStart'

const MOST_UNREAD_BYTES = 300e6
const MOST_COMING_BYTES = 500e6
/** They lie on the disk meanwhile. */
const MOST_COMING_FILES = 3e9
/** Smaller ones fit into what the network keeps on its way. */
const LARGE_BYTES = 16_000

/** What is held for a connection. */
interface Held {
  network: string
  bytes: number
}

/**
 * Gives a function that counts what is held for a connection, and gives the one that lets go of it. Where all of it is more
 * than `most`, whoever has the most there loses a connection.
 */
function boundHeld(most: number): (socket: Socket, ip: string, bytes: number) => () => void {
  const connections = new Map<Socket, Held>()
  let all = 0

  function watch(socket: Socket, ip: string): Held {
    const held = { network: networkOf(ip), bytes: 0 }
    connections.set(socket, held)
    // Answers that wait for an earlier one on their connection hear nothing of its end.
    socket.once('close', () => forget(socket))
    return held
  }
  function forget(socket: Socket): void {
    all -= connections.get(socket)?.bytes ?? 0
    connections.delete(socket)
  }

  function cutLargest(): void {
    const networks = new Map<string, number>()
    for (const one of connections.values())
      networks.set(one.network, (networks.get(one.network) ?? 0) + one.bytes)
    const [[largest] = []] = [...networks].sort(([, one], [, other]) => other - one)
    const [[socket] = []] = [...connections]
      .filter(([, { network }]) => network === largest)
      .sort(([, one], [, other]) => other.bytes - one.bytes)
    if (!socket) return
    // Its end is heard later, and more may come before.
    forget(socket)
    cut(socket)
  }

  return (socket, ip, bytes) => {
    if (bytes <= LARGE_BYTES || socket.destroyed) return () => {}
    const held = connections.get(socket) ?? watch(socket, ip)
    held.bytes += bytes
    all += bytes
    if (all > most) cutLargest()
    let isHeld = true
    return () => {
      if (!isHeld || !connections.has(socket)) return
      isHeld = false
      held.bytes -= bytes
      all -= bytes
    }
  }
}

/** Nobody fills the server's memory by answers that he never reads, or by bodies that never end. */
export function boundMemory(app: FastifyInstance): void {
  const holdAnswer = boundHeld(MOST_UNREAD_BYTES)
  const [holdBody, holdFile] = [boundHeld(MOST_COMING_BYTES), boundHeld(MOST_COMING_FILES)]

  app.addHook('onRequest', (request, reply, done) => {
    const { headers, socket, routeOptions } = request
    const sent = headers['content-length'] ?? (headers['transfer-encoding'] && routeOptions.bodyLimit)
    const hold = headers['content-type']?.startsWith('multipart/') ? holdFile : holdBody
    const letGo = hold(socket, request.ip, Number(sent) || 0)
    request.raw.once('end', letGo)
    reply.raw.once('close', letGo)
    done()
  })
  app.addHook('onSend', (request, reply, payload, done) => {
    const isWhole = typeof payload === 'string' || Buffer.isBuffer(payload)
    const bytes = isWhole ? payload.length : payload ? 2 * PIECE_BYTES : 0
    reply.raw.once('close', holdAnswer(request.socket, request.ip, bytes))
    done(null, payload)
  })
}
