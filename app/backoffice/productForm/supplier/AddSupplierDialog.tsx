import { createLocalSupplier, type Supplier } from '../../../data/suppliers/suppliers'
import { FormDialog } from '../../../ui/form/FormDialog'
import { FieldGrid } from '../../../ui/form/FormSection'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'
import { SupplierNameField } from '../../suppliers/SupplierNameField'

interface AddSupplierDialogProps {
  initialName?: string
  onCreated: (supplier: Partial<Supplier>) => void
  onClose: () => void
}

/** A supplier who is missing, added without leaving the goods that he has brought. */
export function AddSupplierDialog({ initialName = '', onCreated, onClose }: AddSupplierDialogProps) {
  const form = useForm({
    initial: {
      supplier_name: initialName.trim(),
      contact_person: '',
      phone: '',
      email: '',
      address: '',
      city: '',
      country: '',
    },
    save: async values => onCreated(await createLocalSupplier(values)),
    failure: 'Failed',
  })
  return (
    <FormDialog
      title="Add New Supplier"
      form={form}
      saveLabel="Add Supplier"
      busyLabel="Adding…"
      onClose={onClose}
    >
      <SupplierNameField placeholder="Enter supplier name" form={form} />
      <TextField label="Contact Person" {...form.field('contact_person')} />
      <TextField label="Phone" type="tel" {...form.field('phone')} />
      <TextField label="Email" type="email" {...form.field('email')} />
      <TextArea label="Address" rows={2} {...form.field('address')} />
      <FieldGrid>
        <TextField label="City" {...form.field('city')} />
        <TextField label="Country" {...form.field('country')} />
      </FieldGrid>
    </FormDialog>
  )
}
