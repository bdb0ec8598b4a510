import { getAPIConfig } from '../../foundation/api'
import { traceApi } from '../../foundation/apiDebug'
import type { StreamUser } from './streamKeys'

/** One message of the change stream, in either direction. */
export interface StreamMessage {
  type: string
  // The contract names the fields of each type; whoever handles one checks what it relies on.
  // biome-ignore lint/suspicious/noExplicitAny: see above
  [field: string]: any
}

const OPEN_LIMIT_MS = 15_000
const PING_EVERY_MS = 20_000
/** A connection that broke somewhere on the way says nothing, and the till would take old stock for the present. */
const LONGEST_SILENCE_MS = 80_000
const ANSWER_LIMIT_MS = 5_000

/** One connection to the change stream, from opening to closing. */
export class StreamSocket {
  /** Resolves when the connection has ended, for whatever reason. */
  readonly closed: Promise<void>
  private readonly socket: WebSocket
  private readonly ended = new AbortController()
  private heardAt = Date.now()

  /** The address carries the token, so it must never be logged. */
  constructor(token: string, user: StreamUser, hear: (message: StreamMessage, socket: StreamSocket) => void) {
    this.socket = new WebSocket(socketAddress(token, user))
    this.closed = new Promise(resolve => this.signal.addEventListener('abort', () => resolve()))
    this.socket.onclose = () => this.close()
    this.socket.onmessage = ({ data }) => {
      this.heardAt = Date.now()
      const message = parse(data)
      traceApi('WS ←', message?.type)
      if (message && this.isOpen) hear(message, this)
    }
    const beat = setInterval(() => this.beat(), PING_EVERY_MS)
    this.signal.addEventListener('abort', () => clearInterval(beat))
  }

  /** Ends whatever was begun for this connection. */
  get signal(): AbortSignal {
    return this.ended.signal
  }

  get isOpen(): boolean {
    return !this.signal.aborted && this.socket.readyState === WebSocket.OPEN
  }

  /** Resolves once messages can be sent. */
  opened(): Promise<void> {
    return new Promise((resolve, reject) => {
      const fail = (reason: string) => {
        this.close()
        reject(new Error(reason))
      }
      const timer = setTimeout(() => fail('SyncV3 connect timeout'), OPEN_LIMIT_MS)
      this.signal.addEventListener('abort', () => {
        clearTimeout(timer)
        reject(new Error('SyncV3 socket error'))
      })
      this.socket.onopen = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }

  /** False when the connection has ended. */
  send(message: StreamMessage): boolean {
    if (!this.isOpen) return false
    traceApi('WS →', message.type)
    this.socket.send(JSON.stringify(message))
    return true
  }

  close(): void {
    this.ended.abort()
    this.socket.close()
  }

  /** Whether the server is there right now. After a night's sleep a dead connection still looks open: it is given up. */
  async answers(withinMs: number): Promise<boolean> {
    const askedAt = Date.now()
    this.send({ type: 'ping' })
    while (this.isOpen && this.heardAt < askedAt) {
      if (Date.now() - askedAt >= withinMs) this.close()
      // Also after that: whoever connects anew must have heard of it.
      await new Promise(resolve => setTimeout(resolve, 20))
    }
    return this.isOpen
  }

  /** After a change of the network: a connection that is dead is given up at once. */
  check(): void {
    const askedAt = Date.now()
    this.send({ type: 'ping' })
    const timer = setTimeout(() => this.heardAt < askedAt && this.close(), ANSWER_LIMIT_MS)
    this.signal.addEventListener('abort', () => clearTimeout(timer))
  }

  private beat(): void {
    const silence = Date.now() - this.heardAt
    // The timers of a hidden page hardly run, so that silence means nothing there.
    if (silence >= LONGEST_SILENCE_MS && !document.hidden) this.close()
    else this.send({ type: 'ping' })
  }
}

function parse(text: unknown): StreamMessage | null {
  try {
    const message = JSON.parse(String(text))
    return typeof message?.type === 'string' ? message : null
  } catch {
    return null
  }
}

function socketAddress(token: string, { business_id, branch_id }: StreamUser): string {
  const { wsUrl, endpoints } = getAPIConfig()
  const query = new URLSearchParams({ token })
  if (business_id) query.set('business_id', String(business_id))
  if (branch_id) query.set('branch_id', String(branch_id))
  return `${wsUrl}${endpoints.sync.wsV3}?${query}`
}
