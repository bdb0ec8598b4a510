/*
 * Decides which of a period's figures may appear and supplies the small pieces shown around them.
 * The report, its items and the permission check travel together as one set of props: one function
 * turns them into a flag for each figure, and the profit shares go through the same check before
 * the net profit is split. Nothing here fetches or stores data, so items that have not arrived yet
 * just leave their own figures out.
 */
import type { ReportFigures } from '../../../../common/reports/figures'
import type { ReportItems } from '../../../../common/reports/items'
import { computeProfitShares, type ReportPreferences } from '../../../../common/reports/preferences'
import { chart } from '../../../ui/controls/icons'
import { Notice } from '../../../ui/lists/ListNotice'
import { money } from '../formats'
import type { May, Open } from '../steps'

export interface MetricsProps {
  report: ReportFigures
  items: ReportItems | undefined
  preferences: ReportPreferences
  may: May
  open: Open
  reload: () => void
}

/** A figure is shown to those who have its right, when there is something to say. Cards and table both go by this. */
export function shownMetrics({ report, items, may }: MetricsProps) {
  // Not every value is a boolean: customer, methods, cashiers, item and category can be the found
  // entry itself or undefined, so test for truth and don't compare with true. Net profit and tax
  // are held against zero with !== so that negative amounts show too, while expenses need nothing
  // but the right.
  return {
    sales: may('view_sales') && report.hasBills,
    receipts: may('view_receipts') && report.totalReceipts > 0,
    average: may('view_avg_sales') && report.avgSalesValue !== 0,
    discount: may('view_discount') && report.discountTotal > 0,
    gross:
      may('view_gross_profit') && Boolean(report.grossProfit || report.totalSales || report.totalExpenses),
    net: may('view_profit') && report.netProfit !== 0,
    expenses: may('view_profit'),
    exchanges: may('view_exchange') && report.exchangeCount > 0,
    refunds: may('view_sales') && report.refundCount > 0,
    tax: may('view_tax') && report.totalTax !== 0,
    customer: may('view_customers') && report.topCustomer,
    methods: may('view_payment_modes') && report.paymentModes[0],
    cashiers: may('view_sold_by') && report.soldBy[0],
    item: may('view_stocks') && items?.top,
    category: may('view_categories') && items?.categories[0],
  }
}

/**
 * The first entry counts as shown already: four entries give "3 more", while one, none or a
 * missing list gives false, which React renders as nothing.
 */
export const andMore = (all: readonly unknown[] = []) =>
  all.length > 1 && `${(all.length - 1).toLocaleString()} more`

export function ProfitShares({ report, preferences, may }: MetricsProps) {
  // Without the right nothing is computed, and the empty list then takes the same way out as
  // preferences that yield no shares.
  const shares = may('view_profit') ? computeProfitShares(report.netProfit, preferences) : []
  if (shares.length === 0) return null
  return (
    <span className="relative mt-2 grid gap-1 text-sm font-normal">
      {shares.map(({ label, cents, percent }, place) => (
        <span key={place.toString()} className="flex flex-wrap justify-between gap-x-3">
          <span className="text-muted">{label}</span>
          <span className="tabular-nums">{`${money(cents)} (${percent.toFixed(2)}%)`}</span>
        </span>
      ))}
    </span>
  )
}

export const NoMetrics = () => (
  <Notice
    icon={chart}
    title="Nothing to show for these dates"
    text="Sales and expenses appear here as soon as they are made."
  />
)
