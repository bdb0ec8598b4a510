/*
 * Lets the user change the supplier and bill booked on one stock movement. The outer component
 * reads all suppliers and bills first; the inner one then builds its form from them. Within the
 * form both choices are held as record keys, with an empty text for none, and only saving turns
 * them into the references that the movement stores. The bills on offer always follow the supplier
 * chosen at that moment.
 */
import { formatRupeesCompact } from '../../../../common/money'
import { isLinked, keyOf } from '../../../data/records/links'
import { listRecords } from '../../../data/records/listRecords'
import { entityRefId } from '../../../data/records/shopRows'
import { updateStockMovementSupplierAndBill } from '../../../data/stock/editMovement'
import {
  compareSupplierBillsNewestFirst,
  formatSupplierBillNumberForDisplay,
  type SupplierBill,
  supplierBillRowStableKey,
} from '../../../data/suppliers/billNumbers'
import { billOfMovement, buildSupplierBillIndexes } from '../../../data/suppliers/billOfMovement'
import type { Supplier } from '../../../data/suppliers/suppliers'
import { showToast } from '../../../foundation/events'
import { useLive } from '../../../storage/live/useLive'
import { Select } from '../../../ui/controls/Select'
import { FormDialog } from '../../../ui/form/FormDialog'
import { useForm } from '../../../ui/form/useForm'
import type { Correction } from './correction'

/**
 * Both lists are sorted once here, and the form relies on it: when the supplier changes, it takes
 * the first of that supplier's bills. A supplier without a name sorts as an empty text.
 */
async function readChoices() {
  const [suppliers, bills] = await Promise.all([listRecords('suppliers'), listRecords('supplier_bills')])
  return {
    suppliers: suppliers.sort((a, b) => (a.supplier_name ?? '').localeCompare(b.supplier_name ?? '')),
    bills: bills.sort(compareSupplierBillsNewestFirst),
  }
}

/** Opens with its choices, never before them: saved then, it would take supplier and bill away. */
export function EditSupplierBillDialog(props: Correction) {
  const { data } = useLive(['suppliers', 'supplier_bills'], readChoices)
  return data && <SupplierBillForm {...props} {...data} />
}

/**
 * Gives a line such as "Bill-01 · Rs. 900 · 2026-03-02". The number is preferred, then the bill's
 * id; with neither, the row's own key stands in, so that each bill can still be named.
 */
function describeBill(bill: SupplierBill): string {
  const number = bill.bill_number || bill.bill_id
  const name = number ? formatSupplierBillNumberForDisplay(number) : `Bill #${supplierBillRowStableKey(bill)}`
  return `${name} · ${formatRupeesCompact(bill.bill_amount)} · ${bill.bill_date ?? ''}`
}

/**
 * The empty text is also the value of the first option in both lists, so a missing record shows as
 * "No supplier" or as no bill.
 */
const keyOrNone = (record: Supplier | SupplierBill | undefined) => (record ? keyOf(record) : '')

function SupplierBillForm(props: Correction & Awaited<ReturnType<typeof readChoices>>) {
  const { movement, productId, suppliers, bills, onClose } = props
  const supplierOf = (key: string) => suppliers.find(one => keyOf(one) === key)
  // Filtering keeps the order of readChoices. It is used for the first values, for a change of
  // supplier and for saving, so all three go by the same links.
  const billsOf = (key: string) => {
    const supplier = supplierOf(key)
    return bills.filter(bill => isLinked(bill, 'supplier_id', supplier))
  }
  // Found by link and not by comparing keys, so it also works for a supplier that has only a local
  // id. The list below leaves out inactive suppliers except this one; otherwise the dialog could
  // not show what is booked now.
  const booked = suppliers.find(one => isLinked(movement, 'supplier_id', one))

  const form = useForm({
    initial: {
      supplier: keyOrNone(booked),
      bill: keyOrNone(billOfMovement(movement, buildSupplierBillIndexes(billsOf(keyOrNone(booked))))),
    },
    // The bill is looked up again among the chosen supplier's bills, so a bill of another supplier
    // cannot be saved with it. "No supplier" passes supplier_id as undefined.
    async save({ supplier, bill }) {
      const chosen = supplierOf(supplier)
      const given = {
        supplier_id: chosen && entityRefId(chosen),
        bill_id: supplierBillRowStableKey(billsOf(supplier).find(one => keyOf(one) === bill)),
      }
      await updateStockMovementSupplierAndBill(entityRefId(movement), given, productId)
      showToast('Supplier & bill updated', { type: 'success', duration: 2000 })
    },
    failure: 'Failed to update supplier/bill',
  })
  // Another supplier brings its first bill along, because the bill chosen before belongs to
  // someone else. Choosing the same supplier again changes nothing and so keeps the bill.
  const { supplier } = form.values
  // Worked out on each render. When empty, the bill list is disabled and its first option tells
  // why.
  const offered = billsOf(supplier)
  const noBill = offered.length > 0 ? '— No bill —' : 'No bills for this supplier'

  return (
    <FormDialog title="Edit supplier & bill" form={form} onClose={onClose}>
      <Select
        label="Supplier"
        options={[
          { value: '', label: 'No supplier' },
          ...suppliers
            .filter(one => one.is_active !== false || one === booked)
            .map(one => ({ value: keyOf(one), label: one.supplier_name || one.supplier_code || '' })),
        ]}
        value={supplier}
        onChange={next =>
          next !== supplier && form.set({ supplier: next, bill: keyOrNone(billsOf(next)[0]) })
        }
      />
      <Select
        label="Supplier bill"
        options={[
          { value: '', label: supplier ? noBill : 'Select supplier first' },
          ...offered.map(bill => ({ value: keyOf(bill), label: describeBill(bill) })),
        ]}
        disabled={offered.length === 0}
        {...form.field('bill')}
      />
      <p className="text-sm text-muted">
        Applies to this stock-in line. Product supplier is updated to match when you save.
      </p>
    </FormDialog>
  )
}
