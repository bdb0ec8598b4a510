/*
 * Starts the customer display: it prepares the page, deals with the token in the address, and only
 * then renders. A small error boundary of its own stands around the page and offers a reload when
 * drawing fails.
 */
import { Component, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { CustomerDisplayPage } from '../display/CustomerDisplayPage'
import { takeTokenFromAddress } from '../display/pairing/token'
import { installDebugErrorLogger } from '../foundation/errors/debugLog'
import { applyDevicePerfClasses } from '../foundation/performance'
import { Button } from '../ui/controls/Button'
import { installContextMenuGuard } from '../ui/page/contextMenuGuard'

// The customer's screen in a window of its own: no session, no local database, none of the till's code.

class DisplayErrorBoundary extends Component<{ children: ReactNode }> {
  override state = { hasFailed: false }

  /**
   * React calls this when something below throws while rendering, and merges the result into the
   * state. Nothing sets the flag back, so the reload button is the way out. Errors in event
   * handlers do not arrive here.
   */
  static getDerivedStateFromError = () => ({ hasFailed: true })

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return (
      <div role="alert" className="grid h-dvh place-content-center gap-4 text-xl">
        The customer display could not continue.
        <Button variant="primary" size="xl" onClick={() => location.reload()}>
          Reload display
        </Button>
      </div>
    )
  }
}

applyDevicePerfClasses()
installDebugErrorLogger()
installContextMenuGuard()
takeTokenFromAddress()

const root = document.getElementById('root')
if (!root) throw new Error('Root element not found')
document.title = 'Customer Display'
createRoot(root).render(
  <DisplayErrorBoundary>
    <CustomerDisplayPage onBack={() => window.top?.close()} />
  </DisplayErrorBoundary>,
)
