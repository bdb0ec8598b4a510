import type { Server } from 'node:http'
import type { Socket } from 'node:net'
import { Server as TlsServer } from 'node:tls'
import { lineOf } from './addressLimit'
import { cut } from './heldBytes'
import { isLocal } from './localNetwork'

/** A whole shop needs a few in that time. */
const MOST_MS = 1000
const COUNTED_FOR_MS = 10_000
const REFUSED_FOR_MS = 60_000
/** Of one connection, beside all that it has said. */
const MOST_BYTES_OF_TLS = 100_000
const LOOK_EVERY_MS = 500
/** Of the proxies that a request has passed. It is taken apart again for each question. */
const LONGEST_FORWARDED = 1000

interface Connection {
  socket: Socket
  /** Its other end, which gives what was said. */
  secure?: Socket
}

/**
 * What comes is taken apart before anybody can refuse it: a few thousand bytes may be thousands of pieces, header lines or
 * requests, and all others wait. A line that takes too long to read loses its connections, but for its sockets, and gets no
 * new ones for a minute.
 */
export function boundReading(server: Server, mostMs = MOST_MS): void {
  const spent = new Map<string, number>()
  /** By their ports: with TLS, a request has another socket than its connection. */
  const connections = new Map<string, Map<number | undefined, Connection>>()
  const lineOfSocket = ({ remoteAddress = '' }: Socket) => lineOf(remoteAddress)
  const hasTooMuch = (line: string) => (spent.get(line) ?? 0) > mostMs

  function forget(socket: Socket, line = lineOfSocket(socket), port = socket.remotePort): void {
    const open = connections.get(line)
    open?.delete(port)
    if (open?.size === 0) connections.delete(line)
  }
  function spend(line: string, ms: number): void {
    const forget = () => spent.delete(line)
    const end = () => (hasTooMuch(line) ? setTimeout(forget, REFUSED_FOR_MS).unref() : forget())
    if (!spent.has(line)) setTimeout(end, COUNTED_FOR_MS).unref()
    spent.set(line, (spent.get(line) ?? 0) + ms)
    if (!hasTooMuch(line)) return
    const open = connections.get(line)
    connections.delete(line)
    for (const { socket, secure } of open?.values() ?? [])
      for (const end of [secure, socket]) if (end) cut(end)
  }
  function measure(socket: Socket): void {
    const [line, { remotePort }] = [lineOfSocket(socket), socket]
    const connection = connections.get(line)?.get(remotePort)
    if (!connection) return
    if (socket !== connection.socket) connection.secure = socket
    let begun = 0
    // The server's own listener stands between them.
    socket.prependListener('data', () => {
      begun = performance.now()
    })
    socket.on('data', () => {
      if (connections.get(line)?.has(remotePort)) spend(line, performance.now() - begun)
    })
  }

  server.on('connection', socket => {
    const [line, { remotePort }] = [lineOfSocket(socket), socket]
    if (hasTooMuch(line)) return socket.destroy()
    connections.set(line, (connections.get(line) ?? new Map()).set(remotePort, { socket }))
    socket.once('close', () => forget(socket, line, remotePort))
  })
  server.on('upgrade', ({ socket }) => forget(socket))
  server.prependListener('request', ({ socket, headers }) => {
    const forwarded = headers['x-forwarded-for']
    if (!forwarded) return
    headers['x-forwarded-for'] = String(forwarded).slice(-LONGEST_FORWARDED)
    // A proxy passes on what comes from everybody.
    if (isLocal(socket.remoteAddress ?? '')) forget(socket)
  })
  if (!(server instanceof TlsServer)) return void server.on('connection', measure)

  server.on('secureConnection', measure)
  // Those who change their keys over and over say nothing that anybody would hear.
  const timer = setInterval(() => {
    for (const [line, open] of connections)
      for (const { socket, secure } of open.values()) {
        const said = secure?.bytesRead ?? 0
        if (socket.bytesRead - said > MOST_BYTES_OF_TLS + said) spend(line, Number.POSITIVE_INFINITY)
      }
  }, LOOK_EVERY_MS)
  server.on('close', () => clearInterval(timer))
}
