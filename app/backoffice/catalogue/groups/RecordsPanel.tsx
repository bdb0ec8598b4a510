/*
 * Draws the records of an open group below its card. A short list is laid out in full with the
 * shared card grid, and a long one goes to `RecordWindow`, which draws the rows near the view.
 */
import { formatQuantity } from '../../../../common/money'
import type { Product } from '../../../data/products/product'
import { keyOf } from '../../../data/records/links'
import { isLowEndDevice } from '../../../foundation/performance'
import { ProductCard } from '../cards/ProductCard'
import { useCatalogue } from '../catalogueState'
import { RecordWindow } from './RecordWindow'

/**
 * The inner `min` lets a column shrink where less than 330 px is free. A width of 1,000 px gives
 * two columns, as three need 3 × 330 + 2 × 12 = 1,014.
 */
export const CARD_GRID = 'grid grid-cols-[repeat(auto-fill,minmax(min(330px,100%),1fr))] gap-3'

export const countOf = (count: number, one: string, many = `${one}s`) =>
  `${formatQuantity(count)} ${count === 1 ? one : many}`

interface RecordsPanelProps {
  id: string
  /** Of the option or the group whose rows these are. */
  label: string
  groupName: string
  records: readonly Product[]
  /**
   * Used by a long list only.
   */
  initialIndex?: number
}

/** The rows of the open group. It takes the whole width below the group's card, so that no other card changes sides. */
export function RecordsPanel({ id, label, groupName, records, initialIndex }: RecordsPanelProps) {
  // Part of the window's key below: the window jumps to `initialIndex` only when it opens, so a
  // new query has to mount it afresh.
  const query = useCatalogue(state => state.query)
  // On an ordinary device 40 records are drawn in full and 41 in a window.
  const isLong = records.length > (isLowEndDevice() ? 20 : 40)
  const card = (product: Product) => <ProductCard key={keyOf(product)} {...{ product, groupName }} />
  return (
    <fieldset
      id={id}
      aria-label={`${label} product records`}
      className="col-span-full grid min-w-0 grid-cols-1 gap-2 rounded-card border border-accent-strong p-2"
    >
      <p className="flex items-baseline gap-2 px-2 pt-1 text-sm whitespace-nowrap text-muted">
        <strong className="font-semibold text-ink">Item details</strong>
        <span className="flex-1 truncate">{groupName}</span>
        {isLong ? `All ${countOf(records.length, 'record')}` : countOf(records.length, 'record')}
      </p>
      {isLong ? (
        <RecordWindow
          key={`${label}:${query}`}
          label={`All ${records.length} product records`}
          items={records}
          renderItem={card}
          initialIndex={initialIndex}
          leastWidthPx={330}
          usualHeightPx={170}
          gapPx={12}
          className="h-[min(480px,65dvh)] rounded-card"
        />
      ) : (
        <div className={CARD_GRID}>{records.map(card)}</div>
      )}
    </fieldset>
  )
}
