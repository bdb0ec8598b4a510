import { lsColon } from './slot'

/** The page is the customer's screen: by its address, or after a reload inside the frame that a till opened for it. */
export function isCustomerDisplayMode(): boolean {
  try {
    if (new URLSearchParams(location.search).get('customer_display') === '1') return true
    return window.top !== window && sessionStorage.getItem(lsColon('extended_customer_display')) === '1'
  } catch {
    return false
  }
}
