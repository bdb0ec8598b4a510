/*
 * Shows one stored supplier bill with its stock lines, status and photos, and lets the user edit
 * or delete it. Everything on display comes from the ledger that useBillLedger reads. That ledger
 * has three states: undefined while loading, null once the bill is gone, and otherwise the data
 * itself. When it turns null the dialog closes by itself, with a notice unless the deletion was
 * started here.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { usePermissions } from '../../auth/permissions'
import type { Identified } from '../../data/records/links'
import type { SupplierBillLedger } from '../../data/suppliers/billLedger'
import { deleteLocalSupplierBill } from '../../data/suppliers/bills'
import { showToast } from '../../foundation/events'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { edit, trash } from '../../ui/controls/icons'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { Dialog } from '../../ui/layers/Dialog'
import { BillFacts } from './details/BillFacts'
import { BillItems } from './details/BillItems'
import { BillPhotoGrid } from './details/BillPhotoGrid'
import { DetailedSummary } from './details/DetailedSummary'
import { failingAs } from './form/billValues'
import { EditBillForm } from './form/EditBillForm'
import { useBillLedger } from './useBillLedger'

interface SupplierBillDetailsProps {
  /** Only its ids matter: the dialog shows the bill as it is stored. */
  bill: Identified
  /** Makes the lines lead to their products. */
  onOpenProduct?: (productId: string) => void
  /** Also called when the bill has been deleted, here or elsewhere. */
  onClose: () => void
}

/** A supplier's bill beside the stock that was entered on it. */
export function SupplierBillDetails({ bill, onOpenProduct, onClose }: SupplierBillDetailsProps) {
  // The passed bill serves to find the ledger, and the name bill is not used for display below,
  // since the row that opened the dialog may be out of date.
  const { data: ledger, error } = useBillLedger(bill)
  const { may } = usePermissions()
  const [isEditing, setEditing] = useState(false)
  const deletion = useTask()
  // An effect event reads the current deletion state and onClose when it is called, without making
  // them dependencies of the effect below.
  const closeGone = useEffectEvent(() => {
    // Somebody may have been typing in it.
    if (!deletion.isBusy) showToast('This bill was deleted in the meantime.')
    onClose()
  })
  // Compares with null strictly, because undefined means the bill is still loading and must not
  // close the dialog.
  useEffect(() => {
    if (ledger === null) closeGone()
  }, [ledger])

  // Works on the ledger of the moment of the click, so the line count in the question belongs to
  // the bill that is then deleted.
  async function askAndDelete({ bill, items }: SupplierBillLedger) {
    const text =
      items.length > 0
        ? `This bill has ${items.length} stock line(s) linked. Delete this supplier bill anyway? This cannot be undone.`
        : 'Delete this supplier bill? This cannot be undone.'
    if (!(await confirmDialog({ title: 'Delete bill?', text, confirm: 'Delete bill', danger: true }))) return
    // On failure the dialog stays open and shows deletion.fault. On success the live ledger may
    // turn null as well, so onClose can be called from both places and must bear that.
    if (await deletion.run(() => failingAs('Failed to delete bill', () => deleteLocalSupplierBill(bill))))
      onClose()
  }

  // Both buttons wait for the ledger, since deleting and editing work on the stored bill. Delete
  // is left out entirely for users without that permission.
  const footer = (
    <>
      {may('supplier_bills', 'delete') && (
        <Button
          variant="ghost"
          className="mr-auto"
          aria-label={deletion.isBusy ? undefined : 'Delete supplier bill'}
          disabled={!ledger}
          busy={deletion.isBusy}
          onClick={() => ledger && askAndDelete(ledger)}
        >
          <Icon of={trash} />
          {deletion.isBusy ? 'Deleting…' : 'Delete'}
        </Button>
      )}
      <Button
        variant="quiet"
        aria-label="Edit supplier bill"
        disabled={!ledger || deletion.isBusy}
        onClick={() => setEditing(true)}
      >
        <Icon of={edit} />
        Edit
      </Button>
    </>
  )
  // The edit form stands beside the dialog, not within it, so the details remain open underneath.
  // It also disappears if the ledger becomes null during editing.
  return (
    <>
      <Dialog
        title="Supplier Bill Details"
        closeName="Close supplier bill details"
        focusesClose
        size="lg"
        busy={deletion.isBusy}
        footer={footer}
        onClose={onClose}
      >
        <Message isFault comesIntoSight>
          {deletion.fault || error}
        </Message>
        {ledger ? (
          <>
            <BillFacts {...ledger} />
            <DetailedSummary {...ledger} />
            <BillItems items={ledger.items} onOpenProduct={onOpenProduct} />
            <BillPhotoGrid bill={ledger.bill} />
          </>
        ) : (
          !error && <LoadingArea label="Loading status..." />
        )}
      </Dialog>
      {isEditing && ledger && <EditBillForm ledger={ledger} onClose={() => setEditing(false)} />}
    </>
  )
}
