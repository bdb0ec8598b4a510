/*
 * Lays out the facts of a supplier bill beside a box on how its amount compares with the stock
 * cost entered for it. The figures arrive ready in summary, and nothing is computed here beyond a
 * changed sign and one subtraction. Optional rows are given as false when they do not apply.
 */
import { formatRupeesCompact } from '../../../../common/money'
import type { SupplierBillLedger } from '../../../data/suppliers/billLedger'
import type { BillStatus } from '../../../data/suppliers/billSummary'
import { classes } from '../../../ui/classes'
import { State, type Tone } from '../../../ui/controls/State'
import { Facts } from '../../../ui/lists/Facts'
import { billDate, billNumber } from '../billTexts'

/**
 * The Record type demands an entry for each status, so a new one does not compile until its tone
 * is decided. EMPTY has none on purpose of display, and its text still shows.
 */
const TONES: Record<BillStatus, Tone | undefined> = {
  COMPLETED: 'good',
  'IN PROGRESS': 'info',
  PENDING: 'warn',
  EMPTY: undefined,
}

/** What the bill says, and how far it has been entered. */
export function BillFacts({ bill, supplier, summary }: SupplierBillLedger) {
  // With a totalCost of 100 and a removedCost of 30, both removal rows appear and the second reads
  // 70. With a removedCost of 120 the second is left out, as it would be negative.
  const { status, totalCost, difference, removedCost } = summary
  // The sign is turned for display while the colour follows the original: a difference of 250
  // shows as minus 250 in the bad colour. Subtracting from 0 keeps a zero plain, where a bare
  // minus would give negative zero.
  const surplus = (
    <span className={classes('font-semibold', difference > 0 && 'text-bad', difference < 0 && 'text-good')}>
      {formatRupeesCompact(0 - difference)}
    </span>
  )
  return (
    <div className="grid grid-cols-1 items-start gap-x-6 gap-y-3.5 sm:grid-cols-2">
      <div className="sm:pt-3">
        <Facts
          facts={[
            ['Bill Number:', billNumber(bill) || 'N/A'],
            ['Date:', billDate(bill)],
            ['Supplier:', supplier?.supplier_name || 'Unknown'],
            ['Amount:', formatRupeesCompact(bill.bill_amount)],
            !!bill.description && ['Description:', bill.description],
          ]}
        />
      </div>
      <section aria-label="Bill Status" className="grid gap-1.5 rounded-control bg-raised p-3">
        <div className="flex items-center justify-between gap-4">
          <h3 className="font-semibold">Bill Status</h3>
          <State tone={TONES[status]}>{status}</State>
        </div>
        <Facts
          facts={[
            ['Bill Amount:', formatRupeesCompact(bill.bill_amount)],
            ['Total Added Cost:', formatRupeesCompact(totalCost)],
            ['Difference:', surplus],
            removedCost > 0 && ['Removed Since:', formatRupeesCompact(removedCost)],
            // What was in stock before may have been removed on this bill too.
            removedCost > 0 &&
              removedCost <= totalCost && [
                'Cost After Removals:',
                formatRupeesCompact(totalCost - removedCost),
              ],
          ]}
        />
      </section>
    </div>
  )
}
