/*
 * Makes a shop order from a cart that a customer sent in the chat. The item ids lead back to our
 * products; each entry becomes either an order line at our price or a remark for staff. The order
 * is recorded within the caller's queries, and the text returned stands for the cart in the
 * conversation. The same remarks go into that text and into the notes of the order.
 */
import { z } from 'zod'
import { formatAmount } from '../../common/money'
import { lineAmount, subtotalOf } from '../../common/shop/orders'
import type { Queries } from '../database/database'
import { findRecords } from '../records/read'
import { recordOrder } from '../shopfront/orders/orderBook'
import { readShop } from '../shopfront/shop'
import { priceOf, retailerIdOf, textOf, titleOf } from './catalog'

/**
 * The hub finds chat orders by this value, so changing it would hide those already stored.
 */
export const ORDER_SOURCE = 'meta_whatsapp'

/**
 * A missing or odd text becomes empty rather than costing the customer his cart, but one invalid
 * item refuses the whole cart. A missing item_price stays missing and does not turn into 0.
 */
export const cartForm = z.object({
  text: z.string().catch(''),
  product_items: z.array(
    z.object({
      product_retailer_id: z.string(),
      quantity: z.coerce.number().int().min(1).max(100_000),
      item_price: z.coerce.number().nullish(),
    }),
  ),
})

interface Sender {
  messageId: string
  waId: string
  name: string
}

/**
 * Makes a cart an order at our own prices, and gives the words that stand for it in the chat. The customer cannot be
 * asked again, so whatever differs from what he saw is noted for staff.
 */
export async function takeCart(
  tx: Queries,
  businessId: number,
  from: Sender,
  cart: z.infer<typeof cartForm>,
) {
  // "pos-7-42" gives 42, an id without such an ending 0. Up to 15 digits a Number is still exact.
  const ids = cart.product_items.map(item => Number(/-(\d{1,15})$/.exec(item.product_retailer_id)?.[1] ?? 0))
  const products = await findRecords(tx, 'products', businessId, ids)
  const remarks = [cart.text]
  const lines = cart.product_items.flatMap(({ product_retailer_id, quantity: qty, item_price }) => {
    // The full id is compared, not just its end: "pos-8-42" also gives 42 above, but is not a
    // product of business 7.
    const product = products.find(({ id }) => retailerIdOf(businessId, id) === product_retailer_id)
    if (!product || product.deleted_at) {
      remarks.push(`Also asked for, but not among your products: ${qty} × ${product_retailer_id}`)
      return []
    }
    const price = priceOf(product)
    // Our price holds. Seen at 90 and now 100, the line costs 100 and the 90 is noted; without a
    // seen price there is nothing to note.
    if (item_price != null && item_price !== price)
      remarks.push(`The customer saw ${titleOf(product)} at ${formatAmount(item_price)}.`)
    return [{ product, price, qty }]
  })
  // Reads the remarks when it is called, so it may be used only after the lines have been worked
  // out.
  const told = (...words: string[]) => [...words, ...remarks].filter(Boolean).join('\n')
  // With no known product there is no order, only the text with its remarks.
  if (lines.length === 0) return told('Sent a cart.')

  // The key comes from the message, so the same cart delivered twice carries the same key.
  const origin = { businessId, key: `meta:${from.messageId}`, source: ORDER_SOURCE, shopperId: null }
  const { order_number } = await recordOrder(tx, origin, async () => ({
    customer_name: from.name || 'WhatsApp customer',
    customer_phone: `+${from.waId}`,
    customer_email: '',
    customer_address: '',
    notes: told('📱 Meta WhatsApp Order'),
    currency: (await readShop(tx, businessId)).currency,
    items: lines.map(({ product, price, qty }, index) => ({
      id: index + 1,
      product_id: product.id,
      product_name: titleOf(product),
      item_code: textOf(product.item_code) || null,
      unit_price: price,
      quantity: qty,
      subtotal: lineAmount({ price, qty }),
      product_image: textOf([product.product_images].flat()[0]) || null,
    })),
    delivery_option_name: null,
    payment_method: null,
    subtotal: subtotalOf(lines),
    delivery_charge: 0,
    packing_charge: 0,
    total: subtotalOf(lines),
  }))
  return told(
    `Order #${order_number}: ${lines.map(line => `${line.qty} × ${titleOf(line.product)}`).join(', ')}`,
  )
}
