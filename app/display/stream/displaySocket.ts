import { fieldsOf } from '../../../common/display/cart'
import { DISPLAY_PATH } from '../../../common/display/media'
import { getAPIConfig } from '../../foundation/api'

const RETRY_MS = 3_000
const OPEN_LIMIT_MS = 10_000
/** The server says something every 20 seconds. */
const DEAD_AFTER_MS = 60_000
/** Longer than a server takes to start again. */
const BEHIND_AFTER_MS = 30_000

export type DisplaySocketStatus = 'connecting' | 'connected' | 'error' | 'disconnected' | 'offline'

interface Listener {
  onStatus(status: DisplaySocketStatus): void
  onMessage(message: Record<string, unknown>): void
}

/** Keeps a line to the server, whatever breaks it, until the returned function is called. */
export function connectDisplaySocket(token: string, { onStatus, onMessage }: Listener): () => void {
  let socket: WebSocket | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  let heardAt = Date.now()

  /** Also where the Wi-Fi is fine and only the way to the server is cut: the till sells on, and its old bill stands here. */
  function tellLost(status: DisplaySocketStatus): void {
    const isBehind = !navigator.onLine || Date.now() - heardAt >= BEHIND_AFTER_MS
    onStatus(isBehind ? 'offline' : status)
  }

  function after(ms: number, work: () => void): void {
    clearTimeout(timer)
    timer = setTimeout(work, ms)
  }

  function drop(): void {
    clearTimeout(timer)
    if (!socket) return
    socket.onmessage = socket.onclose = null
    socket.close()
    socket = null
  }

  function lose(): void {
    drop()
    tellLost('disconnected')
    after(RETRY_MS, open)
  }

  function open(): void {
    drop()
    if (!navigator.onLine) {
      lose()
      return
    }
    tellLost('connecting')
    socket = new WebSocket(`${getAPIConfig().wsUrl}${DISPLAY_PATH}/ws?token=${encodeURIComponent(token)}`)
    after(OPEN_LIMIT_MS, lose)
    socket.onclose = lose
    socket.onmessage = ({ data }) => {
      after(DEAD_AFTER_MS, lose)
      const message = parse(data)
      if (message.type === 'error') return tellLost('error')
      heardAt = Date.now()
      onStatus('connected')
      onMessage(message)
    }
  }

  open()
  window.addEventListener('online', open)
  window.addEventListener('offline', lose)
  return () => {
    drop()
    window.removeEventListener('online', open)
    window.removeEventListener('offline', lose)
  }
}

function parse(frame: unknown): Record<string, unknown> {
  try {
    return fieldsOf(JSON.parse(String(frame)))
  } catch (error) {
    console.warn('[CustomerDisplay] bad WS message:', error)
    return {}
  }
}
