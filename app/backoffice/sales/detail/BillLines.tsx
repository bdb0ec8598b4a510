/*
 * Renders the lines of a bill as a list, each with its name, amount, state and a row of details.
 * Lines come paired with the quantity returned so far, which feeds the state flag. The plain form
 * leaves out flag and warranty, for showing a bill as it was written.
 */
import { formatQuantity, formatRupeesCompact, readCents, toRupees } from '../../../../common/money'
import { isQuickItem, isRefundLine } from '../../../../common/sale/lineKinds'
import type { StoredSaleLine } from '../../../../common/sale/records'
import {
  isBillExchangeReturnLine,
  isExchangedLine,
  lineValueCents,
  type ReturnableLine,
  soldQuantityOf,
  unitPriceOf,
} from '../../../../common/sale/returnValue'
import { firstText } from '../../../../common/text/cleanText'
import { State } from '../../../ui/controls/State'

/**
 * Gives "Shirt · Blue", or just "Shirt" when there is no variant: the filter drops the empty part,
 * so no separator is left dangling.
 */
const lineName = (line: StoredSaleLine) =>
  [
    firstText(line.product_name, line.name, 'Unknown'),
    firstText(line.variant_name, line.variantName, line.variant),
  ]
    .filter(Boolean)
    .join(' · ')

/**
 * The first match wins, so a line has one flag at most and the order matters: an exchanged line
 * with 2 returned reads "Exchanged", not "2 returned". A line that fits nothing gives false, which
 * renders nothing.
 */
function Flag({ line, returned }: ReturnableLine) {
  if (isRefundLine(line)) return <State tone="bad">Refunded</State>
  if (isBillExchangeReturnLine(line)) return <State tone="info">Exchange return</State>
  if (isExchangedLine(line)) return <State tone="info">Exchanged</State>
  if (returned > 0) return <State tone="warn">{formatQuantity(returned)} returned</State>
  return isQuickItem(line) && <State tone="good">Quick item</State>
}

interface LineProps extends ReturnableLine {
  /** In place of what the line was sold for. */
  valueCents?: number
  /** As it stood on the bill, without what became of it. */
  isPlain?: boolean
}

/**
 * A caller's valueCents replaces just the amount on the right; quantity, unit price and discount
 * still come from the line. The default is worked out from the line itself, in cents, and turned
 * into rupees when shown.
 */
export function SaleBillLine({ line, returned, valueCents = lineValueCents(line), isPlain }: LineProps) {
  // Parts that don't apply become false or empty and are filtered out, so the row holds no gaps.
  // The discount shows only above zero.
  const details = [
    line.item_code && `Code: ${line.item_code}`,
    `${isPlain ? 'Qty' : 'Bill qty'}: ${formatQuantity(soldQuantityOf(line))}`,
    `@ ${formatRupeesCompact(unitPriceOf(line))}`,
    readCents(line.discount_amount) > 0 && `Disc: −${formatRupeesCompact(line.discount_amount)}`,
    !isPlain && firstText(line.warranty) && `Warranty: ${line.warranty}`,
  ].filter(Boolean)
  return (
    <span className="grid min-w-0 flex-1 grid-cols-[1fr_auto] gap-x-4 gap-y-0.5">
      <span className="min-w-0 [overflow-wrap:anywhere]">
        {lineName(line)} {!isPlain && <Flag line={line} returned={returned} />}
      </span>
      <span className="font-semibold tabular-nums">{formatRupeesCompact(toRupees(valueCents))}</span>
      <span className="col-span-2 flex flex-wrap gap-x-3 text-sm text-muted tabular-nums">
        {details.map(detail => (
          <span key={String(detail)}>{detail}</span>
        ))}
      </span>
    </span>
  )
}

interface BillLinesProps {
  title: string
  lines: readonly ReturnableLine[]
  empty?: string
  isPlain?: boolean
}

/**
 * Keys are positions, because the same product can stand on a bill twice and a line need not have
 * an id of its own here. An `empty` of undefined brings the default text, which callers make use
 * of.
 */
export function BillLines({ title, lines, empty = 'No items found', isPlain }: BillLinesProps) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls a long bill from here
    <section aria-label={title} tabIndex={0}>
      <h3 className="pb-2 text-sm font-semibold">{title}</h3>
      <ul className="divide-y divide-line border-y border-line">
        {lines.map((one, position) => (
          <li key={position} className="flex py-2.5">
            <SaleBillLine {...one} isPlain={isPlain} />
          </li>
        ))}
        {lines.length === 0 && <li className="py-2.5 text-muted">{empty}</li>}
      </ul>
    </section>
  )
}
