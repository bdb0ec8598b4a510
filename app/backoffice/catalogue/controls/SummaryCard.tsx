/*
 * Shows how much the catalogue holds and what it is worth: counts, cost, sale and profit. There
 * are two sources, a summary from the server for the whole branch and one computed from the local
 * products. The server's wins when it is there; the local one fills in until then and whenever
 * categories, suppliers or brands narrow the totals. Until either has an answer, dashes stand for
 * the figures.
 */
import type { ReactNode } from 'react'
import { formatQuantity, formatWholeRupees } from '../../../../common/money'
import { summarizeInSteps } from '../../../../common/products/summary'
import { useServerSummary } from '../../../data/products/useServerSummary'
import { classes } from '../../../ui/classes'
import { useCatalogue } from '../catalogueState'
import { summaryFilterLabel } from '../model/filterChips'
import { productSums } from '../model/useProductSums'
import { useScreen } from '../screenState'

/**
 * Built once outside the component, because `productSums` returns a hook. Building it during
 * render would give another hook each time.
 */
const useLocalSummary = productSums(summarizeInSteps)

/** The totals of the branch, or of the chosen categories, suppliers or brands. */
export function SummaryCard({ onOpenReport }: { onOpenReport?: () => void }) {
  const label = useScreen(state => summaryFilterLabel(state.filters))
  // With a label the totals are of a part of the branch, so the server's summary is not asked for.
  const fromServer = useServerSummary(!label)
  const local = useLocalSummary(useCatalogue(state => state.names.categoryById))
  const summary = fromServer ?? local
  // Undefined means not known yet and gives a dash. A true 0 is formatted as money, so the two
  // cannot be confused.
  const money = (rupees: number | undefined) => (rupees === undefined ? '—' : formatWholeRupees(rupees))
  // The keys are also the captions on the card, and their order is the order shown.
  const counts = {
    Category: summary?.totalCategories,
    Items: summary?.totalItems,
    'Items with Variant': summary?.totalVariants,
    'Stock Qty': summary?.totalStockQty,
  }
  // Profit is sale less cost: 500 and 380 give 120. It is worked out only when there is a summary.
  return (
    <section aria-label="Product summary" className="@container rounded-card bg-surface p-1.5">
      <div className="grid grid-cols-2 @3xl:grid-cols-[2fr_1fr_1fr]">
        <Cell title={`Total Products${label ? ` · ${label}` : ''}`} onClick={onOpenReport} isWide>
          <span className="flex justify-between gap-x-3 @3xl:justify-start @3xl:gap-x-8">
            {Object.entries(counts).map(([name, count]) => (
              <Figure key={name} value={count === undefined ? '—' : formatQuantity(count)} note={name} />
            ))}
          </span>
        </Cell>
        <Cell title="Total Cost" onClick={onOpenReport}>
          <Figure
            value={money(summary?.totalCost)}
            note={onOpenReport && 'Click to view full report by suppliers'}
          />
        </Cell>
        <Cell title="Total Sale" onClick={onOpenReport}>
          <Figure
            value={money(summary?.totalSale)}
            note={`Profit ${money(summary ? summary.totalSale - summary.totalCost : undefined)}`}
          />
        </Cell>
      </div>
    </section>
  )
}

interface CellProps {
  title: string
  isWide?: boolean
  onClick?: () => void
  children: ReactNode
}

function Cell({ title, isWide, onClick, children }: CellProps) {
  const look = classes(
    'flex min-w-0 flex-col rounded-control px-3 py-2 text-left',
    isWide && 'col-span-2 @3xl:col-span-1',
  )
  const content = (
    <>
      <span className="text-sm text-muted">{title}</span>
      {children}
    </>
  )
  // Without a handler the cell is plain text, so nothing looks clickable or takes the focus in
  // vain.
  if (!onClick) return <div className={look}>{content}</div>
  return (
    <button
      type="button"
      title="View supplier breakdown"
      className={`${look} hover:bg-raised`}
      onClick={onClick}
    >
      {content}
    </button>
  )
}

/**
 * Built of spans because it may stand inside a button, where block elements are not allowed.
 */
function Figure({ value, note }: { value: string; note?: string }) {
  return (
    <span className="grid">
      <span className="font-semibold tabular-nums @md:text-xl">{value}</span>
      <span className="text-xs text-muted">{note}</span>
    </span>
  )
}
