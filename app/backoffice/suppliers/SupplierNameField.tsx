import type { RecordOf } from '../../data/records/listRecords'
import { hasOtherSupplierNamed } from '../../data/suppliers/suppliers'
import { useLive } from '../../storage/live/useLive'
import { TextField } from '../../ui/form/TextField'
import type { Form } from '../../ui/form/useForm'

interface SupplierNameFieldProps {
  form: Pick<Form<{ supplier_name: string }>, 'field' | 'values' | 'isBusy'>
  placeholder: string
  /** Left out for a new one. */
  supplier?: RecordOf<'suppliers'>
}

/** Two may be called alike. Entered twice by a slip, one would have the bills and the other the payments. */
export function SupplierNameField({ form, placeholder, supplier }: SupplierNameFieldProps) {
  const { supplier_name } = form.values
  const { data: isKnown } = useLive(
    ['suppliers'],
    () => hasOtherSupplierNamed(supplier_name, supplier),
    supplier_name,
  )
  return (
    <TextField
      label="Supplier Name *"
      placeholder={placeholder}
      // While a new one is being saved it is found itself.
      help={isKnown && !form.isBusy && 'You have a supplier of this name already.'}
      {...form.field('supplier_name')}
    />
  )
}
