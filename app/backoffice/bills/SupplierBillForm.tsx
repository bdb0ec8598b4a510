/*
 * Collects the supplier, date, amount, notes and photos of a new bill and stores it locally.
 * useForm holds the values, checks them and calls save, which resolves the supplier again and
 * creates the bill. Closing goes through close, which decides whether the entries are kept in the
 * caller's draft. If no supplier exists yet, the user can switch to adding one and come back with
 * him selected.
 */
import { type RefObject, useRef, useState } from 'react'
import { formatBusinessDateYmd } from '../../../common/time/time'
import { type Identified, keyOf, linkTo } from '../../data/records/links'
import { listRecords } from '../../data/records/listRecords'
import { computeNextBranchBillNumber, type SupplierBill } from '../../data/suppliers/billNumbers'
import { createLocalSupplierBill } from '../../data/suppliers/bills'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { Select } from '../../ui/controls/Select'
import { DateField } from '../../ui/form/DateField'
import { FormDialog } from '../../ui/form/FormDialog'
import { FieldGrid } from '../../ui/form/FormSection'
import { NumberField } from '../../ui/form/NumberField'
import { TextArea } from '../../ui/form/TextArea'
import { TextField } from '../../ui/form/TextField'
import { useForm } from '../../ui/form/useForm'
import { AddSupplierDialog } from '../productForm/supplier/AddSupplierDialog'
import { BillPhotos } from './form/BillPhotos'
import {
  type BillValues,
  checkBill,
  failingAs,
  listBillSuppliers,
  requireSupplier,
  supplierOptions,
} from './form/billValues'

/**
 * Texts for the two required choices that checkBill cannot take a default for here. They are
 * handed over so that the check can speak of this form's fields.
 */
const MISSING = { supplier: 'Please select a supplier', date: 'Please select a bill date' }

interface SupplierBillFormProps {
  /** The page has chosen him already, and he cannot be changed. */
  supplier?: Identified | null
  /** Keeps what was entered from one opening to the next, until it is saved. */
  draft?: RefObject<BillValues | null>
  onSaved?: (bill: Partial<SupplierBill>) => void
  onClose: () => void
}

/** Records a supplier's bill. */
export function SupplierBillForm({ supplier, draft, onSaved, onClose }: SupplierBillFormProps) {
  // Until this has loaded, the select shows no value even if one is set, because there is no
  // option to match it with. An empty list, unlike an unloaded one, brings up the button for
  // adding a supplier.
  const suppliers = useLive(['suppliers'], listBillSuppliers)
  // Only shown: the bill gets its number as it is stored, so that two windows never give the same.
  const number = useLive(['supplier_bills'], async () =>
    computeNextBranchBillNumber(await listRecords('supplier_bills')),
  )
  const [isAdding, setAdding] = useState(false)
  // Set by BillPhotos through onBusy and passed on as isWaiting, so the form knows that photos are
  // still being prepared.
  const [isCompressing, setCompressing] = useState(false)
  // A ref, because close may run before another render and must see the value that save has just
  // set.
  const isSaved = useRef(false)
  // A kept draft is taken whole. Today's business date is filled in for a fresh form, so a draft
  // begun yesterday comes back with yesterday's date.
  const form = useForm<BillValues>({
    initial: draft?.current ?? {
      supplier: supplier ? keyOf(supplier) : '',
      bill_date: formatBusinessDateYmd(),
      bill_amount: null,
      description: '',
      bill_images: [],
    },
    check: values => checkBill(values, MISSING),
    save: ({ supplier: key, description, ...fields }) =>
      failingAs('Failed to create bill', async () => {
        // Suppliers are read again at this point, as the list on screen may have changed since he
        // was picked. The form's key is replaced by the link and does not reach the stored bill.
        const link = linkTo('supplier_id', requireSupplier(await listBillSuppliers(), key))
        // Notes made of blanks alone are stored as null.
        const bill = await createLocalSupplierBill({
          ...fields,
          ...link,
          description: description.trim() || null,
        })
        // Set before onSaved, so that a close started from there already drops the draft.
        isSaved.current = true
        onSaved?.(bill)
      }),
  })

  // Every ordinary way out passes here. Leaving with an amount of 500 entered but unsaved puts it
  // into the draft for the next opening, while after a save the draft becomes null and the next
  // form starts blank.
  function close() {
    if (draft) draft.current = isSaved.current ? null : form.values
    onClose()
  }

  // Takes the place of the form instead of lying over it. The values survive because they belong
  // to this component, which stays mounted. This return has to come after all hooks, since React
  // needs them in the same order on every render.
  if (isAdding)
    return (
      <AddSupplierDialog
        onCreated={created => form.set({ supplier: keyOf(created) })}
        onClose={() => setAdding(false)}
      />
    )
  return (
    <FormDialog
      title="Add Supplier Bill"
      closeName="Close add supplier bill"
      saveLabel="Add Supplier Bill"
      busyLabel="Saving..."
      form={form}
      isWaiting={isCompressing}
      onClose={close}
    >
      <div title={supplier ? 'Supplier is set from this page' : undefined}>
        <Select
          label="Supplier *"
          placeholder="Select Supplier"
          options={supplierOptions(suppliers.data ?? [])}
          disabled={Boolean(supplier)}
          help={suppliers.data?.length === 0 && 'There is no supplier yet.'}
          {...form.field('supplier')}
          value={(suppliers.data && form.values.supplier) || null}
        />
        {suppliers.data?.length === 0 && (
          <Button variant="quiet" className="mt-2" onClick={() => setAdding(true)}>
            + Add supplier
          </Button>
        )}
      </div>
      <FieldGrid>
        <TextField
          label="Bill Number"
          title="Bill number is auto-generated"
          inputClass="bg-raised"
          readOnly
          tabIndex={-1}
          value={number.data ?? ''}
          onChange={() => {}}
        />
        <DateField label="Bill Date *" {...form.field('bill_date')} />
      </FieldGrid>
      <NumberField
        label="Bill Amount *"
        placeholder="0.00"
        autoFocus={Boolean(supplier)}
        {...form.field('bill_amount')}
      />
      <TextArea label="Description" placeholder="Optional notes..." {...form.field('description')} />
      <BillPhotos form={form} label="Photos (Optional)" addName="Upload Photos" onBusy={setCompressing} />
    </FormDialog>
  )
}
