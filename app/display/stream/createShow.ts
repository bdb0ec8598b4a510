import { createStore } from 'zustand/vanilla'
import { type DisplayCart, readDisplayCart } from '../../../common/display/cart'
import type { DisplayMedia } from '../../../common/display/media'
import { normalizeDisplayPrefs } from '../../../common/display/prefs'
import { displayPrefs } from '../displayPrefs'
import { cartNews, type DealToast } from './cartNews'
import { celebrating, isWorthShowing, lastBill, lastCart } from './keptSale'

const KEEP_CART_AFTER_MS = 1_000
const ADDED_MS = 900
const DEAL_MS = 3_600
const TOAST_MS = 3_000
const REMEMBERED_DELIVERIES = 64

export interface Celebration {
  /** Every start has a new one, and with it a new scene. */
  number: number
  /** Null in a preview. */
  bill: DisplayCart | null
  theme?: string
}

export interface ShowState {
  cart: DisplayCart | null
  /** It has lost its line to the server and sells on: what stands here may be another customer's. */
  isTillAway: boolean
  celebration: Celebration | null
  media: DisplayMedia[]
  /** The till shows it, too. */
  code: string
  /** Identities of the lines that flash. */
  added: readonly string[]
  deals: readonly string[]
  toast: (DealToast & { number: number }) | null
  /** Counts the bills begun; null when the video for the first item is not due. */
  itemClipTurn: number | null
  /** The celebration whose video has been played. */
  playedCelebration: number
}

export type Show = ReturnType<typeof createShow>

/** What a paired display shows. It goes on from what was stored; a light one has no flashes and toasts. */
export function createShow({ isLight }: { isLight: boolean }) {
  let paidBill = lastBill.read()
  let counter = 1
  let billsBegun = 0
  const deliveries: unknown[] = []
  const hadDeal = new Set<string>()
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const store = createStore<ShowState>(() => ({
    cart: lastCart.read(),
    isTillAway: false,
    celebration: paidBill && celebrating.read() ? { number: counter, bill: paidBill } : null,
    media: [],
    code: '',
    added: [],
    deals: [],
    toast: null,
    itemClipTurn: null,
    playedCelebration: counter,
  }))
  const { getState, setState } = store

  function after(name: string, ms: number, work: () => void): void {
    clearTimeout(timers.get(name))
    const run = () => {
      timers.delete(name)
      work()
    }
    timers.set(name, setTimeout(run, ms))
  }

  function keepCart(): void {
    const { cart } = getState()
    if (cart && !cart.completed && isWorthShowing(cart)) lastCart.write(cart)
    else lastCart.remove()
  }

  function endCelebration(): void {
    celebrating.remove()
    setState({ celebration: null })
  }

  function finishSaleDisplay(): void {
    paidBill = null
    lastBill.remove()
    endCelebration()
  }

  function celebrate(bill: DisplayCart): void {
    paidBill = bill
    lastBill.write(bill)
    celebrating.write(1)
    setState({ celebration: { number: ++counter, bill }, itemClipTurn: null })
  }

  function preview(theme: unknown): void {
    if (typeof theme === 'string' && theme)
      setState({ celebration: { number: ++counter, bill: null, theme } })
  }

  function showNews(cart: DisplayCart): void {
    const { added, deals, toast, isFirstItem } = cartNews(getState().cart, cart, hadDeal)
    if (added.length > 0) {
      setState({ added })
      after('added', ADDED_MS, () => setState({ added: [] }))
    }
    for (const deal of deals) {
      const others = () => getState().deals.filter(other => other !== deal)
      hadDeal.add(deal)
      setState({ deals: [...others(), deal] })
      after(`deal ${deal}`, DEAL_MS, () => setState({ deals: others() }))
    }
    if (toast) {
      setState({ toast: { ...toast, number: ++counter } })
      after('toast', TOAST_MS, () => setState({ toast: null }))
    }
    const hasClip = displayPrefs.read().itemAddVideo && getState().media.some(({ role }) => role === 'item')
    if (isFirstItem && hasClip) setState({ itemClipTurn: billsBegun++ })
  }

  function applyCart(cart: DisplayCart): void {
    const isOpen = !cart.completed && cart.items.length > 0
    if (!isOpen) {
      hadDeal.clear()
      setState({ toast: null })
    } else if (!isLight) showNews(cart)

    const isKnownBill = cart.bill_id !== '' && cart.bill_id === paidBill?.bill_id
    // Somebody else was served while this display was cut off.
    const isOutdated = paidBill !== null && cart.bill_id !== '' && !isKnownBill
    if (cart.completed && isWorthShowing(cart)) {
      if (!isKnownBill) celebrate(cart)
    } else if (isOutdated || (isOpen && (paidBill || getState().celebration))) finishSaleDisplay()
    setState({ cart, isTillAway: false })
    after('keep', KEEP_CART_AFTER_MS, keepCart)
  }

  function isRepeated(deliveryId: unknown): boolean {
    if (!deliveryId) return false
    if (deliveries.includes(deliveryId)) return true
    if (deliveries.push(deliveryId) > REMEMBERED_DELIVERIES) deliveries.shift()
    return false
  }

  return {
    store,
    preview,
    endCelebration,
    finishSaleDisplay,

    /** Takes a message of the server. */
    receive(message: Record<string, unknown>): void {
      const { type, prefs, media } = message
      if (type === 'cart' && !isRepeated(message.delivery_id)) applyCart(readDisplayCart(message))
      if (type === 'ping') setState({ isTillAway: message.is_till_away === true })
      if (type === 'celebrate_preview') preview(message.theme)
      if (type === 'settings' && prefs) displayPrefs.write(normalizeDisplayPrefs(prefs))
      if (type === 'settings' && Array.isArray(media)) setState({ media, code: String(message.code ?? '') })
    },

    /** For the moment when the page goes away. */
    flush(): void {
      if (timers.has('keep')) keepCart()
    },

    /** The pairing ends. */
    forget(): void {
      finishSaleDisplay()
      setState({ cart: null })
      keepCart()
    },

    stop(): void {
      for (const timer of timers.values()) clearTimeout(timer)
      timers.clear()
    },
  }
}
