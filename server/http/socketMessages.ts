import type { IncomingMessage } from 'node:http'
import type { WebSocket, WebSocketServer } from 'ws'

/** Displays and gateway phones send a line at most, and anybody may open their sockets. */
const MAX_PUBLIC_MESSAGE_BYTES = 10_000
/** Devices send one for each change of a bill, and a few a minute besides. */
const MOST_MESSAGES = 1000
/** Displays only answer pings, and phones tell three things of each text message. */
const MOST_PUBLIC_MESSAGES = 50
const COUNTED_FOR_MS = 10_000

/** Of all sockets together. Somebody may have hundreds, read none of them, and finish no message. */
const MOST_UNREAD_BYTES = 200_000_000
/** In memory, of each part in which a message comes, however short it is. */
const BYTES_OF_A_PART = 250
const LOOK_EVERY_MS = 500

const sizeLimits = new WeakMap<IncomingMessage, number>()
const askers = new WeakMap<IncomingMessage, string>()
/** Those of somebody who has shown his session count together. */
const owners = new WeakMap<WebSocket, string>()

/** Also displays, which have no session. */
export const countTogether = (socket: WebSocket, who: string) => void owners.set(socket, who)

/** For people who have shown their session. To be called before their socket opens. */
export function allowLargeMessages(request: IncomingMessage, maxBytes: number, who: string): void {
  sizeLimits.set(request, maxBytes)
  askers.set(request, who)
}

/** For all sockets of the server, also those that nobody listens to: each message is work, however small it is. */
export function limitMessages(sockets: WebSocketServer, mostUnread = MOST_UNREAD_BYTES): void {
  // Without it, whoever is sent away and never answers that stays for half a minute. Its types do not know it.
  Object.assign(sockets.options, { closeTimeout: 5000 })
  // The server has one limit for all its sockets. This event comes right before it is applied to a new one.
  sockets.on('headers', (_headers, request) => {
    sockets.options.maxPayload = sizeLimits.get(request) ?? MAX_PUBLIC_MESSAGE_BYTES
  })
  sockets.on('connection', (socket, request) => {
    const most = sizeLimits.has(request) ? MOST_MESSAGES : MOST_PUBLIC_MESSAGES
    const who = askers.get(request)
    if (who) countTogether(socket, who)
    let count = 0
    let countedSince = performance.now()
    function note(): void {
      const now = performance.now()
      if (now - countedSince > COUNTED_FOR_MS) {
        count = 0
        countedSince = now
      }
      count += 1
      if (count <= most) return
      socket.terminate()
      // It would still take apart all that it has read. Its types do not know this.
      Object.assign(Reflect.get(socket, '_receiver') ?? {}, { _bufferedBytes: 0 })
    }
    for (const event of ['message', 'ping', 'pong']) socket.on(event, note)
  })
  const timer = setInterval(() => endUnread(sockets.clients, mostUnread), LOOK_EVERY_MS).unref()
  sockets.on('close', () => clearInterval(timer))
}

/** What is here of a message that isn't finished. Its types do not know it. */
function comingBytes(socket: WebSocket): number {
  const {
    _bufferedBytes = 0,
    _totalPayloadLength = 0,
    _fragments = [],
  } = Reflect.get(socket, '_receiver') ?? {}
  return _bufferedBytes + _totalPayloadLength + _fragments.length * BYTES_OF_A_PART
}

/** Whoever has the most there loses his largest sockets first, and comes back if he still wants to hear something. */
function endUnread(sockets: Iterable<WebSocket>, most: number): void {
  const held = new Map<unknown, { bytes: number; each: { socket: WebSocket; bytes: number }[] }>()
  let all = 0
  for (const socket of sockets) {
    const bytes = socket.bufferedAmount + comingBytes(socket)
    const who = owners.get(socket) ?? socket
    const his = held.get(who) ?? { bytes: 0, each: [] }
    held.set(who, his)
    his.bytes += bytes
    his.each.push({ socket, bytes })
    all += bytes
  }
  while (all > most) {
    const [largest] = [...held.values()].sort((one, other) => other.bytes - one.bytes)
    const last = largest?.each.sort((one, other) => one.bytes - other.bytes).pop()
    if (!largest || !last) return
    last.socket.terminate()
    largest.bytes -= last.bytes
    all -= last.bytes
  }
}

/** The way to read a socket. What still comes once it is closed is not looked at: its other side may never answer that. */
export function hearMessages(socket: WebSocket, hear: (message: Buffer) => void): void {
  socket.on('message', data => {
    // Sockets give no other form unless they are asked to.
    if (socket.readyState === socket.OPEN) hear(data as Buffer)
  })
}
