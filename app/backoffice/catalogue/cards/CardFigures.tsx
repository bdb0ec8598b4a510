/*
 * Draws the figures of a card: stock, cost, margin and price, each as a label over its value.
 * `ProductFigures` works out the values and tones, `FigureRow` decides between one line and two,
 * and `FigureLine` shrinks a line to the width through `FitText`. A figure with `press` becomes a
 * button, which is how a tap or a hold on the stock reaches the product actions.
 */
import { formatQuantity, formatRupeesCompact } from '../../../../common/money'
import { readNumber } from '../../../../common/text/numbers'
import type { Product } from '../../../data/products/product'
import { classes } from '../../../ui/classes'
import { useLongPress } from '../../../ui/controls/useLongPress'
import { useProductActions } from '../actions/ProductActionsLayer'
import { useStockOf } from '../catalogueState'
import { useProductRights } from '../useProductRights'
import { FitText } from './FitText'

export const STOCK_HOLD_MS = 650
const MOST_LETTERS_IN_LINE = 36

/** Of a product without a minimum of its own. */
const USUAL_MINIMUM = 10

/** For the stock of several rows together, which has no minimum of its own. */
export const combinedStockTone = (stock: number) => (stock > 0 ? undefined : 'text-bad')

interface Figure {
  label: string
  value: string
  /** Stock and price: what is read at a glance. */
  isMain?: boolean
  /**
   * Any tone also takes the muted colour off a figure that is not main.
   */
  tone?: string
  title?: string
  /** What screen readers say in place of the label. */
  name?: string
  /**
   * What `useLongPress` returned, spread onto the button as it is. Without it the cell is plain
   * text.
   */
  press?: ReturnType<typeof useLongPress>
}

function FigureCell({ label, value, isMain, tone, title, name, press }: Figure) {
  const content = (
    <>
      <span aria-hidden={!!name} className="block text-[0.9em] leading-4 text-muted">
        {label}
      </span>{' '}
      {name && <span className="sr-only">{name} </span>}
      <span
        className={classes(
          'block leading-6',
          isMain ? 'text-[1.3em] font-semibold' : !tone && 'text-muted',
          tone,
        )}
      >
        {value}
      </span>
    </>
  )
  if (!press) {
    return (
      <span title={title} className="relative py-1 not-first:last:text-right">
        {content}
      </span>
    )
  }
  return (
    <button
      type="button"
      title={title}
      className="min-w-14 shrink-0 rounded-control bg-raised px-2.5 py-1 text-left -outline-offset-2 select-none hover:bg-line"
      {...press}
    >
      {content}
    </button>
  )
}

/** No sum is ever cut. Where one line would make them too small to read, stock and price get a line of their own. */
export function FigureRow({ figures }: { figures: readonly (Figure | false)[] }) {
  // Callers write `condition && figure`, so figures that do not apply arrive as false and are
  // dropped here.
  const shown = figures.filter(figure => !!figure)
  const lesser = shown.filter(({ isMain }) => !isMain)
  const letters = shown.reduce((sum, { value }) => sum + value.length, 0)
  // Only values are counted, not labels: 10, 8, 8 and 10 letters make 36 and stay on one line, one
  // more splits them. A single lesser figure never gets a line to itself.
  if (letters <= MOST_LETTERS_IN_LINE || lesser.length < 2) return <FigureLine shown={shown} />
  return (
    <div>
      <FigureLine shown={shown.filter(({ isMain }) => isMain)} />
      <FigureLine shown={lesser} />
    </div>
  )
}

/**
 * The joined values tell `FitText` when to measure again, as it does not compare its children.
 */
function FigureLine({ shown }: { shown: readonly Figure[] }) {
  return (
    <div className="text-sm tabular-nums">
      <FitText text={shown.map(({ value }) => value).join()} smallest={0.5}>
        <span className="flex justify-between gap-[0.9em]">
          {shown.map(figure => (
            <FigureCell key={figure.label} {...figure} />
          ))}
        </span>
      </FitText>
    </div>
  )
}

export function ProductFigures({ product }: { product: Product }) {
  const { canViewCost } = useProductRights()
  const actions = useProductActions()
  const stock = useStockOf(product)
  const press = useLongPress({
    onTap: () => actions.adjustStock(product),
    onHold: () => actions.setPurchased(product),
    holdMs: STOCK_HOLD_MS,
  })
  const cost = readNumber(product.average_cost) ?? 0
  const price = readNumber(product.selling_price) ?? 0
  // `||` makes a minimum of 0 fall back to 10 as well. A stock of 8 is low without a minimum but
  // not with a minimum of 5. At zero or below, the bad tone wins over this one.
  const isLow = stock <= (readNumber(product.min_stock_level) || USUAL_MINIMUM)
  // The price is the divisor, so it must be above zero. A price of 200 and a cost of 150 give 50 /
  // 200 = 25.0%; equal price and cost give 0.0% in the bad tone.
  const hasMargin = canViewCost && price > 0 && cost >= 0
  return (
    <FigureRow
      figures={[
        {
          label: 'Stock:',
          value: formatQuantity(stock),
          isMain: true,
          tone: combinedStockTone(stock) ?? (isLow ? 'text-warn' : undefined),
          title: 'Click to adjust stock, hold to set purchased qty',
          press,
        },
        canViewCost && { label: 'Cost:', value: formatRupeesCompact(cost) },
        hasMargin && {
          label: 'Margin:',
          value: `${(((price - cost) / price) * 100).toFixed(1)}%`,
          tone: price > cost ? 'text-good' : 'text-bad',
        },
        { label: 'Price:', value: formatRupeesCompact(price), isMain: true },
      ]}
    />
  )
}
