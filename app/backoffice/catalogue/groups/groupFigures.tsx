/*
 * Draws the stock, cost, record count and price of rows that belong together. Both views take
 * their numbers from useTotals and hand them to FigureRow as a list, in which a cost the user may
 * not see is replaced by false. ClusterFigures shows a price only when its rows share one, whereas
 * GroupTotals shows the average price of one option. OpenHint stands apart from these and draws
 * only a line of text with an arrow.
 */
import { type ReactNode, useMemo } from 'react'
import { formatQuantity, formatRupeesCompact } from '../../../../common/money'
import type { Product } from '../../../data/products/product'
import { Icon } from '../../../ui/controls/Icon'
import { down, forward } from '../../../ui/controls/icons'
import { combinedStockTone, FigureRow } from '../cards/CardFigures'
import { useCatalogue } from '../catalogueState'
import { useProductRights } from '../useProductRights'
import { totalsOf, type VariantOption } from './variantOptions'

/**
 * Only null becomes a dash; a real figure of 0 is still shown as an amount.
 */
const amount = (value: number | null) => (value === null ? '—' : formatRupeesCompact(value))

function useTotals(rows: readonly Product[]) {
  // totalsOf does not read this counter, but a sale changes the stock inside the same rows. With
  // the array as the only dependency, the memo would keep the old totals after a sale.
  const stockChanges = useCatalogue(state => state.stockChanges)
  return useMemo(() => totalsOf(rows), [rows, stockChanges])
}

const stockFigure = (stock: number) => ({
  label: 'Stock:',
  value: formatQuantity(stock),
  isMain: true,
  tone: combinedStockTone(stock),
})

export function ClusterFigures({ rows }: { rows: readonly Product[] }) {
  const { canViewCost } = useProductRights()
  // Rows at 100 and 120 give a sharedPrice of null, and the price is then left out rather than
  // averaged.
  const { stock, cost, sharedPrice } = useTotals(rows)
  return (
    <FigureRow
      figures={[
        stockFigure(stock),
        canViewCost && {
          label: 'Cost:',
          value: amount(cost.value),
          title: cost.isWeighted
            ? 'Stock-weighted display average cost'
            : 'Display average cost across records (no positive stock)',
        },
        { label: 'Records:', value: formatQuantity(rows.length) },
        sharedPrice !== null && { label: 'Price:', value: formatRupeesCompact(sharedPrice), isMain: true },
      ]}
    />
  )
}

export function GroupTotals({ option }: { option: VariantOption }) {
  const { canViewCost } = useProductRights()
  // A price of 100 with 3 in stock and one of 200 with 1 in stock average (300 + 200) / 4 = 125.
  // When no row has a price the average is null, and the figure keeps its place with a dash.
  const { stock, cost, averagePrice } = useTotals(option.products)
  return (
    <fieldset aria-label="Selected duplicate combined details" className="min-w-0">
      <p className="mb-1 truncate text-sm text-muted">
        <strong className="font-semibold text-ink">Group totals</strong> {option.label}
      </p>
      <FigureRow
        figures={[
          { ...stockFigure(stock), name: 'Combined stock' },
          canViewCost && {
            label: 'Avg cost:',
            name: 'Combined average cost',
            value: amount(cost.value),
            title: 'Stock-weighted display average cost; record average when no positive stock',
          },
          { label: 'Records:', name: 'Combined record count', value: formatQuantity(option.products.length) },
          {
            label: 'Avg price:',
            name: 'Combined average selling price',
            value: amount(averagePrice),
            isMain: true,
            title: 'Stock-weighted display average price; record average when no positive stock',
          },
        ]}
      />
    </fieldset>
  )
}

interface OpenHintProps {
  isOpen: boolean
  text?: string
  children?: ReactNode
}

/** Says that a card can be opened. */
export function OpenHint({ isOpen, text = 'Item details', children }: OpenHintProps) {
  return (
    <div className="flex min-h-5 flex-wrap items-center gap-1">
      <span className="mr-1 flex items-center gap-1 text-xs text-muted">
        {text}
        <Icon of={isOpen ? down : forward} size={14} />
      </span>
      {children}
    </div>
  )
}
