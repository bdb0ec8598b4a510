import type { Till } from '../screen/tillStore'
import type { SaleOffer } from './saleOffer'

/** What came of the payment: the change, and how the customer gets the receipt. The next scan closes it. */
export function SaleCompleteOffer(_props: { till: Till; data: SaleOffer }) {
  return null
}
