/*
 * Draws one item of a batch with its checkbox and, where `reprint` is given, the controls to print
 * it again. The row keeps no quantity of its own: each change goes up through `onQuantity` as text
 * and comes back in `reprint.quantity`. Typed text is passed on unchecked, while the minus and
 * plus buttons keep to the allowed range.
 */
import { formatRupees } from '../../../../../common/money'
import type { BatchItem } from '../../../../data/stickers/batchHistory'
import { Button } from '../../../../ui/controls/Button'
import { IconButton } from '../../../../ui/controls/IconButton'
import { minus, plus } from '../../../../ui/controls/icons'
import { useTypeOver } from '../../../../ui/form/useTypeOver'
import { MOST_REPRINTED } from '../printRuns'

interface BatchItemRowProps {
  item: BatchItem
  /** "Printed" or "Cancelled". */
  verb: string
  isSelected: boolean
  onToggle: () => void
  /** Where the item can be printed again. */
  reprint?: {
    /**
     * Text rather than a number, so that the field can be empty or half typed.
     */
    quantity: string
    isPrinting: boolean
    /**
     * True while any action of the dialog runs, whereas `isPrinting` concerns this item alone.
     */
    isLocked: boolean
    onQuantity: (quantity: string) => void
    onPrint: () => void
  }
}

export function BatchItemRow({ item, verb, isSelected, onToggle, reprint }: BatchItemRowProps) {
  const name = item.product_name
  const typeOver = useTypeOver()
  function step(by: number) {
    // An empty, unreadable or zero quantity counts as 1 before the step, so plus gives 2 and minus
    // stays at 1. A fraction is cut first: `2.7` and plus give 3.
    const quantity = Math.floor(Number(reprint?.quantity) || 1) + by
    // Also brings a typed number back into range: `-5` and plus give -4, which becomes 1.
    reprint?.onQuantity(String(Math.min(MOST_REPRINTED, Math.max(1, quantity))))
  }
  return (
    <div className="ui-row flex-wrap justify-end gap-y-1 px-0">
      <label className="flex min-w-0 flex-[1_1_240px] cursor-pointer items-center gap-3">
        <input
          type="checkbox"
          className="ui-check"
          aria-label={`Select ${name} for batch actions`}
          checked={isSelected}
          onChange={onToggle}
        />
        <span className="min-w-0">
          <span className="ui-row__title">{[name, item.variant_name].filter(Boolean).join(' · ')}</span>
          <span className="ui-row__note">
            {formatRupees(item.selling_price)} {item.item_code && `· #${item.item_code}`} · {verb}:{' '}
            {item.printed_count}
          </span>
        </span>
      </label>
      {reprint && (
        <div className="flex items-center">
          <IconButton
            name={`Print fewer of ${name}`}
            icon={minus}
            disabled={reprint.isLocked}
            onClick={() => step(-1)}
          />
          <input
            {...typeOver}
            inputMode="numeric"
            aria-label={`Print quantity for ${name}`}
            className="ui-input w-16 px-1 text-center tabular-nums"
            value={reprint.quantity}
            onChange={event => reprint.onQuantity(event.target.value)}
          />
          <IconButton
            name={`Print more of ${name}`}
            icon={plus}
            disabled={reprint.isLocked}
            onClick={() => step(1)}
          />
          <Button variant="quiet" className="ml-1" disabled={reprint.isLocked} onClick={reprint.onPrint}>
            {reprint.isPrinting ? 'Printing…' : 'Print'}
          </Button>
        </div>
      )}
    </div>
  )
}
