import { useEffect, useEffectEvent, useState } from 'react'
import { followNotificationPresses } from '../agent/push/notificationPresses'
import { getReportPreferences } from '../data/reports/preferences'
import { tryOpenCustomerDisplay } from '../display/window/launcher'
import { onAppEvent } from '../foundation/events'
import { getStartupPage } from '../foundation/generalSettings'
import {
  currentEntry,
  goBackOnePage,
  type PageEntry,
  type PageParams,
  pushPage,
  replacePage,
} from '../foundation/pageHistory'
import { isLayerOpen } from '../ui/layers/layers'
import { hasUnsavedWork, leavePage } from '../ui/layers/unsavedWork'
import { openAfterDialogs } from './afterDialogs'
import { isPage, titleOf } from './pages'

export interface Place {
  page: string
  params: PageParams
}

const toPlace = (page: string, params: PageParams = {}): Place => ({
  // An entry of an older version may name a page that is gone.
  page: isPage(page) ? page : 'dashboard',
  params,
})

function firstPlace(): Place {
  // The return from the sign-in at Meta, which the shop's page completes.
  const isMetaSignIn = new URLSearchParams(location.search).get('meta_oauth')
  return toPlace(isMetaSignIn ? 'metaShop' : getStartupPage())
}

/** Which page is shown, in step with the browser's history. */
export function useNavigation() {
  const [place, setPlace] = useState(firstPlace)

  /** The person may have chosen it on another device. Whoever has begun something here by then stays. */
  const goToLateStartPage = useEffectEvent((known: string) => {
    const page = getStartupPage()
    if (page === known || place.page !== known || isLayerOpen() || hasUnsavedWork()) return
    replacePage(page)
    setPlace(toPlace(page))
  })

  useEffect(() => {
    keepInside(firstPlace().page)
    const known = getStartupPage()
    void getReportPreferences().then(() => goToLateStartPage(known))

    function onHistoryMove({ state }: PopStateEvent) {
      const entry: Partial<PageEntry> = state ?? currentEntry()
      if (isFloor(entry)) return history.forward()
      const { page = 'dashboard', depth, __modal, ...params } = entry
      setPlace(toPlace(page, params))
    }
    window.addEventListener('popstate', onHistoryMove)
    return () => window.removeEventListener('popstate', onHistoryMove)
  }, [])

  useEffect(
    () =>
      onAppEvent('navigateToPage', ({ page, productId, openCustomerAccount }) => {
        if (!page) return
        if (page === 'pos') tryOpenCustomerDisplay()
        const product = page === 'editProduct' && productId ? productId : undefined
        const customerAccount =
          page === 'customers' && openCustomerAccount
            ? { customer: openCustomerAccount, key: Date.now() }
            : undefined
        leavePage(() => {
          // All other senders write the entry themselves, or mean that there is none.
          if (page === 'expenses' || product) pushPage(page, product ? { productId: product } : undefined)
          setPlace(toPlace(page, { productId: product, customerAccount }))
        })
      }),
    [],
  )

  const openFromNotification = useEffectEvent((page: string) => {
    if (page !== place.page) openPage(page)
  })

  useEffect(() => {
    let stopWaiting = () => {}
    const stopFollowing = followNotificationPresses(page => {
      stopWaiting()
      if (isPage(page)) stopWaiting = openAfterDialogs(titleOf(page), () => openFromNotification(page))
    })
    return () => {
      stopFollowing()
      stopWaiting()
    }
  }, [])

  function openPage(page: string, params?: PageParams) {
    leavePage(() => {
      pushPage(page, params)
      setPlace(toPlace(page, params))
    })
  }

  function goHome() {
    leavePage(() => {
      replacePage('dashboard')
      setPlace(toPlace('dashboard'))
    })
  }

  return {
    place,
    openPage,
    goBack() {
      if (!goBackOnePage()) goHome()
    },
    goHome,
  }
}

const FLOOR = -1
const isFloor = ({ depth }: Partial<PageEntry>) => depth === FLOOR

/** Back on the first page would leave the application, perhaps in the middle of a sale. An entry below it catches that. */
function keepInside(page: string): void {
  const entry = currentEntry()
  if (entry.page && !isFloor(entry)) {
    // After a reload the application begins anew, and the entry must not bring back what was shown before.
    replacePage(page)
  } else {
    history.replaceState({ page, depth: FLOOR } satisfies PageEntry, '')
    pushPage(page)
  }
}
