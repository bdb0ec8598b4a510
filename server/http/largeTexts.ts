import type { FastifyInstance, FastifyRequest } from 'fastify'
import { answererOf, networkOf } from './addressLimit'
import { hasMoreParts } from './jsonLimit'
import { fairTurns } from './turns'

/** Twenty bills of thirty lines have as many. */
const FEW_PARTS = 10_000
/** Whoever takes longer waits for the database, and keeps the others no further. */
const MOST_MS = 20_000

/** What one of them takes until it is answered, in time and memory, may be a hundred times its length. */
const takeTurn = fairTurns(2)

/**
 * Whoever sends large texts waits for his own, and all of them for each other, so that others sell meanwhile. Gives the
 * function that calls `read` when a text's turn has come, which lasts until its request is answered.
 */
export function readInTurn(
  app: FastifyInstance,
): (request: FastifyRequest, text: Buffer, read: (text: Buffer) => void) => void {
  const ends = new WeakMap<FastifyRequest, () => void>()
  app.addHook('onSend', async request => ends.get(request)?.())

  return (request, text, read) => {
    // What strangers may send is bounded by itself, and some of it is answered past the hook.
    if (request.routeOptions.config.public || !hasMoreParts(text, FEW_PARTS)) return read(text)
    const { session, socket, ip } = request
    let waiting: Buffer | null = text
    const forget = () => {
      waiting = null
    }
    socket.once('close', forget)
    const answered = () =>
      new Promise<void>(resolve => {
        socket.off('close', forget)
        // Nobody waits any more for the answer, and the device sends it again.
        if (!waiting) return resolve()
        const timer = setTimeout(resolve, MOST_MS)
        ends.set(request, () => {
          clearTimeout(timer)
          resolve()
        })
        read(waiting)
      })
    const who = session ? `founder ${answererOf(session.person)}` : networkOf(ip)
    void takeTurn(who, answered)
  }
}
