import { createRoot } from 'react-dom/client'
import { ErrorBoundary } from '../foundation/errors/ErrorBoundary'
import { applyDevicePerfClasses } from '../foundation/performance'
import { ShopApp } from './ShopApp'
import { followHistory } from './state/navigation'
import { loadShop } from './state/shop'
import { startShopper } from './state/shopper'
import { SLUG } from './state/shopRequest'

// The public shop: no session, no local database, none of the till's code.

const root = document.getElementById('root')
if (!root) throw new Error('Root element not found')

// The entry page is made for a till, which is installed and must not zoom.
document.title = 'Shop'
document.querySelector('link[rel="manifest"]')?.remove()
document
  .querySelector('meta[name="viewport"]')
  ?.setAttribute('content', 'width=device-width, initial-scale=1')
applyDevicePerfClasses()

if (SLUG) {
  void loadShop()
  followHistory()
  startShopper()
}
createRoot(root).render(
  <ErrorBoundary>
    <ShopApp />
  </ErrorBoundary>,
)
