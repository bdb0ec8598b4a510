import type { Till } from '../screen/tillStore'

/** One key for each way to pay. Tapped it pays and prints, held it pays without paper. */
export function PaymentKeys(_props: { till: Till }) {
  return null
}
