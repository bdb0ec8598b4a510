import { useEffect, useState } from 'react'
import { formatRupeesCompact } from '../../../../common/money'
import { plainText } from '../../../../common/text/cleanText'
import { matchesEntityRef } from '../../../data/records/shopRows'
import {
  formatSupplierBillNumberForDisplay,
  type SupplierBill,
  supplierBillRowStableKey,
} from '../../../data/suppliers/billNumbers'
import { listLocalSupplierBills } from '../../../data/suppliers/bills'
import { listLocalSuppliers, type Supplier } from '../../../data/suppliers/suppliers'
import { showToast } from '../../../foundation/events'
import { useLive } from '../../../storage/live/useLive'
import { Select } from '../../../ui/controls/Select'
import { SupplierBillDetails } from '../../bills/SupplierBillDetails'
import { Pair } from '../fields/Pair'
import { LabelActions, LabelButton, SuggestField } from '../fields/SuggestField'
import { useProductForm, useProductFormStore } from '../state/store'
import { contains } from '../suggestions/textSuggestions'
import { AddSupplierBillDialog } from './AddSupplierBillDialog'
import { AddSupplierDialog } from './AddSupplierDialog'
import { chooseBill, chooseSupplier, findBill, followBill, NO_BILL } from './choice'

/** Who delivered, and on which of his bills. */
export function SupplierRow() {
  const form = useProductFormStore()
  const { supplierId, supplierBillNumericId } = useProductForm('supplierId', 'supplierBillNumericId')
  const { data: suppliers = [] } = useLive(['suppliers'], listLocalSuppliers)
  const supplier = suppliers.find(one => matchesEntityRef(one, supplierId))
  const { data: bills } = useLive(
    ['supplier_bills'],
    () => listLocalSupplierBills(supplierId, supplier?.local_id),
    [supplierId, supplier?.local_id],
  )
  const bill = findBill(bills ?? [], supplierBillNumericId)
  const isMissing = Boolean(bills && supplierBillNumericId && !bill)
  useEffect(() => {
    if (isMissing)
      followBill(form).catch(error => console.warn('The supplier of the bill was not read:', error))
  }, [form, isMissing])
  return (
    <Pair>
      <SupplierField suppliers={suppliers} />
      <BillField bills={bills ?? []} bill={bill} />
    </Pair>
  )
}

function SupplierField({ suppliers }: { suppliers: Partial<Supplier>[] }) {
  const form = useProductFormStore()
  const { supplierQuery, kept, supplierId } = useProductForm('supplierQuery', 'kept', 'supplierId')
  const [isAdding, setAdding] = useState(false)
  const sameName = suppliers.filter(
    ({ supplier_name }) => supplierQuery.trim() && plainText(supplier_name) === plainText(supplierQuery),
  )
  const named = sameName.find(one => matchesEntityRef(one, supplierId)) ?? sameName[0]
  const suggest = () => ({
    options: suppliers
      .filter(
        ({ supplier_name, phone }) =>
          contains(supplier_name, supplierQuery) || contains(phone, supplierQuery),
      )
      .map(one => ({
        label: `${one.supplier_name}${one.phone ? ` (${one.phone})` : ''}`,
        pick: () => chooseSupplier(form, one),
      })),
  })
  return (
    <>
      <SuggestField
        entry="supplier"
        label="Supplier"
        placeholder="Search supplier…"
        value={supplierQuery}
        kept={kept.supplierQuery}
        onChange={supplierQuery => form.setState({ supplierQuery })}
        onClear={
          Boolean(supplierQuery || supplierId) &&
          (() => form.setState({ supplierQuery: '', supplierId: '', ...NO_BILL }))
        }
        onBlur={() => named && chooseSupplier(form, named)}
        suggest={suggest}
        actions={
          <LabelButton aria-label="Add supplier" onClick={() => setAdding(true)}>
            + Add
          </LabelButton>
        }
      />
      {isAdding && (
        <AddSupplierDialog
          initialName={named ? '' : supplierQuery}
          onClose={() => setAdding(false)}
          onCreated={created => {
            void chooseSupplier(form, created)
            showToast(`Supplier "${created.supplier_name}" added`, { type: 'success', duration: 2000 })
          }}
        />
      )}
    </>
  )
}

type Bill = Partial<SupplierBill>

function labelOf(bill: Bill): string {
  const number = bill.bill_number || bill.bill_id
  const name = number ? formatSupplierBillNumberForDisplay(number) : bill.id ? `#${bill.id}` : 'Bill'
  return `${name} · ${formatRupeesCompact(bill.bill_amount)} · ${bill.bill_date ?? ''}`
}

function BillField({ bills, bill }: { bills: Bill[]; bill?: Bill }) {
  const form = useProductFormStore()
  const { supplierId } = useProductForm('supplierId')
  const [isAdding, setAdding] = useState(false)
  const [isOpen, setOpen] = useState(false)
  if (isOpen && !bill) setOpen(false)
  const whenNone = bills.length > 0 ? 'Select bill' : 'No bills found'
  return (
    <div className="relative min-w-0">
      <LabelActions>
        <LabelButton disabled={!bill} onClick={() => setOpen(true)}>
          Details
        </LabelButton>
        <LabelButton aria-label="Add supplier bill" disabled={!supplierId} onClick={() => setAdding(true)}>
          + Add
        </LabelButton>
      </LabelActions>
      <Select
        label="Supplier Bill"
        placeholder={supplierId ? whenNone : 'Select supplier first'}
        disabled={bills.length === 0}
        options={bills.map((one, place) => ({
          value: supplierBillRowStableKey(one),
          label: `${labelOf(one)}${place === 0 ? ' · Newest' : ''}`,
        }))}
        value={bill ? supplierBillRowStableKey(bill) : null}
        onChange={key => chooseBill(form, findBill(bills, key))}
      />
      {isOpen && bill && <SupplierBillDetails bill={bill} onClose={() => setOpen(false)} />}
      {isAdding && (
        <AddSupplierBillDialog
          supplierId={supplierId}
          onClose={() => setAdding(false)}
          onCreated={created => chooseBill(form, created)}
        />
      )}
    </div>
  )
}
