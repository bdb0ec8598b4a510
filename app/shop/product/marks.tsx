/*
 * Small pieces that the product card and the product page share: the stock mark, the price and the
 * favourite button. Price and favourite button read the shop and shopper state themselves, so
 * callers pass only a product or an id.
 */
import type { ShopProduct } from '../../../common/shop/catalogue'
import { classes } from '../../ui/classes'
import { IconButton } from '../../ui/controls/IconButton'
import { heart } from '../../ui/controls/icons'
import { useShop } from '../state/shop'
import { toggleFavourite, useFavourites } from '../state/shopper'

/**
 * Still counts as low: 10 gives "Only 10 left", while 11 gives the plain number, or "11 in stock"
 * in the long form.
 */
const LOW_STOCK = 10

/**
 * A missing display price counts as 0, so it doesn't mark a product as reduced. An equal price is
 * no reduction either.
 */
export const isReduced = ({ price, display_price }: ShopProduct) => (display_price ?? 0) > price

/** Lies over the product's picture. */
export function StockMark({ product, isLong }: { product: ShopProduct; isLong?: boolean }) {
  // Fractions are cut off, so 10.7 counts as 10 and is low, and 0.5 counts as 0.
  const stock = Math.trunc(product.stock)
  if (!product.in_stock)
    return (
      <span className="pointer-events-none absolute inset-0 grid place-items-center bg-bg/55">
        <span className="rounded-full bg-ink px-3 py-1 text-sm font-semibold text-bg">Out of Stock</span>
      </span>
    )
  // In stock but without a whole piece to count: no mark is drawn. Written as a negation so that
  // NaN ends here too.
  if (!(stock > 0)) return null
  const isLow = stock <= LOW_STOCK
  const plenty = isLong ? `${stock} in stock` : stock
  const place =
    'pointer-events-none absolute top-2 left-2 rounded-full bg-bg px-2 py-0.5 text-xs font-semibold'
  return <span className={classes(place, isLow && 'text-bad')}>{isLow ? `Only ${stock} left` : plenty}</span>
}

export function Price({ product, className }: { product: ShopProduct; className?: string }) {
  const { money } = useShop()
  return (
    <span className="flex flex-wrap items-baseline gap-x-2 tabular-nums">
      <strong className={classes('font-semibold text-accent-ink', className)}>{money(product.price)}</strong>
      {isReduced(product) && <s className="text-sm text-muted">{money(product.display_price ?? 0)}</s>}
    </span>
  )
}

export function FavouriteButton({ id, className }: { id: number; className?: string }) {
  // Read from the shared list, so every button for the same id changes together after a toggle.
  const isFavourite = useFavourites().includes(id)
  return (
    <IconButton
      name={isFavourite ? 'Remove from favourites' : 'Add to favourites'}
      icon={heart}
      iconSize={20}
      className={classes(isFavourite ? 'text-bad *:fill-current' : 'text-ink', className)}
      onClick={() => toggleFavourite(id)}
    />
  )
}
