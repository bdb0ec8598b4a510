/*
 * Keeps the page that is shown in a store and mirrors its name in the browser's history, so that
 * Back and Forward work. Opening a page adds a history entry, replacing one overwrites the current
 * entry, and popstate brings the store back in line. Only the name lies in the history; the
 * product and checkout details live in the store alone. followHistory has to run at the start for
 * Back to have any effect on the store.
 */
import { create } from 'zustand'
import type { ShopCartLine } from '../../../common/shop/cart'
import type { ShopProduct } from '../../../common/shop/catalogue'
import type { PlacedOrder } from '../../../common/shop/orders'

/**
 * The pages that Back and Forward may restore. "confirm" is left out, so returning to its entry
 * shows the catalogue.
 */
const PAGES = ['catalog', 'product', 'cart', 'checkout', 'favourites', 'account'] as const
type Page = (typeof PAGES)[number] | 'confirm'

interface Navigation {
  page: Page
  product?: ShopProduct
  isChatOrder: boolean
  /** One product that is ordered from its own page, without the cart. */
  directLine?: ShopCartLine & { brand: string | null }
  /** `unsentLink`: the order request, where the browser would not open its window. */
  placed?: PlacedOrder & { unsentLink: string | null }
  layer?: 'sidebar' | 'signIn'
}

export const useNavigation = create<Navigation>(() => ({ page: 'catalog', isChatOrder: false }))

/**
 * The undefined is needed: setState merges, so a key left out would keep the old line.
 */
const NO_CHECKOUT = { isChatOrder: false, directLine: undefined }

export const showLayer = (layer?: Navigation['layer']) => useNavigation.setState({ layer })

export function openShopPage(page: Page, state: Partial<Navigation> = {}): void {
  // Going from one product to another adds no entry. Only the product in the store changes, and
  // Back leaves the product page at once.
  if (history.state?.sfPage !== page) history.pushState({ sfPage: page }, '')
  useNavigation.setState({ ...state, page, layer: undefined })
  scrollTo(0, 0)
}

/** In place of the page shown, to which Back will not lead. */
export function replaceShopPage(page: Page, state: Partial<Navigation> = {}): void {
  history.replaceState({ ...history.state, sfPage: page }, '')
  // Spreading false adds nothing, so the checkout is reset only on the way to the catalogue.
  useNavigation.setState({ ...(page === 'catalog' && NO_CHECKOUT), ...state, page })
  scrollTo(0, 0)
}

export const openProduct = (product: ShopProduct) => openShopPage('product', { product })

export const openCheckout = (how: Partial<Pick<Navigation, 'isChatOrder' | 'directLine'>> = {}) =>
  openShopPage('checkout', { ...NO_CHECKOUT, ...how })

export const goBack = () => history.back()

export function followHistory(): void {
  history.replaceState({ sfPage: 'catalog' }, '')
  addEventListener('popstate', ({ state }) => {
    // An entry without a known name, such as one made by a link within the page, counts as the
    // catalogue.
    const page = PAGES.find(name => name === state?.sfPage) ?? 'catalog'
    useNavigation.setState({
      page,
      layer: undefined,
      ...(page === 'catalog' && { product: undefined }),
      ...((page === 'catalog' || page === 'cart') && NO_CHECKOUT),
    })
  })
}
