/*
 * Replaces the frame of a desktop window with buttons, resize edges and draggable headers.
 * Commands go to the native shell, and what it reports about the window comes back through accept
 * into one small store, from which the buttons take their icons and names. While the frame is
 * mounted, actAsFrame listens on the document and window for dragging, double clicks and the
 * fullscreen keys. Each control depends on a capability that the shell declares.
 */
import './chrome.css'
import { useEffect } from 'react'
import { create } from 'zustand'
import { onAppEvent } from '../../foundation/events'
import type { WindowState } from '../../foundation/shells/contract'
import { hasDesktopCapability, nativeDevice } from '../../foundation/shells/nativeDevice'
import { Icon } from '../../ui/controls/Icon'
import { close, fullscreen as enterFullscreen, minus } from '../../ui/controls/icons'

const EDGES = ['top', 'bottom', 'left', 'right', 'top-left', 'top-right', 'bottom-left', 'bottom-right']
const TITLE_BAR_PX = 44
const HEADERS = '.workspace-header, .till-head'
/**
 * A press on any of these, or on something inside them, must not move the window. The resize edges
 * are listed too, so that a press along the top edge resizes instead of dragging.
 */
const NO_HANDLES = `button, a, input, select, textarea, summary, label, [role="button"], [role="menuitem"],
  [role="option"], [contenteditable]:not([contenteditable="false"]), [data-window-edge]`

const ONE_SQUARE = 'M6 6h12v12H6z'
const TWO_SQUARES = 'M5.5 9H15v9.5H5.5zM9 9V5.5h9.5V15H15'
const INWARD_CORNERS = 'M9 4v5H4M15 4v5h5M9 20v-5H4M15 20v-5h5'

/**
 * Kept outside React, so that the key and mouse handlers can read and set it without rendering
 * again.
 */
const useWindowState = create<WindowState>(() => ({ maximized: false, fullscreen: false }))

/**
 * Both flags must be present. An empty or partial report leaves the last known state alone, which
 * is why callers may pass an empty object.
 */
function accept({ maximized, fullscreen }: Partial<WindowState>): void {
  if (typeof maximized === 'boolean' && typeof fullscreen === 'boolean')
    useWindowState.setState({ maximized, fullscreen })
}

/** A window that does not follow says so by itself. */
const send = (command: Promise<unknown>) => void command.catch(() => {})

const toggleFullscreen = () => send(nativeDevice.windowToggleFullscreen().then(state => accept(state ?? {})))

function toggleMaximize(): void {
  const follow = (state?: WindowState) => {
    if (typeof state?.maximized === 'boolean') accept(state)
    // Older shells do not say what has become of the window.
    else useWindowState.setState(({ maximized }) => ({ maximized: !maximized }))
  }
  send(nativeDevice.windowToggleMaximize().then(follow))
}

/**
 * The top 44 pixels are a handle whatever lies there, controls excepted. A press at height 30 on
 * an empty spot counts, while one at height 60 counts only within a header.
 */
const isOnHandle = ({ target, clientY }: MouseEvent) =>
  target instanceof Element &&
  !target.closest(NO_HANDLES) &&
  (clientY <= TITLE_BAR_PX || !!target.closest(HEADERS))

function dragWindow(event: MouseEvent): void {
  // The second press of a double click has a detail of 2. It is left out here, so that it reaches
  // the double click listener and maximizes instead of starting another drag.
  if (event.button !== 0 || event.detail > 1 || !isOnHandle(event)) return
  event.preventDefault()
  send(nativeDevice.windowDrag())
}

function takeFullscreenKey(event: KeyboardEvent): void {
  // Escape is taken only in fullscreen. Otherwise it belongs to the dialogs and fields of the
  // page.
  const isMeant = event.key === 'F11' || (event.key === 'Escape' && useWindowState.getState().fullscreen)
  // A key held down repeats, and would switch fullscreen on and off in turn.
  if (!isMeant || event.repeat || !hasDesktopCapability('fullscreen')) return
  event.preventDefault()
  // Together with listening in the capture phase, this keeps an Escape that leaves fullscreen from
  // also closing something further down the page.
  event.stopImmediatePropagation()
  toggleFullscreen()
}

function actAsFrame(): () => void {
  // One signal takes down the three DOM listeners. The shell's event has its own stop function, so
  // the cleanup has to call both.
  const listening = new AbortController()
  const { signal } = listening
  document.documentElement.dataset.tavroFrameless = 'true'
  // The window may already be maximized when the page loads, and the store starts with both flags
  // false.
  if (hasDesktopCapability('windowState')) send(nativeDevice.windowGetState().then(accept))
  const stopHearing = onAppEvent('tavroDesktop:windowStateChanged', state => accept(state ?? {}))
  // Pointer events do not count the presses of a double click.
  document.addEventListener('mousedown', dragWindow, { signal })
  document.addEventListener('dblclick', event => isOnHandle(event) && toggleMaximize(), { signal })
  addEventListener('keydown', takeFullscreenKey, { signal, capture: true })
  return () => {
    delete document.documentElement.dataset.tavroFrameless
    stopHearing()
    listening.abort()
  }
}

/** The window of the Windows app has no frame of its own: the page draws its buttons and edges. */
export const DesktopWindowChrome = () => hasDesktopCapability('windowControls') && <Frame />

function Frame() {
  const { maximized, fullscreen } = useWindowState()
  useEffect(actAsFrame, [])
  const size = maximized ? 'Restore' : 'Maximize'
  return (
    <>
      <fieldset className="window-controls" aria-label="Window controls">
        <Control
          name="Minimize window"
          hint="Minimize"
          icon={minus}
          act={() => send(nativeDevice.windowMinimize())}
        />
        <Control
          name={`${size} window`}
          hint={size}
          icon={maximized ? TWO_SQUARES : ONE_SQUARE}
          act={toggleMaximize}
        />
        {hasDesktopCapability('fullscreen') && (
          <Control
            name={fullscreen ? 'Exit fullscreen' : 'Enter fullscreen'}
            hint={fullscreen ? 'Exit fullscreen (Esc)' : 'Fullscreen (F11)'}
            icon={fullscreen ? INWARD_CORNERS : enterFullscreen}
            act={toggleFullscreen}
          />
        )}
        <Control name="Close window" hint="Close" icon={close} act={() => send(nativeDevice.windowClose())} />
      </fieldset>
      {!maximized &&
        !fullscreen &&
        EDGES.map(edge => (
          <div
            key={edge}
            data-window-edge={edge}
            onPointerDown={event => {
              // Only the main button resizes. The edges are not drawn at all while the window is
              // maximized or fullscreen.
              if (event.button !== 0) return
              event.preventDefault()
              send(nativeDevice.windowResize({ edge }))
            }}
          />
        ))}
    </>
  )
}

function Control({ name, hint, icon, act }: { name: string; hint: string; icon: string; act: () => void }) {
  return (
    // It takes no focus from a press: the Enter of the next scan would press it again.
    <button
      type="button"
      aria-label={name}
      title={hint}
      onMouseDown={event => event.preventDefault()}
      onClick={act}
    >
      <Icon of={icon} size={16} />
    </button>
  )
}
