/*
 * Draws one pending product with a checkbox for the print selection and an editor for its sticker
 * count. The row and its selection belong to the caller; the card reports a toggle or a new count
 * and waits to be drawn again with the result. Count keeps just the state of its own text field,
 * switching between a button and an input. At a count of 0 the card also offers to cancel the
 * product, which it does itself through cancelStickerProduct.
 */
import { useRef, useState } from 'react'
import { formatRupees } from '../../../../../common/money'
import type { PendingStickerItem } from '../../../../data/stickers/pendingStickers'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { IconButton } from '../../../../ui/controls/IconButton'
import { edit, minus, plus } from '../../../../ui/controls/icons'
import { useTask } from '../../../../ui/form/useTask'
import { useTypeOver } from '../../../../ui/form/useTypeOver'
import { isProductReadyForLabel } from '../printableProducts'
import { showLabelToast } from '../showLabelToast'
import { cancelStickerProduct } from './cancelStickers'

interface CardProps {
  row: PendingStickerItem
  isSelected: boolean
  /** A print runs: counts stay as they are. */
  isBusy: boolean
  onToggle: () => void
  onCount: (count: number) => void
}

export function StickerProductCard({ row, isSelected, isBusy, onToggle, onCount }: CardProps) {
  const name = row.product_name || 'product'
  // A product that is not ready cannot be ticked, but one that is already selected can still be
  // unticked. The warning under the title looks at the price first: at 0 it asks for a price,
  // above 0 it says that the item code is awaited.
  const isReady = isProductReadyForLabel(row)
  const cancelling = useTask()
  // Empty entries are dropped before joining, so a product without a supplier does not end in a
  // stray separator.
  const facts = [
    row.item_code && `#${row.item_code}`,
    formatRupees(row.selling_price),
    row.category_name,
    row.supplier_name,
  ]
  return (
    <div
      className={classes(
        'flex items-center gap-1 rounded-card border bg-surface pr-2',
        isSelected ? 'border-accent' : 'border-line/55',
      )}
    >
      <label
        className={classes(
          'flex min-h-16 min-w-0 flex-1 items-center gap-3 py-2 pl-3',
          isReady && 'cursor-pointer',
        )}
      >
        <input
          type="checkbox"
          className="ui-check"
          aria-label={`Select ${name} for barcode printing`}
          checked={isSelected}
          disabled={!isReady && !isSelected}
          onChange={onToggle}
          onKeyDown={event => event.key === 'Enter' && onToggle()}
        />
        <span className="min-w-0 [overflow-wrap:anywhere]">
          <span className={classes('ui-row__title', row.sticker_count === 0 && 'text-muted')}>
            {row.product_name || 'Unnamed'}{' '}
            {row.variant_name && <span className="ui-state">{row.variant_name}</span>}
          </span>
          <span className="ui-row__note">{facts.filter(Boolean).join(' · ')}</span>
          {!isReady && (
            <span className="block text-xs text-warn">
              {row.selling_price > 0 ? 'Waiting for server item code' : 'Set sale price above 0 to print'}
            </span>
          )}
        </span>
      </label>
      <div className="grid flex-none py-1">
        <Count name={name} count={row.sticker_count} isBusy={isBusy} onCount={onCount} />
        {row.sticker_count === 0 && (
          <Button
            variant="ghost"
            size="sm"
            title="Cancel this product from pending list"
            disabled={isBusy || cancelling.isBusy}
            onClick={() => cancelling.run(() => cancelStickerProduct(row))}
          >
            Cancel
          </Button>
        )}
      </div>
    </div>
  )
}

/** A scanner that reads into the open field would otherwise ask for billions of stickers. */
const MOST_DIGITS = 5

/**
 * Shows the count between a minus and a plus button, and swaps the middle button for a text field
 * when it is pressed. The field keeps its own text until it is left: Enter or a blur hands the
 * text to finish, Escape hands it null.
 */
function Count({
  name,
  count,
  isBusy,
  onCount,
}: Pick<CardProps, 'isBusy' | 'onCount'> & { name: string; count: number }) {
  const [isTyping, setTyping] = useState(false)
  const typeOver = useTypeOver()
  /** The keyboard goes on from where it was. */
  const wasLeftByKey = useRef(false)

  // Null means the edit was given up. isBusy is tested again here because a print can start while
  // the field is open.
  function finish(text: string | null) {
    // Comes before the early return, so the field closes whether or not the text is accepted.
    setTyping(false)
    if (text === null || isBusy) return
    // "12abc" gives 12, while an empty field or "-3" gives 0.
    const typed = Math.max(0, Number.parseInt(text, 10) || 0)
    // 99999 has five digits and is accepted; 100000 has six and is refused with a message, leaving
    // the count as it was.
    if (String(typed).length <= MOST_DIGITS) onCount(typed)
    else showLabelToast('That is too many stickers. The count was not changed.', 'error')
  }

  const label = `Edit sticker count for ${name}`
  return (
    <div className="flex items-center">
      <IconButton
        name={`Decrease stickers for ${name}`}
        icon={minus}
        disabled={isBusy || count === 0}
        onClick={() => onCount(count - 1)}
      />
      {isTyping ? (
        <input
          // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that was just pressed
          autoFocus
          inputMode="numeric"
          aria-label={label}
          className="ui-input w-16 px-1 text-center tabular-nums"
          defaultValue={count}
          {...typeOver}
          onBlur={event => wasLeftByKey.current || finish(event.target.value)}
          onKeyDown={event => {
            if (event.key !== 'Enter' && event.key !== 'Escape') return
            // Without this the same Enter could also press the count button, which takes the
            // field's place and its focus.
            event.preventDefault()
            // Keeps the key from handlers further up, where Escape might close more than this
            // field.
            event.stopPropagation()
            // Must be set before finish, which removes the input. A blur that follows would
            // otherwise call finish a second time and, after Escape, store the text that was just
            // given up.
            wasLeftByKey.current = true
            finish(event.key === 'Enter' ? event.currentTarget.value : null)
          }}
        />
      ) : (
        <Button
          variant="quiet"
          className="min-w-16 gap-1 px-1 tabular-nums"
          aria-label={`${label}: ${count}`}
          autoFocus={wasLeftByKey.current}
          disabled={isBusy}
          onClick={() => {
            // Cleared for each new edit, so that leaving the field by pointer saves through blur
            // again and the returning button does not pull the focus back.
            wasLeftByKey.current = false
            setTyping(true)
          }}
        >
          {count}
          <Icon of={edit} size={12} className="text-muted" />
        </Button>
      )}
      <IconButton
        name={`Increase stickers for ${name}`}
        icon={plus}
        disabled={isBusy}
        onClick={() => onCount(count + 1)}
      />
    </div>
  )
}
