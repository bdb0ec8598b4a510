import type { FastifyInstance } from 'fastify'
import type { WebSocket } from 'ws'
import { askFor } from '../database/askers'

export type Next = (work: () => Promise<unknown> | undefined) => Promise<void>

/**
 * What sockets do, each one thing after the other. The server ends once all of it is done:
 *
 *     const workOf = socketWork(app, 'Display socket')
 *     const next = workOf(socket, askersOf(request), leave)
 *     next(() => sendCarts())
 *
 * `leave` frees the place of the socket, once it has closed and its last work is done: whoever opens and closes thousands
 * has no more under way than places.
 */
export function socketWork(app: FastifyInstance, name: string) {
  const unfinished = new Set<Promise<void>>()
  app.addHook('onClose', async () => void (await Promise.all(unfinished)))
  return (socket: WebSocket, who: readonly string[], leave: () => void): Next => {
    let last = Promise.resolve()
    // Its own work at the end is begun by those who listen after this.
    socket.on('close', () => process.nextTick(() => void last.finally(leave)))
    return work => {
      const done = last
        .then(async () => void (await askFor(who, work)))
        .catch(error => {
          console.error(name, error)
          socket.close(1011, 'The server could not finish this')
        })
      last = done
      unfinished.add(done)
      void done.finally(() => unfinished.delete(done))
      return done
    }
  }
}
