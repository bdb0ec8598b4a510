import { formatRupees, readCents, toRupees } from '../../../common/money'
import type { RegisterFigures } from '../../../common/register/registerSummary'
import { classes } from '../../ui/classes'

interface CloseSummaryProps {
  summary: RegisterFigures
  /** Null until something is counted. */
  counted: number | null
}

const METHOD_NAMES: Record<string, string> = {
  card: 'Card Sales',
  mobile: 'Mobile Sales',
  bank_transfer: 'Bank Transfer',
  other: 'Other Sales',
}

/** What the session brought in and, once the drawer is counted, whether the count agrees. */
export function CloseSummary({ summary, counted }: CloseSummaryProps) {
  const { cash, credit_sale, ...others } = summary.paymentMethodsBreakdown
  const rows: [name: string, amount: number][] = [
    ['Opening Balance', summary.openingBalance],
    ['Cash Sales', summary.cashFromSales],
    ...Object.entries(others).map(([code, amount]): [string, number] => [
      METHOD_NAMES[code] ?? `${code} Sales`,
      amount,
    ]),
    ['Credit Sales', summary.totalCreditSales],
    ['Total Discount', -summary.totalDiscount],
    ['Customer payments (cash)', summary.customerCashPaymentsTotal],
    ['Cash in', summary.cashIn],
    ['Cash outs', -summary.cashOut],
    ['Refund Amount', -summary.refundAmount],
    ['Total Expenses', -summary.totalExpenses],
  ]
  return (
    <section className="flex min-w-0 flex-col gap-3">
      <h3 className="font-medium text-muted text-sm">This session</h3>
      <dl className="grid grid-cols-[minmax(0,1fr)_auto] gap-x-4 gap-y-2 tabular-nums">
        <dt className="font-medium">Total Sales</dt>
        <dd className="text-right font-semibold">{formatRupees(summary.totalSalesAmount)}</dd>
        <dt className="text-muted">Transactions</dt>
        <dd className="text-right">{summary.totalSalesCount}</dd>
        {rows
          .filter(([, amount]) => amount !== 0)
          .map(([name, amount]) => (
            <div key={name} className="contents">
              <dt className="truncate text-muted">{name}</dt>
              <dd className="text-right">{formatRupees(amount)}</dd>
            </div>
          ))}
      </dl>
      {counted !== null && <Difference counted={counted} expected={summary.expectedBalance} />}
    </section>
  )
}

export function Difference({ counted, expected }: { counted: number; expected: number }) {
  const difference = toRupees(readCents(counted) - readCents(expected))
  return (
    <p
      className={classes(
        'flex items-baseline justify-between gap-3 rounded-control px-3 py-2 font-medium',
        difference < 0 ? 'bg-bad-soft text-bad' : 'bg-good-soft text-good',
      )}
    >
      <span>{difference < 0 ? 'Short' : 'Excess'}</span>
      <span className="text-xl tabular-nums">{formatRupees(Math.abs(difference))}</span>
    </p>
  )
}
