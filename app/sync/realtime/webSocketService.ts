import { authService } from '../../auth/authService'
import { getAPIConfig } from '../../foundation/api'
import { onAppEvent } from '../../foundation/events'
import { isRecord } from '../../storage/outbox/payloadTimes'
import { isSyncV1WsEnabled } from '../switches'
import { readHeartbeat } from './heartbeat'
import { handleMessage, memory } from './messages'

const HEARTBEAT_EVERY_MS = 30_000
const OPEN_LIMIT_MS = 10_000
const FIRST_RETRY_MS = 3_000
const LONGEST_RETRY_MS = 30_000
/** Every heartbeat is answered. A line that broke somewhere on the way still takes what is sent, and loses it. */
const LONGEST_SILENCE_MS = 50_000
/** How long the server wants to be left alone after these closings: at its end, in a restart, with a bad session. */
const RETRY_AFTER_CODE: Partial<Record<number, number>> = { 1000: 10_000, 1001: 5_000, 1008: 10_000 }
const OFF_UNTIL_RESTART = 4000

let socket: WebSocket | null = null
let isWanted = false
let isSwitchedOff = false
/** Connections in a row that did not open. */
let failures = 0
let retryTimer: ReturnType<typeof setTimeout> | undefined
const listeners = new Set<() => void>()

const getStatus = () => ({
  connected: socket?.readyState === WebSocket.OPEN,
  connecting: socket?.readyState === WebSocket.CONNECTING,
})

function tellListeners(): void {
  for (const listener of listeners) {
    try {
      listener()
    } catch (error) {
      console.error('[WebSocketStatus] A listener failed:', error)
    }
  }
}

async function connect(newToken?: string): Promise<void> {
  clearTimeout(retryTimer)
  if (!isWanted || isSwitchedOff || socket || !isSyncV1WsEnabled()) return
  // Asked for at each try: the one of the last connection may have ended meanwhile.
  const token = await (newToken ?? authService.getToken().catch(() => null))
  if (!token) return retryIn(LONGEST_RETRY_MS)
  if (isWanted && !socket) open(token)
}

/** The address carries the token, so it must never be logged. */
function addressOf(token: string): string {
  const { wsUrl, endpoints } = getAPIConfig()
  const { business_id, branch_id } = authService.user ?? {}
  const query = new URLSearchParams({ token })
  if (business_id) query.set('business_id', String(business_id))
  if (branch_id) query.set('branch_id', String(branch_id))
  return `${wsUrl}${endpoints.sync.ws}?${query}`
}

function open(token: string): void {
  const opened = new WebSocket(addressOf(token))
  socket = opened
  tellListeners()
  const openLimit = setTimeout(() => opened.close(), OPEN_LIMIT_MS)
  let beat: ReturnType<typeof setInterval> | undefined
  let silence: ReturnType<typeof setTimeout> | undefined

  function expectMore(): void {
    clearTimeout(silence)
    silence = setTimeout(() => {
      if (socket !== opened) return
      // There the heartbeats hardly run.
      if (document.hidden) return expectMore()
      clearInterval(beat)
      // Not left to its closing, which can take minutes.
      disconnect()
      void connect()
    }, LONGEST_SILENCE_MS)
  }

  opened.onopen = () => {
    clearTimeout(openLimit)
    expectMore()
    failures = 0
    void sendHeartbeat()
    beat = setInterval(sendHeartbeat, HEARTBEAT_EVERY_MS)
    tellListeners()
  }
  opened.onmessage = ({ data }) => {
    expectMore()
    const message = parse(data)
    if (message?.type === 'error' && message.code === 'WS_DISABLED') isSwitchedOff = true
    if (isSwitchedOff) opened.close()
    else if (message) handleMessage(message, { disconnect, sendHeartbeat })
  }
  opened.onclose = ({ code }) => {
    clearTimeout(openLimit)
    clearTimeout(silence)
    clearInterval(beat)
    if (socket !== opened) return // Another one has taken its place.
    socket = null
    if (code === OFF_UNTIL_RESTART) isSwitchedOff = true
    retryIn(RETRY_AFTER_CODE[code] ?? Math.min(FIRST_RETRY_MS * 1.5 ** failures++, LONGEST_RETRY_MS))
    tellListeners()
  }
}

function parse(frame: unknown): Record<string, unknown> | null {
  try {
    const message: unknown = JSON.parse(String(frame))
    return isRecord(message) ? message : null
  } catch {
    return null
  }
}

function retryIn(ms: number): void {
  clearTimeout(retryTimer)
  if (isWanted && !isSwitchedOff) retryTimer = setTimeout(() => connect(), ms)
}

function disconnect(): void {
  clearTimeout(retryTimer)
  const closing = socket
  socket = null
  closing?.close(1000, 'Client disconnect')
  if (closing) tellListeners()
}

function send(message: { type: string; [field: string]: unknown }): boolean {
  if (socket?.readyState !== WebSocket.OPEN) return false
  socket.send(JSON.stringify(message))
  return true
}

async function sendHeartbeat(): Promise<void> {
  if (getStatus().connected) send(await readHeartbeat())
}

/** Keeps the device connected while somebody works. Gives the function that ends it. */
export function startRealtime(): () => void {
  isWanted = true
  void connect()
  const ensure = () => {
    if (document.visibilityState === 'visible') void connect()
  }
  const stopListening = onAppEvent('sessionTokenChanged', ({ token }) => {
    disconnect()
    // The switch that announces it is still running, and until its end nobody who asks is given a token.
    void connect(token)
  })
  window.addEventListener('online', ensure)
  document.addEventListener('visibilitychange', ensure)
  return () => {
    isWanted = false
    disconnect()
    stopListening()
    window.removeEventListener('online', ensure)
    document.removeEventListener('visibilitychange', ensure)
  }
}

/** The light channel beside the change stream: the device reports itself, and hears who comes and goes. */
export const webSocketService = {
  getStatus,
  /** Calls the listener whenever the connection opens or closes, until the returned function is called. */
  onStatusChange(listener: () => void): () => void {
    listeners.add(listener)
    return () => {
      listeners.delete(listener)
    }
  },
  /** Connects at once instead of at the next try. */
  ensureConnected: () => void connect(),
  /** False when there is no connection: nothing is kept for later. */
  send,
  /** Reports the device at once, for example after a change of branch. */
  sendHeartbeat,
  getCustomerDisplayConnected: () => memory.isCustomerDisplayConnected,
  /** Of the displays that are connected; each shows its own. */
  getCustomerDisplayCodes: () => memory.customerDisplayCodes,
}
