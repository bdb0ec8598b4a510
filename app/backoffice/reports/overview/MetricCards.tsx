/*
 * Lays out the report as cards, each one drawn only if shownMetrics allows at least one of its
 * figures. Pressing a card or a cell calls open with the steps to the matching detail view, while
 * the tax and customer cards reload the report. Sales and profit have components of their own,
 * because their content changes with the combination of figures that may be shown.
 */
import { formatQuantity } from '../../../../common/money'
import { countOf, money, TrendBadge } from '../formats'
import type { ViewId } from '../steps'
import { Cell, Cells, MetricCard } from './MetricCard'
import { andMore, type MetricsProps, NoMetrics, ProfitShares, shownMetrics } from './metrics'

const HEADLINE = 'flex flex-wrap items-center justify-between gap-x-4'
const AMOUNT = 'text-3xl font-semibold tabular-nums'

export function MetricCards(props: MetricsProps) {
  const { report, items, open, reload } = props
  const shows = shownMetrics(props)
  // Builds a handler for a path of one step. The cells of the payment methods call open themselves
  // with two steps, so that the list of payment modes lies between the cards and the bills of one
  // method.
  const to = (view: ViewId) => () => open({ view })
  // The order here is the order on the page. A card that may not be shown leaves a falsy value,
  // which has to be filtered out before the length is tested, or the message for no metrics would
  // not appear. Where a card holds two figures, its own press opens the view of the first one
  // allowed, such as refunds when exchanges are hidden.
  const cards = [
    (shows.sales || shows.receipts) && <SalesCard key="sales" {...props} />,
    (shows.gross || shows.net) && <ProfitCard key="profit" {...props} />,
    (shows.exchanges || shows.refunds) && (
      <MetricCard
        key="returns"
        title="Goods that came back"
        onOpen={to(shows.exchanges ? 'exchanges' : 'refunds')}
      >
        <Cells>
          {shows.exchanges && (
            <Cell label="Exchange" note={countOf(report.exchangeCount, 'exchange')} onOpen={to('exchanges')}>
              {money(report.exchangeTotal)}
            </Cell>
          )}
          {shows.refunds && (
            <Cell label="Refund" note={countOf(report.refundCount, 'refund')} onOpen={to('refunds')}>
              {money(report.refundAmount)}
            </Cell>
          )}
        </Cells>
      </MetricCard>
    ),
    shows.tax && (
      <MetricCard key="tax" title="TAX" onOpen={reload} staysHere>
        <p className="py-2 font-semibold tabular-nums">{money(report.totalTax)}</p>
      </MetricCard>
    ),
    shows.customer && (
      <MetricCard key="customer" title="TOP CUSTOMER" onOpen={reload} staysHere>
        <p className="py-2 font-semibold [overflow-wrap:anywhere]">{shows.customer}</p>
      </MetricCard>
    ),
    shows.methods && (
      <MetricCard key="methods" title="Payment methods" onOpen={to('paymentModes')}>
        <Cells>
          {report.paymentModes.map(({ key, label, count, cents }) => (
            <Cell
              key={key}
              label={label}
              note={countOf(count, 'bill')}
              onOpen={() =>
                open({ view: 'paymentModes' }, { view: 'paymentMethodBills', of: key, name: label })
              }
            >
              {money(cents)}
            </Cell>
          ))}
        </Cells>
      </MetricCard>
    ),
    shows.cashiers && (
      <MetricCard key="cashiers" title="Cashiers" onOpen={to('soldBy')}>
        <Cells>
          {report.soldBy.map(({ key, label, count, cents }) => (
            <Cell
              key={key}
              label={label}
              note={countOf(count, 'bill')}
              onOpen={() => open({ view: 'cashierBills', of: key, name: label })}
            >
              {money(cents)}
            </Cell>
          ))}
        </Cells>
      </MetricCard>
    ),
    (shows.item || shows.category) && (
      <MetricCard key="top" title="Best sellers" onOpen={to(shows.item ? 'topProducts' : 'topCategories')}>
        <div className="-mx-2 -mb-2 grid grid-cols-2 items-start">
          {shows.item && (
            <Cell
              label="Top stock"
              note={[`${formatQuantity(shows.item.count)} sold`, andMore(items?.items)]
                .filter(Boolean)
                .join(' · ')}
              onOpen={to('topProducts')}
            >
              {shows.item.name}
            </Cell>
          )}
          {shows.category && (
            <Cell
              label="Top category"
              note={`${formatQuantity(shows.category.count)} sold · ${money(shows.category.cents)}`}
              onOpen={to('topCategories')}
            >
              {shows.category.label}
            </Cell>
          )}
        </div>
      </MetricCard>
    ),
  ].filter(Boolean)
  if (cards.length === 0) return <NoMetrics />
  return <div className="grid grid-cols-1 gap-space wide:grid-cols-2">{cards}</div>
}

