import { type Identified, keyOf } from '../../data/records/links'
import { BILL_LEDGER_KINDS, loadSupplierBillLedger } from '../../data/suppliers/billLedger'
import { useLive } from '../../storage/live/useLive'

/**
 * A bill as it stands now, with its lines and figures; `data` is null without a bill.
 *
 *     const summary = useBillLedger(chosenBill).data?.summary
 */
export function useBillLedger(bill: Identified | null | undefined) {
  return useLive(
    bill ? BILL_LEDGER_KINDS : [],
    async () => (bill ? loadSupplierBillLedger(bill) : null),
    bill && keyOf(bill),
  )
}
