import { Readable } from 'node:stream'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { bytesOf } from './boundMemory'

/** Whoever takes longer waits for something outside, or reads slowly, and keeps others no further. */
const MOST_MS = 20_000
/** A photo stays in memory all the time, also once its sender has gone. */
const MOST_MS_WITH_LONG_BODY = 5 * 60_000
const LONG_BYTES = 1_000_000

/** Gives the function that begins the work for a request and waits for its answer. Nothing begins for one who has gone. */
export function untilAnswered(
  app: FastifyInstance,
): (request: FastifyRequest, begin: () => void) => Promise<void> {
  const ends = new WeakMap<FastifyRequest, () => void>()
  app.addHook('onSend', async (request, reply, payload) => {
    const end = ends.get(request)
    // What is read piece by piece has only begun.
    if (end && payload instanceof Readable) reply.raw.once('close', end)
    else end?.()
  })
  return (request, begin) =>
    new Promise(resolve => {
      if (request.socket.destroyed) return resolve()
      const isLong = bytesOf(request) > LONG_BYTES
      const timer = setTimeout(resolve, isLong ? MOST_MS_WITH_LONG_BODY : MOST_MS)
      ends.set(request, () => {
        clearTimeout(timer)
        resolve()
      })
      begin()
    })
}
