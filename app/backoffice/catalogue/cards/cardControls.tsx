/*
 * Small controls for a product card: a selection box, a photo button, a favorites star and a
 * shopfront switch, with hooks for the selected state and for renaming. They take the product or
 * rows as props and read modes, settings and rights from the shared stores. Nothing is changed
 * here directly: clicks go to the product actions, or to `toggleSelection` for the selection box.
 * Controls that can be switched off call their hooks first and return null only afterwards.
 */
import { useState } from 'react'
import type { Product } from '../../../data/products/product'
import { getProductImageUrls } from '../../../data/products/productImageUrls'
import { keyOf } from '../../../data/records/links'
import { classes } from '../../../ui/classes'
import { Icon } from '../../../ui/controls/Icon'
import { IconButton } from '../../../ui/controls/IconButton'
import { camera, check, shop, star } from '../../../ui/controls/icons'
import { useActionState } from '../actions/actionState'
import { useProductActions } from '../actions/ProductActionsLayer'
import { useCatalogue } from '../catalogueState'
import { isPublishedProduct } from '../productMarks'
import { toggleSelection, useScreen } from '../screenState'
import { useProductRights } from '../useProductRights'

type Rows = readonly Product[]

/**
 * True only in selection mode and when all rows are selected: of three rows with two selected it
 * is false. An empty list counts as selected in that mode, because `every` holds for no rows.
 */
export const useIsSelected = (rows: Rows) =>
  useScreen(({ selectionMode, selected }) => selectionMode && rows.every(row => selected.has(keyOf(row))))

/** What a hold on the name does. Names are changed where the list is grouped by them. */
export function useRename(name: string, rows: Rows): (() => void) | undefined {
  const actions = useProductActions()
  const { canEditProducts } = useProductRights()
  const isByName = useScreen(state => state.filters.groupBy === 'name')
  // Undefined unless the user may edit and the list is grouped by name, so a caller can tell that
  // a hold has nothing to do. The handler passes all rows along, as the new name is for the whole
  // group.
  return canEditProducts && isByName ? () => actions.renameGroup(name, rows) : undefined
}

/** Stands only in selection mode. */
export function SelectionBox({ rows, name }: { rows: Rows; name?: string }) {
  // Asked for before the return below, since React needs the same hooks in the same order at each
  // render.
  const isSelected = useIsSelected(rows)
  if (!useScreen(state => state.selectionMode)) return null
  // With a `name` the label stays the same, so `aria-pressed` has to tell the state. Without one
  // the label itself changes between Select and Deselect, and a pressed state on top would
  // contradict it.
  return (
    <button
      type="button"
      aria-label={name ?? (isSelected ? 'Deselect product' : 'Select product')}
      aria-pressed={name ? isSelected : undefined}
      className="-m-3 grid size-11 shrink-0 place-items-center rounded-control -outline-offset-4"
      onClick={() => toggleSelection(rows)}
    >
      <span
        className={classes(
          'grid size-5 place-items-center rounded-small',
          isSelected ? 'bg-accent text-on-accent' : 'border-[1.5px] border-muted',
        )}
      >
        {isSelected && <Icon of={check} size={16} />}
      </span>
    </button>
  )
}

/** The first photo, or a camera where there is none or it cannot be had. */
export function Photo({ address, name }: { address: string | undefined; name: string }) {
  // Keeps the address that failed, not a mere flag. When the product gets another photo the two
  // differ, and the new one is tried without any reset.
  const [missing, setMissing] = useState('')
  if (!address || address === missing) return <Icon of={camera} size={20} />
  return (
    <img
      src={address}
      alt={name}
      loading="lazy"
      decoding="async"
      className="size-14 shrink-0 rounded-control object-cover"
      onError={() => setMissing(address)}
    />
  )
}

/**
 * `relative` is what the photo count is positioned against. The box has the size of the photo
 * itself, so the card does not shift between camera and picture.
 */
export const PHOTO_BOX =
  'relative grid size-14 shrink-0 place-items-center rounded-control bg-raised text-muted'

export function PhotoButton({ product, name }: { product: Product; name: string }) {
  const actions = useProductActions()
  if (!useScreen(state => state.filters.showImages)) return null
  const photos = getProductImageUrls(product)
  // Only the hint differs. Both cases call `showPhotos`, which gets the product whether it has
  // photos or not. The count appears from two photos on: with three, the first is drawn and the
  // badge says 3.
  const title = photos.length > 0 ? 'Click to view photo' : 'Click to open camera'
  return (
    <button type="button" title={title} className={PHOTO_BOX} onClick={() => actions.showPhotos(product)}>
      <Photo address={photos[0]} name={name} />
      {photos.length > 1 && (
        <span
          title={`${photos.length} photos`}
          className="absolute -right-1 -bottom-1 flex items-center gap-0.5 rounded-small bg-ink px-1 text-xs text-bg"
        >
          <Icon of={camera} size={12} />
          {photos.length}
        </span>
      )}
    </button>
  )
}

/**
 * `isOn` comes from the caller. The star keeps no state, so it changes its look only when the
 * caller passes the new value.
 */
export function FavoriteStar({ product, isOn }: { product: Product; isOn: boolean }) {
  const actions = useProductActions()
  return (
    <IconButton
      name={isOn ? 'Remove from favorites' : 'Add to favorites'}
      icon={star}
      className={classes('-mt-2 -mr-2 self-start', isOn && 'text-accent [&_svg]:fill-current')}
      onClick={() => actions.toggleFavorite(product)}
    />
  )
}

/** Stands only in a business with an online shop. */
export function ShopfrontSwitch({ product }: { product: Product }) {
  const actions = useProductActions()
  // Looked up by key in the list of products being published, so only the card concerned shows the
  // hourglass and is announced as busy.
  const isBusy = useActionState(state => state.publishing.includes(keyOf(product)))
  if (!useCatalogue(state => state.shopfrontEnabled)) return null
  const isPublished = isPublishedProduct(product)
  // Used only while the product is unpublished. It changes the hint and not the click, which
  // reaches `toggleShopfront` with or without a photo.
  const hint =
    getProductImageUrls(product).length > 0 ? 'Publish to shopfront' : 'Add a photo first to publish'
  return (
    <span
      title={isPublished ? 'Published on shopfront — click to unpublish' : hint}
      className="-my-1 ml-auto flex"
    >
      <button
        type="button"
        aria-label={isPublished ? 'Hide from shopfront' : 'Show on shopfront'}
        aria-busy={isBusy}
        className={classes('ui-btn ui-btn--icon', isPublished ? 'ui-btn--success' : 'ui-btn--ghost')}
        onClick={() => actions.toggleShopfront(product)}
      >
        {isBusy ? '⏳' : <Icon of={shop} />}
      </button>
    </span>
  )
}
