/*
 * Turns the raw body of a shop order into a recorded one. The body is parsed and the shopper
 * looked up by token; then one transaction runs recordOrder with a callback that prices the cart
 * from the shop's own rows. Prices and charges in the form are only compared with the computed
 * ones, and a difference ends in a 409. Pricing must stay inside the callback, because only there
 * is an earlier order known to fall back on.
 */
import { z } from 'zod'
import { TOO_LARGE_RUPEES, toCents } from '../../../common/money'
import { lineAmount, MESSAGING_ORDER_MARK, orderTotals } from '../../../common/shop/orders'
import { atBusiness } from '../../database/askers'
import type { Database, Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
import { findShopProducts } from '../catalogue'
import type { Shop } from '../shop'
import { findShopper, shopperText } from '../shoppers/shoppers'
import { type Agreed, type Recorded, recordOrder } from './orderBook'

/**
 * The two charges default to 0, so a form without them passes only if the shop's own charges also
 * add up to nothing. The same product may stand on two lines: each is checked and kept by itself.
 */
const orderForm = z.object({
  order_key: z.string().min(16).max(80).nullish(),
  customer_name: shopperText('name', 200).min(1, 'Please enter your name.'),
  customer_phone: shopperText('phone number', 40).default(''),
  customer_address: shopperText('address', 1000).default(''),
  notes: shopperText('note', 2000).default(''),
  customer_token: z.string().nullish(),
  delivery_option_id: z.string().nullish(),
  payment_method: z.string().nullish(),
  delivery_charge: z.number().default(0),
  packing_charge: z.number().default(0),
  items: z
    .array(
      z.object({
        product_id: z.number().int(),
        product_name: z.string().default('A product'),
        unit_price: z.number(),
        quantity: z.number().int().min(1).max(100_000, 'This quantity is too large.'),
      }),
    )
    .min(1, 'Your cart is empty.')
    .max(200, 'An order can have 200 different products at most.'),
})

type OrderForm = z.infer<typeof orderForm>

export async function placeOrder(
  database: Database,
  shop: Shop,
  source: 'shopfront' | 'whatsapp',
  body: unknown,
): Promise<Recorded> {
  const form = orderForm.parse(body)
  // Devices keep tokens that have ended: their owner orders as a guest.
  const shopper = await findShopper(database, shop.business_id, form.customer_token)
  const origin = {
    businessId: shop.business_id,
    key: form.order_key ?? null,
    source,
    shopperId: shopper?.id ?? null,
  }
  // The customer's fields come after the spread. Even if a refused correction falls back on the
  // earlier goods and totals, the name, phone, address and notes are those of the new form.
  const record = (tx: Queries) =>
    recordOrder(tx, origin, async earlier => ({
      ...(await priceOrder(tx, shop, form).catch(refused => {
        // Since then the goods may have been sold or cost more: what is ordered stays ordered.
        if (earlier && refused instanceof Refusal) return earlier
        // A first order has nothing to fall back on, and an error that is no Refusal must not pass
        // for a changed price: both end the order.
        throw refused
      })),
      customer_name: form.customer_name,
      customer_phone: form.customer_phone,
      customer_email: shopper?.email ?? '',
      customer_address: form.customer_address,
      notes: source === 'whatsapp' ? `${MESSAGING_ORDER_MARK}\n${form.notes}`.trim() : form.notes,
    }))
  return atBusiness(`online shop ${shop.business_id}`, () => database.transaction(record))
}

/** From our own rows. Where the shopper saw something else, he is told and nothing is ordered. */
async function priceOrder(
  queries: Queries,
  shop: Shop,
  form: OrderForm,
): Promise<Omit<Agreed, `customer_${string}` | 'notes'>> {
  const ids = form.items.map(item => item.product_id)
  const products = await findShopProducts(queries, shop.business_id, ids)
  const lines = form.items.map(({ product_id, product_name, unit_price, quantity }) => {
    const product = products.get(product_id)
    // By the name that the shopper sent: what a hidden product is called is none of his business.
    if (!product) throw new Refusal(409, `${product_name} is no longer available. Remove it from your cart.`)
    if (!product.in_stock)
      throw new Refusal(409, `${product.name} is out of stock. Remove it from your cart.`)
    // Both sides go through lineAmount with the same quantity, so the amounts of the line must
    // agree, not the unit prices as such.
    if (lineAmount({ price: unit_price, qty: quantity }) !== lineAmount({ ...product, qty: quantity }))
      throw new Refusal(
        409,
        `The price of ${product.name} has changed. Reload the page, remove it from your cart and add it again.`,
      )
    return { ...product, qty: quantity }
  })

  const delivery = shop.delivery_options.find(({ id }) => id === form.delivery_option_id)
  const payment = shop.payment_options.find(({ name }) => name === form.payment_method)
  const totals = orderTotals(lines, shop, delivery)
  // An option is demanded only where the shop offers some. The charges are compared as one sum:
  // with 200 for delivery and 50 for packing, a form that sends 250 and 0 passes too, and the
  // shop's own split is what gets recorded.
  if (
    (shop.delivery_options.length > 0 && !delivery) ||
    (shop.payment_options.length > 0 && !payment) ||
    toCents(form.delivery_charge + form.packing_charge) !==
      toCents(totals.deliveryCharge + totals.packingCharge)
  )
    throw new Refusal(
      409,
      "The shop's delivery or payment terms have changed. Reload the page and order again.",
    )
  if (totals.grandTotal >= TOO_LARGE_RUPEES) throw new Refusal(422, 'This order is too large.')

  // A cut at 200 or 100 can split a character of two UTF-16 units, and toWellFormed replaces the
  // half that is left. A picture address over 500 is dropped, since a shortened one would lead
  // elsewhere.
  return {
    currency: shop.currency,
    items: lines.map((line, index) => ({
      id: index + 1,
      product_id: line.id,
      // Each order keeps them, however long a shop makes them.
      product_name: [line.name, line.variant].filter(Boolean).join(' - ').slice(0, 200).toWellFormed(),
      item_code: line.item_code?.slice(0, 100).toWellFormed() ?? null,
      unit_price: line.price,
      quantity: line.qty,
      subtotal: lineAmount(line),
      product_image: line.thumbnail && line.thumbnail.length <= 500 ? line.thumbnail : null,
    })),
    delivery_option_name: delivery?.name ?? null,
    payment_method: payment?.name ?? null,
    subtotal: totals.subtotal,
    delivery_charge: totals.deliveryCharge,
    packing_charge: totals.packingCharge,
    total: totals.grandTotal,
  }
}
