/** One line of the bill as the customer sees it. Sums are rupees. */
export interface DisplayCartLine {
  name: string
  variant_name: string
  item_code: string
  quantity: number
  unit_price: number
  line_total: number
  /** Of the whole line. */
  discount_amount: number
  image: string | null
}

/** What a till tells its display: always the whole bill, so that any message may be lost but the last. */
export interface CustomerDisplayCart {
  items: DisplayCartLine[]
  subtotal: number
  total: number
  /** Off the whole bill. */
  discountAmount: number
  /** The same with the discounts of the lines. */
  totalDiscount: number
  taxAmount: number
  /** Just paid. Only such a cart has the two amounts below. */
  completed: boolean
  changeAmount?: number
  paidAmount?: number
  customer_name?: string | null
  customer_id?: string | number | null
  /**
   * The last bill that had lines. An empty cart names the one before it, by which a display that was cut off for a
   * while knows that the paid bill on its screen is somebody else's.
   */
  bill_id?: string
}

const amount = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : 0)
const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/** Whatever is no object has no fields. */
export const fieldsOf = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? { ...value } : {}

export const itemsOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

function readLine(value: unknown): DisplayCartLine {
  const line = fieldsOf(value)
  const pictures = [line.image, line.image_url, line.thumbnail, line.product_image]
  return {
    name: text(line.name) || 'Item',
    variant_name: text(line.variant_name),
    item_code: text(line.item_code),
    quantity: amount(line.quantity) || 1,
    unit_price: amount(line.unit_price),
    line_total: amount(line.line_total),
    discount_amount: amount(line.discount_amount),
    image: [...pictures, itemsOf(line.product_images)[0]].map(text).find(Boolean) ?? null,
  }
}

export type DisplayCart = ReturnType<typeof readDisplayCart>

/** A cart that can be drawn, from whatever came or was stored. */
export function readDisplayCart(value: unknown) {
  const cart = fieldsOf(value)
  return {
    items: itemsOf(cart.items).map(readLine),
    subtotal: amount(cart.subtotal),
    total: amount(cart.total),
    discountAmount: amount(cart.discountAmount),
    totalDiscount: amount(cart.totalDiscount) || amount(cart.discountAmount),
    taxAmount: amount(cart.taxAmount),
    changeAmount: amount(cart.changeAmount),
    paidAmount: amount(cart.paidAmount),
    completed: cart.completed === true,
    customer_name: text(cart.customer_name) || null,
    bill_id: text(cart.bill_id),
  }
}
