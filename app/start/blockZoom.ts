/** A till that was zoomed by accident cannot be used. */
export function blockZoom(): void {
  // The gesture events are WebKit's own pinch events.
  const cancel = (event: Event) => event.preventDefault()
  for (const gesture of ['gesturestart', 'gesturechange', 'gestureend']) {
    document.addEventListener(gesture, cancel, { passive: false })
  }
  const withModifier = (event: WheelEvent | KeyboardEvent) => event.ctrlKey || event.metaKey
  // Browsers treat wheel listeners on the document as passive by default, and a passive one cannot
  // cancel. Without a modifier held, the wheel scrolls as usual.
  document.addEventListener('wheel', event => withModifier(event) && cancel(event), { passive: false })
  document.addEventListener('keydown', event => {
    if (withModifier(event) && ['+', '-', '=', '0'].includes(event.key)) cancel(event)
  })
}
