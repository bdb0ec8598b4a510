/*
 * Works out one word for how the device is connected. An open data channel decides by itself;
 * failing that, the browser's network state and then a probe of the server do. The hooks gather
 * these facts and `linkOf` ranks them, so the ranking can be tested without React. The probe runs
 * only while no channel is open and the browser says it is online.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { isServerAlive } from '../../foundation/isServerAlive'
import { pullClient } from '../pull/pullClient'
import { webSocketService } from '../realtime/webSocketService'
import { syncV3Client } from '../stream/client'
import { isSyncV3Enabled } from '../switches'

/** How this device is connected: whether changes come at once, later, or not at all, and why. */
export type Link = 'connected' | 'stuck' | 'offline' | 'server-down' | 'connecting' | 'polling'

interface Facts {
  /** The channel that brings the data is open, and whether they get onto this device. */
  open: 'connected' | 'stuck' | null
  isOnline: boolean
  server: 'unknown' | 'up' | 'down'
}

/**
 * The order is the ranking: an open channel outweighs `navigator.onLine`, so `open: 'connected'`
 * with `isOnline: false` still gives 'connected'. 'polling' is left for a server that answers
 * while no channel is open.
 */
export function linkOf({ open, isOnline, server }: Facts): Link {
  if (open) return open
  if (!isOnline) return 'offline'
  if (server === 'down') return 'server-down'
  return server === 'unknown' ? 'connecting' : 'polling'
}

export const useIsOnline = () => useSyncExternalStore(onNetworkChange, () => navigator.onLine)

export function useLink(): Link {
  const open = useSyncExternalStore(onLiveChange, readOpen)
  const isOnline = useIsOnline()
  return linkOf({ open, isOnline, server: useServerHealth(!open && isOnline) })
}

function readOpen(): Facts['open'] {
  // Asked before the channel, so a pull that is stuck shows even when nothing is open.
  if (pullClient.isStuck()) return 'stuck'
  const isOpen = isSyncV3Enabled() ? syncV3Client.isConnected() : webSocketService.getStatus().connected
  if (!isOpen) return null
  return syncV3Client.isStuck() ? 'stuck' : 'connected'
}

/**
 * The socket reports its own changes; the state of the other clients is read anew every second.
 * This costs few renders, because React compares the returned strings and skips equal ones.
 */
function onLiveChange(listener: () => void): () => void {
  const stop = webSocketService.onStatusChange(listener)
  const timer = setInterval(listener, 1_000)
  return () => {
    stop()
    clearInterval(timer)
  }
}

function onNetworkChange(listener: () => void): () => void {
  window.addEventListener('online', listener)
  window.addEventListener('offline', listener)
  return () => {
    window.removeEventListener('online', listener)
    window.removeEventListener('offline', listener)
  }
}

const PROBE_EVERY_MS = 20_000
const PROBE_AGAIN_AFTER_MS = 3_000

/** Asks the server for a sign of life while nothing else gives one. A single lost answer says nothing yet. */
function useServerHealth(isAsked: boolean): Facts['server'] {
  const [server, setServer] = useState<Facts['server']>('unknown')
  useEffect(() => {
    // Forgets the last answer, so the next time without a channel begins with 'connecting' and not
    // with an old verdict.
    if (!isAsked) return setServer('unknown')
    const end = new AbortController()
    let failures = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    let isAsking = false
    const probe = async () => {
      // A return to the page may call this while a timer still waits. Without clearing it, two
      // chains of probes would run side by side.
      clearTimeout(timer)
      // The probe under way sets the next timer when it ends.
      if (isAsking) return
      if (document.visibilityState === 'visible') {
        isAsking = true
        const isAlive = await isServerAlive({ signal: end.signal })
        isAsking = false
        // After the cleanup neither the state may be set nor a new timer started.
        if (end.signal.aborted) return
        failures = isAlive ? 0 : failures + 1
        if (isAlive) setServer('up')
        else if (failures > 1) setServer('down')
      }
      // One failure leaves the state as it is and asks again 3 seconds after it; a second in a row
      // gives 'server-down', and from then on the pace is 20 seconds. A hidden page keeps the
      // timer but sends nothing.
      timer = setTimeout(probe, failures === 1 ? PROBE_AGAIN_AFTER_MS : PROBE_EVERY_MS)
    }
    void probe()
    document.addEventListener('visibilitychange', probe)
    return () => {
      end.abort()
      clearTimeout(timer)
      document.removeEventListener('visibilitychange', probe)
    }
  }, [isAsked])
  return server
}
