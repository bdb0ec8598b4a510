import { enterFullscreenIn, exitFullscreenIn, onEveryPress } from './fullscreen'
import { startOwnerHeartbeat } from './owner'
import { coverScreenWithWindow, type Monitor, rectangleOf } from './screens'

const WINDOW_NAME = 'tavro-customer-display'
const FRAME_ID = 'tavro-cd-frame'
const FULLSCREEN_RETRIES = 2

let opened: { window: Window; stopHeartbeat: () => void; stopRetries?: () => void } | undefined

export const isCustomerWindowOpen = () => opened !== undefined && !opened.window.closed

export function closeCustomerWindow(): void {
  opened?.stopHeartbeat()
  opened?.stopRetries?.()
  opened?.window.close()
  opened = undefined
}

/** The window stays an empty page of the till's, which may therefore move it; the display stands in a frame. */
function frameOf({ document }: Window): HTMLIFrameElement {
  const known = document.querySelector<HTMLIFrameElement>(`#${FRAME_ID}`)
  if (known) return known
  document.title = 'Customer Display'
  document.documentElement.style.cssText = 'height:100%;background:black;overflow:hidden'
  const frame = Object.assign(document.createElement('iframe'), {
    id: FRAME_ID,
    title: 'Customer Display',
    allow: 'fullscreen; window-management',
  })
  frame.style.cssText = 'position:fixed;inset:0;width:100%;height:100%;border:0'
  return document.body.appendChild(frame)
}

/** Black until it is given its link. False when the browser blocks it, as it does without a press. */
export function openCustomerWindow(monitor: Monitor): boolean {
  if (isCustomerWindowOpen()) return true
  closeCustomerWindow()
  void exitFullscreenIn(window)
  const { left, top, width, height } = rectangleOf(monitor)
  const popup = window.open(
    'about:blank',
    WINDOW_NAME,
    `popup=yes,left=${left},top=${top},screenX=${left},screenY=${top},width=${width},height=${height},` +
      'menubar=no,toolbar=no,location=no,status=no,scrollbars=no,resizable=yes',
  )
  if (!popup) return false
  opened = { window: popup, stopHeartbeat: startOwnerHeartbeat(popup) }
  // Not `beforeunload`, which also comes when the person then stays.
  window.addEventListener('pagehide', closeCustomerWindow)
  frameOf(popup)
  window.focus()
  return true
}

/** The scanner types into the window that has the focus, so the till always gets it back. */
export function placeCustomerWindow(monitor: Monitor): void {
  const own = opened
  if (!own || own.window.closed || own.window.document.fullscreenElement) return
  const place = () => {
    if (own.window.closed || own.window.document.fullscreenElement) return
    coverScreenWithWindow(own.window, monitor)
    enterFullscreenIn(own.window, monitor)
    window.focus()
  }
  place()
  let presses = 0
  own.stopRetries?.()
  own.stopRetries = onEveryPress(() => {
    place()
    if (++presses === FULLSCREEN_RETRIES) own.stopRetries?.()
  })
}

export const isWaitingForLink = () =>
  opened !== undefined && !opened.window.closed && !frameOf(opened.window).src

export function loadCustomerWindow(token: string): void {
  if (!opened || opened.window.closed) return
  const query = new URLSearchParams({ customer_display: '1', token })
  frameOf(opened.window).src = `${location.origin}${location.pathname}?${query}`
}
