import type { Socket } from 'node:net'
import { networkOf } from './addressLimit'

/** Networks cut a body or an answer into larger pieces. Each is work, however small it is. */
export const LEAST_BYTES_OF_PIECE = 1000

/** Node makes an error of each request that is still there, and those with a stack would cost far more than the requests. */
export function cut(socket: Socket): void {
  if (socket.destroyed) return
  const { stackTraceLimit } = Error
  socket.prependOnceListener('close', () => {
    Error.stackTraceLimit = 0
  })
  socket.once('close', () => {
    Error.stackTraceLimit = stackTraceLimit
  })
  socket.destroy()
  // It would go on through all that it has read, with a request and a response for each. Its types do not know this.
  Object.assign(Reflect.get(socket, 'parser') ?? {}, { onIncoming: () => -1 })
}

/** What is held for a connection. */
interface Held {
  network: string
  bytes: number
}

/**
 * Gives a function that counts what is held for a connection, and gives the one that lets go of it. Where all of it is more
 * than `most`, whoever has the most there loses a connection.
 */
export function boundHeld(most: number): (socket: Socket, ip: string, bytes: number) => () => void {
  const connections = new Map<Socket, Held>()
  let all = 0

  function watch(socket: Socket, ip: string): Held {
    const held = { network: networkOf(ip), bytes: 0 }
    connections.set(socket, held)
    // Answers that wait for an earlier one on their connection hear nothing of its end.
    socket.once('close', () => forget(socket))
    return held
  }
  function forget(socket: Socket): void {
    all -= connections.get(socket)?.bytes ?? 0
    connections.delete(socket)
  }

  function cutLargest(): void {
    const networks = new Map<string, number>()
    for (const one of connections.values())
      networks.set(one.network, (networks.get(one.network) ?? 0) + one.bytes)
    const [[largest] = []] = [...networks].sort(([, one], [, other]) => other - one)
    const [[socket] = []] = [...connections]
      .filter(([, { network }]) => network === largest)
      .sort(([, one], [, other]) => other.bytes - one.bytes)
    if (!socket) return
    // Its end is heard later, and more may come before.
    forget(socket)
    cut(socket)
  }

  return (socket, ip, bytes) => {
    // Whoever has gone before his answer was ready: nothing would ever let go of it.
    if (socket.destroyed) return () => {}
    const held = connections.get(socket) ?? watch(socket, ip)
    // A proxy brings what others send over the same connection.
    held.network = networkOf(ip)
    held.bytes += bytes
    all += bytes
    if (all > most) cutLargest()
    let isHeld = true
    return () => {
      if (!isHeld || connections.get(socket) !== held) return
      isHeld = false
      held.bytes -= bytes
      all -= bytes
    }
  }
}
