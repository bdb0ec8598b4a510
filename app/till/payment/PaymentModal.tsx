import type { Till } from '../screen/tillStore'

/** Takes the payment step by step, for whoever doesn't use the keys. */
export function PaymentModal(_props: { till: Till }) {
  return null
}
