/*
 * Draws the money side of a customer's account: what is due now, what is pending, and what remains
 * if that is completed. Further figures unfold on request and come from the same summary.
 * Throughout, a positive balance is owed by the customer and a negative one is his advance; the
 * label says which, and the amount is shown without its minus.
 */
import { useState } from 'react'
import { formatRupeesCompact as money } from '../../../../common/money'
import type { CustomerAccountSummary } from '../../../data/customers/balances'
import { firstSumText } from '../../../data/records/firstSum'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { down, up } from '../../../ui/controls/icons'
import { Figures } from '../../../ui/page/Figures'

export function AccountSummary({ summary }: { summary: CustomerAccountSummary }) {
  const [showsDetails, setShowsDetails] = useState(false)
  // With 1500 due and 2000 pending, `then` is -500 and reads "Advance if completed", 500. The
  // signs differ at exactly zero: nothing due now gives 0, nothing left after completion gives 1.
  const { currentBalance: due, pendingPayments, balanceIfCompleted: then } = summary
  return (
    <>
      <Figures
        label="Customer account summary"
        figures={[
          {
            label: due < 0 ? 'Advance' : 'Balance due',
            value: money(Math.abs(due)),
            isMain: due > 0,
            sign: Number(due < 0),
          },
          { label: 'Pending', value: money(pendingPayments) },
          {
            label: then < 0 ? 'Advance if completed' : 'If completed',
            value: money(Math.abs(then)),
            sign: Number(then <= 0),
          },
        ]}
      >
        <Button
          variant="ghost"
          className="max-sm:-my-1 max-sm:w-full"
          aria-expanded={showsDetails}
          onClick={() => setShowsDetails(!showsDetails)}
        >
          {showsDetails ? 'Show less' : 'Show more'}
          <span className="sr-only"> account details</span>
          <Icon of={showsDetails ? up : down} size={16} />
        </Button>
      </Figures>
      {showsDetails && (
        <Figures label="Account details" figures={detailsOf(summary)}>
          <p className="w-full text-sm text-muted">Balance due − pending payments = balance if completed.</p>
        </Figures>
      )}
    </>
  )
}

/**
 * Figures that do not apply become `false` in the list and are filtered out at its end. Without
 * credit sales their line is missing; without a credit limit both the limit and the available
 * credit are.
 */
function detailsOf(summary: CustomerAccountSummary) {
  const { creditSalesCount: count, creditLimit } = summary
  // Reads "1 bill on credit", but "3 bills on credit".
  const onCredit = `${count} ${count === 1 ? 'bill' : 'bills'} on credit`
  return [
    {
      label: 'Opening Balance',
      value: money(summary.openingBalance),
      note: firstSumText(summary.customer) || undefined,
    },
    { label: 'Total Bills', value: String(summary.billCount) },
    { label: 'Total Billed', value: money(summary.totalBilled) },
    { label: 'Total Paid', value: money(summary.totalPaid), note: 'Completed payments' },
    count > 0 && { label: 'Credit Sales', value: money(summary.creditSalesSum), note: onCredit },
    creditLimit > 0 && { label: 'Credit Limit', value: money(creditLimit) },
    creditLimit > 0 && { label: 'Available Credit', value: money(summary.availableCredit) },
  ].filter(figure => !!figure)
}

/** What the directory knew, until the account is read. */
export function ListedBalance({ rupees }: { rupees: number }) {
  // Zero also lands on "Advance" here, but that label goes unused: the figure below then says "No
  // amount due" instead of an amount. For -500 it is "Advance" with 500.
  const owed = rupees > 0 ? 'Amount due' : 'Advance'
  const figure = rupees
    ? { label: owed, value: money(Math.abs(rupees)) }
    : { label: 'Balance', value: 'No amount due' }
  return <Figures label="Balance" figures={[figure]} />
}
