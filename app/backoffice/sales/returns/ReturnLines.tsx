/*
 * Lets the cashier pick the lines of a bill that come back, set quantity and discount for each,
 * and see what the choice is worth. The selection belongs to the caller: a tick or an edit calls
 * onChange with a copy in which one line's entry is replaced, and the result comes back as props.
 * The bill line and its edits both get their figures through toChoice and returnedLineValue, so
 * they agree on the capped quantity and the scaled discount. SelectionTotals adds up the same
 * figures over finished choices.
 */
import { formatQuantity, formatRupeesCompact, sumOf, toRupees } from '../../../../common/money'
import { moveStock } from '../../../../common/products/stock'
import { isQuickItem } from '../../../../common/sale/lineKinds'
import {
  quantityLeft,
  type ReturnableLine,
  type ReturnChoice,
  type ReturnLineEntry,
  type ReturnSelection,
  returnedLineValue,
  soldQuantityOf,
} from '../../../../common/sale/returnValue'
import { classes } from '../../../ui/classes'
import { IconButton } from '../../../ui/controls/IconButton'
import { minus, plus } from '../../../ui/controls/icons'
import { NumberField } from '../../../ui/form/NumberField'
import { Facts } from '../../../ui/lists/Facts'
import { SaleBillLine } from '../detail/BillLines'
import { billLineKey, canChoose, toChoice } from './selection'

interface ReturnLinesProps {
  lines: readonly ReturnableLine[]
  selection: ReturnSelection
  /** What is done with the goods: "refund", "exchange" or "use". */
  verb: string
  onChange: (selection: ReturnSelection) => void
}

/** The lines of a bill, to choose those that come back. */
export function ReturnLines({ lines, selection, verb, onChange }: ReturnLinesProps) {
  // Takes the focus when the list appears. It is undefined when no line can be chosen, and then
  // there is no box either.
  const first = lines.find(canChoose)
  return (
    <ul className="-mx-2 grid gap-1">
      {lines.map((one, position) => {
        // The position must be that in the full list, as chosenOf counts it: a line without ids is
        // known by nothing else, and filtering the lines beforehand would move its tick to another
        // line.
        const key = billLineKey(one.line, position)
        const isOpen = canChoose(one)
        // An entry left over from a line that can no longer come back is ignored, so it shows
        // neither edits nor a value.
        const entry = isOpen ? selection[key] : undefined
        // Unticking stores undefined under the key instead of removing it; chosenOf skips that
        // just like a missing entry.
        const set = (next?: ReturnLineEntry) => onChange({ ...selection, [key]: next })
        return (
          <li key={key} className={classes('rounded-control', entry && 'bg-raised')}>
            {/* biome-ignore lint/a11y/noLabelWithoutControl: a line that can be chosen has its box inside */}
            <label
              className={classes(
                'flex items-center gap-3 px-2 py-2.5',
                isOpen ? 'cursor-pointer' : 'text-muted',
              )}
            >
              {isOpen ? (
                <input
                  type="checkbox"
                  className="ui-check"
                  // biome-ignore lint/a11y/noAutofocus: the button that had the focus is gone
                  autoFocus={one === first}
                  checked={!!entry}
                  onChange={() => set(entry ? undefined : { quantity: quantityLeft(one) })}
                />
              ) : (
                <span className="w-5 shrink-0 text-center">—</span>
              )}
              <SaleBillLine
                {...one}
                valueCents={entry && returnedLineValue(toChoice(one, entry)).valueCents}
              />
            </label>
            {entry && <LineEdits one={one} entry={entry} verb={verb} onChange={set} />}
          </li>
        )
      })}
    </ul>
  )
}

interface LineEditsProps {
  one: ReturnableLine
  entry: ReturnLineEntry
  verb: string
  /**
   * Gets the whole entry, not only the field that changed, since it replaces the one in the
   * selection.
   */
  onChange: (entry: ReturnLineEntry) => void
}

