import { Refusal } from '../../../common/refusal'
import { parseAttachmentList } from '../ledger/attachments'
import { addTransactionPicture, toAttachment } from '../ledger/pictures'
import { deleteLocalTransaction, markLocalTransactionPaid } from '../ledger/transactions'
import { saveRecords } from '../records/saveRecords'
import type { AccountPayment } from './balances'
import { deleteCustomerPayment, updateCustomerPayment } from './customerPayments'

// A listed payment is a customer payment or a transaction of the ledger, and each kind has its own writers.

type Payment = Pick<AccountPayment, 'id' | 'server_id' | 'local_id' | '_ledger_transaction'>

export async function completePayment(payment: Payment): Promise<void> {
  if (payment._ledger_transaction) await markLocalTransactionPaid(payment)
  else await updateCustomerPayment(payment, { cheq_status: 'Cleared' })
}

export function removePayment(payment: Payment): Promise<void> {
  return payment._ledger_transaction ? deleteLocalTransaction(payment) : deleteCustomerPayment(payment)
}

/** To the pictures that it has by now: another may have come while this one was chosen. */
export async function addPaymentPicture(payment: Payment, file: File): Promise<void> {
  if (payment._ledger_transaction) return addTransactionPicture(payment, file)
  const picture = await toAttachment(file)
  await saveRecords(async records => {
    const stored = await records.get('customer_payments', payment)
    if (!stored) throw new Refusal('Payment is no longer available')
    const pictures = [...parseAttachmentList(stored.pictures), picture]
    await records.update('customer_payments', stored, { pictures })
  })
}
