const TYPED_INTO = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])'
const PRESSED_LONG = '.pos-page-fullscreen, .footer-nav, .launcher'

/** Long presses on tiles and tabs are gestures of the application and must not open the browser's menu. */
export function installContextMenuGuard(): void {
  document.addEventListener(
    'contextmenu',
    event => {
      const target = event.target instanceof Element ? event.target : null
      if (!target?.closest(TYPED_INTO) && target?.closest(PRESSED_LONG)) event.preventDefault()
    },
    true,
  )
}
