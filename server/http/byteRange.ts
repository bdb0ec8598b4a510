import { Readable } from 'node:stream'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { networkOf, requireAsker } from './addressLimit'
import { fairTurns } from './turns'

/** As much of a file is held for whoever reads it slowly, and the next piece. */
export const PIECE_BYTES = 256 * 1024

const takeTurn = fairTurns(6, 3)

/** However many files are asked for, by whoever is still there, sales find the database free. */
export const readPiece = <Result>(request: FastifyRequest, read: () => Promise<Result>): Promise<Result> =>
  takeTurn(networkOf(request.ip), async () => {
    requireAsker(request)
    return read()
  })

/** `read` gives that many bytes from that place on, which is counted from 0. */
interface StoredFile {
  size: number
  read(start: number, length: number): Promise<Uint8Array>
}

/** Sends a file, or the part of it that is asked for, piece by piece. Safari plays no video without. */
export function sendByteRange(reply: FastifyReply, { size, read }: StoredFile): FastifyReply {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(reply.request.headers.range ?? '') ?? []
  // Without a first number the second one counts from the end.
  const start = from ? Number(from) : to ? Math.max(0, size - Number(to)) : 0
  const end = from && to ? Math.min(size, Number(to) + 1) : size
  reply.header('accept-ranges', 'bytes')
  if (from || to) {
    if (start >= end) return reply.code(416).header('content-range', `bytes */${size}`).send()
    reply.code(206).header('content-range', `bytes ${start}-${end - 1}/${size}`)
  }
  async function* pieces() {
    for (let at = start; at < end; at += PIECE_BYTES)
      yield await readPiece(reply.request, () => read(at, Math.min(PIECE_BYTES, end - at)))
  }
  return reply.header('content-length', end - start).send(Readable.from(pieces(), { objectMode: false }))
}
