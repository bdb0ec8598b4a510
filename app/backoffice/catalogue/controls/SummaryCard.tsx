import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import {
  normalizeProductsSummary,
  type ProductsSummary,
  type SummaryReply,
  summarizeInSteps,
} from '../../../../common/products/summary'
import { useAuth } from '../../../auth/session'
import { useServer } from '../../../foundation/reading/useServer'
import { runInSlices } from '../../../storage/database/pacing'
import { followStored } from '../../../storage/live/followStored'
import { useLive } from '../../../storage/live/useLive'
import { hasUnsentChanges } from '../../../storage/outbox/outbox'
import { classes } from '../../../ui/classes'
import { useCatalogue } from '../catalogueState'
import { formatQuantity, formatRsAmountRounded } from '../formats'
import { summaryFilterLabel } from '../model/filterChips'
import { areSame } from '../model/listProducts'
import { useScreen } from '../screenState'

/** Every sale of the branch changes the totals. */
const BETWEEN_ASKING_MS = 2_000

/** The server counts also what this device has not received yet. Null while it cannot be asked, or lacks a change. */
function useServerSummary(isWanted: boolean): ProductsSummary | null {
  const { user } = useAuth()
  const isAllSent = useLive(['outbox'], hasUnsentChanges).data === false
  const branch = user?.branch_id ? `&branch_id=${user.branch_id}` : ''
  const path =
    isWanted && isAllSent && user ? `/api/v1/products/summary?business_id=${user.business_id}${branch}` : null
  const { data, error, reload } = useServer<SummaryReply | { has_permission: false }>(path)
  const askAgain = useEffectEvent(reload)
  useEffect(() => {
    return followStored(['products'], () => {
      askAgain()
      return new Promise(resolve => setTimeout(resolve, BETWEEN_ASKING_MS))
    })
  }, [])
  return error ? null : normalizeProductsSummary(data)
}

/** Kept between visits, so that the totals stand with the first frame. */
const counted = new WeakMap<object, { of: unknown[]; summary: ProductsSummary }>()

function useLocalSummary(): ProductsSummary | null {
  const products = useCatalogue(state => state.summed)
  const stockChanges = useCatalogue(state => state.stockChanges)
  const categoryById = useCatalogue(state => state.names.categoryById)
  const [summary, setSummary] = useState(products && (counted.get(products)?.summary ?? null))
  useEffect(() => {
    if (!products) return setSummary(null)
    const of = [stockChanges, categoryById]
    const known = counted.get(products)
    if (known && areSame(of, known.of)) return setSummary(known.summary)
    let isCurrent = true
    const steps: Generator<void, ProductsSummary | null> = summarizeInSteps(products, categoryById)
    void runInSlices(steps).then(summary => {
      if (!summary) return
      counted.set(products, { of, summary })
      if (isCurrent) setSummary(summary)
    })
    return () => {
      isCurrent = false
      // Changes come in bursts, and each would go on counting the whole catalogue.
      steps.return(null)
    }
  }, [products, stockChanges, categoryById])
  return summary
}

/** The totals of the branch, or of the chosen categories, suppliers or brands. */
export function SummaryCard({ onOpenReport }: { onOpenReport?: () => void }) {
  const label = useScreen(state => summaryFilterLabel(state.filters))
  const fromServer = useServerSummary(!label)
  const local = useLocalSummary()
  const summary = fromServer ?? local
  const money = (rupees: number | undefined) => (rupees === undefined ? '—' : formatRsAmountRounded(rupees))
  const counts = {
    Category: summary?.totalCategories,
    Items: summary?.totalItems,
    'Items with Variant': summary?.totalVariants,
    'Stock Qty': summary?.totalStockQty,
  }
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

function Figure({ value, note }: { value: string; note?: string }) {
  return (
    <span className="grid">
      <span className="font-semibold tabular-nums @md:text-xl">{value}</span>
      <span className="text-xs text-muted">{note}</span>
    </span>
  )
}
