/*
 * Folds the figures of a supplier bill away behind a button. The ledger comes in with its sums
 * already made, and the code here only turns them into text and lays them out. Opened, it shows a
 * grid of main figures first and then three groups of facts, in which the total cost and the
 * product count appear again.
 */
import { useState } from 'react'
import { formatQuantity, formatRupeesCompact } from '../../../../common/money'
import type { SupplierBillLedger } from '../../../data/suppliers/billLedger'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { down, forward } from '../../../ui/controls/icons'
import { type Fact, Facts } from '../../../ui/lists/Facts'
import { billTitle } from '../billTexts'

/**
 * Expects a value that is already in percent, not a fraction: 62.5 gives "62.5%", but 0.625 would
 * give "0.6%".
 */
const percent = (value: number) => `${value.toFixed(1)}%`

/**
 * The props are the ledger itself, of which only the bill and the summary are read.
 */
export function DetailedSummary({ bill, summary }: SupplierBillLedger) {
  // Kept in the component, so the details are folded again whenever it is mounted anew.
  const [isOpen, setOpen] = useState(false)
  const { productCount } = summary
  const totalCost = formatRupeesCompact(summary.totalCost)
  // `as const` keeps each entry a pair of label and value, so that taking it apart below gives the
  // label its own type. The labels are also the React keys and must differ from each other.
  const figures = [
    ['TOTAL COST', totalCost],
    ['DIFFERENCE', formatRupeesCompact(summary.difference)],
    ['ITEMS', productCount],
    ['BILL ID', billTitle(bill)],
    ['BILL AMOUNT', formatRupeesCompact(bill.bill_amount)],
    ['COMPLETION', percent(summary.completion)],
  ] as const

  return (
    <div className="grid gap-3.5">
      <Button
        variant="ghost"
        size="sm"
        className="-ml-2 justify-self-start"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon of={isOpen ? down : forward} size={16} />
        {isOpen ? 'View Less' : 'View More'}
      </Button>
      {isOpen && (
        <section className="grid gap-3.5">
          <h3 className="font-semibold">Detailed Summary</h3>
          <dl className="grid grid-cols-2 gap-2 sm:grid-cols-3">
            {figures.map(([label, value]) => (
              <div key={label} className="rounded-control bg-raised px-3 py-2">
                <dt className="text-xs text-muted">{label}</dt>
                <dd className="font-semibold tabular-nums [overflow-wrap:anywhere]">{value}</dd>
              </div>
            ))}
          </dl>
          <div className="grid grid-cols-1 items-start gap-x-6 gap-y-3.5 sm:grid-cols-3">
            <Group
              title={`PROGRESS OVERVIEW · ${productCount} items`}
              facts={[
                ['TOTAL QTY', formatQuantity(summary.totalQuantity)],
                ['ITEMS ADDED', productCount],
              ]}
            />
            <Group
              title="FINANCIAL BREAKDOWN"
              facts={[
                ['TOTAL COST:', totalCost],
                ['SALE VALUE:', formatRupeesCompact(summary.saleValue)],
                ['PROFIT:', formatRupeesCompact(summary.profit)],
              ]}
            />
            <Group
              title="PERFORMANCE METRICS"
              facts={[
                ['PROFIT MARGIN', percent(summary.profitMargin)],
                ['BILL STATUS', summary.status],
              ]}
            />
          </div>
        </section>
      )}
    </div>
  )
}

/**
 * The labels are passed on as they are given, so a colon belongs in the label of the fact.
 */
function Group({ title, facts }: { title: string; facts: readonly Fact[] }) {
  return (
    <div className="grid gap-1.5 text-sm">
      <h4 className="text-xs font-semibold">{title}</h4>
      <Facts facts={facts} />
    </div>
  )
}
