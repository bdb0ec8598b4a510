/*
 * Keeps a shopper's cart, favourites, sign-in token and profile on the device, under keys that
 * carry the shop's slug. Cart changes are written locally first and, for a signed-in shopper, sent
 * to the account a moment later as one whole cart. Signing in or starting with a token merges the
 * account's cart and favourites into the local ones. Answers that arrive after the token has
 * changed are dropped, so one person's data does not end up with another.
 */
import { sumOf } from '../../../common/money'
import { mergeCarts, type ShopCartLine, withProduct, withQuantity } from '../../../common/shop/cart'
import type { ShopProduct } from '../../../common/shop/catalogue'
import { type ShopCustomer, type ShopOrderItem, subtotalOf } from '../../../common/shop/orders'
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsColon } from '../../foundation/slot'
import { replaceShopPage, showLayer, useNavigation } from './navigation'
import { SLUG, shopRequest } from './shopRequest'

// What this device keeps of one shop's shopper. All its windows show the same.

const CART_PUSH_AFTER_MS = 800

const keyOf = (name: string) => lsColon(`store:${SLUG}:${name}`)
const listOf = (stored: unknown) => (Array.isArray(stored) ? stored : [])

/**
 * Stored data may be damaged or of another shape, so lines without a finite price or with a
 * quantity below 1 are dropped on reading.
 */
const cart = deviceSetting<ShopCartLine[]>(keyOf('cart'), stored =>
  listOf(stored).filter(line => Number.isFinite(line?.price) && line.qty >= 1),
)
const token = deviceSetting(keyOf('token'), stored => (typeof stored === 'string' ? stored : null))
const favourites = deviceSetting<number[]>(keyOf('favs'), listOf)
/**
 * Object() turns null or a missing value into an object, so that asking for its name cannot throw.
 */
const customer = deviceSetting<ShopCustomer | null>(keyOf('customer'), stored =>
  typeof Object(stored).name === 'string' ? Object(stored) : null,
)

/** What was typed at the checkout, for as long as this window is open: the device may be somebody else's. */
export const typedAtCheckout = {
  read(): Record<string, string> {
    try {
      return JSON.parse(sessionStorage.getItem(keyOf('checkout')) ?? '{}')
    } catch {
      return {}
    }
  },
  write(typed: Record<string, string>): void {
    try {
      sessionStorage.setItem(keyOf('checkout'), JSON.stringify(typed))
    } catch {
      // A storage that is closed keeps nothing.
    }
  },
}

export const readToken = token.read
export const useCustomer = customer.use
export const useFavourites = favourites.use

export function useCart() {
  const lines = cart.use()
  return { lines, count: sumOf(lines, line => line.qty), total: subtotalOf(lines) }
}

/**
 * The token is read at the time of the call, so this must come after signIn has written it.
 */
export const askAccount = <Answer>(path: string, body?: object) =>
  shopRequest<Answer>(`/customer/${path}`, { token: token.read(), ...body })

/**
 * At most one push is waiting. Its body is fixed when the cart changes, so it carries the token
 * that was valid then, even if the shopper signs out before the timer ends.
 */
let waitingPush: { timer: number; body: object } | undefined

/**
 * Called by the timer or early when the page is hidden, whichever comes first; the later call
 * finds nothing waiting. Keepalive lets the request outlive the page.
 */
function pushCart(): void {
  if (!waitingPush) return
  clearTimeout(waitingPush.timer)
  // The next change sends the whole cart again.
  shopRequest('/customer/cart/sync', waitingPush.body, { keepalive: true }).catch(() => {})
  waitingPush = undefined
}

function storeCart(lines: ShopCartLine[]): void {
  cart.write(lines)
  if (!token.read()) return
  // Each change restarts the wait, so five quick clicks lead to one request with the final
  // quantities.
  clearTimeout(waitingPush?.timer)
  const items = lines.map(line => ({ product_id: line.id, quantity: line.qty }))
  waitingPush = {
    timer: window.setTimeout(pushCart, CART_PUSH_AFTER_MS),
    body: { token: token.read(), items },
  }
}

