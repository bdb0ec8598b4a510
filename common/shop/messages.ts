/*
 * Writes the chat messages that a shopper sends to a shop, and the link that opens the chat with
 * them. The builders put together lists of lines in which a condition may leave a false or null,
 * and join drops those and keeps empty texts as blank lines. Amounts go through shopMoney, and
 * line amounts and subtotals come from the orders module, so a message follows the same rounding.
 * The builders return plain text; messagingAppLink does the encoding.
 */
import { formatAmount } from '../money'
import { lineAmount, subtotalOf } from './orders'
import { DEFAULT_CURRENCY } from './settings'

export const DEFAULT_CHAT_URL = 'https://wa.me'

/** "LKR 1,250". */
export const shopMoney = (currency: string | null | undefined, amount: number) =>
  `${currency || DEFAULT_CURRENCY} ${formatAmount(amount)}`

/** Digits with the country's code; null when there are none. */
export function normaliseMessagingNumber(typed: string | null | undefined): string | null {
  // Only a 0 followed by exactly nine digits is taken as a local number: "011 222 3333" becomes
  // "94112223333". Anything else keeps its digits as typed, so a number that already has its code
  // is left alone.
  return (typed ?? '').replace(/\D/g, '').replace(/^0(\d{9})$/, '94$1') || null
}

/** Opens the chat with this number, the text ready to be sent. */
export function messagingAppLink(
  number: string | null | undefined,
  text: string,
  chatUrl = DEFAULT_CHAT_URL,
): string | null {
  const digits = normaliseMessagingNumber(number)
  // Null passes straight through when there is no number, so a caller can leave out the link. The
  // encoding is needed because the messages hold line breaks and signs such as # that would
  // otherwise end or break the query.
  return digits && `${chatUrl}/${digits}?text=${encodeURIComponent(text)}`
}

interface Goods {
  name: string
  item_code?: string | null
  brand?: string | null
  variant?: string | null
  price: number
}

interface MessageCustomer {
  name: string
  phone: string
  address?: string
}

/**
 * All optional, as a message can be written before delivery or payment is chosen. The charges are
 * only shown: nothing here adds them up.
 */
interface MessageTotals {
  delivery?: { name: string }
  payment?: { name: string }
  deliveryCharge?: number
  packingCharge?: number
  grandTotal?: number
}

type Line = string | false | null | undefined

const RULE = '━'.repeat(20)
const greeting = (shopName: string) => (shopName ? `Hi ${shopName}!` : 'Hi there!')
/** An empty text is an empty line; what is no text is left out. */
const join = (lines: Line[]) => lines.filter(line => typeof line === 'string').join('\n')

/**
 * The asterisks make text bold in the chat app, and the three spaces set the details under the
 * product's name.
 */
const describe = ({ item_code, brand, variant }: Goods): Line[] => [
  item_code ? `   Code: *${item_code}*` : null,
  brand ? `   Brand: ${brand}` : null,
  variant ? `   Variant: ${variant}` : null,
]

export function buildProductInquiryMessage(
  product: Goods & { in_stock: boolean; currency: string },
  shopName: string,
): string {
  return join([
    greeting(shopName),
    '',
    "I'm interested in the following product from your store:",
    '',
    `🛍️ *${product.name}*`,
    ...describe(product),
    `   Price: *${shopMoney(product.currency, product.price)}*`,
    '',
    ...(product.in_stock
      ? ['Please confirm availability and let me know how to order. Thank you! 🙏']
      : [
          '_(Currently showing as Out of Stock)_',
          '',
          "Could you let me know when this will be available? I'd like to order as soon as it is. Thank you! 🙏",
        ]),
  ])
}

/**
 * The total is `grandTotal` as the caller worked it out. When it is missing, the bare subtotal is
 * printed even if charges are given, so pass both together.
 */
export function buildOrderRequestMessage(
  lines: readonly (Goods & { qty: number })[],
  currency: string,
  shopName: string,
  orderNumber?: number,
  customer?: MessageCustomer,
  { delivery, payment, deliveryCharge = 0, packingCharge = 0, grandTotal }: MessageTotals = {},
): string {
  const money = (amount: number) => shopMoney(currency, amount)
  // Rounds each line in the same way as lineAmount, so the line amounts in the message add up to
  // this figure.
  const subtotal = subtotalOf(lines)
  // Printed only if at least one charge is above 0. With packing 50 and delivery 0 the shopper
  // reads subtotal, packing and "FREE"; with both at 0 the block is left out, as it would only
  // repeat the total.
  const charges = [
    `   Subtotal: ${money(subtotal)}`,
    packingCharge > 0 && `   Packing:  ${money(packingCharge)}`,
    delivery && `   Delivery: ${deliveryCharge === 0 ? 'FREE' : money(deliveryCharge)} (${delivery.name})`,
  ]
  return join([
    greeting(shopName),
    '',
    '🛒 *ORDER REQUEST*',
    orderNumber !== undefined && `📋 Order No: *${orderNumber}*`,
    RULE,
    ...lines.flatMap((line, index) => [
      `${index + 1}. *${line.name}*`,
      ...describe(line),
      `   Qty: *${line.qty}*  ×  ${money(line.price)}  =  *${money(lineAmount(line))}*`,
    ]),
    RULE,
    ...(packingCharge > 0 || deliveryCharge > 0 ? charges : []),
    `💰 *Total: ${money(grandTotal ?? subtotal)}*`,
    delivery && `🚚 Delivery: *${delivery.name}*`,
    payment && `💳 Payment:  *${payment.name}*`,
    ...(customer
      ? ['', '👤 *Customer Details*', `   Name:    ${customer.name}`, `   Mobile:  ${customer.phone}`]
      : []),
    customer?.address ? `   Address: ${customer.address}` : null,
    '',
    'Thank you! 🙏',
  ])
}

/**
 * Has no order number, customer or charges, so those lines drop out and the total is price times
 * quantity.
 */
export const buildSingleItemOrderMessage = (
  product: Goods & { currency: string },
  qty: number,
  shopName: string,
) => buildOrderRequestMessage([{ ...product, qty }], product.currency, shopName)

export const buildFollowUpMessage = (orderNumber: number) => `Hi, I just placed order #${orderNumber}`
