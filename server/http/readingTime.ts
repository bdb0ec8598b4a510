import type { IncomingMessage, Server } from 'node:http'
import type { Socket } from 'node:net'
import { Server as TlsServer } from 'node:tls'
import { lineOf } from './addressLimit'
import { cut } from './heldBytes'
import { isLocal } from './localNetwork'

/** A whole shop needs a few in that time. */
const MOST_MS = 1000
/** What comes in large pieces costs less on the slowest machine. */
const MS_OF_A_BYTE = 50 / 1e6
/** Longer ones are a pause of the machine. */
const LONGEST_READ_MS = 100
const COUNTED_FOR_MS = 10_000
const REFUSED_FOR_MS = 60_000
/** Of the proxies that a request has passed. It is taken apart again for each question. */
const LONGEST_FORWARDED = 1000
/** Each comma of a list of them costs another look at all of its digits. */
const LONGEST_RANGE = 100
/** The last hundred are kept. */
const LONGEST_TYPE = 300

/**
 * What comes is taken apart before anybody can refuse it: a few thousand bytes may be thousands of pieces, header lines or
 * requests, and all others wait. A line that takes too long to read loses its connections, but for its sockets, and gets no
 * new ones for a minute. Never those nearby: there may stand the proxy that brings what everybody sends.
 */
export function boundReading(server: Server, { mostMs = MOST_MS, isNearby = isLocal } = {}): void {
  const spent = new Map<string, number>()
  /** By their ports: with TLS, a request has another socket than its connection. */
  const connections = new Map<string, Map<number | undefined, Socket>>()
  const lineOfSocket = ({ remoteAddress = '' }: Socket) => lineOf(remoteAddress)
  const hasTooMuch = (line: string) => (spent.get(line) ?? 0) > mostMs

  function forget(socket: Socket, line = lineOfSocket(socket), port = socket.remotePort): void {
    const open = connections.get(line)
    open?.delete(port)
    if (open?.size === 0) connections.delete(line)
  }
  function spend(line: string, ms: number): void {
    const forgive = () => spent.delete(line)
    const judge = () => (hasTooMuch(line) ? setTimeout(forgive, REFUSED_FOR_MS).unref() : forgive())
    if (!spent.has(line)) setTimeout(judge, COUNTED_FOR_MS).unref()
    spent.set(line, (spent.get(line) ?? 0) + ms)
    if (!hasTooMuch(line)) return
    const open = connections.get(line)
    connections.delete(line)
    for (const socket of open?.values() ?? []) cut(socket)
  }
  function measure(socket: Socket): void {
    const [line, { remotePort }] = [lineOfSocket(socket), socket]
    const open = connections.get(line)
    if (!open?.has(remotePort)) return
    // With TLS, this end is the one that stops at once.
    open.set(remotePort, socket)
    let begun = 0
    // The server's own listener stands between them.
    socket.prependListener('data', () => {
      begun = performance.now()
    })
    socket.on('data', piece => {
      const ms = Math.min(LONGEST_READ_MS, performance.now() - begun) - piece.length * MS_OF_A_BYTE
      if (ms > 0 && connections.get(line)?.has(remotePort)) spend(line, ms)
    })
  }

  server.on('connection', socket => {
    const [line, { remoteAddress = '', remotePort }] = [lineOfSocket(socket), socket]
    if (isNearby(remoteAddress)) return
    if (hasTooMuch(line)) return socket.destroy()
    connections.set(line, (connections.get(line) ?? new Map()).set(remotePort, socket))
    socket.once('close', () => forget(socket, line, remotePort))
  })
  server.on(server instanceof TlsServer ? 'secureConnection' : 'connection', measure)
  server.on('upgrade', ({ socket }) => forget(socket))
  const shorten = ({ headers }: IncomingMessage) => {
    const forwarded = headers['x-forwarded-for']
    if (forwarded) headers['x-forwarded-for'] = String(forwarded).slice(-LONGEST_FORWARDED)
    const type = headers['content-type']
    if (type) headers['content-type'] = type.slice(0, LONGEST_TYPE)
    if (String(headers.range).length > LONGEST_RANGE) delete headers.range
  }
  server.prependListener('request', shorten).prependListener('upgrade', shorten)
}
