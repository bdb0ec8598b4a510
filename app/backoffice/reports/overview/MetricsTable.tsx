/*
 * Shows the report as one table of metrics in three sections. sectionsOf builds all rows as plain
 * data and leaves a falsy value for each one that may not be shown; MetricsTable removes those,
 * then the sections left empty, and draws the rest. A press on a row opens its detail view, or
 * reloads the report if it has none.
 */
import { formatQuantity } from '../../../../common/money'
import { countOf, money, TrendBadge } from '../formats'
import type { ViewId } from '../steps'
import { andMore, type MetricsProps, NoMetrics, ProfitShares, shownMetrics } from './metrics'

interface Metric {
  name: string
  value: string
  /**
   * Falsy entries are allowed and dropped when the notes are joined, so a note can be written as a
   * condition followed by its text.
   */
  notes?: unknown[]
  /**
   * Undefined means no badge at all, while a trend of 0 is still shown.
   */
  trend?: number
  /** Without one a press reads the report anew. */
  view?: ViewId
}

function sectionsOf(props: MetricsProps): Record<string, (Metric | false | '' | undefined)[]> {
  const { report, items } = props
  const shows = shownMetrics(props)
  // In percent, and 0 without sales, where the division would give NaN or Infinity. A gross profit
  // of 2,500 on sales of 10,000 gives 25, shown as '25.00%'.
  const margin = report.totalSales > 0 ? (report.grossProfit / report.totalSales) * 100 : 0
  // Sorted on a copy, because sort works in place and would reorder the cashiers of the report
  // itself. The numeric option puts key '9' before '10'. This is the lowest key and not the
  // highest seller; with no cashiers it is undefined and the row is left out.
  const [firstCashier] = [...report.soldBy].sort((a, b) =>
    a.key.localeCompare(b.key, 'en', { numeric: true }),
  )
  // The sections appear in the order of these keys. Unlike the profit card, the profit row prefers
  // net profit, and it then opens the expenses and carries the gross figure as a note. Tax and top
  // customer have no view, so a press on them reloads.
  return {
    'Sales performance': [
      shows.sales && {
        name: 'Total Sales',
        value: money(report.totalSales),
        notes: [
          shows.receipts && countOf(report.totalReceipts, 'bill'),
          shows.average && `Avg ${money(report.avgSalesValue)}`,
          shows.discount && `Discount ${money(report.discountTotal)}`,
          `${money(report.highestSale)} highest`,
        ],
        trend: report.salesTrendPct,
        view: 'sales',
      },
    ],
    Profitability: [
      (shows.net || shows.gross) && {
        name: shows.net ? 'Net Profit' : 'Gross Profit',
        value: money(shows.net ? report.netProfit : report.grossProfit),
        notes: [
          shows.gross && `Gross ${money(report.grossProfit)} (${margin.toFixed(2)}%)`,
          shows.expenses && `Expenses ${money(report.totalExpenses)}`,
        ],
        trend: shows.net ? report.netProfitTrendPct : report.grossProfitTrendPct,
        view: shows.net ? 'expenses' : 'grossProfit',
      },
    ],
    Operations: [
      shows.item && {
        name: 'Top Stocks',
        value: `${shows.item.label} · ${formatQuantity(shows.item.count)}`,
        notes: [andMore(items?.items)],
        view: 'topProducts',
      },
      shows.category && {
        name: 'Top Category',
        value: `${shows.category.label} · ${money(shows.category.cents)}`,
        notes: [andMore(items?.categories)],
        view: 'topCategories',
      },
      shows.exchanges && {
        name: 'Exchange Total',
        value: money(report.exchangeTotal),
        notes: [countOf(report.exchangeCount, 'exchange')],
        view: 'exchanges',
      },
      shows.refunds && {
        name: 'Refunds',
        value: money(report.refundAmount),
        notes: [countOf(report.refundCount, 'refund')],
        view: 'refunds',
      },
      shows.tax && { name: 'Tax', value: money(report.totalTax) },
      shows.customer && { name: 'Top Customer', value: shows.customer },
      shows.methods && {
        name: 'Payment Modes',
        value: `${shows.methods.label} · ${countOf(shows.methods.count, 'bill')} · ${money(shows.methods.cents)}`,
        notes: report.paymentModes.slice(1).map(({ label, count }) => `${label} ${count}`),
        view: 'paymentModes',
      },
      shows.cashiers &&
        firstCashier && {
          name: 'Sold By',
          value: firstCashier.label,
          notes: [`${report.soldBy.length} cashier(s)`],
          view: 'soldBy',
        },
    ],
  }
}

/**
 * Drawn twice for each row that has notes or a trend, under the name on narrow screens and in a
 * column of its own on wide ones; the classes around it hide one of the two.
 */
const Notes = ({ notes = [], trend }: Pick<Metric, 'notes' | 'trend'>) => (
  <span className="block text-sm font-normal text-muted">
    {notes.filter(Boolean).join(' · ')} {trend !== undefined && <TrendBadge percent={trend} />}
  </span>
)

export function MetricsTable(props: MetricsProps) {
  // Rows are filtered before sections, as a section counts as empty only once its falsy rows are
  // gone.
  const sections = Object.entries(sectionsOf(props))
    .map(([title, metrics]) => ({ title, metrics: metrics.filter(metric => !!metric) }))
    .filter(({ metrics }) => metrics.length > 0)
  if (sections.length === 0) return <NoMetrics />
  return (
    <div className="overflow-hidden rounded-card bg-surface">
      <table className="ui-table">
        <caption className="px-4 pt-4 text-left">
          <span className="mr-2 font-semibold">Period metrics</span>{' '}
          <span className="text-sm text-muted">Tap a row for details</span>
        </caption>
        <thead>
          <tr>
            <th scope="col">Metric</th>
            <th scope="col" className="ui-table__number">
              Value
            </th>
            <th scope="col" className="max-sm:hidden">
              Notes
            </th>
          </tr>
        </thead>
        {sections.map(({ title, metrics }) => (
          <tbody key={title}>
            <tr>
              <th scope="rowgroup" colSpan={3} className="static">
                {title}
              </th>
            </tr>
            {metrics.map(({ name, value, notes = [], trend, view }) => (
              <tr key={name}>
                <td>
                  <button
                    type="button"
                    className="ui-table__open"
                    onClick={view ? () => props.open({ view }) : props.reload}
                  >
                    {name}
                  </button>
                  <span className="sm:hidden">
                    <Notes {...{ notes, trend }} />
                  </span>
                  {title === 'Profitability' && <ProfitShares {...props} />}
                </td>
                <td className="ui-table__number whitespace-normal font-semibold">{value}</td>
                <td className="max-sm:hidden">
                  {notes.some(Boolean) || trend !== undefined ? <Notes {...{ notes, trend }} /> : '—'}
                </td>
              </tr>
            ))}
          </tbody>
        ))}
      </table>
    </div>
  )
}