/**
 * Also drawn when only the receipts are allowed. It then has no headline and no press, but keeps
 * the bill count beside the title and the trend.
 */
function SalesCard(props: MetricsProps) {
  const { report, open } = props
  const shows = shownMetrics(props)
  // The discount is a positioned button that comes after the title's stretched press area, so it
  // lies on top and opens its own view. Plain cells such as the average let the press through to
  // the card. The highest sale is left out when it is zero.
  return (
    <MetricCard
      title="Total sales"
      aside={shows.receipts && countOf(report.totalReceipts, 'bill')}
      onOpen={shows.sales ? () => open({ view: 'sales' }) : undefined}
    >
      {shows.sales && (
        <div className={HEADLINE}>
          <p className={`${AMOUNT} text-accent-ink`}>{money(report.totalSales)}</p>
          {shows.discount && (
            <div className="-mx-2">
              <Cell label="Discount" onOpen={() => open({ view: 'discounts' })}>
                {money(report.discountTotal)}
              </Cell>
            </div>
          )}
        </div>
      )}
      <Cells>
        {shows.average && <Cell label="Avg sale">{money(report.avgSalesValue)}</Cell>}
        {shows.sales && report.highestSale > 0 && <Cell label="Highest">{money(report.highestSale)}</Cell>}
        <Cell label="Vs previous">
          <TrendBadge percent={report.salesTrendPct} />
        </Cell>
      </Cells>
    </MetricCard>
  )
}

/**
 * Gross profit leads where it is allowed, with net profit as one of the cells. With net profit
 * alone, that becomes title, headline and trend, the cells are left out, and the press opens the
 * expenses.
 */
function ProfitCard(props: MetricsProps) {
  const { report, open } = props
  const shows = shownMetrics(props)
  // Yields false without the right to gross profit, and also when the base is zero, which would
  // divide by zero. A gross profit of 2,500 on sales of 10,000 and a cost of 7,500 reads '25% by
  // sales' and '33% by cost'.
  const margin = (base: number, words: string) =>
    shows.gross && base > 0 && <span>{`${Math.round((report.grossProfit / base) * 100)}% ${words}`}</span>
  // Used for the visible text and for the spoken name. The name replaces the content of the button
  // for screen readers, so it has to repeat the amount.
  const expenses = money(report.totalExpenses)
  return (
    <MetricCard
      title={shows.gross ? 'Gross profit' : 'Net profit'}
      aside={<TrendBadge percent={shows.gross ? report.grossProfitTrendPct : report.netProfitTrendPct} />}
      onOpen={() => open({ view: shows.gross ? 'grossProfit' : 'expenses' })}
    >
      <div className={HEADLINE}>
        <p className={AMOUNT}>{money(shows.gross ? report.grossProfit : report.netProfit)}</p>
        <p className="flex gap-x-3 text-sm text-muted sm:grid sm:py-2 sm:text-right">
          {margin(report.totalSales, 'by sales')} {margin(report.totalCost, 'by cost')}
        </p>
      </div>
      {shows.gross && (
        <Cells>
          <Cell label="Highest">{money(report.highestProfit)}</Cell>
          {shows.expenses && (
            <Cell
              label="Expenses"
              name={`Expenses ${expenses}. View details`}
              onOpen={() => open({ view: 'expenses' })}
            >
              {expenses}
            </Cell>
          )}
          {shows.net && (
            <Cell label="Net profit">
              <span className={report.netProfit < 0 ? 'text-bad' : 'text-good'}>
                {money(report.netProfit)}
              </span>
            </Cell>
          )}
        </Cells>
      )}
      <ProfitShares {...props} />
    </MetricCard>
  )
}
