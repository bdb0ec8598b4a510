/*
 * Asks for date, amount and notes of a supplier's bill, creates it as a local record and passes
 * that to the caller. The form helper holds the values and runs the save; the dialog only lays out
 * the fields.
 */
import type { SupplierBill } from '../../../data/suppliers/billNumbers'
import { createLocalSupplierBill } from '../../../data/suppliers/bills'
import { DateField } from '../../../ui/form/DateField'
import { FormDialog } from '../../../ui/form/FormDialog'
import { NumberField } from '../../../ui/form/NumberField'
import { TextArea } from '../../../ui/form/TextArea'
import { useForm } from '../../../ui/form/useForm'

interface AddSupplierBillDialogProps {
  /** His server id or, while he has none, his local id. */
  supplierId: string
  onCreated: (bill: Partial<SupplierBill>) => void
  onClose: () => void
}

/**
 * The amount starts as null, not 0, so a field nobody filled differs from a typed zero.
 */
const EMPTY: { bill_date: string; bill_amount: number | null; description: string } = {
  bill_date: '',
  bill_amount: null,
  description: '',
}

/** The bill that came with the goods, added without leaving them. */
export function AddSupplierBillDialog({ supplierId, onCreated, onClose }: AddSupplierBillDialogProps) {
  const form = useForm({
    initial: EMPTY,
    // `onCreated` runs only once the bill exists; if creating it fails, the caller hears nothing.
    // The supplier comes from the props, as no field asks for him.
    save: async values => onCreated(await createLocalSupplierBill({ ...values, supplier_id: supplierId })),
    failure: 'Failed',
  })
  return (
    <FormDialog
      title="Add New Supplier Bill"
      about={!supplierId && 'Select a supplier first.'}
      form={form}
      saveLabel="Add Bill"
      onClose={onClose}
    >
      <DateField label="Bill Date *" {...form.field('bill_date')} />
      <NumberField label="Bill Amount *" help="Enter the total bill amount" {...form.field('bill_amount')} />
      <TextArea label="Description / Notes" {...form.field('description')} />
    </FormDialog>
  )
}
