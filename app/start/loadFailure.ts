/** Plain elements: what failed to load may be the screen kit itself. */
export function showLoadFailure(error: unknown): void {
  console.error('[Startup] Could not load application:', error)
  const root = document.getElementById('root')
  if (!root) return
  const message = document.createElement('p')
  message.textContent =
    error instanceof Error && error.name === 'WindowsStorageMigrationError'
      ? 'Could not copy your Windows offline data. Your original records are safe. Reload to retry.'
      : 'Could not load the app. Check your connection and reload.'
  const reload = document.createElement('button')
  reload.type = 'button'
  reload.className = 'ui-btn ui-btn--primary'
  reload.textContent = 'Reload'
  reload.addEventListener('click', () => location.reload())
  const screen = document.createElement('div')
  screen.className = 'grid h-dvh place-content-center justify-items-center gap-6 p-6 text-center text-md'
  screen.setAttribute('role', 'alert')
  screen.append(message, reload)
  root.replaceChildren(screen)
}
