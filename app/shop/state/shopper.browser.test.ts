/*
 * Plays a sign-in with a faked server whose saved cart arrives late, and checks the cart that is
 * finally sent back.
 */
import { expect, test, vi } from 'vitest'
import type { ShopProduct } from '../../../common/shop/catalogue'
import { addToCart, setCartQuantity, signIn } from './shopper'

test('what a shopper changes while his saved cart is on its way stays as he changed it', async () => {
  const product = (id: number) => ({ id, price: 10 }) as ShopProduct // the cart needs no more
  const saved = [1, 2, 3].map(id => ({ id, price: 10, qty: 1 }))
  let answerCart = (_lines: typeof saved) => {}
  let kept: { product_id: number; quantity: number }[] = []
  // Keyed by the last part of the address. The cart's answer stays open until the test resolves
  // it, which leaves time for changes in between.
  const answers: Record<string, (body: { items: typeof kept }) => unknown> = {
    login: () => ({ token: 'a', customer: { name: 'Kumari' } }),
    favourites: () => ({ product_ids: [] }),
    cart: () =>
      new Promise<typeof saved>(resolve => {
        answerCart = resolve
      }),
    sync({ items }) {
      kept = items
    },
  }
  vi.spyOn(window, 'fetch').mockImplementation(async (address, init) => {
    const answer = answers[String(address).split('/').at(-1) ?? '']
    return Response.json((await answer?.(JSON.parse(String(init?.body)))) ?? {})
  })
  addToCart(product(1))
  addToCart(product(2))
  await signIn('login', {})
  addToCart(product(1), 2)
  setCartQuantity(2, 0)
  answerCart(saved)
  // Product 1 went from 1 to 3 and product 2 was removed, so both saved lines are ignored. Only
  // product 3 comes in from the account. Polling is needed because the push waits for a timer.
  await expect
    .poll(() => kept)
    .toEqual([
      { product_id: 1, quantity: 3 },
      { product_id: 3, quantity: 1 },
    ])
})
