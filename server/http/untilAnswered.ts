import { Readable } from 'node:stream'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { LONGEST_WAIT_MS } from './fullMemory'

/** Whoever takes longer waits for something outside, or reads slowly, and keeps others no further unless he holds much. */
const MOST_MS = 20_000

/** Gives the function that begins the work for a request and waits for its answer. Nothing begins for one who has gone. */
export function untilAnswered(
  app: FastifyInstance,
): (request: FastifyRequest, begin: () => void, isLong?: () => boolean) => Promise<void> {
  const ends = new WeakMap<FastifyRequest, () => void>()
  const isBeingRead = new WeakSet<FastifyRequest>()
  // Some answer past the hook.
  app.addHook('preHandler', async (request, reply) => {
    reply.raw.once('close', () => reply.sent && ends.get(request)?.())
  })
  app.addHook('onSend', async (request, reply, payload) => {
    const end = ends.get(request)
    // What is read piece by piece has only begun.
    if (end && payload instanceof Readable) {
      isBeingRead.add(request)
      reply.raw.once('close', end)
    } else end?.()
  })
  return (request, begin, isLong) =>
    new Promise(resolve => {
      if (request.socket.destroyed) return resolve()
      let timer = setTimeout(() => {
        if (isBeingRead.has(request) || !isLong?.()) resolve()
        else timer = setTimeout(resolve, LONGEST_WAIT_MS)
      }, MOST_MS)
      ends.set(request, () => {
        clearTimeout(timer)
        resolve()
      })
      begin()
    })
}
