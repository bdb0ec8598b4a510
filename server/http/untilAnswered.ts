import { Readable } from 'node:stream'
import type { FastifyInstance, FastifyRequest } from 'fastify'

/** Whoever takes longer waits for something outside, or reads slowly, and keeps others no further. */
const MOST_MS = 20_000

/** Gives the function that begins the work for a request and waits for its answer. Nothing begins for one who has gone. */
export function untilAnswered(
  app: FastifyInstance,
): (request: FastifyRequest, begin: () => void, mostMs?: number) => Promise<void> {
  const ends = new WeakMap<FastifyRequest, () => void>()
  app.addHook('onSend', async (request, reply, payload) => {
    const end = ends.get(request)
    // What is read piece by piece has only begun.
    if (end && payload instanceof Readable) reply.raw.once('close', end)
    else end?.()
  })
  return (request, begin, mostMs = MOST_MS) =>
    new Promise(resolve => {
      if (request.socket.destroyed) return resolve()
      const timer = setTimeout(resolve, mostMs)
      ends.set(request, () => {
        clearTimeout(timer)
        resolve()
      })
      begin()
    })
}
