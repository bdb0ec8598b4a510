import type { Server } from 'node:http'
import type { Socket } from 'node:net'
import { lineOf } from './addressLimit'
import { isLocal } from './localNetwork'

/** Of one line. Browsers open one or two ahead, and keep some for a minute. */
const MOST_SILENT = 2000

/**
 * Whoever opens connections and says nothing, or nothing more, would use up those that the server may have, also to its
 * database: of each line the longest silent ones are cut. A proxy nearby keeps thousands. Gives the function that ends all of
 * them.
 */
export function cutSilent(server: Server, most = MOST_SILENT, isNearby = isLocal): () => void {
  const lines = new Map<string, Map<number | undefined, Socket>>()
  const lineOfSocket = ({ remoteAddress = '' }: Socket) => lineOf(remoteAddress)
  const forget = (line: string, port: number | undefined) => {
    const silent = lines.get(line)
    silent?.delete(port)
    if (silent?.size === 0) lines.delete(line)
  }
  function watch(socket: Socket): void {
    const [line, { remotePort }] = [lineOfSocket(socket), socket]
    const silent = lines.get(line) ?? new Map()
    lines.set(line, silent.set(remotePort, socket))
    const [longest] = silent.values()
    if (silent.size > most) longest.destroy()
  }
  server.on('connection', socket => {
    const [line, { remotePort }] = [lineOfSocket(socket), socket]
    socket.once('close', () => forget(line, remotePort))
    watch(socket)
  })
  // With TLS it is another socket, of the same port.
  for (const event of ['request', 'upgrade'])
    server.on(event, ({ socket }) => forget(lineOfSocket(socket), socket.remotePort))
  server.on('request', ({ socket }, response) =>
    response.once('close', () => {
      if (!socket.destroyed && !isNearby(socket.remoteAddress ?? '')) watch(socket)
    }),
  )
  return () => {
    for (const silent of lines.values()) for (const socket of silent.values()) socket.destroy()
  }
}
