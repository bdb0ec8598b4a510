/*
 * Puts together the owner's shop page: the tabs, and in their place a single order while one is
 * opened. Settings, summary and orders are read at this level and handed down, so a change of tab
 * does not throw them away. navigate and afterMove ask again for what may have changed by then,
 * and useShopSettings lets the answer of a save stand in for the server's reading until a newer
 * one arrives.
 */
import './shopfrontPage.css'
import { useEffect, useState } from 'react'
import type { OwnerOrderEntry } from '../../../common/shop/orders'
import type { ShopSettings } from '../../../common/shop/settings'
import { onAppEvent } from '../../foundation/events'
import { useServer } from '../../foundation/reading/useServer'
import { APP_SLOT } from '../../foundation/slot'
import { Button } from '../../ui/controls/Button'
import { LoadingArea } from '../../ui/controls/Spinner'
import { State } from '../../ui/controls/State'
import { Tabs } from '../../ui/controls/Tabs'
import { Message } from '../../ui/form/Message'
import { Figures } from '../../ui/page/Figures'
import { PageIcon } from '../../ui/page/icons/PageIcon'
import { OrderDetail } from './orders/OrderDetail'
import { OrderList } from './orders/OrderList'
import { useOrders } from './orders/useOrders'
import { ShopProducts } from './products/ShopProducts'
import { ShopLink, testShopUrl } from './ShopLink'
import { StoreSetup } from './setup/StoreSetup'
import { managePath } from './shopfrontManageRequest'
import type { OrderSummary } from './studio/Overview'
import { ShopfrontStudio } from './studio/ShopfrontStudio'
import { isStudioTab, SHOPFRONT_TABS, type ShopfrontTab } from './tabs'

/** The owner's side of the online shop: its design, products, orders and settings. */
export function ShopfrontPage({ userId, businessId }: { userId: unknown; businessId: number }) {
  const [tab, setTab] = useState<ShopfrontTab>('dashboard')
  // Holds the entry itself, not its id, so the order's page can show name, phone and number before
  // its own reading is in. It stays as it was when opened, even if the list is reloaded.
  const [opened, setOpened] = useState<OwnerOrderEntry | null>(null)
  const { settings, error, reload, hold } = useShopSettings(businessId)
  // Asked again every minute, so the badge on the orders tab follows orders that come in while the
  // page is open.
  const summary = useServer<OrderSummary>(managePath('summary', businessId), { everyMs: 60_000 })
  // As a hook it has to be called on every tab, so it is told whether its tab is the one showing.
  const orders = useOrders(businessId, tab === 'orders')

  function navigate(next: ShopfrontTab) {
    setTab(next)
    // The studio changes tabs through this function as well, so a move that starts there refreshes
    // the figures too.
    if (next === 'dashboard' || next === 'orders') summary.reload()
  }
  // Called after failed moves as well: the list and the pending count may be out of date either
  // way.
  function afterMove() {
    orders.reload()
    summary.reload()
  }

  // Waits only for the first answer or fault. After a fault the tabs are still drawn, with the
  // message and a button to try again, and products and orders can be opened without the settings.
  if (!settings && !error) return <LoadingArea label="Loading your shop" />
  // Counts as 0 until the summary is read, which also keeps the badge away.
  const pending = summary.data?.orders.pending ?? 0
  const tabs = SHOPFRONT_TABS.map(({ id, label, icon }) => ({
    id,
    label: (
      <span className="flex items-center justify-center gap-1.5">
        <PageIcon name={icon} size={18} />
        {label}
        {id === 'orders' && pending > 0 && <State tone="warn">{pending}</State>}
      </span>
    ),
  }))
  const help = SHOPFRONT_TABS.find(({ id }) => id === tab)?.help
  return (
    <>
      {opened && (
        <OrderDetail
          entry={opened}
          businessId={businessId}
          chatUrl={settings?.chat_url}
          onMoved={afterMove}
          onBack={() => setOpened(null)}
        />
      )}
      {/* Only hidden: the design and what is typed into the settings stay. */}
      <div hidden={opened !== null} className="shopfront-page">
        <Tabs label="Shopfront" tabs={tabs} value={tab} onChange={navigate}>
          <div className="grid grid-cols-1 gap-space">
            {!settings && (
              <div className="grid justify-items-start gap-2">
                <Message isFault>{error}</Message>
                <Button variant="quiet" onClick={reload}>
                  Try again
                </Button>
              </div>
            )}
            {help && <p className="text-muted">{help}</p>}
            {settings && !isStudioTab(tab) && <StatusBar settings={settings} />}
            {settings && (
              <>
                <ShopfrontStudio
                  userId={userId}
                  settings={settings}
                  summary={summary.error ? undefined : summary.data}
                  activeTab={tab}
                  onNavigate={navigate}
                />
                <div hidden={tab !== 'settings'}>
                  <StoreSetup settings={settings} onSaved={hold} />
                </div>
              </>
            )}
            {tab === 'products' && <ShopProducts businessId={businessId} storeUrl={settings?.store_url} />}
            {tab === 'orders' && <OrderList orders={orders} onOpen={setOpened} />}
          </div>
        </Tabs>
      </div>
    </>
  )
}

function useShopSettings(businessId: number) {
  const { data, error, reload } = useServer<ShopSettings>(managePath('settings', businessId))
  /** What a save answered, until the server is heard again. */
  const [saved, setSaved] = useState<{ settings: ShopSettings; over: typeof data }>()
  // The server counts a product as shown only once the push has brought it there.
  useEffect(() => onAppEvent('outboxChange', change => change.pushFinished && reload()))
  // Stays while the server is asked again: the screen must not fall back to loading and lose what is typed.
  const [lastError, setLastError] = useState(error)
  // React allows setting state while rendering as long as it settles: on the next pass both are
  // equal and the condition is false. A later success does not clear the last error, but the page
  // shows it only where there are no settings.
  if (error && error !== lastError) setLastError(error)
  // The saved settings count only while `data` is the very object that they were laid over. A new
  // reading is another object and takes over by itself, without `saved` being cleared; if the
  // reload brings nothing new, the saved ones stay.
  return {
    settings: saved && saved.over === data ? saved.settings : data,
    error: lastError,
    reload,
    // Shows what was saved at once, then asks the server again. `over` has to be the reading of
    // this moment, or the comparison above would discard the saved settings straight away.
    hold(settings: ShopSettings) {
      setSaved({ settings, over: data })
      reload()
    },
  }
}

function StatusBar({ settings }: { settings: ShopSettings }) {
  const figures = [
    { label: 'On the shop', value: settings.published_products.toLocaleString() },
    {
      label: 'Shop',
      value: settings.shopfront_enabled ? 'Open' : 'Closed',
      sign: Number(settings.shopfront_enabled),
    },
  ]
  // Without a slug there is no address to build, so the customer link is left out.
  return (
    <Figures label="State of the shop" figures={figures}>
      {settings.shopfront_slug && (
        <p className="grid gap-1">
          <span className="text-sm text-muted">Customer link</span>
          <ShopLink to={testShopUrl(settings.shopfront_slug)}>
            {APP_SLOT === 'test' ? 'Open test shop' : 'Open shop'}
          </ShopLink>
        </p>
      )}
    </Figures>
  )
}