export const addToCart = (product: ShopProduct, qty = 1) => storeCart(withProduct(cart.read(), product, qty))
export const setCartQuantity = (id: number, qty: number) => storeCart(withQuantity(cart.read(), id, qty))
export const emptyCart = () => storeCart([])

/**
 * Subtracts what was ordered and does not empty the cart, so goods added beyond the order stay: 3
 * in the cart less 2 ordered leaves 1. Ordered products that are not in the cart are passed over.
 */
export function takeOutOfCart(ordered: Pick<ShopOrderItem, 'product_id' | 'quantity'>[]): void {
  for (const { product_id, quantity } of ordered) {
    const line = cart.read().find(({ id }) => id === product_id)
    if (line) setCartQuantity(line.id, line.qty - quantity)
  }
}

export function toggleFavourite(id: number): void {
  const others = favourites.read().filter(one => one !== id)
  // If taking the id out changed nothing, it was not a favourite before and now becomes one.
  const favourite = others.length === favourites.read().length
  favourites.write(favourite ? [...others, id] : others)
  // The wanted state: the account may never have heard of a favourite from before the sign-in.
  if (token.read()) askAccount('favourites/toggle', { product_id: id, favourite }).catch(() => {})
}

async function mergeCustomerData(): Promise<void> {
  // Remembered to notice a sign-out or another sign-in while the answers are on their way.
  const askedWith = token.read()
  if (!askedWith) return
  // Must be read before the requests are sent, as the state against which later changes are
  // recognised.
  const before = cart.read()
  const answers = await Promise.all([
    askAccount<{ product_ids: number[] }>('favourites'),
    askAccount<ShopCartLine[]>('cart'),
  ]).catch(() => null)
  if (!answers || token.read() !== askedWith) return
  const [{ product_ids }, lines] = answers
  favourites.write([...new Set([...favourites.read(), ...product_ids])])

  const now = cart.read()
  // Undefined for a product that is not in the cart. Missing both before and now counts as
  // unchanged, so a product only the account knows is let in. One removed meanwhile had a quantity
  // before and has none now, so its saved line is left out.
  const quantityIn = (of: ShopCartLine[], id: number) => of.find(line => line.id === id)?.qty
  // What the shopper has changed meanwhile is newer than this answer.
  const unchanged = lines.filter(({ id }) => quantityIn(now, id) === quantityIn(before, id))
  storeCart(mergeCarts(now, unchanged))
}

/**
 * Meant to run once at the start, since every call adds the listeners again.
 */
export function startShopper(): void {
  void mergeCustomerData()
  // A push that died with the page would bring removed goods back at the next start.
  addEventListener('pagehide', pushCart)
  // Phones may end a hidden page without a pagehide event, so hiding it already sends the cart.
  document.addEventListener('visibilitychange', () => document.hidden && pushCart())
}

/**
 * A refused request throws before anything is written. The token has to be stored before the
 * merge, which does nothing without one.
 */
export async function signIn(path: 'login' | 'register', form: object): Promise<void> {
  const answer = await shopRequest<{ token: string; customer: ShopCustomer }>(`/customer/${path}`, form)
  token.write(answer.token)
  customer.write(answer.customer)
  showLayer()
  void mergeCustomerData()
}

/**
 * The cart and favourites stay on the device. What was typed at the checkout is cleared, as it may
 * hold personal details.
 */
export function signOut(): void {
  token.remove()
  customer.remove()
  typedAtCheckout.write({})
  if (useNavigation.getState().page === 'account') replaceShopPage('catalog')
}

/**
 * Contact and address go to two separate requests. If either fails, the error reaches the caller
 * and the local profile stays as it was. On success the new fields are laid over the stored ones,
 * unless the token has changed in the meantime.
 */
export async function saveShopProfile(profile: ShopCustomer): Promise<void> {
  const askedWith = token.read()
  const { address, ...contact } = profile
  await Promise.all([askAccount('update-profile', contact), askAccount('update-address', { address })])
  if (token.read() === askedWith) customer.write({ ...customer.read(), ...profile })
}
