/*
 * Lets the user switch on single fields and write their values to all selected products in one go.
 * The options come live from local records, while the form holds every value plus `on`, the names
 * of the fields that are switched on. `on` decides which inputs are enabled, which checks apply
 * and which values reach `applyProductBulkEdit`. After a successful write, items whose bill could
 * not be set are reported and the selection is ended.
 */
import type { ReactNode } from 'react'
import { formatQuantity } from '../../../../../common/money'
import { Refusal } from '../../../../../common/refusal'
import { listLocalCategories } from '../../../../data/products/categories'
import { isLinked, keyOf } from '../../../../data/records/links'
import { listRecords } from '../../../../data/records/listRecords'
import { applyProductBulkEdit, type BulkEdit, type BulkEditResult } from '../../../../data/stock/bulkEdit'
import {
  compareSupplierBillsNewestFirst,
  formatSupplierBillNumberForDisplay,
} from '../../../../data/suppliers/billNumbers'
import { listLocalSuppliers } from '../../../../data/suppliers/suppliers'
import { showToast } from '../../../../foundation/events'
import { useLive } from '../../../../storage/live/useLive'
import { Select } from '../../../../ui/controls/Select'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { FormDialog } from '../../../../ui/form/FormDialog'
import { Message } from '../../../../ui/form/Message'
import { TextField } from '../../../../ui/form/TextField'
import { useForm } from '../../../../ui/form/useForm'
import { endSelection, useScreen } from '../../screenState'

/**
 * The form's field names are the keys of `BulkEdit`, so a value can go into the edit under its own
 * name. A new key there also needs a label, an empty value and a row.
 */
type Name = keyof BulkEdit

const LABELS: Record<Name, string> = {
  category: 'Category',
  supplier: 'Supplier',
  bill: 'Bill',
  brand: 'Brand',
  productName: 'Item Name',
  variantName: 'Variant Name',
}
const EMPTY = { category: '', supplier: '', bill: '', brand: '', productName: '', variantName: '' }
/**
 * Kept as a constant because the dialog later compares the form's fault with this very text.
 */
const NOTHING_ON = 'Turn on at least one field to update.'

/**
 * The three lists are read together, so the form appears only when all of them are there, and one
 * failed read fails the whole load.
 */
async function readOptions() {
  const [categories, suppliers, bills] = await Promise.all([
    listLocalCategories(),
    listLocalSuppliers(),
    listRecords('supplier_bills'),
  ])
  return { categories, suppliers, bills }
}

