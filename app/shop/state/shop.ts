/*
 * Loads the public shop and holds what its screens need. The shop, categories, first products and
 * home page are requested together; then the title, theme and product list are set, and only after
 * that is the shop published as loaded. The collections follow on their own, since the screens can
 * do without them. Screens read the result through useShop, which adds ready-made helpers for
 * money and chat links.
 */
import { create } from 'zustand'
import type {
  PublicShop,
  ShopCategory,
  ShopCollections,
  ShopProductsPage,
} from '../../../common/shop/catalogue'
import type { ShopDesign } from '../../../common/shop/design/design'
import { isShopDesign, normalizeShopDesign } from '../../../common/shop/design/normalizeShopDesign'
import { messagingAppLink, normaliseMessagingNumber, shopMoney } from '../../../common/shop/messages'
import { PAGE_SIZE, showFirstPage } from './catalogue'
import { shopRequest } from './shopRequest'
import { applyShopTheme } from './theme'

interface Loaded {
  shop: PublicShop
  design: ShopDesign | null
  categories: ShopCategory[]
  homeCategories: ShopCategory[]
}

export const useShopLoading = create<{ loaded?: Loaded; groups?: ShopCollections; fault?: string }>(
  () => ({}),
)

export async function loadShop(): Promise<void> {
  useShopLoading.setState({ fault: undefined })
  try {
    // The first three must all succeed, or the whole load fails. Only the home page may be
    // missing, and its categories are then replaced by the full list.
    const [shop, categories, page, home] = await Promise.all([
      shopRequest<PublicShop | null>(''),
      shopRequest<ShopCategory[]>('/categories'),
      shopRequest<Partial<ShopProductsPage>>(`/products?limit=${PAGE_SIZE}&skip=0`),
      shopRequest<{ categories?: ShopCategory[] }>('/homepage').catch(() => null),
    ])
    if (!shop) throw new Error('Store not found')
    // A stored design is normalised before use. Without a valid one the design is null, and the
    // theme falls back to the shop's single colour.
    const design = isShopDesign(shop.homepage_config) ? normalizeShopDesign(shop.homepage_config) : null
    document.title = shop.business_name || 'Shop'
    applyShopTheme(design?.theme, shop.theme_color)
    // Asked for with the same page size as later queries, so loading more goes on right after
    // these products.
    showFirstPage(page)
    useShopLoading.setState({
      loaded: { shop, design, categories, homeCategories: home?.categories ?? categories },
    })
    shopRequest<ShopCollections>('/collections').then(
      groups => useShopLoading.setState({ groups }),
      () => {}, // The link tiles are then gathered from the loaded products.
    )
  } catch (error) {
    // A thrown value without a message still needs a text here, because an empty fault would look
    // like no fault.
    useShopLoading.setState({ fault: (error instanceof Error && error.message) || 'Store not found' })
  }
}

/** For the screens, which are drawn only once the shop has come. */
export function useShop() {
  const loaded = useShopLoading(state => state.loaded)
  if (!loaded) throw new Error('The shop is not loaded yet.')
  const { shop } = loaded
  // The phone number stands in when no separate chat number is set.
  const waNumber = normaliseMessagingNumber(shop.whatsapp || shop.phone)
  return {
    ...loaded,
    storeName: shop.shop_name || shop.business_name,
    waNumber,
    money: (amount: number) => shopMoney(shop.currency, amount),
    chatLink: (text: string) => messagingAppLink(waNumber, text, shop.chat_url),
  }
}
