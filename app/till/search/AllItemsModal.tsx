/*
 * Shows the first products of the catalogue, or of a search, as picture cards to be taken by a
 * tap, a typed code or the keypad. The typed text lives in the till's store, so the search bar,
 * the field here and the keypad all change one string, and a deferred copy of it drives the
 * search. The press handlers do not close the dialog after a choice: a listener on the store does,
 * once the bill's lines change or the stock dialog opens.
 */
import { useDeferredValue, useEffect, useMemo, useSyncExternalStore } from 'react'
import { useStore } from 'zustand'
import { formatQuantity, formatRupeesCompact } from '../../../common/money'
import { readNumber } from '../../../common/text/numbers'
import { type Product, productIds } from '../../data/products/product'
import { getProductImageUrls, getProductThumbnailUrl } from '../../data/products/productImageUrls'
import { SearchField } from '../../ui/form/SearchField'
import { Dialog } from '../../ui/layers/Dialog'
import { Notice } from '../../ui/lists/ListNotice'
import { Picture } from '../../ui/pictures/Picture'
import { wouldExceedStock } from '../cart/outOfStock'
import { catalogue } from '../catalogue/catalogue'
import { hasFunctionKeys } from '../keypad/functionKeys'
import { closeLayer, openLayer, takeKeypad } from '../screen/openLayers'
import { setSearchText, type Till } from '../screen/tillStore'
import { isAddingStock } from '../stock/addStock'
import { handleBarcodeScan, takeProduct } from './enter'
import { LOW_STOCK } from './ResultCard'

/**
 * The notice under the field spells this number out, so the two have to change together.
 */
const MOST_SHOWN = 50

function sellTyped(till: Till): void {
  const { searchText } = till.getState().entry
  // A text that matches no code does nothing here, so Enter on half a name leaves the list as it
  // stands.
  if (catalogue.byCode(searchText).matches.length > 0) handleBarcodeScan(till, searchText)
}

/** The bill lies under the pictures: "-" must not take goods off it, nor Enter pay it. */
function searchByKeypad(till: Till): () => void {
  // Reads the text from the store at each key, not from the last drawing, so quick keys add up:
  // "4" and then "7" gives "47".
  const change = (next: (typed: string) => string) =>
    setSearchText(till, next(till.getState().entry.searchText))
  return takeKeypad(till, {
    type: key => change(typed => typed + key),
    backspace: () => change(typed => typed.slice(0, -1)),
    clear: () => change(() => ''),
    submit: () => sellTyped(till),
  })
}

/** The products as pictures, for goods that are found by sight. What is typed here stands in the search bar too. */
export function AllItemsModal({ till }: { till: Till }) {
  const typed = useStore(till, state => state.entry.searchText)
  // Trimmed for the search alone; the field keeps the spaces. Deferred so that a typed letter can
  // be drawn before the cards are.
  const wanted = useDeferredValue(typed.trim())
  // The memo below does not read it, but as a dependency it makes the list anew when the catalogue
  // changes while the text stays the same.
  const version = useSyncExternalStore(catalogue.subscribe, catalogue.version)
  const products = useMemo(
    () => (wanted ? catalogue.search(wanted) : catalogue.all()).slice(0, MOST_SHOWN),
    [wanted, version],
  )
  const close = () => closeLayer(till, 'allItems')
  // Whichever way the choice went through: a tap, a code, the offer to sell beyond the stock, the stock dialog.
  useEffect(
    () =>
      till.subscribe(({ bill, layers }, former) => {
        const isForStock = layers.some(({ name }) => name === 'stockAdjustment')
        // Lines are compared by identity, so a change counts when it brings a new array. The stock
        // dialog needs its own test, since opening it leaves the bill as it was.
        const isChosen = bill.lines !== former.bill.lines || isForStock
        // closeLayer sets the state even when it finds nothing to close, and that calls this
        // listener again. Without the test for the layer, an open stock dialog would keep it
        // calling itself without end.
        if (isChosen && layers.some(({ name }) => name === 'allItems')) closeLayer(till, 'allItems')
      }),
    [till],
  )

  // The function that takeKeypad returns serves as the clean-up: the keypad is let go with the
  // dialog, unless another target has taken it in the meantime.
  useEffect(() => searchByKeypad(till), [till])

  function pressPicture(product: Product) {
    const images = getProductImageUrls(product)
    // A product with pictures shows them and is not taken. One without is treated like a tap on
    // its card, except that wouldExceedStock can hold it back, and that test is passed over while
    // stock is being added.
    if (images.length > 0) openLayer(till, 'pictures', { images, currentIndex: 0 })
    else if (isAddingStock(till.getState()) || !wouldExceedStock(product, 1)) takeProduct(till, product)
  }

  return (
    <Dialog title="All Items" size="full" place="inside" focusesClose={!hasFunctionKeys()} onClose={close}>
      <SearchField
        label="Search items"
        placeholder="Search items..."
        value={typed}
        onChange={text => setSearchText(till, text)}
        onKeyDown={({ key }) => key === 'Enter' && sellTyped(till)}
      />
      {!wanted && products.length >= MOST_SHOWN && (
        <p role="status" className="-my-1.5 text-sm text-muted">
          Showing the first 50 items
        </p>
      )}
      {products.length === 0 && <Notice title="No products found" />}
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,220px),1fr))] gap-2">
        {products.map(product => (
          <ItemCard
            key={productIds(product)[0]}
            product={product}
            onPress={() => takeProduct(till, product)}
            onPicture={() => pressPicture(product)}
          />
        ))}
      </ul>
    </Dialog>
  )
}

/**
 * Two buttons share the card, since a picture and a product answer a press differently. The
 * picture is kept out of the tab order, so Tab goes from product to product.
 */
function ItemCard({
  product,
  onPress,
  onPicture,
}: {
  product: Product
  onPress: () => void
  onPicture: () => void
}) {
  // Where readNumber gives null the card shows 0. Whether the product is out is a separate
  // question, put to wouldExceedStock with the product itself.
  const stock = readNumber(product.stock) ?? 0
  const isOut = wouldExceedStock(product, 1)
  const name = [product.product_name || 'Unnamed Product', product.variant_name].filter(Boolean).join(' · ')
  return (
    <li className="flex overflow-clip rounded-control border border-line">
      <button
        type="button"
        tabIndex={-1}
        aria-label={`Picture of ${name}`}
        className="shrink-0"
        onClick={onPicture}
      >
        <Picture address={getProductThumbnailUrl(product)} className="h-full min-h-18 w-18" />
      </button>
      <button
        type="button"
        className="grid min-w-0 flex-1 grid-cols-1 p-2 text-left text-sm -outline-offset-2"
        onClick={onPress}
      >
        <span className={`line-clamp-2 text-base font-semibold ${isOut ? 'text-muted' : ''}`}>{name}</span>
        <span className="truncate text-muted">{product.item_code || 'N/A'}</span>
        <span className="flex flex-wrap items-end justify-between gap-x-2">
          {formatRupeesCompact(product.selling_price || product.unit_price)}
          <span className={isOut ? 'text-bad' : stock <= LOW_STOCK ? 'text-warn' : 'text-muted'}>
            Stock: {formatQuantity(stock)}
          </span>
        </span>
      </button>
    </li>
  )
}