/** Sets the fields that are switched on, on every selected product. */
export function BulkEditDialog({ onClose }: { onClose: () => void }) {
  const selected = useScreen(state => state.selected)
  const { data, error } = useLive(['categories', 'suppliers', 'supplier_bills'], readOptions)
  const form = useForm<typeof EMPTY & { on: Name[] }>({
    initial: { ...EMPTY, on: [] },
    // A field that is off is not checked, whatever it holds. Category, supplier, brand and variant
    // name may be empty even when on, which is how they are cleared.
    check: ({ on, bill, productName }) => ({
      bill: on.includes('bill') && !bill && 'Select a supplier bill or turn off Bill.',
      productName: on.includes('productName') && !productName.trim() && 'Product name is required',
    }),
    async save({ on, ...values }) {
      // This refusal belongs to no single field, so it is thrown here and not returned by `check`.
      if (on.length === 0) throw new Refusal(NOTHING_ON)
      // Only switched-on names enter the edit. With `on` as ['brand', 'category'], a brand 'Acme'
      // and no category, it is { brand: 'Acme', category: '' }; a supplier picked and then
      // switched off is left out.
      const edit = Object.fromEntries(on.map(name => [name, values[name]]))
      tellResult(await applyProductBulkEdit([...selected], edit))
      // Comes after the awaited write, so a failed update leaves the products selected for another
      // try.
      endSelection()
    },
    failure: 'Bulk update failed',
  })
  const { on } = form.values
  const supplier = data?.suppliers.find(one => keyOf(one) === form.values.supplier)
  // `filter` returns a new array, so the in-place `sort` does not reorder the live data.
  const bills = (data?.bills ?? [])
    .filter(bill => isLinked(bill, 'supplier_id', supplier))
    .sort(compareSupplierBillsNewestFirst)

  // `row` draws the visible label on its switch, so the input's own label is hidden.
  const field = (name: Name) => ({
    ...form.field(name),
    label: LABELS[name],
    hideLabel: true,
    disabled: !on.includes(name),
  })
  // Switching a field off removes its name from `on` but keeps its value in the form, so switching
  // it on again brings the value back.
  const row = (name: Name, control: ReactNode) => (
    <div className="grid grid-cols-[8.5rem_minmax(0,1fr)] items-start gap-3">
      <div className="grid h-field items-center">
        <ToggleRow
          label={LABELS[name]}
          checked={on.includes(name)}
          onChange={isOn => form.set({ on: isOn ? [...on, name] : on.filter(other => other !== name) })}
        />
      </div>
      <div className={on.includes(name) ? undefined : 'opacity-50'}>{control}</div>
    </div>
  )

  // Once a field is on, the fault about nothing being switched on no longer holds, so it is
  // blanked here. Other faults pass through unchanged.
  return (
    <FormDialog
      title="Bulk Edit"
      about={selected.size === 1 ? '1 item selected' : `${formatQuantity(selected.size)} items selected`}
      saveLabel="Apply to selected"
      form={form.fault === NOTHING_ON && on.length > 0 ? { ...form, fault: '' } : form}
      onClose={onClose}
    >
      <Message isFault>{error && `Failed to load options. ${error}`}</Message>
      {!data && !error && <p className="min-h-78 text-muted">Loading…</p>}
      {data && (
        <>
          {row(
            'category',
            <Select
              {...field('category')}
              options={[
                option('', 'No category'),
                ...data.categories.map(one => option(keyOf(one), one.category_name)),
              ]}
            />,
          )}
          {row(
            'supplier',
            <Select
              {...field('supplier')}
              options={[
                option('', 'No supplier'),
                ...data.suppliers.map(one => option(keyOf(one), one.supplier_name)),
              ]}
              onChange={supplier => form.set({ supplier, bill: '' })}
            />,
          )}
          {row(
            'bill',
            <Select
              {...field('bill')}
              disabled={!on.includes('bill') || bills.length === 0}
              help={
                on.includes('bill') && 'Updates the latest stock-in movement bill for each selected item.'
              }
              options={[
                option('', !supplier ? 'Select supplier first' : bills.length ? 'Select bill' : 'No bills'),
                ...bills.map(bill =>
                  option(
                    keyOf(bill),
                    formatSupplierBillNumberForDisplay(bill.bill_number || bill.bill_id || 'Bill'),
                  ),
                ),
              ]}
            />,
          )}
          {row('brand', <TextField {...field('brand')} placeholder="Brand name" />)}
          {row('productName', <TextField {...field('productName')} />)}
          {row(
            'variantName',
            <TextField {...field('variantName')} placeholder="Variant name (empty clears)" />,
          )}
        </>
      )}
    </FormDialog>
  )
}

/**
 * A null, missing or empty label becomes 'Unnamed', so no option is drawn blank.
 */
const option = (value: string, label?: string | null) => ({ value, label: label || 'Unnamed' })

/** The cards show what was changed. What could not be is said. */
function tellResult({ skippedBill }: BulkEditResult): void {
  if (skippedBill === 0) return
  // One skipped item reads '1 item has no stock-in…', three read '3 items have no stock-in…'.
  const items = skippedBill === 1 ? '1 item has' : `${skippedBill} items have`
  showToast(`${items} no stock-in to put on the bill.`, { type: 'warning' })
}
