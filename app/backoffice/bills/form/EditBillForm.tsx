/*
 * Edits a supplier bill in a dialog, starting from the ledger as it was given. The form holds the
 * supplier as a key only; on saving, the key is looked up again in the list that the options came
 * from. `checkBill` finds the faults, and `failingAs` words whatever goes wrong while saving.
 * Whether the supplier can be changed depends on the lines of the bill and the rights of the user.
 */
import { useState } from 'react'
import { readNumber } from '../../../../common/text/numbers'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import { usePermissions } from '../../../auth/permissions'
import { keyOf } from '../../../data/records/links'
import type { SupplierBillLedger } from '../../../data/suppliers/billLedger'
import { editSupplierBill } from '../../../data/suppliers/editBill'
import { useLive } from '../../../storage/live/useLive'
import { Select } from '../../../ui/controls/Select'
import { DateField } from '../../../ui/form/DateField'
import { FormDialog } from '../../../ui/form/FormDialog'
import { FieldGrid } from '../../../ui/form/FormSection'
import { NumberField } from '../../../ui/form/NumberField'
import { TextArea } from '../../../ui/form/TextArea'
import { useForm } from '../../../ui/form/useForm'
import { billPhotoList } from '../billTexts'
import { BillPhotos } from './BillPhotos'
import {
  type BillValues,
  checkBill,
  failingAs,
  listBillSuppliers,
  requireSupplier,
  supplierOptions,
} from './billValues'

/**
 * The wording for an empty supplier or date; the one for the amount is in `checkBill`.
 */
const MISSING = { supplier: 'Please select supplier', date: 'Please set bill date' }

export function EditBillForm({ ledger, onClose }: { ledger: SupplierBillLedger; onClose: () => void }) {
  const { bill, supplier, items } = ledger
  // Empty until the list has loaded, so at first the bill's own supplier is the only option.
  const { data: others = [] } = useLive(['suppliers'], listBillSuppliers)
  const { hasPermission } = usePermissions()
  // Set by the photo list through `onBusy`, and makes the dialog wait while it is true.
  const [isCompressing, setCompressing] = useState(false)
  // His own bill stays his, also when he is no longer active.
  const suppliers =
    supplier && !others.some(one => keyOf(one) === keyOf(supplier)) ? [supplier, ...others] : others
  // The products on the bill follow it to another supplier, which the server allows to these only.
  const mayMove =
    items.length === 0 ||
    hasPermission('suppliers', 'edit') ||
    hasPermission('products', 'edit') ||
    hasPermission('pos', 'adjust_stock')

  // Only the day is kept of a date with a time: "2026-08-03T08:00:00.000Z" becomes "2026-08-03".
  const form = useForm<BillValues>({
    initial: {
      supplier: supplier ? keyOf(supplier) : '',
      bill_date: bill.bill_date?.split('T')[0] || formatBusinessDateYmd(),
      bill_amount: readNumber(bill.bill_amount),
      description: bill.description ?? '',
      bill_images: billPhotoList(bill),
    },
    check: values => checkBill(values, MISSING),
    // The supplier is taken out of the changes because `editSupplierBill` takes him as a record of
    // his own. `requireSupplier` runs inside the callback, so its refusal gets the same words in
    // front as a failed save.
    save: (_, { supplier: key, description, ...changes }) =>
      failingAs('Failed to update bill', () =>
        editSupplierBill(
          bill,
          { ...changes, description: description?.trim() },
          key ? requireSupplier(suppliers, key) : undefined,
        ),
      ),
  })
  // Compared with the first value, so the hint goes away when the old supplier is chosen again.
  const isMoved = form.values.supplier !== form.initial.supplier && items.length > 0

  // In the supplier field `value` has to follow the spread of `form.field`, or the empty string
  // would win over null.
  return (
    <FormDialog
      title="Edit bill"
      closeName="Cancel edit"
      saveLabel="Save changes"
      form={form}
      isWaiting={isCompressing}
      onClose={onClose}
    >
      <Select
        label="Supplier *"
        placeholder="Select Supplier"
        options={supplierOptions(suppliers)}
        disabled={!mayMove}
        help={isMoved && 'The stock entered on this bill and its products get this supplier too.'}
        {...form.field('supplier')}
        value={form.values.supplier || null}
      />
      <FieldGrid>
        <DateField label="Invoice / bill date *" {...form.field('bill_date')} />
        <NumberField label="Bill amount *" {...form.field('bill_amount')} />
      </FieldGrid>
      <TextArea label="Description" placeholder="Notes…" {...form.field('description')} />
      <BillPhotos form={form} label="Photos" addName="Add photos" onBusy={setCompressing} />
    </FormDialog>
  )
}
