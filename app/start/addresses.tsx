import { createRoot } from 'react-dom/client'
import { registerServiceWorker } from '../agent/registerServiceWorker'
import { ErrorBoundary } from '../foundation/errors/ErrorBoundary'
import { StandaloneAddressPage, TITLE } from '../printing/addresses/standalone/StandaloneAddressPage'
import { Toasts } from '../ui/layers/Toasts'

// The address page that stands by itself: no session, no local database, none of the till's code.

const root = document.getElementById('root')
if (!root) throw new Error('Root element not found')
document.title = TITLE
registerServiceWorker()
createRoot(root).render(
  <ErrorBoundary>
    <StandaloneAddressPage />
    <Toasts />
  </ErrorBoundary>,
)
