/*
 * Draws one product as a card: selection box, photo, name, codes, figures and remarks, and a row
 * of buttons while it is expanded. Which card is expanded and which products are selected is
 * shared screen state, so a press changes that state and the card follows it. Controls within the
 * card call the shared product actions.
 */
import { memo } from 'react'
import { formatQuantity } from '../../../../common/money'
import { formatApiDateDotTime } from '../../../../common/time/dateDisplay'
import type { Product } from '../../../data/products/product'
import { keyOf } from '../../../data/records/links'
import { Button } from '../../../ui/controls/Button'
import { State } from '../../../ui/controls/State'
import { useProductActions } from '../actions/ProductActionsLayer'
import { useCatalogue } from '../catalogueState'
import { isExactCodeMatch, isProductActive } from '../groups/variantOptions'
import { isFavoriteProduct, parseProductTags } from '../productMarks'
import { screenState, toggleSelection, useScreen } from '../screenState'
import { useProductRights } from '../useProductRights'
import { ProductFigures } from './CardFigures'
import { CardFrame, CardName, VariantBadge } from './CardFrame'
import { ChannelButtons } from './ChannelButtons'
import {
  FavoriteStar,
  PhotoButton,
  SelectionBox,
  ShopfrontSwitch,
  useIsSelected,
  useRename,
} from './cardControls'
import { keepInPlace } from './keepInPlace'
import { ProductMetaLine } from './ProductMetaLine'

/**
 * Tags after the sixth are left off the card without a sign that there are more.
 */
const MOST_TAGS = 6

interface ProductCardProps {
  product: Product
  /** Of the group that it stands in, for a row without a name of its own. */
  groupName?: string
  isBare?: boolean
}

/**
 * `memo` skips the card while its props are the same. A product changed in place is the same
 * object, so such a change must reach the card through a hook, as it does for `movedAt` and the
 * stock.
 */
