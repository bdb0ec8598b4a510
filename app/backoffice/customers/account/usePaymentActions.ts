/*
 * Holds the state behind the payments of one account: which form is open, whether a task is
 * running and what went wrong. Adding opens a form, while offeredFor builds the handlers for a
 * single payment. The handlers share one task, so its busy flag and fault apply to the account as
 * a whole and not to a row.
 */
import { useState } from 'react'
import { normalizeCustomerPaymentStatus } from '../../../../common/customers/balance'
import { usePermissions } from '../../../auth/permissions'
import { addPaymentPicture, completePayment, removePayment } from '../../../data/customers/accountPayments'
import type { AccountPayment } from '../../../data/customers/balances'
import { findLocalTransaction, type LedgerTransaction } from '../../../data/ledger/transactions'
import { pickFiles } from '../../../foundation/pickFiles'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { CHEQUE_PHOTO_TYPES, chequePhotosFault } from './chequePhotos'

/** A payment taken at a till has a form of its own; all others, new ones too, are entered in the ledger's. */
type OpenForm = { payment: AccountPayment } | { transaction?: LedgerTransaction; photos?: File[] }

export type PaymentActions = ReturnType<typeof usePaymentActions>

/** What can be done with the payments of an account, one thing at a time. What a person may not do is left empty. */
export function usePaymentActions() {
  const { hasPermission } = usePermissions()
  const task = useTask()
  const [form, setForm] = useState<OpenForm | null>(null)

  // Clears the last fault first, so that an old message does not stay behind the new form.
  function openForm(opened: OpenForm) {
    task.setFault('')
    setForm(opened)
  }

  // Photos are checked before any form opens. Closing the chooser without a photo gives neither a
  // fault nor a form.
  async function scanCheques() {
    const photos = await pickFiles({ accept: CHEQUE_PHOTO_TYPES.join(), multiple: true })
    const fault = chequePhotosFault(photos)
    if (fault) task.setFault(fault)
    else if (photos.length > 0) openForm({ photos })
  }

  // Spreading `false` adds nothing, so a handler that is not permitted is simply absent from the
  // result.
  function offeredFor(payment: AccountPayment) {
    const complete = () => task.run(() => completePayment(payment), 'Failed to complete payment')
    // A ledger transaction has to be found before its form can open, so the lookup runs as a task;
    // a till payment is used as it is.
    const onEdit = () =>
      task.run(async () =>
        setForm(
          payment._ledger_transaction ? { transaction: await findLocalTransaction(payment) } : { payment },
        ),
      )
    // The chooser opens outside the task, so the account is not busy while a person is still
    // picking.
    async function onAddImage() {
      const [file] = await pickFiles({ accept: 'image/*' })
      if (file) await task.run(() => addPaymentPicture(payment, file), 'Failed to add payment image')
    }
    async function onDelete() {
      const title = 'Are you sure you want to delete this payment?'
      const text = 'This will restore the balance.'
      if (await confirmDialog({ title, text, confirm: 'Delete', danger: true }))
        await task.run(() => removePayment(payment), 'Failed to delete payment')
    }
    // Completing is offered for pending payments only.
    const onComplete = normalizeCustomerPaymentStatus(payment) === 'Pending' ? complete : undefined
    return {
      busy: task.isBusy,
      ...(hasPermission('customers', 'edit_payment') && { onComplete, onEdit, onAddImage }),
      ...(hasPermission('customers', 'delete_payment') && { onDelete }),
    }
  }

  return {
    isBusy: task.isBusy,
    fault: task.fault,
    form,
    closeForm: () => setForm(null),
    adding: hasPermission('customers', 'add_payment') && { byHand: () => openForm({}), scanCheques },
    offeredFor,
  }
}
