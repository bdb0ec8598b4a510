/*
 * Limits how many windows of the application run at once by means of Web Locks, one numbered lock
 * for each display. A window tries each number in turn and keeps the first free lock until its
 * page is left. While none is free it shows the blocked screen and tries again on a timer, on
 * focus, on a change of screens and when another window announces a release. A broadcast channel
 * carries those announcements and the requests to come to the front. Other systems and the Windows
 * app pass straight through.
 */
import type { ScreenDetails } from '../../display/window/screens'
import { isWindowsDeviceApp } from '../../foundation/shells/nativeDevice'
import { lsColon } from '../../foundation/slot'
import type { BlockedScreen } from './BlockedScreen'

const NAME = lsColon('desktop_windows')
const RETRY_MS = 3_000

const isWindowsDesktopBrowser = () =>
  /Windows/i.test(navigator.userAgent) && !/Android|iPhone|iPad|iPod/i.test(navigator.userAgent)

/** Gives the function that frees the slot again, or null when all are taken. */
async function requestFreeWindowSlot(count: number): Promise<(() => void) | null> {
  for (let slot = 0; slot < count; slot++) {
    const release = await new Promise<(() => void) | null>((resolve, reject) => {
      // A lock is held for as long as the promise returned here is pending. Its resolve function
      // therefore is the release, and it is handed out as the result. With ifAvailable, a taken
      // lock arrives as null at once instead of queueing.
      const hold = (lock: Lock | null) => (lock ? new Promise<void>(free => resolve(free)) : resolve(null))
      navigator.locks.request(`${NAME}:${slot}`, { ifAvailable: true }, hold).catch(reject)
    })
    if (release) return release
  }
  return null
}

/** A browser on Windows runs one window of the application for each display. Resolves when this one may run. */
export function acquireDesktopWindowSlot(): Promise<void> {
  if (isWindowsDeviceApp() || !isWindowsDesktopBrowser()) return Promise.resolve()
  return new Promise(waitForSlot)
}

function waitForSlot(resolve: () => void, reject: (error: unknown) => void): void {
  const listening = new AbortController()
  const { signal } = listening
  const channel = typeof BroadcastChannel === 'function' ? new BroadcastChannel(NAME) : null
  let release: (() => void) | null = null
  let blocked: BlockedScreen | undefined
  let details: ScreenDetails | undefined
  let timer: number | undefined
  let isTrying = false

  // Three known screens give slots 0, 1 and 2. Without details the browser only tells whether the
  // desktop is extended, which counts as two.
  const displayCount = () => details?.screens.length || (screen.isExtended ? 2 : 1)

  async function attempt(): Promise<void> {
    // Timer, focus and messages can all call at the same moment. Two attempts at once could take
    // two slots for one window.
    if (isTrying || release || signal.aborted) return
    isTrying = true
    try {
      release = navigator.locks ? await requestFreeWindowSlot(displayCount()) : null
      // The page was left while the lock was being requested. finish had no release to call then,
      // so the slot is given back here.
      if (signal.aborted) return release?.()
      if (!release) return await showBlocked()
      clearInterval(timer)
      blocked?.destroy()
      blocked = undefined
      resolve()
    } catch (error) {
      finish()
      reject(error)
    } finally {
      isTrying = false
    }
  }

  async function showBlocked(): Promise<void> {
    if (blocked) return
    const { showDesktopWindowBlocked } = await import('./BlockedScreen')
    // Loading the screen takes time, in which the page may have been left.
    if (signal.aborted) return
    blocked = showDesktopWindowBlocked({
      supported: !!navigator.locks,
      onRetry: attempt,
      onDetectDisplays: checkDisplays,
      onFocus: () => channel?.postMessage({ type: 'focus' }),
    })
  }

  function keepTrying(): void {
    // Clearing first keeps a single timer however often visibility changes. A hidden window stops
    // asking, and tries at once when it is shown again.
    clearInterval(timer)
    if (document.hidden || release || signal.aborted) return
    void attempt()
    timer = window.setInterval(attempt, RETRY_MS)
  }

  async function followScreens(): Promise<void> {
    const found = await window.getScreenDetails?.()
    // The listener moves to the newly read details, so one change of screens does not cause
    // several attempts.
    details?.removeEventListener('screenschange', attempt)
    details = found
    details?.addEventListener('screenschange', attempt, { signal })
  }

  async function checkDisplays(): Promise<void> {
    if (!window.getScreenDetails)
      return blocked?.setMessage(
        'This browser cannot read display details. Use an updated Chrome or Edge browser, then try again.',
      )
    try {
      await followScreens()
      const count = displayCount()
      blocked?.setMessage(
        `${count} ${count === 1 ? 'display' : 'displays'} detected. Close an existing app window to free a place.`,
      )
      void attempt()
    } catch {
      blocked?.setMessage(
        'Allow Window management in this site’s browser permissions to read all connected displays.',
      )
    }
  }

  function finish(): void {
    listening.abort()
    clearInterval(timer)
    blocked?.destroy()
    blocked = undefined
    release?.()
    // Sent after the slot is let go, because the waiting windows try again as soon as they hear
    // it.
    channel?.postMessage({ type: 'released' })
    channel?.close()
  }

  async function start(): Promise<void> {
    try {
      const name = 'window-management' as PermissionName // The standard types leave it out.
      // Asking for screen details can open a permission prompt, so at the start it is done only
      // where permission was already given.
      if ((await navigator.permissions.query({ name })).state === 'granted') await followScreens()
    } catch {
      // Then the screen itself says whether there is a second one.
    }
    await attempt()
    keepTrying()
  }

  channel?.addEventListener('message', ({ data }) => {
    if (data?.type === 'released') void attempt()
    // Only a window that holds a slot comes forward. Other blocked windows hear the request too
    // and ignore it.
    if (data?.type === 'focus' && release) window.focus()
  })
  addEventListener('focus', attempt, { signal })
  // Aborting the signal here also ends the listeners tied to it. The pageshow listener below goes
  // without the signal, since it has to outlast this.
  addEventListener('pagehide', finish, { signal })
  // A page that Back brings out of the browser's memory has given its slot away.
  addEventListener('pageshow', ({ persisted }) => persisted && location.reload())
  document.addEventListener('visibilitychange', keepTrying, { signal })
  if (screen instanceof EventTarget) screen.addEventListener('change', attempt, { signal })
  void start()
}
