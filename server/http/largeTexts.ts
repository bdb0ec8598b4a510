import type { FastifyInstance, FastifyRequest } from 'fastify'
import { answererOf, networkOf } from './addressLimit'
import { hasMoreParts } from './jsonLimit'
import { fairTurns } from './turns'
import { untilAnswered } from './untilAnswered'

/** Twenty bills of thirty lines have as many. */
const FEW_PARTS = 10_000
/** It stays in memory until it is answered, also when its sender has gone. */
const LONG_BYTES = 2_000_000

/** What one of them takes until it is answered, in time and memory, may be a hundred times its length. */
const takeTurn = fairTurns(2)
/** Such as photos that somebody asks the AI about: they are read at once, and answered after a while. */
const takeTurnOfLong = fairTurns(20, 4)

/**
 * Whoever sends large texts waits for his own, and all of them for each other, so that others sell meanwhile. Gives the
 * function that calls `read` when a text's turn has come, which lasts until its request is answered.
 */
export function readInTurn(
  app: FastifyInstance,
): (request: FastifyRequest, text: Buffer, read: (text: Buffer) => void) => void {
  const answer = untilAnswered(app)

  return (request, text, read) => {
    // What strangers may send is bounded by itself, and some of it is answered past the hook.
    const hasFewParts = !hasMoreParts(text, FEW_PARTS)
    if (request.routeOptions.config.public || (hasFewParts && text.length < LONG_BYTES)) return read(text)
    const { session, socket, ip } = request
    let waiting: Buffer | null = text
    const forget = () => {
      waiting = null
    }
    socket.once('close', forget)
    const answered = () => {
      socket.off('close', forget)
      // The device sends it again when it has gone.
      return answer(request, () => waiting && read(waiting))
    }
    const who = session ? `founder ${answererOf(session.person)}` : networkOf(ip)
    void (hasFewParts ? takeTurnOfLong : takeTurn)(who, answered)
  }
}
