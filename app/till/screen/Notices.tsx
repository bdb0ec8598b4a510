/*
 * Shows the till's passing messages, a toast and an out-of-stock banner, both asked for through
 * window events. useNewest turns the show and hide events of one name into state with a counting
 * id. That id is the key of the Notice, so a repeated message gets a new one with its full time. A
 * banner that appears hides the toast, and a flag in the module tells code outside React that it
 * is up.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useStore } from 'zustand'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { newItemFrom } from '../entry/newItemStart'
import { hideOutOfStockBanner, hideTillToast, type OutOfStockRequest, type ToastRequest } from './feedback'
import { Notice } from './Notice'
import { openLayer } from './openLayers'
import type { Till } from './tillStore'
import { STACKED } from './usePanels'

const TOAST_MS = 3000
const WITH_KEY_MS = 6000
const BANNER_MS = 3000

/** The newest request of a window event, until another event or the notice itself takes it away. */
function useNewest<Request>(name: string, isWanted: (request: Request) => unknown) {
  const [shown, setShown] = useState<{ id: number; request: Request } | null>(null)
  // isWanted is a dependency, so callers pass a function from the top of the module; one made
  // while drawing would take the listeners off and on each time.
  useEffect(() => {
    let id = 0
    // A show event without a usable request clears what stands, just as a hide event does.
    const show = ({ detail }: CustomEventInit<Request>) =>
      setShown(detail && isWanted(detail) ? { id: ++id, request: detail } : null)
    const hide = () => setShown(null)
    window.addEventListener(`${name}:show`, show as EventListener)
    window.addEventListener(`${name}:hide`, hide)
    return () => {
      window.removeEventListener(`${name}:show`, show as EventListener)
      window.removeEventListener(`${name}:hide`, hide)
    }
  }, [name, isWanted])
  return [shown, () => setShown(null)] as const
}

const hasMessage = ({ message }: ToastRequest) => message

/** The one line in which the till says what came of something. */
export function TillToast({ till }: { till: Till }) {
  const [toast, remove] = useNewest('posToast', hasMessage)
  // A form has its buttons where the toast would be.
  const isFormOpen = useStore(till, ({ layers }) => layers.some(({ name }) => !name.startsWith('search')))
  const isStacked = useMediaQuery(STACKED)
  // There it lies over the search bar, and gives way to what is typed.
  const giveWay = useEffectEvent(remove)
  // Only growing text removes the toast; deleting characters leaves it. The effect event calls the
  // latest remove without a new subscription at each drawing.
  useEffect(() => {
    if (!isStacked) return
    return till.subscribe(({ entry }, former) => {
      if (entry.searchText.length > former.entry.searchText.length) giveWay()
    })
  }, [till, isStacked])
  if (!toast) return null
  // A duration of 0 keeps the toast, also with a barcode. With one, 3000 is raised to 6000 while
  // 10000 stays, which leaves time to reach the button.
  const { message, barcode, isScanned, isFault, duration = TOAST_MS } = toast.request
  const addNewItem = () => openLayer(till, 'newItem', newItemFrom(barcode ?? '', isScanned))
  return (
    <Notice
      key={toast.id}
      isAbove={isFormOpen}
      tone={isFault ? 'bad' : message.startsWith('Added:') ? 'good' : 'plain'}
      duration={barcode && duration > 0 ? Math.max(WITH_KEY_MS, duration) : duration}
      action={barcode ? { label: 'Add New Item', run: addNewItem } : null}
      onGone={remove}
    >
      {message}
    </Notice>
  )
}

const hasProduct = ({ product }: OutOfStockRequest) => product

let isShown = false
export const isOutOfStockBannerVisible = () => isShown

/** Offers to sell what the stock says is not there. */
export function OutOfStockBanner() {
  const [banner, remove] = useNewest('posOutOfStock', hasProduct)
  useEffect(() => {
    isShown = banner !== null
    // Nothing else speaks beside it.
    if (banner) hideTillToast()
    return () => {
      isShown = false
    }
  }, [banner])
  if (!banner) return null
  const { product, onEnable } = banner.request
  return (
    <Notice
      key={banner.id}
      tone="bad"
      duration={BANNER_MS}
      action={{
        label: 'Enable & Add',
        hint: 'Enable sale out of stock and add to cart',
        // Notice calls this after it has gone. onEnable starts inside the chain, so a throw in it
        // is logged just like a rejected promise.
        run: () => {
          hideOutOfStockBanner()
          Promise.resolve()
            .then(onEnable)
            .catch(error =>
              logCaughtError('[PosOutOfStockBanner] onEnable failed', error, { level: 'error' }),
            )
        },
      }}
      onGone={remove}
    >
      {product.product_name || 'Item'} is out of stock
    </Notice>
  )
}
