/*
 * Draws the products of one category, supplier or brand as a single card that opens into a panel
 * of its records. Which row is chosen and whether the group is open come from the shared group
 * choices, looked up by `rows`, and pressing the card or a chip writes back to them. The figures,
 * photo and star belong to one product, the chosen row or else the first. Closed, the card offers
 * a chip for each row that `chipRowsOf` returns; open, the panel takes their place. In selection
 * mode the same presses select instead of opening or choosing.
 */
import { useId, useMemo } from 'react'
import { formatQuantity, formatRupeesCompact } from '../../../../common/money'
import type { Product } from '../../../data/products/product'
import { keyOf } from '../../../data/records/links'
import { Icon } from '../../../ui/controls/Icon'
import { grid, tag, truck } from '../../../ui/controls/icons'
import { Dot } from '../../../ui/controls/State'
import { useLongPress } from '../../../ui/controls/useLongPress'
import { useProductActions } from '../actions/ProductActionsLayer'
import { combinedStockTone, ProductFigures, STOCK_HOLD_MS } from '../cards/CardFigures'
import { CardFrame, CardName, VariantBadge } from '../cards/CardFrame'
import { FavoriteStar, PhotoButton, SelectionBox, useIsSelected } from '../cards/cardControls'
import { keepInPlace } from '../cards/keepInPlace'
import { PurchaseMarks } from '../cards/ProductCard'
import { ProductMetaLine } from '../cards/ProductMetaLine'
import { useCatalogue, useStockOf } from '../catalogueState'
import { isFavoriteProduct } from '../productMarks'
import { screenState, toggleSelection, useScreen } from '../screenState'
import { Chips, OptionChip } from './chips'
import { chooseRow, setGroupOpen, useGroupChoices } from './groupChoices'
import { OpenHint } from './groupFigures'
import { RecordsPanel } from './RecordsPanel'
import { chipRowsOf, inVariantOrder } from './variantOptions'

const KIND_ICONS = { category: grid, supplier: truck, brand: tag }
/**
 * Below this the name gets a dot: a stock of 3 gives the warning tone, 0 the bad one, and 10 none.
 */
const LOW_STOCK = 10

interface AttributeGroupProps {
  kind: keyof typeof KIND_ICONS
  name: string
  rows: readonly Product[]
}

