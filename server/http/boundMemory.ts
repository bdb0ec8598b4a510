import type { FastifyInstance } from 'fastify'
import { PIECE_BYTES } from './byteRange'
import { boundHeld } from './heldBytes'

const MOST_UNREAD_BYTES = 300e6
const MOST_COMING_BYTES = 500e6
const MOST_COMING_BYTES_ON_DISK = 3e9
/** Smaller ones fit into what the network keeps on its way. */
const LARGE_BYTES = 16_000

/** Nobody fills the server's memory by answers that he never reads, or by bodies that never end. */
export function boundMemory(app: FastifyInstance): void {
  const holdAnswer = boundHeld(MOST_UNREAD_BYTES)
  const [holdBody, holdFile] = [boundHeld(MOST_COMING_BYTES), boundHeld(MOST_COMING_BYTES_ON_DISK)]

  app.addHook('onRequest', (request, reply, done) => {
    const { headers, socket, routeOptions } = request
    const bytes = Number(
      headers['content-length'] ?? (headers['transfer-encoding'] ? routeOptions.bodyLimit : 0),
    )
    const inMemory = Math.min(bytes, routeOptions.config.mostBytesInMemory ?? bytes)
    // It stays until its turn has come, and all is stored.
    if (inMemory > LARGE_BYTES) reply.raw.once('close', holdBody(socket, request.ip, inMemory))
    if (bytes > inMemory) reply.raw.once('close', holdFile(socket, request.ip, bytes - inMemory))
    done()
  })
  app.addHook('onSend', (request, reply, payload, done) => {
    const isWhole = typeof payload === 'string' || Buffer.isBuffer(payload)
    const bytes = isWhole ? payload.length : payload ? 2 * PIECE_BYTES : 0
    if (bytes > LARGE_BYTES) reply.raw.once('close', holdAnswer(request.socket, request.ip, bytes))
    done(null, payload)
  })
}
