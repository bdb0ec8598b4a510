/*
 * Lets the supplier and one of his bills be chosen, for goods that come in as well as for goods
 * that go back. Both lists and both choices come resolved from useAdjustment, and each change goes
 * back as a wanted supplier and bill.
 */
import { formatRupeesCompact } from '../../../../common/money'
import { entityRefId } from '../../../data/records/shopRows'
import { formatSupplierBillNumberForDisplay, type SupplierBill } from '../../../data/suppliers/billNumbers'
import { Select } from '../../../ui/controls/Select'
import type { Adjustment } from './useAdjustment'

function billLabel({ bill_number, bill_id, bill_amount }: Partial<SupplierBill>): string {
  // Falls back from the bill number to the bill id, and to "No Number" when both are empty.
  const number = bill_number || bill_id
  return `${number ? formatSupplierBillNumberForDisplay(number) : 'No Number'} - ${formatRupeesCompact(bill_amount)}`
}

/**
 * Choosing a supplier leaves the bill out, which asks for his usual one. Choosing the blank bill
 * sends '' and means none.
 */
export function SourceFields({ adjustment: { values, source, chooseSource } }: { adjustment: Adjustment }) {
  const isRemoval = values.action === 'remove'
  // Taken from the resolved supplier, not the wanted one: if the bill has moved to another
  // supplier, the new owner is shown.
  const supplier = entityRefId(source.supplier)
  return (
    <div className="grid grid-cols-1 gap-3 @sm:grid-cols-2">
      <Select
        label={isRemoval ? 'Supplier (stock-in)' : 'Supplier'}
        options={[
          { value: '', label: isRemoval ? '-- Stock-in supplier --' : '-- Select Supplier --' },
          ...source.suppliers.map(one => ({
            value: entityRefId(one),
            label: one.supplier_name || one.supplier_code || `Supplier #${entityRefId(one)}`,
          })),
        ]}
        value={supplier}
        onChange={supplier => chooseSource({ supplier })}
      />
      <Select
        label={isRemoval ? 'Bill (stock-in)' : 'Bill (Optional)'}
        options={[
          { value: '', label: supplier ? '-- Select Bill --' : '-- Select supplier first --' },
          ...source.bills.map(bill => ({ value: entityRefId(bill), label: billLabel(bill) })),
        ]}
        value={entityRefId(source.bill)}
        onChange={bill => chooseSource({ supplier, bill })}
      />
    </div>
  )
}
