import { getLocalPaymentMethods } from '../../data/registers/paymentMethods'
import { followStored } from '../../storage/live/followStored'
import type { Till } from '../screen/tillStore'

/** What these ask for, a customer with an account, the till cannot take yet. */
const WITHOUT_KEY = ['credit_sale']

/** The ways to pay, as the shop has set them up, until the returned function is called. */
export function followPaymentMethods(till: Till): () => void {
  const read = async () => {
    const methods = await getLocalPaymentMethods()
    till.setState({ paymentMethods: methods.filter(({ method_code }) => !WITHOUT_KEY.includes(method_code)) })
  }
  void read()
  return followStored(['pos_v3_payment_methods'], read)
}
