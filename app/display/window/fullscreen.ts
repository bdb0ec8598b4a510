const AGAIN_AFTER_MS = [0, 300, 900]

/** Browsers refuse it without a press, which is no fault: it is asked for again at the next one. */
export function enterFullscreenIn(target: Window, screen?: object): void {
  if (target.closed || target.document.fullscreenElement) return
  // The standard types know no `screen` yet. One that is only guessed would be refused.
  const options = { navigationUI: 'hide' as const, ...(screen && 'isPrimary' in screen && { screen }) }
  target.document.documentElement.requestFullscreen?.(options).catch(() => {})
}

export async function exitFullscreenIn({ document }: Window): Promise<void> {
  if (document.fullscreenElement) await document.exitFullscreen().catch(() => {})
}

/** On a second monitor the display stands in a frame of a window that its till has opened. Only we may frame it. */
export const topWindow = () => window.top ?? window

export function toggleFullscreen(): void {
  if (topWindow().document.fullscreenElement) void exitFullscreenIn(topWindow())
  else enterFullscreenIn(topWindow())
}

/** Asks for the whole screen now and at every press, until the returned function is called. */
export function keepFullscreen(): () => void {
  const ask = () => enterFullscreenIn(topWindow())
  const onPress = ({ target }: Event) => {
    if (!(target instanceof Element && target.closest('[data-places-window]'))) ask()
  }
  const timers = AGAIN_AFTER_MS.map(ms => setTimeout(ask, ms))
  const stop = onEveryPress(onPress)
  return () => {
    for (const timer of timers) clearTimeout(timer)
    stop()
  }
}

/** Before the page's own handlers. */
export function onEveryPress(listener: (event: Event) => void): () => void {
  const presses = ['pointerdown', 'keydown']
  for (const press of presses) window.addEventListener(press, listener, true)
  return () => {
    for (const press of presses) window.removeEventListener(press, listener, true)
  }
}
