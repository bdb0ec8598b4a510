/*
 * Draws one found product as a card and reports what is pressed on it. The card changes neither
 * the bill nor the store: each press goes to onAction as the product and the name of an action.
 * The quantity on the bill decides whether a hold or a right click on the quick button may take
 * one off, and the stock decides whether that button is there at all.
 */
import { memo, useState } from 'react'
import { formatQuantity, formatRupeesCompact } from '../../../common/money'
import { readNumber } from '../../../common/text/numbers'
import type { Product } from '../../data/products/product'
import { getProductThumbnailUrl } from '../../data/products/productImageUrls'
import { Icon } from '../../ui/controls/Icon'
import { plus } from '../../ui/controls/icons'
import { wouldExceedStock } from '../cart/outOfStock'
import { usePress } from '../keypad/usePress'

export type CardAction = 'select' | 'pictures' | 'quickAdd' | 'quickRemove'

interface ResultCardProps {
  product: Product
  /** How many of it are on the bill. */
  quantity: number
  isFocused: boolean
  onAction: (product: Product, action: CardAction) => void
}

/**
 * Inclusive: 10 warns and 11 does not. The all-items dialog and the picker for shared codes use
 * the same limit.
 */
export const LOW_STOCK = 10

/**
 * memo compares props by identity, so a card is spared a new drawing only while the parent passes
 * the same product object and the same onAction function.
 */
export const ResultCard = memo(function ResultCard({
  product,
  quantity,
  isFocused,
  onAction,
}: ResultCardProps) {
  const isOut = wouldExceedStock(product, 1)
  const stock = readNumber(product.stock) ?? 0
  const picture = getProductThumbnailUrl(product)
  const name = product.product_name || 'Unnamed Product'
  // undefined leaves a data attribute out. A plain false would be written as the text "false", and
  // a selector that asks only whether the attribute is there would still match.
  return (
    <li className="till-card" data-focused={isFocused || undefined} data-out={isOut || undefined}>
      <button type="button" className="till-card__main" onClick={() => onAction(product, 'select')}>
        <span className="till-card__name">{name}</span>
        {product.variant_name && <span>{product.variant_name}</span>}
        <span className="till-card__code">
          {product.item_code || 'N/A'}
          {product.barcode && ` · ${product.barcode}`}
        </span>
        <b>{formatRupeesCompact(product.selling_price || product.unit_price)}</b>
        <span data-tone={stock <= LOW_STOCK ? 'warn' : undefined}>Stock: {formatQuantity(stock)}</span>
      </button>
      {picture && <Picture address={picture} name={name} onPress={() => onAction(product, 'pictures')} />}
      {quantity > 0 && <span className="till-card__quantity">{formatQuantity(quantity)}</span>}
      {!isOut && <QuickButton quantity={quantity} onAction={action => onAction(product, action)} />}
    </li>
  )
})

function Picture({ address, name, onPress }: { address: string; name: string; onPress: () => void }) {
  const [isBroken, setBroken] = useState(false)
  // When the image fails to load the whole button goes, so no empty frame is left to press.
  if (isBroken) return null
  return (
    <button type="button" tabIndex={-1} className="till-card__picture" onClick={onPress}>
      <img src={address} alt={name} loading="lazy" decoding="async" onError={() => setBroken(true)} />
    </button>
  )
}

/** Adds one more and leaves the results open; held, it takes one off. */
function QuickButton({ quantity, onAction }: { quantity: number; onAction: (action: CardAction) => void }) {
  // With nothing on the bill there is no hold action, in step with the hint, which then speaks of
  // adding only.
  const press = usePress({
    onPress: () => onAction('quickAdd'),
    onHold: quantity > 0 ? () => onAction('quickRemove') : undefined,
  })
  const hint = quantity > 0 ? 'Tap to add, long-press to remove' : 'Add to cart'
  return (
    <button
      type="button"
      className="till-card__quick"
      aria-label={hint}
      title={hint}
      {...press}
      onContextMenu={event => {
        event.preventDefault()
        // Button 2 is the right mouse button. A long touch can raise this event as well, and the
        // test leaves that to onHold, so that one hold does not take off two. The browser's menu
        // is kept away in both cases.
        if (quantity > 0 && event.button === 2) onAction('quickRemove')
      }}
    >
      <Icon of={plus} size={20} />
    </button>
  )
}
