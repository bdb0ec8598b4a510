import { ensureHeldBillsIntegrity } from '../../sync/service/heldBills'

/** Fetches held bills that this device has missed: now, and whenever the network returns. */
export function followHeldBills(): () => void {
  const check = () =>
    void ensureHeldBillsIntegrity({ force: true }).catch(error =>
      console.warn('[POS] held_bills integrity failed:', error),
    )
  check()
  window.addEventListener('online', check)
  return () => window.removeEventListener('online', check)
}
