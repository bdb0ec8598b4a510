import { useEffect } from 'react'
import { deleteCustomerPayment, updateCustomerPayment } from '../../../data/customers/payments'
import { parseAttachmentList } from '../../../data/ledger/paymentTexts'
import { addTransactionPicture, toAttachment } from '../../../data/ledger/pictures'
import { deleteLocalTransaction, markLocalTransactionPaid } from '../../../data/ledger/transactions'
import { showToast } from '../../../foundation/events'
import { pickFiles } from '../../../foundation/pickFiles'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import type { AccountTransactionRow } from './accountRows'

/** What can be done with one row, one thing at a time. */
export function useRowActions({ source, raw }: AccountTransactionRow) {
  const task = useTask()
  // The row may be far down the list, out of sight of a line at its top.
  useEffect(() => {
    if (task.fault) showToast(task.fault, { type: 'error' })
  }, [task.fault])

  const complete = () =>
    source === 'transfer' ? markLocalTransactionPaid(raw) : updateCustomerPayment(raw, { cheq_status: 'Cleared' })
  const remove = () => (source === 'transfer' ? deleteLocalTransaction(raw) : deleteCustomerPayment(raw))
  const attach = async (file: File) =>
    source === 'transfer'
      ? addTransactionPicture(raw, file)
      : updateCustomerPayment(raw, { pictures: [...parseAttachmentList(raw.pictures), await toAttachment(file)] })

  return {
    busy: task.isBusy,
    onComplete: () => task.run(complete, 'Failed to update status'),
    async onDelete() {
      const title = 'Delete this transaction? This cannot be undone.'
      if (await confirmDialog({ title, confirm: 'Delete', danger: true })) await task.run(remove, 'Failed to delete')
    },
    async onAddImage() {
      const [file] = await pickFiles({ accept: 'image/*' })
      if (file) await task.run(() => attach(file), 'Photo upload failed')
    },
  }
}