/** A category, a supplier or a brand, with the figures of one of its products. */
export function AttributeGroupCard({ kind, name, rows }: AttributeGroupProps) {
  // Ties the name button to the panel that it opens.
  const panelId = useId()
  const { isOpen, chosen } = useGroupChoices(rows, {})
  // Without a choice the first row lends its figures, and an empty group falls back to a product
  // without fields. `chosen` is kept apart because the variant badge and the code appear only
  // after a real choice.
  const product = chosen ?? rows[0] ?? {}
  const stock = useStockOf(product)
  const isSelected = useIsSelected(rows)
  const isLowStockFirst = useScreen(state => state.filters.sortLowStock)
  // Yields a constant false unless low stock comes first, so that changes of stock matter to the
  // chips only when their order depends on them.
  const stockChanges = useCatalogue(state => isLowStockFirst && state.stockChanges)
  // `stockChanges` is not passed on; it is listed so that the rows are arranged anew after a
  // change of stock, although `rows` is still the same array. The first chip also decides whether
  // the hint says "Variants" or "Items".
  const chips = useMemo(() => chipRowsOf(rows, isLowStockFirst), [rows, isLowStockFirst, stockChanges])
  // The records are put in order only for an open panel. A closed card skips that work.
  const records = useMemo(() => (isOpen ? inVariantOrder(rows) : []), [rows, isOpen])

  function press() {
    // The mode is read at the moment of the press, so this handler needs no subscription to it.
    // Selecting takes all rows of the group together, and opening goes through `keepInPlace`
    // because the panel changes the height of the list.
    if (screenState.getState().selectionMode) toggleSelection(rows)
    else keepInPlace(() => setGroupOpen(rows, !isOpen))
  }

  return (
    <>
      <CardFrame label={name} {...{ isOpen, isSelected }} onPress={press}>
        <div className="flex items-start gap-3">
          <SelectionBox rows={rows} />
          <PhotoButton product={product} name={name} />
          <div className="min-w-0 flex-1">
            <CardName
              {...{ name, isOpen }}
              start={stock < LOW_STOCK && <Dot tone={stock === 0 ? 'bad' : 'warn'} />}
              end={
                <>
                  <Icon of={KIND_ICONS[kind]} size={15} className="text-muted" />
                  {chosen?.variant_name && <VariantBadge>{chosen.variant_name}</VariantBadge>}
                </>
              }
              controls={panelId}
              onPress={press}
            />
            <p className="truncate text-xs leading-5 text-muted">
              {[chosen?.item_code && `Code: ${chosen.item_code}`, product.product_name]
                .filter(Boolean)
                .join(' · ')}
            </p>
          </div>
          <FavoriteStar product={product} isOn={isFavoriteProduct(product)} />
        </div>
        <ProductMetaLine product={product} />
        <ProductFigures product={product} />
        <OpenHint
          isOpen={isOpen}
          text={`${formatQuantity(rows.length)} ${chips[0]?.variant_name ? 'Variants' : 'Items'}`}
        >
          <PurchaseMarks product={product} />
        </OpenHint>
        {!isOpen && (
          <Chips
            label={`Choose a product of ${name}`}
            items={chips}
            active={chosen}
            renderChip={row => (
              <RowChip
                key={keyOf(row)}
                row={row}
                isChosen={row === chosen}
                onChoose={() => chooseRow(rows, row)}
              />
            )}
          />
        )}
      </CardFrame>
      {isOpen && <RecordsPanel id={panelId} label={name} groupName={name} records={records} />}
    </>
  )
}

/**
 * A component of its own because each chip calls hooks for its own row, which could not be done
 * inside the callback that draws the chips.
 */
function RowChip({ row, isChosen, onChoose }: { row: Product; isChosen: boolean; onChoose: () => void }) {
  const actions = useProductActions()
  const stock = useStockOf(row)
  const isSelecting = useScreen(state => state.selectionMode)
  // Only this row, unlike the box on the card, which stands for the whole group.
  const isSelected = useIsSelected([row])
  // A tap selects or chooses depending on the mode. Holding leads to the purchased quantity in
  // either mode.
  const press = useLongPress({
    onTap: () => (isSelecting ? toggleSelection([row]) : keepInPlace(onChoose)),
    onHold: () => actions.setPurchased(row),
    holdMs: STOCK_HOLD_MS,
  })
  // A missing quantity becomes NaN, which is not above 0, so no figure is shown. A stored "3" is
  // shown as +3.
  const purchased = Number(row.purchased_quantity)
  const variantHint = isSelecting
    ? 'Tap to select this variant'
    : 'Click to view details | Long press or right-click to adjust purchased quantity'
  // Rows without a variant name are labelled by their price. A negative stock is written as 0 on
  // the chip, while the title of such a row gives it as it is: -2 reads 0 and "Stock: -2".
  return (
    <OptionChip
      label={row.variant_name || formatRupeesCompact(row.selling_price)}
      title={row.variant_name ? variantHint : `Click to view details - Stock: ${stock}`}
      isOn={isSelecting ? isSelected : isChosen}
      {...press}
    >
      <span className={combinedStockTone(stock)}>
        <span className="sr-only">Stock </span>
        {formatQuantity(Math.max(stock, 0))}
      </span>
      {row.need_to_purchase === 'need' && (
        <>
          <Dot tone="warn" />
          <span className="sr-only"> Need to Buy</span>
        </>
      )}
      {purchased > 0 && (
        <span className="text-info">
          <span className="sr-only"> Purchased </span>+{formatQuantity(purchased)}
        </span>
      )}
    </OptionChip>
  )
}
