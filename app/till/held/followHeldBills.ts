import { ensureHeldBillsIntegrity } from '../../sync/service/heldBills'
import { syncV3Client } from '../../sync/stream/client'

const LOOK_EVERY_MS = 10_000

/**
 * Fetches held bills that this device has missed: now, and whenever the network returns. A new till sells long before
 * its first download ends, and until then no changes of other tills come by themselves.
 */
export function followHeldBills(): () => void {
  const check = () =>
    void ensureHeldBillsIntegrity({ force: true }).catch(error =>
      console.warn('[POS] held_bills integrity failed:', error),
    )
  const checkWhileLoading = () => syncV3Client.isConnected() && syncV3Client.isInitialInProgress() && check()
  check()
  const timer = setInterval(checkWhileLoading, LOOK_EVERY_MS)
  window.addEventListener('online', check)
  return () => {
    clearInterval(timer)
    window.removeEventListener('online', check)
  }
}
