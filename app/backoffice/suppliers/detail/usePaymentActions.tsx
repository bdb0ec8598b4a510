/*
 * Offers the menu for a payment and carries out what is chosen: marking as paid, adding a picture,
 * editing or deleting. Marking, uploading and deleting go through one shared task, which holds the
 * busy state and the last fault. Editing only stores the payment, and the caller must render the
 * returned `dialog` for the form to appear.
 */
import { useEffect, useState } from 'react'
import { addTransactionPicture } from '../../../data/ledger/pictures'
import type { LedgerTransaction } from '../../../data/ledger/transactions'
import { deleteLocalTransaction, markLocalTransactionPaid } from '../../../data/ledger/transactions'
import { isPending } from '../../../data/suppliers/supplierAccount'
import { showToast } from '../../../foundation/events'
import { pickFiles } from '../../../foundation/pickFiles'
import { Icon } from '../../../ui/controls/Icon'
import { done, edit, image, trash } from '../../../ui/controls/icons'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import type { MenuItem } from '../../../ui/layers/Menu'
import { EditPaymentForm } from './EditPaymentForm'

/**
 * Declining the question ends it quietly: nothing is written, and the task has no fault to report.
 */
async function markPaid(payment: LedgerTransaction) {
  if (await confirmDialog({ title: 'Mark this payment as paid?', confirm: 'Mark as paid' })) {
    await markLocalTransactionPaid(payment)
  }
}

async function remove(payment: LedgerTransaction) {
  // A payment with a `closed_stretch` gets a warning about the money instead of the usual one. The
  // choice changes only the text; confirming deletes the payment in both cases.
  const question = {
    title: 'Delete this payment?',
    text: payment.closed_stretch
      ? 'A drawer paid this. Deleted here, its money counts as back in the account. If it was entered wrongly or twice, correct or delete its expense instead.'
      : 'This cannot be undone.',
    confirm: 'Delete',
    danger: true,
  }
  if (await confirmDialog(question)) await deleteLocalTransaction(payment)
}

/** What can be done with a payment, one thing at a time, and the dialog that it may need. */
export function usePaymentActions() {
  // One task serves all payments of the list, not one for each row. While it is busy, `actionsFor`
  // disables every action of every payment, so a second can't be started beside the first.
  const task = useTask()
  const [edited, setEdited] = useState<LedgerTransaction | null>(null)

  function actionsFor(payment: LedgerTransaction): MenuItem[] {
    const markAsPaid = {
      label: 'Mark as paid',
      icon: <Icon of={done} />,
      onSelect: () => task.run(() => markPaid(payment), 'Failed to mark payment as paid'),
    }
    // Only a pending payment can be marked as paid; the other actions are offered whatever its
    // status.
    return [
      ...(isPending(payment) ? [markAsPaid] : []),
      {
        label: 'Upload payment image',
        icon: <Icon of={image} />,
        // The file is picked before the task starts, so the menus aren't disabled by an open file
        // picker. If none is picked `file` is undefined and no task runs.
        async onSelect() {
          const [file] = await pickFiles({ accept: 'image/*' })
          if (file) await task.run(() => addTransactionPicture(payment, file), 'Photo upload failed')
        },
      },
      { label: 'Edit payment', icon: <Icon of={edit} />, onSelect: () => setEdited(payment) },
      {
        label: 'Delete payment',
        icon: <Icon of={trash} />,
        danger: true,
        // The question is asked inside the task, so it belongs to the same run as the deletion.
        onSelect: () => task.run(() => remove(payment), 'Failed to delete payment'),
      },
    ].map(action => ({ ...action, disabled: task.isBusy }))
  }

  // The payment may be far down the list, out of sight of a line at its top.
  useEffect(() => {
    if (task.fault) showToast(task.fault, { type: 'error' })
  }, [task.fault])

  return {
    actionsFor,
    dialog: edited && <EditPaymentForm payment={edited} onClose={() => setEdited(null)} />,
  }
}
