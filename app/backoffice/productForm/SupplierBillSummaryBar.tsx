/*
 * Shows a one-line summary of a supplier's bill, with the number of items added and the balance
 * left, and opens the full details on request. SupplierBillSummaryBar reads the ledger and holds
 * the open state, while Bar only draws what it is given.
 */
import { useState } from 'react'
import { formatRupeesCompact } from '../../../common/money'
import type { Identified } from '../../data/records/links'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { SupplierBillDetails } from '../bills/SupplierBillDetails'
import { useBillLedger } from '../bills/useBillLedger'

/** How far a supplier's bill has been entered; it follows everything that is booked on it. Empty until it is read. */
export function SupplierBillSummaryBar({ bill }: { bill: Identified }) {
  const summary = useBillLedger(bill).data?.summary
  const [isOpen, setOpen] = useState(false)
  // The details depend on isOpen alone, so an open dialog stays up even if the summary is missing
  // for a moment.
  return (
    <>
      {summary && (
        <Bar addedItems={summary.productCount} balance={summary.difference} onOpen={() => setOpen(true)} />
      )}
      {isOpen && <SupplierBillDetails bill={bill} onClose={() => setOpen(false)} />}
    </>
  )
}

interface BarProps {
  addedItems: number
  /** What the bill says less what was booked on it. */
  balance: number
  onOpen: () => void
}

function Bar({ addedItems, balance, onOpen }: BarProps) {
  // A bill of 10,000 with 12,000 booked leaves -2,000 and is marked bad; exactly 0 is marked good.
  // A positive balance gives false and so no colour, as entry is still under way.
  const tone = balance < 0 ? 'text-bad' : balance === 0 && 'text-good'
  return (
    <section
      aria-label="Supplier bill summary"
      className="flex items-center gap-3 rounded-control bg-raised py-1 pr-1 pl-3"
    >
      <dl className="flex min-w-0 flex-1 flex-wrap gap-x-8 tabular-nums">
        <div className="flex items-baseline gap-2">
          <dt className="text-sm text-muted">Added Items</dt>
          <dd className="font-semibold">{addedItems}</dd>
        </div>
        <div className="flex flex-wrap items-baseline gap-x-2">
          <dt className="text-sm text-muted">Balance Amount</dt>
          <dd className={classes('font-semibold', tone)}>{formatRupeesCompact(balance)}</dd>
        </div>
      </dl>
      <Button variant="ghost" size="sm" onClick={onOpen}>
        More Details
      </Button>
    </section>
  )
}