export const ProductCard = memo(function ProductCard({ product, groupName, isBare }: ProductCardProps) {
  const key = keyOf(product)
  // `||` rather than `??`, so that an empty name falls through to the next one too.
  const name = product.product_name || groupName || 'Unnamed product'
  // The dash stands for a missing code in the label and on the sticker button, which then leaves
  // out its #.
  const itemCode = product.item_code || '—'
  const actions = useProductActions()
  // One key serves the whole list, so opening a card closes the one that was open.
  const isExpanded = useScreen(state => state.expandedCard === key)
  const isSelected = useIsSelected([product])
  // Handed on only without a `groupName`; within a group the name of a row answers a press but no
  // hold.
  const rename = useRename(name, [product])
  // Like the stock, it changes within the product.
  const movedAt = useCatalogue(() => product._last_stock_movement_at || product.created_at)

  // Serves both the frame and the name. The name is a button inside the frame, and `CardFrame`
  // ignores clicks that land in a button, so one press does not toggle twice.
  function press() {
    // In selection mode a press marks the product and leaves the expanded card alone. The mode is
    // read at the press, so the card need not follow it.
    if (screenState.getState().selectionMode) return toggleSelection([product])
    keepInPlace(() => screenState.setState({ expandedCard: isExpanded ? null : key }))
  }

  return (
    <CardFrame
      label={`${name} ${product.variant_name ?? ''} · ${itemCode}`}
      data-product-id={key}
      {...{ isSelected, isBare }}
      isOpen={isExpanded}
      onPress={press}
    >
      <div className="flex items-start gap-3">
        <SelectionBox rows={[product]} />
        <PhotoButton product={product} name={name} />
        <div className="min-w-0 flex-1">
          <div className="flex items-start justify-between">
            <div className="min-w-0">
              <CardName
                name={name}
                end={product.variant_name && <VariantBadge>{product.variant_name}</VariantBadge>}
                isOpen={isExpanded}
                onPress={press}
                onRename={groupName === undefined ? rename : undefined}
              />
              <div className="flex flex-wrap gap-x-2 text-xs leading-5 text-muted tabular-nums">
                <button
                  type="button"
                  title="Click to print stickers"
                  className="relative rounded-small font-semibold before:absolute before:-inset-x-3 before:top-0 before:-bottom-3 hover:underline"
                  onClick={() => actions.setStickers(product)}
                >
                  {product.item_code && <span aria-hidden="true">#</span>}
                  {itemCode}
                </button>
                {product.barcode && <span className="wrap-anywhere">{product.barcode}</span>}
              </div>
            </div>
            <FavoriteStar product={product} isOn={isFavoriteProduct(product)} />
          </div>
          <p className="text-xs text-muted tabular-nums">{!!movedAt && formatApiDateDotTime(movedAt)}</p>
        </div>
      </div>
      <ProductMetaLine product={product} />
      <ProductFigures product={product} />
      <Remarks product={product} />
      {isExpanded && <ActionRow product={product} />}
    </CardFrame>
  )
})

/**
 * Two marks can stand together: 'need' with a quantity of 3 gives "Need to Buy" and "Purchased:
 * 3". The plain "Purchased" appears only for 'purchased' without a quantity above zero.
 */
export function PurchaseMarks({ product }: { product: Product }) {
  // An undefined quantity becomes NaN, which fails every comparison. That is why the last mark
  // asks `!(purchased > 0)`: with `<= 0` it would not show.
  const purchased = Number(product.purchased_quantity)
  return (
    <>
      {product.need_to_purchase === 'need' && <State tone="warn">Need to Buy</State>}
      {purchased > 0 && <State tone="info">Purchased: {formatQuantity(purchased)}</State>}
      {!(purchased > 0) && product.need_to_purchase === 'purchased' && <State>Purchased</State>}
    </>
  )
}

/**
 * The row hides itself while it has no content, so a part with nothing to show must draw nothing,
 * not an empty element.
 */
function Remarks({ product }: { product: Product }) {
  // Depends on the current search text, so the mark can come and go while the product stays the
  // same.
  const isMatch = useCatalogue(state => isExactCodeMatch(product, state.query))
  // Accepts a number or null as well; a warranty of blanks counts as none.
  const warranty = String(product.warranty ?? '').trim()
  return (
    <div className="flex flex-wrap items-center gap-1 empty:hidden">
      {!isProductActive(product) && <State tone="bad">Inactive</State>}
      {isMatch && <State tone="good">Exact match</State>}
      <PurchaseMarks product={product} />
      {parseProductTags(product.tags)
        .slice(0, MOST_TAGS)
        .map(tag => (
          <State key={tag}>{tag}</State>
        ))}
      {warranty && (
        <span title="Product warranty" className="flex max-w-full">
          <State>Warranty: {warranty}</State>
        </span>
      )}
      <ChannelButtons product={product} />
      <ShopfrontSwitch product={product} />
    </div>
  )
}

function ActionRow({ product }: { product: Product }) {
  const { canEditProducts, canDeleteProducts } = useProductRights()
  // The handlers can be taken off their object because none of them uses `this`.
  const { setStickers, adjustStock, edit, editTags, remove } = useProductActions()
  // Sticker and Stock are offered to everyone, and `adjustStock` itself tells a person who lacks
  // the right. The other three are left out when the right is missing.
  const offered = [
    { label: 'Sticker', act: setStickers },
    { label: 'Stock', act: adjustStock },
    canEditProducts && { label: 'Edit', act: edit },
    canEditProducts && { label: 'Tags', act: editTags },
    canDeleteProducts && { label: 'Delete', act: remove },
  ].filter(action => !!action)
  // The danger look goes by the identity of `remove`, so the list must hold that very function and
  // not a wrapper around it.
  return (
    <div className="flex flex-wrap gap-1">
      {offered.map(({ label, act }) => (
        <Button
          key={label}
          variant={act === remove ? 'danger' : 'quiet'}
          className="flex-auto px-2 text-sm"
          onClick={() => act(product)}
        >
          {label}
        </Button>
      ))}
    </div>
  )
}
