/*
 * Decides what a shopper sees: a status screen until the shop is loaded, then the current page
 * with a possible layer over it. ShopApp joins three sources, namely the loading state, the
 * navigation state and the browser's connection. statusOf turns the first and the last into a
 * notice, while Page picks the page from the navigation state and falls back to the catalogue.
 * Losing the connection after loading adds a banner and leaves the page in place.
 */
import { type ReactNode, useSyncExternalStore } from 'react'
import { APP_SLOT } from '../foundation/slot'
import { Button } from '../ui/controls/Button'
import { Icon } from '../ui/controls/Icon'
import { shop, wifiOff } from '../ui/controls/icons'
import { Spinner } from '../ui/controls/Spinner'
import { ShopAccountPage } from './account/ShopAccountPage'
import { ShopAuthDialog } from './account/ShopAuthDialog'
import { CataloguePage } from './catalogue/CataloguePage'
import { ShopFavouritesPage } from './catalogue/ShopFavouritesPage'
import { ShopSidebar } from './catalogue/ShopSidebar'
import { ShopCartPage } from './checkout/ShopCartPage'
import { ShopCheckoutPage } from './checkout/ShopCheckoutPage'
import { ShopOrderConfirmation } from './checkout/ShopOrderConfirmation'
import { Notice } from './parts/Notice'
import { ShopProductPage } from './product/ShopProductPage'
import { useNavigation } from './state/navigation'
import { loadShop, useShopLoading } from './state/shop'
import { useCustomer } from './state/shopper'
import { SLUG } from './state/shopRequest'

const WRONG_ADDRESS =
  APP_SLOT === 'test'
    ? 'Open a test store from Shopfront → Overview.'
    : 'Please check the link you were given.'

/**
 * Defined outside the component so that its identity stays the same. A new function on each render
 * would make useSyncExternalStore unsubscribe and subscribe again.
 */
function followConnection(changed: () => void): () => void {
  for (const name of ['online', 'offline']) addEventListener(name, changed)
  return () => {
    for (const name of ['online', 'offline']) removeEventListener(name, changed)
  }
}

export function ShopApp() {
  const { loaded, fault } = useShopLoading()
  const layer = useNavigation(state => state.layer)
  const isOnline = useSyncExternalStore(followConnection, () => navigator.onLine)

  if (loaded)
    return (
      <div className="flex min-h-dvh flex-col text-md [overflow-wrap:anywhere]">
        {!isOnline && (
          <p
            role="status"
            className="flex items-center justify-center gap-2 bg-warn-soft p-2 text-sm text-warn"
          >
            <Icon of={wifiOff} size={16} /> You are offline — showing cached data
          </p>
        )}
        <Page />
        {layer === 'sidebar' && <ShopSidebar />}
        {layer === 'signIn' && <ShopAuthDialog />}
      </div>
    )
  return <main className="grid min-h-dvh place-items-center text-md">{statusOf(fault, isOnline)}</main>
}

/**
 * The order of the checks matters. Without a slug there is no store to wait for, and without a
 * fault the spinner stays, even offline. A fault while offline is put down to the connection; a
 * fault while online shows its own text and a button that calls loadShop.
 */
function statusOf(fault: string | undefined, isOnline: boolean): ReactNode {
  if (!SLUG) return <Notice icon={shop} title="Store not found" text={WRONG_ADDRESS} />
  if (!fault)
    return (
      <p role="status" className="grid justify-items-center gap-4 text-muted">
        <Spinner size={36} /> Loading store
      </p>
    )
  if (!isOnline) return <Notice icon={wifiOff} title="You are offline" text="Check your connection" />
  return (
    <Notice icon={shop} title="Store not found" text={fault}>
      <Button size="lg" onClick={loadShop}>
        Try Again
      </Button>
    </Notice>
  )
}

function Page() {
  const { page, product, placed } = useNavigation()
  const customer = useCustomer()
  // A page that lacks its data, such as 'confirm' without placed or 'account' without a customer,
  // falls through to the catalogue.
  if (page === 'confirm' && placed) return <ShopOrderConfirmation {...placed} />
  if (page === 'checkout') return <ShopCheckoutPage />
  // The key mounts a fresh page for another product, so no local state carries over.
  if (page === 'product' && product) return <ShopProductPage key={product.id} product={product} />
  if (page === 'cart') return <ShopCartPage />
  if (page === 'account' && customer) return <ShopAccountPage customer={customer} />
  if (page === 'favourites') return <ShopFavouritesPage />
  return <CataloguePage />
}
