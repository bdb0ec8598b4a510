/*
 * Lays out who a bill belongs to, what it adds up to and what the customer owes after it. The sums
 * come from one computation in billTotals, and the rows are picked from its result: a row that
 * would say nothing is passed to Facts as false. The account section takes the credit from that
 * same result, so the two cannot differ.
 */
import { formatRupeesCompact } from '../../../../common/money'
import { firstText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { Facts } from '../../../ui/lists/Facts'
import { computeBillDisplayTotals, formatBillPaymentText, type ShownBill } from './billTotals'

/**
 * The sign is that of a deduction: 50 reads as −50, and −50 as +50, which happens when a bill's
 * total lies above its lines plus tax. Zero would get a plus, so callers leave it out.
 */
const less = (rupees: number) => `${rupees > 0 ? '−' : '+'}${formatRupeesCompact(Math.abs(rupees))}`
const toned = (className: string, rupees: number) => (
  <span className={className}>{formatRupeesCompact(rupees)}</span>
)

export function BillFacts({ bill }: { bill: ShownBill }) {
  // Customer, phone and notes lose their row when empty; cashier, register and payment keep theirs
  // and fall back to a dash.
  const [customer, phone, notes] = [bill.customer_name, bill.customer_phone, bill.notes].map(text =>
    firstText(text),
  )
  // A register number is shown with "#" before it; without one the stored register id appears as
  // it is.
  const register = firstText(bill.register_number)
  return (
    <Facts
      facts={[
        !!customer && ['Customer', customer],
        !!phone && ['Phone', phone],
        ['Cashier', firstText(bill.cashier_name, bill.created_by_name, '—')],
        ['Register', register ? `#${register}` : firstText(bill.cash_register_id, '—')],
        ['Payment', formatBillPaymentText(bill)],
        !!notes && [
          'Notes',
          <span key="notes" className="whitespace-pre-line text-sm">
            {notes}
          </span>,
        ],
      ]}
    />
  )
}

interface BillSummaryProps {
  bill: ShownBill
  totalLabel?: string
  /** Without the customer's account: for two bills side by side. */
  isShort?: boolean
}

export function BillSummary({ bill, totalLabel = 'Total', isShort }: BillSummaryProps) {
  const totals = computeBillDisplayTotals(bill)
  // Change normally needs an amount above zero, but a refund that paid something out shows it at
  // zero as well. A bill discount is tested with !== 0, not > 0, so that a surcharge is not
  // hidden.
  const { isRefund, itemDiscounts, exchangeReturns, billDiscount, tax, toCome, onAccount, change } = totals
  return (
    <>
      <Facts
        facts={[
          ['Subtotal', formatRupeesCompact(totals.subtotal)],
          itemDiscounts > 0 && ['Items discount', less(itemDiscounts)],
          exchangeReturns > 0 && ['Exchange return', less(exchangeReturns)],
          billDiscount !== 0 && [isRefund ? 'Bill discount share' : 'Bill discount', less(billDiscount)],
          tax > 0 && ['Tax', formatRupeesCompact(tax)],
          [totalLabel, toned('text-lg font-semibold', totals.total)],
          ['Payment', formatBillPaymentText(bill)],
          ['Paid', formatRupeesCompact(totals.paid)],
          toCome > 0 && ['Still to be paid', toned('text-warn', toCome)],
          onAccount > 0 && ['On account', toned('text-warn', onAccount)],
          (change > 0 || (isRefund && totals.paid > 0)) && ['Change', toned('text-good', change)],
        ]}
      />
      {!isShort && <Account before={readNumber(bill.customer_due_before)} credit={onAccount} />}
    </>
  )
}

function Account({ before, credit }: { before: number | null; credit: number }) {
  // No section when the bill adds no credit and nothing was due before, an unknown due counting as
  // nothing. With no credit but 300 due from earlier, only "Total due after" is shown, with 300;
  // the other two rows need credit on this bill.
  if (credit <= 0 && (before ?? 0) <= 0) return null
  return (
    <section className="border-t border-line pt-3">
      <h3 className="pb-2 text-sm font-semibold">Account</h3>
      <Facts
        facts={[
          credit > 0 && ['Due before this bill', before === null ? '—' : formatRupeesCompact(before)],
          credit > 0 && ['Credit on this bill', toned('text-warn', credit)],
          ['Total due after', formatRupeesCompact((before ?? 0) + credit)],
        ]}
      />
    </section>
  )
}
