import { useEffect, useState } from 'react'
import { Refusal } from '../../../../common/refusal'
import { nowIsoUtc } from '../../../../common/time/time'
import { parseAttachmentList } from '../../../data/ledger/paymentTexts'
import type { LedgerTransaction } from '../../../data/ledger/transactions'
import {
  deleteLocalTransaction,
  findLocalTransaction,
  markLocalTransactionPaid,
  updateLocalTransaction,
} from '../../../data/ledger/transactions'
import { isPending } from '../../../data/suppliers/supplierAccount'
import { showToast } from '../../../foundation/events'
import { pickFiles } from '../../../foundation/pickFiles'
import { embedPicture, PAPER_PHOTO } from '../../../foundation/pictures/shrinkPicture'
import { Icon } from '../../../ui/controls/Icon'
import { done, edit, image, trash } from '../../../ui/controls/icons'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import type { MenuItem } from '../../../ui/layers/Menu'
import { EditPaymentForm } from './EditPaymentForm'

async function markPaid(payment: LedgerTransaction) {
  if (await confirmDialog({ title: 'Mark this payment as paid?', confirm: 'Mark as paid' })) {
    await markLocalTransactionPaid(payment)
  }
}

async function remove(payment: LedgerTransaction) {
  const question = {
    title: 'Delete this payment?',
    text: 'This cannot be undone.',
    confirm: 'Delete',
    danger: true,
  }
  if (await confirmDialog(question)) await deleteLocalTransaction(payment)
}

/** The photo lies in the payment until the push has uploaded it. */
async function attach(payment: LedgerTransaction, file: File) {
  if (!file.type.startsWith('image/')) throw new Refusal('Please select an image')
  const picture = { url: await embedPicture(file, PAPER_PHOTO), uploaded_at: nowIsoUtc() }
  // As they are now: another may have come while this one was chosen.
  const { pictures } = await findLocalTransaction(payment)
  await updateLocalTransaction(payment, { pictures: [...parseAttachmentList(pictures), picture] })
}

/** What can be done with a payment, one thing at a time, and the dialog that it may need. */
export function usePaymentActions() {
  const task = useTask()
  const [edited, setEdited] = useState<LedgerTransaction | null>(null)

  function actionsFor(payment: LedgerTransaction): MenuItem[] {
    const markAsPaid = {
      label: 'Mark as paid',
      icon: <Icon of={done} />,
      onSelect: () => task.run(() => markPaid(payment), 'Failed to mark payment as paid'),
    }
    return [
      ...(isPending(payment) ? [markAsPaid] : []),
      {
        label: 'Upload payment image',
        icon: <Icon of={image} />,
        async onSelect() {
          const [file] = await pickFiles({ accept: 'image/*' })
          if (file) await task.run(() => attach(payment, file), 'Photo upload failed')
        },
      },
      { label: 'Edit payment', icon: <Icon of={edit} />, onSelect: () => setEdited(payment) },
      {
        label: 'Delete payment',
        icon: <Icon of={trash} />,
        danger: true,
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