function LineEdits({ one, entry, verb, onChange }: LineEditsProps) {
  // toChoice makes 0 of an emptied quantity and caps it at what is left. The raw entry is still
  // needed beside it, so that the emptied field shows nothing instead of 0.
  const choice = toChoice(one, entry)
  const { quantity } = choice
  // Where no discount was typed this is the line's own, in proportion: of 13 units at 100 sold for
  // 1170, 2 come back with 20 off, worth 180.
  const { discountCents, valueCents } = returnedLineValue(choice)
  const left = quantityLeft(one)
  // Judged by what was sold, not by what is typed: 1.5 sold gives a weight field, 2 sold a
  // quantity field, in which 0.5 can still be entered.
  const isWeighed = !Number.isInteger(soldQuantityOf(one.line))
  // An emptied field (null) and 0 pass through, and anything above the rest is cut: with 3 left, 5
  // becomes 3. The spread keeps a typed discount together with the quantity it was typed for,
  // which toChoice needs to scale it.
  const setQuantity = (next: number | null) => onChange({ ...entry, quantity: next && Math.min(next, left) })
  return (
    <div className="flex flex-wrap items-end gap-x-4 gap-y-2 px-2 pb-3 sm:pl-10">
      {(left > 1 || !isQuickItem(one.line)) && (
        <div className="flex items-end gap-1">
          {left > 1 && (
            <IconButton
              name="Decrease quantity"
              icon={minus}
              variant="quiet"
              size="lg"
              disabled={quantity <= 1}
              onClick={() => setQuantity(moveStock(quantity, -1))}
            />
          )}
          <NumberField
            label={`Qty to ${verb}`}
            className="w-24 whitespace-nowrap"
            kind={isWeighed ? 'weight' : 'quantity'}
            value={entry.quantity === null ? null : quantity}
            onChange={setQuantity}
          />
          {left > 1 && (
            <IconButton
              name="Increase quantity"
              icon={plus}
              variant="quiet"
              size="lg"
              disabled={quantity >= left}
              onClick={() => setQuantity(moveStock(quantity, 1))}
            />
          )}
          <span className="min-w-14 py-2.5 pl-1 text-muted tabular-nums">/ {formatQuantity(left)}</span>
        </div>
      )}
      <NumberField
        label="Discount"
        className="w-28"
        placeholder="0"
        // Of no pieces nothing could be taken off yet, which would cut off what is typed.
        value={quantity && entry.discount !== null ? toRupees(discountCents) : (entry.discount ?? null)}
        onChange={discount => onChange({ ...entry, discount, discountedQuantity: quantity })}
      />
      <p className="ml-auto py-2.5 tabular-nums">
        <span className="text-sm text-muted">Value</span> {formatRupeesCompact(toRupees(valueCents))}
      </p>
    </div>
  )
}

/**
 * Pieces and weights are added alike: 2 pieces and 0.5 of something weighed make 2.5.
 */
export const unitsOf = (choices: readonly ReturnChoice[]) =>
  formatQuantity(sumOf(choices, choice => choice.quantity))

interface SelectionTotalsProps {
  choices: readonly ReturnChoice[]
  /** Null where that is not offered. */
  refundCents: number | null
  /**
   * Without it no token value is listed, and a refund that is offered gets a row of its own.
   */
  mayExchange: boolean
}

/** A token is worth the lines as they stand, a refund what was paid for them: where that differs, both are named. */
export function SelectionTotals({ choices, refundCents, mayExchange }: SelectionTotalsProps) {
  const values = choices.map(returnedLineValue)
  const discounts = sumOf(values, value => value.discountCents)
  const tokenCents = sumOf(values, value => value.valueCents)
  // Equal values share one row. With a token of 50000 cents and a refund of 45000 there are two,
  // one of 500 rupees and one of 450.
  const isOneValue = mayExchange && (refundCents ?? tokenCents) === tokenCents
  const strong = (cents: number) => <b className="font-semibold">{formatRupeesCompact(toRupees(cents))}</b>
  return (
    <div className="w-full pb-1.5">
      <Facts
        facts={[
          ['Selected lines', choices.length],
          ['Units', unitsOf(choices)],
          discounts > 0 && ['Item discounts', `−${formatRupeesCompact(toRupees(discounts))}`],
          mayExchange && [isOneValue ? 'Token / refund value' : 'Token value', strong(tokenCents)],
          !isOneValue && refundCents !== null && ['Refund value', strong(refundCents)],
        ]}
      />
    </div>
  )
}
