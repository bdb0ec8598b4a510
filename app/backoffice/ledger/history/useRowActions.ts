import { useEffect } from 'react'
import { isCustomerIncome } from '../../../../common/ledger/customerIncome'
import { usePermissions } from '../../../auth/permissions'
import { addPaymentPicture, completePayment, removePayment } from '../../../data/customers/accountPayments'
import type { LedgerTransaction } from '../../../data/ledger/transactions'
import { showToast } from '../../../foundation/events'
import { pickFiles } from '../../../foundation/pickFiles'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import type { AccountTransactionRow } from './accountRows'

/** What can be done with one row, one thing at a time. */
export function useRowActions(row: AccountTransactionRow, edit: (transaction: LedgerTransaction) => void) {
  const { source, raw, isPending } = row
  const task = useTask()
  const { may } = usePermissions()
  // Whoever may not touch a customer's payments in his account may not do it here either.
  const kind = source === 'transfer' && !isCustomerIncome(raw) ? 'transactions' : 'customer_payments'
  // The row may be far down the list, out of sight of a line at its top.
  useEffect(() => {
    if (task.fault) showToast(task.fault, { type: 'error' })
  }, [task.fault])

  const { id, server_id, local_id } = raw
  const payment = { id, server_id, local_id, _ledger_transaction: source === 'transfer' || undefined }
  const complete = () => completePayment(payment)

  async function askAndDelete() {
    const question = {
      title: 'Delete this transaction?',
      text: 'This cannot be undone.',
      confirm: 'Delete',
      danger: true,
    }
    if (await confirmDialog(question)) await task.run(() => removePayment(payment), 'Failed to delete')
  }
  async function addImage() {
    const [file] = await pickFiles({ accept: 'image/*' })
    if (file) await task.run(() => addPaymentPicture(payment, file), 'Photo upload failed')
  }

  const mayEdit = may(kind, 'update')
  return {
    busy: task.isBusy,
    onComplete: mayEdit && isPending ? () => task.run(complete, 'Failed to update status') : undefined,
    onAddImage: mayEdit ? addImage : undefined,
    onEdit: mayEdit && row.source === 'transfer' ? () => edit(row.raw) : undefined,
    onDelete: may(kind, 'delete') ? askAndDelete : undefined,
  }
}
