import type { Socket } from 'node:net'
import type { FastifyInstance } from 'fastify'
import { networkOf } from './addressLimit'
import { PIECE_BYTES } from './byteRange'
import { cut } from './fairStart'

const MOST_BYTES = 300e6
/** Smaller ones fit into what the network keeps on its way. */
const LARGE_BYTES = 16_000

/** What a connection has not read yet. */
interface Unread {
  network: string
  bytes: number
}

/**
 * Who asks for photos and never reads them has the server keep them. Where the memory would not hold what is to be read,
 * whoever has the most there loses a connection.
 */
export function boundUnread(app: FastifyInstance): void {
  const connections = new Map<Socket, Unread>()
  let bytes = 0

  function watch(socket: Socket, ip: string): Unread {
    const unread = { network: networkOf(ip), bytes: 0 }
    connections.set(socket, unread)
    // Answers that wait for an earlier one on their connection hear nothing of its end.
    socket.once('close', () => {
      connections.delete(socket)
      bytes -= unread.bytes
    })
    return unread
  }

  function cutMost(): void {
    const networks = new Map<string, number>()
    for (const one of connections.values())
      networks.set(one.network, (networks.get(one.network) ?? 0) + one.bytes)
    const [[most] = []] = [...networks].sort(([, one], [, other]) => other - one)
    const [[socket] = []] = [...connections]
      .filter(([, { network }]) => network === most)
      .sort(([, one], [, other]) => other.bytes - one.bytes)
    if (socket) cut(socket)
  }

  app.addHook('onSend', (request, reply, payload, done) => {
    const isWhole = typeof payload === 'string' || Buffer.isBuffer(payload)
    const length = isWhole ? payload.length : payload ? 2 * PIECE_BYTES : 0
    const { socket } = request
    if (length > LARGE_BYTES && !socket.destroyed) {
      const unread = connections.get(socket) ?? watch(socket, request.ip)
      unread.bytes += length
      bytes += length
      reply.raw.once('close', () => {
        if (!connections.has(socket)) return
        unread.bytes -= length
        bytes -= length
      })
      if (bytes > MOST_BYTES) cutMost()
    }
    done(null, payload)
  })
}
