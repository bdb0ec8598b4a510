/*
 * Draws one line of the bill as a table row, followed by a second row with cost and margin while
 * the cost is revealed. CartRow takes its figures from the table and works out the stock note, the
 * quantity parts and which changes are fresh enough to show. A click on the row selects the line
 * in the till; the discount button changes the cart instead.
 */
import { memo } from 'react'
import { formatAmount, formatQuantity, formatRupeesCompact } from '../../../common/money'
import { isCharge, isExchangeReturn } from '../../../common/sale/lineKinds'
import { maskVoucherCodes } from '../../../common/vouchers/codePattern'
import { classes } from '../../ui/classes'
import { updateCartItemDiscount } from '../cart/discounts'
import { type CartLine, discountPercent } from '../cart/line'
import { selectLine } from '../cart/operations'
import { getQuantityParts } from '../cart/quantityParts'
import { isFormerLine } from '../cart/settled'
import { useCostReveal } from '../cart/useCostReveal'
import { openWarranty } from '../warranty/warranty'
import { showTillToast } from './feedback'
import { stockNote } from './stockNote'
import type { RowMark, Till } from './tillStore'

interface CartRowProps {
  till: Till
  line: CartLine
  mark: RowMark | undefined
  isSelected: boolean
  hasDiscounts: boolean
  /** Null when the catalogue doesn't know the line. */
  stock: number | null
  isSoldBeyondStock: boolean
  /**
   * For one piece, from the line itself or else from the catalogue; null and 0 both leave the row
   * without a cost to reveal.
   */
  unitCost: number | null
}

/**
 * Measured from mark.at when the row is drawn: a change made at 10,000 shows at 11,499 and no
 * longer at 11,500. No timer ends it here, so an old mark goes with the next drawing.
 */
const MARK_MS = 1500

/**
 * memo compares the props by identity, so a changed line has to come as a new object; one altered
 * in place would leave the old figures standing.
 */
export const CartRow = memo(function CartRow(props: CartRowProps) {
  const { till, line, isSelected, hasDiscounts, unitCost } = props
  const { revealedRow, revealProps } = useCostReveal()
  const key = line.cart_item_id
  // Charges and exchange returns get no stock note, quantity parts, warranty button or cost.
  const isPlain = !isCharge(line) && !isExchangeReturn(line)
  const note = isPlain ? stockNote(line.quantity, props.stock, props.isSoldBeyondStock) : null
  const parts = isPlain ? getQuantityParts(line) : []
  // A row that was not on the screen when it changed has nothing to show any more.
  const mark = props.mark && Date.now() - props.mark.at < MARK_MS ? props.mark : undefined
  // Serves as a React key below: a second discount has another mark.at, so its button is built
  // anew instead of being updated.
  const newDiscount = mark?.discount ? mark.at : undefined

  return (
    <>
      <tr
        className={classes(
          'till-row',
          note?.isInvalid && 'till-row--invalid',
          mark?.added && 'till-row--added',
        )}
        aria-selected={isSelected}
        onClick={() => selectLine(till, key)}
        {...(isPlain && unitCost ? revealProps(key) : null)}
      >
        <td className="till-row__number" />
        <td>
          <span className="till-row__name">
            {isFormerLine(line) ? maskVoucherCodes(line.product_name) : line.product_name}
            {line.variant_name && ` - ${line.variant_name}`}
          </span>
          {(note || line.warranty) && (
            <span className="till-row__notes">
              {note && <span data-tone={note.tone}>{note.text}</span>}
              {isPlain && line.warranty && (
                <button
                  type="button"
                  className="till-row__warranty"
                  title="Click to change or remove warranty"
                  onClick={() => openWarranty(till, line)}
                >
                  {line.warranty}
                </button>
              )}
            </span>
          )}
        </td>
        <td className="till-row__code">
          {isCharge(line) ? 'CHARGE' : line.item_code || 'N/A'}
          {line.barcode && line.barcode !== line.item_code && <small>{line.barcode}</small>}
        </td>
        <td>{formatAmount(line.unit_price)}</td>
        <td>
          <strong key={mark?.quantity && mark.at} className="till-row__quantity" data-pop={mark?.quantity}>
            {formatQuantity(line.quantity)}
          </strong>
          {parts.length > 1 && <QuantityHistory parts={parts} />}
        </td>
        {hasDiscounts && (
          <td>
            {line.discount_amount > 0 ? (
              <LineDiscount key={newDiscount} till={till} line={line} isNew={newDiscount !== undefined} />
            ) : (
              <span className="text-muted">-</span>
            )}
          </td>
        )}
        <td>
          <strong>{formatAmount(line.line_total)}</strong>
          {line.discount_amount > 0 && (
            <span className="till-row__narrow">
              <LineDiscount key={newDiscount} till={till} line={line} isNew={newDiscount !== undefined} />
            </span>
          )}
        </td>
      </tr>
      {revealedRow && unitCost && <CostRow line={line} unitCost={unitCost} columns={hasDiscounts ? 7 : 6} />}
    </>
  )
})

function QuantityHistory({ parts }: { parts: readonly number[] }) {
  const history = parts.map(formatQuantity).join('+')
  return (
    <small title={history}>
      <span className="sr-only">Quantity history: </span>
      {history}
    </small>
  )
}

function LineDiscount({ till, line, isNew }: { till: Till; line: CartLine; isNew: boolean }) {
  // Rounded before it is compared: 0.04 becomes "0.0", and the percentage is left out rather than
  // shown as (0.0%).
  const percent = discountPercent(line).toFixed(1)
  async function remove() {
    // A discount of 0 removes it. The toast waits for the answer and stays away if that is false.
    if (await updateCartItemDiscount(till, line.cart_item_id, 0))
      showTillToast(`Discount removed from ${line.product_name || 'item'}`)
  }
  return (
    <button
      type="button"
      className="till-row__discount"
      data-new={isNew}
      title="Click to remove discount"
      onClick={event => {
        // Without this the click would also reach the row and select the line.
        event.stopPropagation()
        void remove()
      }}
    >
      −{formatAmount(line.discount_amount)}
      {Number(percent) > 0 && <small>({percent}%)</small>}
    </button>
  )
}

function CostRow({ line, unitCost, columns }: { line: CartLine; unitCost: number; columns: number }) {
  const cost = unitCost * line.quantity
  // The percentage is a share of the selling price, not of the cost: 3 pieces costing 60 each and
  // sold for 240 leave 240 - 180 = 60, which is 25.0%.
  const margin = line.line_total - cost
  // Keeps a total of 0 out of the division; a negative total shows 0% as well, beside its real
  // margin.
  const percent = line.line_total > 0 ? ((margin / line.line_total) * 100).toFixed(1) : '0'
  return (
    <tr className="till-cost">
      <td colSpan={columns}>
        Cost: {formatRupeesCompact(cost)} · Margin: {formatRupeesCompact(margin)} ({percent}%)
      </td>
    </tr>
  )
}
