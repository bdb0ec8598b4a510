/*
 * Draws the two product-specific parts of a sticker row: the words about the goods, and the count
 * as a button that turns into a text field when pressed. The count shown comes from the row, and a
 * new one leaves through `onCount` when the field loses focus. What is typed stays in the input
 * until then, so nothing is stored per keystroke.
 */
import { useState } from 'react'
import { formatRupees } from '../../../../../common/money'
import type { PendingStickerItem } from '../../../../data/stickers/pendingStickers'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { edit } from '../../../../ui/controls/icons'
import { State } from '../../../../ui/controls/State'
import { useTypeOver } from '../../../../ui/form/useTypeOver'
import { formatStickerDate } from '../stickerZpl'

/**
 * Drops false and empty facts before joining, so that a missing one leaves no stray bullet: 'A1',
 * '' and '₹5' become 'A1 • ₹5'.
 */
const joined = (...facts: (string | false)[]) => facts.filter(Boolean).join(' • ')

export function ProductWords({ row }: { row: PendingStickerItem }) {
  return (
    <>
      <span className="ui-row__title">
        {row.product_name || 'Unnamed Product'} {row.variant_name && <State>{row.variant_name}</State>}
      </span>
      <span className="ui-row__note">
        {joined(row.item_code || 'N/A', row.category_name, formatRupees(row.selling_price))}
      </span>
      <span className="ui-row__note">
        {joined(
          row.expiry_date && `Exp: ${formatStickerDate(row.expiry_date)}`,
          row.manufacture_date && `Mfg: ${formatStickerDate(row.manufacture_date)}`,
          row.display_price > 0 && `Display: ${formatRupees(row.display_price)}`,
          row.manufacturer,
        )}
      </span>
    </>
  )
}

export function ProductCount({
  row,
  onCount,
}: {
  row: PendingStickerItem
  /**
   * Called whenever the field is left, also when the number did not change.
   */
  onCount: (count: number) => void
}) {
  const [isTyping, setTyping] = useState(false)
  const typeOver = useTypeOver()
  const label = `Stickers of ${row.product_name}`
  if (!isTyping) {
    return (
      <Button
        variant="quiet"
        className="w-20 flex-none tabular-nums"
        title="Click to edit count"
        aria-label={`${label}: ${row.sticker_count}`}
        onClick={() => setTyping(true)}
      >
        {row.sticker_count}
        <Icon of={edit} size={12} className="text-muted" />
      </Button>
    )
  }
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that was just pressed
      autoFocus
      inputMode="numeric"
      maxLength={5}
      aria-label={label}
      className="ui-input w-20 flex-none text-center tabular-nums"
      defaultValue={row.sticker_count}
      {...typeOver}
      onBlur={event => {
        setTyping(false)
        // An emptied field parses to NaN and becomes 0, while "12a" gives 12.
        onCount(Number.parseInt(event.target.value, 10) || 0)
      }}
      onKeyDown={event => {
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        // Keeps both keys from handlers further up, which might act on them as well.
        event.stopPropagation()
        // The old number is put back before the blur, because the blur handler reads the field:
        // Escape therefore reports the unchanged count. Enter goes the same way with what was
        // typed.
        if (event.key === 'Escape') event.currentTarget.value = String(row.sticker_count)
        event.currentTarget.blur()
      }}
    />
  )
}
