/*
 * Shows small groups of labelled figures for the supplier reports, and the texts for money and
 * margin that go with them. StockNowPanel works out the profit in the stock and hands its four
 * figures to FigureGroup, which does the layout. Amounts come in as cents and become text before
 * they reach a Figure.
 */
import { formatQuantity, formatWholeRupees, toRupees } from '../../../../../common/money'
import { classes } from '../../../../ui/classes'
import type { StockNow } from './supplierFigures'

export const rupees = (cents: number) => formatWholeRupees(toRupees(cents))

/**
 * A margin on nothing sold, or on a negative value after returns, would mean nothing, so both give
 * a dash. A profit of 150 on 300 gives "50.0%".
 */
export const marginPercentText = (profit: number, value: number) =>
  value > 0 ? `${((profit / value) * 100).toFixed(1)}%` : '—'

/**
 * The label is also the React key, so it must not occur twice in a group.
 */
interface Figure {
  label: string
  value: string
  hint?: string
  isLoss?: boolean
}

interface FigureGroupProps {
  title?: string
  figures: readonly Figure[]
  note?: string
  /** Within a row of the list. */
  isCompact?: boolean
}

/** Of spans only, since it also stands inside a button. */
export function FigureGroup({ title, figures, note, isCompact }: FigureGroupProps) {
  return (
    <span className={classes('grid content-start gap-1', !isCompact && 'rounded-card bg-raised p-3')}>
      {title && <span className="text-xs text-muted">{title}</span>}
      <span
        className={classes(
          'grid gap-x-3 gap-y-1.5',
          figures.length === 4 ? 'grid-cols-2 sm:grid-cols-[3fr_5fr_5fr_5fr]' : 'grid-cols-3',
        )}
      >
        {figures.map(({ label, value, hint, isLoss }) => (
          <span key={label} className="grid content-start">
            <span className="text-xs text-muted">{label}</span>
            <span
              className={classes(
                'font-semibold tabular-nums',
                isCompact ? 'text-sm' : 'text-sm sm:text-md',
                isLoss && 'text-bad',
              )}
            >
              {value}
            </span>
            {hint && <span className="text-xs text-muted">{hint}</span>}
          </span>
        ))}
      </span>
      {note && <span className="text-xs text-muted">{note}</span>}
    </span>
  )
}

export function StockNowPanel({ stock, isCompact }: { stock: StockNow; isCompact?: boolean }) {
  // What the stock would earn if sold at its sale prices; it falls below zero, and is marked as a
  // loss, when the goods cost more than they sell for.
  const profit = stock.sale - stock.cost
  return (
    <FigureGroup
      title="Have stock now"
      isCompact={isCompact}
      figures={[
        { label: 'Have', value: formatQuantity(stock.quantity) },
        { label: 'Stock value', value: rupees(stock.cost) },
        { label: 'Sale value', value: rupees(stock.sale) },
        { label: 'Profit', value: rupees(profit), isLoss: profit < 0 },
      ]}
    />
  )
}
