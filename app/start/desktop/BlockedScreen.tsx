/*
 * Draws the full-page notice for a window that may not run, and hands its caller two handles: one
 * to change the status line and one to take the notice away. It decides nothing itself, as each
 * button calls back into the code that waits for a slot. The notice lives in a React root of its
 * own, inside a holder element.
 */
import { createRoot } from 'react-dom/client'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { lock, screen } from '../../ui/controls/icons'
import { AppearancePage } from '../../workspace/appearance/AppearancePage'
import { useAppearance } from '../../workspace/appearance/useAppearance'

interface Choices {
  /** The browser can tell whether another window is open. */
  supported: boolean
  onRetry: () => void
  onDetectDisplays: () => void
  onFocus: () => void
}

/**
 * Derived from the function, so a new handle needs no second declaration. A type import of it does
 * not load the screen's code.
 */
export type BlockedScreen = ReturnType<typeof showDesktopWindowBlocked>

export function showDesktopWindowBlocked(choices: Choices) {
  const holder = document.createElement('div')
  // The holder keeps the React root off the page's root element, where the application can create
  // its own once this one is destroyed.
  document.getElementById('root')?.replaceChildren(holder)
  const root = createRoot(holder)
  // The same choices go into each render, so React updates the tree in place and only the message
  // changes.
  const setMessage = (message: string) => root.render(<Blocked {...choices} message={message} />)
  setMessage('')
  return {
    setMessage,
    destroy() {
      // Unmounting comes first, so that effects are cleaned up while their elements are still in
      // the page.
      root.unmount()
      holder.remove()
    },
  }
}

/**
 * Without support only the retry is offered, and it becomes the primary button.
 */
function Blocked({ supported, onRetry, onDetectDisplays, onFocus, message }: Choices & { message: string }) {
  return (
    <AppearancePage appearance={useAppearance()} hasBackground={false}>
      <main className="mx-auto grid min-h-dvh max-w-xl content-center justify-items-center gap-4 p-6 text-center">
        <Icon of={supported ? screen : lock} size={44} className="text-accent" />
        <h1 className="text-xl font-semibold">
          {supported ? 'Tavro is already open' : 'A secure browser is required'}
        </h1>
        <p className="text-muted">
          {supported
            ? 'Use the open app window. Each connected display allows one app window in this browser profile. Connect another display to open an additional window.'
            : 'Open Tavro over HTTPS in an updated Chrome or Edge browser to safely check for existing app windows.'}
        </p>
        <div className="mt-2 flex flex-wrap justify-center gap-2">
          {supported && (
            <>
              <Button onClick={onFocus}>Focus open app</Button>
              <Button variant="quiet" onClick={onDetectDisplays}>
                Check connected displays
              </Button>
            </>
          )}
          <Button variant={supported ? 'quiet' : 'primary'} onClick={onRetry}>
            Try again
          </Button>
        </div>
        <p role="status" className="min-h-10 text-sm text-muted">
          {message}
        </p>
      </main>
    </AppearancePage>
  )
}
