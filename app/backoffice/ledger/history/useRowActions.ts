import { useEffect } from 'react'
import { usePermissions } from '../../../auth/permissions'
import { deleteCustomerPayment, updateCustomerPayment } from '../../../data/customers/customerPayments'
import { parseAttachmentList } from '../../../data/ledger/paymentTexts'
import { addTransactionPicture, toAttachment } from '../../../data/ledger/pictures'
import { deleteLocalTransaction, markLocalTransactionPaid } from '../../../data/ledger/transactions'
import { showToast } from '../../../foundation/events'
import { pickFiles } from '../../../foundation/pickFiles'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import type { AccountTransactionRow } from './accountRows'

/** What can be done with one row, one thing at a time. */
export function useRowActions({ source, raw, isPending }: AccountTransactionRow) {
  const task = useTask()
  const { may } = usePermissions()
  const kind = source === 'transfer' ? 'transactions' : 'customer_payments'
  // The row may be far down the list, out of sight of a line at its top.
  useEffect(() => {
    if (task.fault) showToast(task.fault, { type: 'error' })
  }, [task.fault])

  const complete = () =>
    source === 'transfer'
      ? markLocalTransactionPaid(raw)
      : updateCustomerPayment(raw, { cheq_status: 'Cleared' })
  const remove = () => (source === 'transfer' ? deleteLocalTransaction(raw) : deleteCustomerPayment(raw))
  const attach = async (file: File) =>
    source === 'transfer'
      ? addTransactionPicture(raw, file)
      : updateCustomerPayment(raw, {
          pictures: [...parseAttachmentList(raw.pictures), await toAttachment(file)],
        })

  async function askAndDelete() {
    const question = {
      title: 'Delete this transaction?',
      text: 'This cannot be undone.',
      confirm: 'Delete',
      danger: true,
    }
    if (await confirmDialog(question)) await task.run(remove, 'Failed to delete')
  }
  async function addImage() {
    const [file] = await pickFiles({ accept: 'image/*' })
    if (file) await task.run(() => attach(file), 'Photo upload failed')
  }

  const mayEdit = may(kind, 'update')
  return {
    busy: task.isBusy,
    onComplete: mayEdit && isPending ? () => task.run(complete, 'Failed to update status') : undefined,
    onAddImage: mayEdit ? addImage : undefined,
    onDelete: may(kind, 'delete') ? askAndDelete : undefined,
  }
}
