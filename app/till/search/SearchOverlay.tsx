/*
 * Chooses what lies over the cart for the typed text: the customer picker, the employee list, or
 * the earlier searches together with the result cards. It only reads the layers, the results and
 * the focus from the till store; the search that fills them runs elsewhere. A press on a result
 * card goes through one shared handler to act, while the card for a new item goes to takeResult.
 */
import { Suspense, useCallback, useSyncExternalStore } from 'react'
import { useStore } from 'zustand'
import { type Product, productIds } from '../../data/products/product'
import { getProductImageUrls } from '../../data/products/productImageUrls'
import { DATABASE_BLOCKED_KEY } from '../../foundation/indexedDb'
import { readSetting } from '../../foundation/settingsStore'
import { useRecordsComing } from '../../storage/live/useRecordsComing'
import { Icon } from '../../ui/controls/Icon'
import { plus } from '../../ui/controls/icons'
import { findProductLine } from '../cart/bill'
import { addToCart, removeFromCart, updateCartQuantity } from '../cart/operations'
import { catalogue } from '../catalogue/catalogue'
import { isCustomerSearch } from '../customer/waiting'
import { mayAddItems } from '../entry/newItemStart'
import { STORAGE_FAULT } from '../register/describeRegisterError'
import { CustomerPicker, EmployeeResults } from '../screen/DialogHost'
import { playRemoveBeep } from '../screen/feedback'
import { openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { isAddingStock } from '../stock/addStock'
import { isEmployeeSearch } from './clockEmployee'
import { NO_PRODUCTS_YET, takeProduct, takeResult } from './enter'
import { type CardAction, ResultCard } from './ResultCard'
import { SearchHistory } from './SearchHistory'

/** What the typed text finds, over the cart: the keypad and the payment keys stay in reach. */
export function SearchOverlay({ till }: { till: Till }) {
  // The selector gives a boolean, so changes to other layers do not draw the overlay again.
  const hasResults = useStore(till, ({ layers }) => layers.some(({ name }) => name === 'searchResults'))
  const hasHistory = useStore(till, ({ layers }) => layers.some(({ name }) => name === 'searchHistory'))
  const searchText = useStore(till, state => state.entry.searchText)
  // Asked before the layers are looked at: followSearch closes searchResults for a text that
  // begins with "@" or "&", yet these lists must still show.
  if (isCustomerSearch(searchText))
    return (
      <Suspense>
        <CustomerPicker till={till} />
      </Suspense>
    )
  if (isEmployeeSearch(searchText))
    return (
      <Suspense>
        <EmployeeResults till={till} typed={searchText} />
      </Suspense>
    )
  if (!hasResults && !hasHistory) return null
  // The history is drawn beside the results too, and draws nothing itself when no entry fits.
  return (
    <div className="till-results" data-full={hasResults}>
      <SearchHistory till={till} typed={searchText} />
      {hasResults && <Results till={till} typed={searchText.trim()} />}
    </div>
  )
}

function Results({ till, typed }: { till: Till; typed: string }) {
  const results = useStore(till, state => state.entry.results)
  // Below 0 no card is marked. A value equal to results.length means the card for a new item,
  // which stands behind the last product.
  const resultFocus = useStore(till, state => state.entry.resultFocus)
  const bill = useStore(till, state => state.bill)
  const canAddItems = useStore(till, mayAddItems)
  const areComing = useRecordsComing(true)
  // Subscribes to the catalogue itself, because the store need not change at the moment when the
  // catalogue becomes whole.
  const isWhole = useSyncExternalStore(catalogue.subscribe, catalogue.isWhole)
  // One function for all cards, so that a card is drawn again only when it changed.
  const onAction = useCallback((product: Product, action: CardAction) => act(till, product, action), [till])

  // Nothing could be read, so that nothing is found.
  if (catalogue.all().length === 0 && readSetting(DATABASE_BLOCKED_KEY) === 'true')
    return <p className="p-4">{STORAGE_FAULT}</p>
  // Nobody is invited to enter anew what the shop has.
  if (results.length === 0 && (areComing || !isWhole))
    return <p className="p-4">{areComing && !navigator.onLine ? NO_PRODUCTS_YET : 'Loading products…'}</p>
  // Who may add items passes on to the grid, which then holds just the card for a new item.
  if (results.length === 0 && !canAddItems) return <p className="p-4">Nothing found for “{typed}”.</p>
  return (
    <ul className="till-results__grid">
      {results.map((product, position) => {
        // The first id is the key, so a card keeps its identity when an arriving product moves it.
        // The bill is searched with all ids.
        const ids = productIds(product)
        return (
          <ResultCard
            key={ids[0]}
            product={product}
            quantity={findProductLine(bill, ids)?.quantity ?? 0}
            isFocused={position === resultFocus}
            onAction={onAction}
          />
        )
      })}
      {canAddItems && (
        <li className="till-card till-card--new" data-focused={resultFocus === results.length || undefined}>
          <button type="button" className="till-card__main" onClick={() => takeResult(till, results.length)}>
            <Icon of={plus} size={28} />
            <b>Add New Item</b>
            <span>“{typed}”</span>
          </button>
        </li>
      )}
    </ul>
  )
}

/**
 * The order of the cases is the rule. Removing comes first and so works on the bill even while
 * stock is added; after that, adding stock takes over the other actions, so that neither quickAdd
 * nor a press on the card sells. Pictures of a product without images fall through to takeProduct.
 */
function act(till: Till, product: Product, action: CardAction): void {
  const images = getProductImageUrls(product)
  if (action === 'quickRemove') {
    // Read from the store at the press, as the handler outlives many drawings. A quantity of 3
    // becomes 2, a quantity of 1 or less removes the line, and without a line nothing happens.
    const line = findProductLine(till.getState().bill, productIds(product))
    if (line && line.quantity > 1) {
      playRemoveBeep()
      updateCartQuantity(till, line.cart_item_id, line.quantity - 1)
    } else if (line) removeFromCart(till, line.cart_item_id)
  } else if (isAddingStock(till.getState())) takeProduct(till, product)
  else if (action === 'pictures' && images.length > 0)
    openLayer(till, 'pictures', { images, currentIndex: 0 })
  else if (action === 'quickAdd') addToCart(till, product, { keepSearch: true })
  else takeProduct(till, product)
}
