import { fieldsOf } from '../../../common/display/cart'
import { DISPLAY_PATH } from '../../../common/display/media'
import { getAPIConfig } from '../../foundation/api'

const RETRY_MS = 3_000
const OPEN_LIMIT_MS = 10_000
/** The server says something every 20 seconds. */
const DEAD_AFTER_MS = 60_000

export type DisplaySocketStatus = 'connecting' | 'connected' | 'error' | 'disconnected' | 'offline'

interface Listener {
  onStatus(status: DisplaySocketStatus): void
  onMessage(message: Record<string, unknown>): void
}

/** Keeps a line to the server, whatever breaks it, until the returned function is called. */
export function connectDisplaySocket(token: string, { onStatus, onMessage }: Listener): () => void {
  let socket: WebSocket | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  function after(ms: number, work: () => void): void {
    clearTimeout(timer)
    timer = setTimeout(work, ms)
  }

  function drop(): void {
    clearTimeout(timer)
    if (!socket) return
    socket.onopen = socket.onmessage = socket.onclose = null
    socket.close()
    socket = null
  }

  function lose(): void {
    drop()
    onStatus(navigator.onLine ? 'disconnected' : 'offline')
    after(RETRY_MS, open)
  }

  function open(): void {
    drop()
    if (!navigator.onLine) {
      lose()
      return
    }
    onStatus('connecting')
    socket = new WebSocket(`${getAPIConfig().wsUrl}${DISPLAY_PATH}/ws?token=${encodeURIComponent(token)}`)
    after(OPEN_LIMIT_MS, lose)
    socket.onclose = lose
    socket.onopen = () => onStatus('connected')
    socket.onmessage = ({ data }) => {
      after(DEAD_AFTER_MS, lose)
      const message = parse(data)
      if (message.type === 'error') onStatus('error')
      else onMessage(message)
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
