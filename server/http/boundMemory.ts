import type { FastifyInstance } from 'fastify'
import { PIECE_BYTES } from './byteRange'
import { boundHeld } from './heldBytes'

const MOST_UNREAD_BYTES = 300e6
const MOST_COMING_BYTES = 500e6
/** They lie on the disk meanwhile. */
const MOST_COMING_FILES = 3e9
/** Smaller ones fit into what the network keeps on its way. */
const LARGE_BYTES = 16_000

/** Nobody fills the server's memory by answers that he never reads, or by bodies that never end. */
export function boundMemory(app: FastifyInstance): void {
  const holdAnswer = boundHeld(MOST_UNREAD_BYTES)
  const [holdBody, holdFile] = [boundHeld(MOST_COMING_BYTES), boundHeld(MOST_COMING_FILES)]

  app.addHook('onRequest', (request, reply, done) => {
    const { headers, socket, routeOptions } = request
    const bytes = Number(
      headers['content-length'] ?? (headers['transfer-encoding'] ? routeOptions.bodyLimit : 0),
    )
    if (bytes > LARGE_BYTES) {
      const hold = headers['content-type']?.startsWith('multipart/') ? holdFile : holdBody
      // It stays until its turn has come, and all is stored.
      reply.raw.once('close', hold(socket, request.ip, bytes))
    }
    done()
  })
  app.addHook('onSend', (request, reply, payload, done) => {
    const isWhole = typeof payload === 'string' || Buffer.isBuffer(payload)
    const bytes = isWhole ? payload.length : payload ? 2 * PIECE_BYTES : 0
    if (bytes > LARGE_BYTES) reply.raw.once('close', holdAnswer(request.socket, request.ip, bytes))
    done(null, payload)
  })
}
