/*
 * Works out in cents what the last bill came to and what change was given, and shows both in
 * rupees, or nothing while there is no last bill.
 */
import { useStore } from 'zustand'
import { formatRupeesCompact, readCents, toRupees } from '../../../common/money'
import type { StoredSale } from '../../../common/sale/records'
import type { Till } from './tillStore'

/** What the last bill came to and what the customer got back, for whoever still has the money in his hand. */
function billChangeInfo(bill: StoredSale) {
  const paid = readCents(bill.paid_amount)
  const total = readCents(bill.total) || readCents(bill.total_amount) || paid
  const isRefund = total < 0 || Boolean(bill.is_refund || bill.refund_id)
  // A stored change wins. Without one, a sale of 265.50 paid with 300.00 gives 34.50, and one paid
  // short gives 0.
  const change =
    bill.change_amount != null || isRefund ? readCents(bill.change_amount) : Math.max(0, paid - total)
  // A refund shows a change of zero too if something was paid; a sale hides it.
  const isShown = change > 0 || (isRefund && change === 0 && paid > 0)
  return { total: toRupees(total), change: isShown ? toRupees(change) : null }
}

export function LastBillLine({ till }: { till: Till }) {
  const bill = useStore(till, state => state.feeds.lastBill)
  if (!bill) return null
  const { total, change } = billChangeInfo(bill)
  return (
    <p className="till-last">
      <span>LAST BILL:</span> <b>{formatRupeesCompact(total)}</b>
      {change !== null && (
        <>
          <span> | Change:</span> <b>{formatRupeesCompact(change)}</b>
        </>
      )}
    </p>
  )
}
