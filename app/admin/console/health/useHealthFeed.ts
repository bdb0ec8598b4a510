/*
 * Supplies live server metrics from a WebSocket and falls back to polling while the socket is not
 * open. Both sources write to one latest reading, stamped with its time, from which the age and
 * the badge are worked out. listen owns the socket, its ping and its reopening, and hands back the
 * function that ends them. The hook runs it only while the page is visible.
 */
import { useEffect, useState } from 'react'
import type { SystemMetrics } from '../../../../common/console/health'
import { readStoredJson } from '../../../../common/text/storedJson'
import { getAPIConfig, readSessionToken } from '../../../foundation/api'
import { useConsole } from '../requests'

const HEALTH_POLL_MS = 15_000
const PING_EVERY_MS = 15_000
const REOPEN_AFTER_MS = 1500
const LIVE_FOR_S = 2

export type HealthFeed = ReturnType<typeof useHealthFeed>

/** The server's figures every second over a socket, and by request while that is down. */
export function useHealthFeed() {
  const [isOpen, setOpen] = useState(false)
  const [latest, setLatest] = useState<{ metrics: SystemMetrics; at: number }>()
  // Date.now is passed uncalled, so React runs it once for the first value and not on each render.
  const [now, setNow] = useState(Date.now)
  const polled = useConsole<SystemMetrics>(isOpen ? null : '/api/v1/logs/system-metrics', {
    failure: 'Server health API failed',
    everyMs: HEALTH_POLL_MS,
  })
  // Setting state during render is allowed here because the test turns false once the reading is
  // stored, so it cannot loop. It also keeps an older polled answer from replacing a newer one
  // from the socket.
  if (polled.data && polled.updatedAt && polled.updatedAt > (latest?.at ?? 0))
    setLatest({ metrics: polled.data, at: polled.updatedAt })

  useEffect(() => {
    let stop = () => {}
    function follow() {
      // Ends the previous connection first, so that a change of visibility cannot leave two
      // sockets running. Calling the same stop twice does no harm.
      stop()
      if (!document.hidden) stop = listen(setOpen, metrics => setLatest({ metrics, at: Date.now() }))
    }
    follow()
    const ticker = setInterval(() => document.hidden || setNow(Date.now()), 1000)
    document.addEventListener('visibilitychange', follow)
    return () => {
      document.removeEventListener('visibilitychange', follow)
      clearInterval(ticker)
      stop()
    }
  }, [])

  // The clock moves once a second, so a reading can be newer than now. With now at 10000 and a
  // reading at 10400 the floor gives -1, which is raised to 0. The badge stays LIVE up to an age
  // of 2 and shows "3s" from 3 on.
  const age = latest && Math.max(0, Math.floor((now - latest.at) / 1000))
  const badge = !isOpen ? 'POLL' : age && age > LIVE_FOR_S ? `${age}s` : 'LIVE'
  return { metrics: latest?.metrics, error: polled.error, isOpen, age, badge }
}

/** Keeps one socket open until the function that it gives is called. */
function listen(onOpen: (isOpen: boolean) => void, onMetrics: (metrics: SystemMetrics) => void): () => void {
  const ending = new AbortController()
  const { signal } = ending
  let socket: WebSocket | undefined
  let reopening: ReturnType<typeof setTimeout> | undefined

  function reopenLater() {
    onOpen(false)
    reopening = setTimeout(open, REOPEN_AFTER_MS)
  }

  async function open() {
    const token = await readSessionToken().catch(() => null)
    // The token is read asynchronously, so the stop function may have run in the meantime. Without
    // this test a socket would open that nobody closes.
    if (signal.aborted) return
    if (!token) return reopenLater()
    socket = new WebSocket(
      `${getAPIConfig().wsUrl}/api/v1/sync/ws-health?token=${encodeURIComponent(token)}&interval_ms=1000`,
    )
    socket.addEventListener('open', () => onOpen(true), { signal })
    socket.addEventListener('close', reopenLater, { signal })
    socket.addEventListener('message', receive, { signal })
  }

  function receive({ data }: MessageEvent<string>) {
    // Object turns a null result into an empty object, so reading type cannot throw. Metrics may
    // come wrapped in data or bare, and a message with none of the three known fields is dropped.
    const message = Object(readStoredJson(data))
    const metrics: SystemMetrics | undefined = message.type === 'system_metrics' ? message.data : message
    if (metrics?.cpu || metrics?.memory || metrics?.generated_at) onMetrics(metrics)
  }

  const pinging = setInterval(
    () => socket?.readyState === WebSocket.OPEN && socket.send('ping'),
    PING_EVERY_MS,
  )
  void open()
  return () => {
    // Comes before the close, because it removes the close listener. Otherwise a deliberate close
    // would schedule a new connection.
    ending.abort()
    clearTimeout(reopening)
    clearInterval(pinging)
    socket?.close()
    onOpen(false)
  }
}
