import { Readable } from 'node:stream'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { PIECE_BYTES } from './byteRange'
import { boundHeld } from './heldBytes'

const MOST_UNREAD_BYTES = 300e6
const MOST_COMING_BYTES = 500e6
const MOST_COMING_BYTES_ON_DISK = 3e9
/** Smaller ones fit into what the network keeps on its way. */
const LARGE_BYTES = 16_000
const LOOK_EVERY_MS = 1000

declare module 'fastify' {
  interface FastifyInstance {
    /** For whatever is kept until somebody has read his answer. */
    holdAnswer: ReturnType<typeof boundHeld>
  }
}

/** Known before the body is read. One that keeps its length for itself counts as the largest that may come. */
export const bytesOf = ({ headers, routeOptions }: FastifyRequest): number =>
  Number(headers['content-length'] ?? (headers['transfer-encoding'] ? routeOptions.bodyLimit : 0))

/** Nobody fills the server's memory by answers that he never reads, or by bodies that never end. */
export function boundMemory(app: FastifyInstance): void {
  const holdAnswer = boundHeld(MOST_UNREAD_BYTES)
  app.decorate('holdAnswer', holdAnswer)
  const [holdBody, holdFile] = [boundHeld(MOST_COMING_BYTES), boundHeld(MOST_COMING_BYTES_ON_DISK)]

  app.addHook('onRequest', (request, reply, done) => {
    const { socket, routeOptions } = request
    const bytes = bytesOf(request)
    const inMemory = Math.min(bytes, routeOptions.config.mostBytesInMemory ?? bytes)
    // It stays until its turn has come, and all is stored.
    if (inMemory > LARGE_BYTES) reply.raw.once('close', holdBody(socket, request.ip, inMemory))
    if (bytes > inMemory) reply.raw.once('close', holdFile(socket, request.ip, bytes - inMemory))
    done()
  })
  app.addHook('onSend', (request, reply, payload, done) => {
    const { socket, ip } = request
    // It would be read to its end for nobody.
    if (request.method === 'HEAD' && payload instanceof Readable) {
      payload.destroy()
      // Of a stream that has ended so, no answer would come.
      return done(null, Readable.from([]))
    }
    if (typeof payload === 'string' || Buffer.isBuffer(payload)) {
      if (payload.length > LARGE_BYTES) reply.raw.once('close', holdAnswer(socket, ip, payload.length))
    } else if (payload) {
      const holdPiece = () => holdAnswer(socket, ip, 2 * Math.max(PIECE_BYTES, socket.writableLength))
      let letGo = holdPiece()
      // Some have a record of megabytes in one piece.
      const timer = setInterval(() => {
        letGo()
        letGo = holdPiece()
      }, LOOK_EVERY_MS)
      reply.raw.once('close', () => {
        clearInterval(timer)
        letGo()
      })
    }
    done(null, payload)
  })
}
