/*
 * Sets up an open online shop for tests and provides the calls they make to it. openOnlineShop
 * builds on pushingShop and saves the settings through the real route, so they pass the same
 * checks as an owner's. orderOf repeats the charges set there, 300 and 50, and the two must change
 * together: two soaps come to 2 × 150 + 300 + 50 = 650.
 */
import type { Config } from '../config'
import type { Ground } from '../http/ground'
import { pushingShop } from '../sync/push/testing'
import { unique } from '../testing'

/** An open online shop with a courier at 300, packing at 50 and cash on delivery. */
export async function openOnlineShop(settings: Partial<Config> = {}, outside: Partial<Ground> = {}) {
  const shop = await pushingShop(settings, outside)
  // A slug can belong to one shop only, so each call needs a fresh one.
  const slug = unique('shop')
  const manage = (method: 'GET' | 'PATCH', path: string, body?: object, by = shop.owner) =>
    by.call(method, `/api/v1/shopfront-manage/${path}`, body)
  await manage('PATCH', 'settings', {
    shopfront_enabled: true,
    shopfront_slug: slug,
    packing_charge: 50,
    free_delivery_above: 1500,
    delivery_options: [{ id: 'courier', name: 'Courier', charge: 300 }],
    payment_options: [{ id: 'cod', name: 'Cash on Delivery' }],
  })
  /** As a stranger; with a body it is a POST. */
  const ask = async (path: string, payload?: object) => {
    const url = `/api/v1/shopfront/${slug}${path}`
    // Sent without a session, so it sees only what the public routes give.
    const answer = await shop.server.app.inject({ method: payload ? 'POST' : 'GET', url, payload })
    return { status: answer.statusCode, body: answer.json() }
  }
  // Given fields come last, so a test can still add a hidden product with shopfront_published
  // false.
  const show = (fields: Record<string, unknown> = {}) =>
    shop.addProduct({ shopfront_published: true, ...fields })
  return { ...shop, slug, manage, ask, show }
}

/** Of soap at 150, as the checkout sends it. */
export const orderOf = (product_id: number, quantity: number, fields: object = {}) => ({
  order_key: crypto.randomUUID(),
  customer_name: 'Nimal',
  customer_phone: '0771234567',
  customer_address: 'Lake Road 5',
  delivery_option_id: 'courier',
  delivery_charge: 300,
  packing_charge: 50,
  payment_method: 'Cash on Delivery',
  items: [{ product_id, product_name: 'As seen', unit_price: 150, quantity }],
  ...fields,
})
