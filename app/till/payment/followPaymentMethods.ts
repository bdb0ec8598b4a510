import { getLocalPaymentMethods } from '../../data/registers/paymentMethods'
import { followStored } from '../../storage/live/followStored'
import type { Till } from '../screen/tillStore'

/** The ways to pay, as the shop has set them up, until the returned function is called. */
export function followPaymentMethods(till: Till): () => void {
  const read = async () => till.setState({ paymentMethods: await getLocalPaymentMethods() })
  void read()
  return followStored(['pos_v3_payment_methods'], read)
}
