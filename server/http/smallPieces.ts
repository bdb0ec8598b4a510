import { IncomingMessage, type Server } from 'node:http'
import type { Socket } from 'node:net'
import { lineOf } from './addressLimit'
import { cut } from './heldBytes'
import { isLocal } from './localNetwork'

/** Networks cut a body into larger ones. */
const SMALL_BYTES = 300
/** Reading as many takes a tenth of a second, in which nobody else is answered. */
const MOST_OF_A_LINE = 50_000
const COUNTED_FOR_MS = 10_000

interface PieceCounter {
  /** The server must make its requests with it. */
  Request: typeof IncomingMessage
  watch: (server: Server) => void
}

/**
 * Bodies may come byte by byte, and each piece is as much work as a large one. A line that sends too many loses its
 * connections, but for its sockets, and gets no new ones until its next ten seconds.
 */
export function countSmallPieces(mostOfALine = MOST_OF_A_LINE): PieceCounter {
  const counts = new Map<string, number>()
  /** By their ports: with TLS, a request has another socket than its connection. */
  const connections = new Map<string, Map<number | undefined, Socket>>()
  const hasTooMany = (line: string) => (counts.get(line) ?? 0) > mostOfALine
  const lineOfSocket = ({ remoteAddress = '' }: Socket) => lineOf(remoteAddress)

  function forget(line: string, port: number | undefined): void {
    const open = connections.get(line)
    open?.delete(port)
    if (open?.size === 0) connections.delete(line)
  }
  /** A proxy passes on what comes from everybody, and adds the sender's address last. */
  function lineOfRequest({ socket: { remoteAddress = '' }, headers }: IncomingMessage): string {
    const sender =
      isLocal(remoteAddress) &&
      String(headers['x-forwarded-for'] ?? '')
        .split(', ')
        .at(-1)
    return lineOf(sender || remoteAddress)
  }
  function count(line: string, socket: Socket): void {
    const count = counts.get(line) ?? 0
    if (count === 0) setTimeout(() => counts.delete(line), COUNTED_FOR_MS).unref()
    counts.set(line, count + 1)
    if (!hasTooMany(line)) return
    const open = connections.get(line)
    connections.delete(line)
    for (const one of [socket, ...(open?.values() ?? [])]) cut(one)
  }

  class Request extends IncomingMessage {
    private line?: string
    override push(piece: Buffer | null, encoding?: BufferEncoding): boolean {
      if (piece && piece.length < SMALL_BYTES) {
        this.line ??= lineOfRequest(this)
        count(this.line, this.socket)
      }
      return super.push(piece, encoding)
    }
  }
  function watch(server: Server): void {
    server.on('connection', socket => {
      const [line, { remotePort }] = [lineOfSocket(socket), socket]
      if (hasTooMany(line)) return socket.destroy()
      connections.set(line, (connections.get(line) ?? new Map()).set(remotePort, socket))
      socket.once('close', () => forget(line, remotePort))
    })
    server.on('upgrade', ({ socket }) => forget(lineOfSocket(socket), socket.remotePort))
  }
  return { Request, watch }
}
