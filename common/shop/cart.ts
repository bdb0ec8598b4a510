import type { ShopProduct } from './catalogue'

export interface ShopCartLine {
  id: number
  item_code: string | null
  name: string
  variant: string | null
  /** Of the day when the line was made. The server refuses an order whose price is no longer true. */
  price: number
  image: string | null
  qty: number
}

export function toCartLine(product: ShopProduct, qty: number): ShopCartLine {
  const { id, item_code, name, variant, price, thumbnail } = product
  return { id, item_code, name, variant, price, image: thumbnail, qty }
}

export function withProduct(cart: ShopCartLine[], product: ShopProduct, qty: number): ShopCartLine[] {
  const line = cart.find(({ id }) => id === product.id)
  return line ? withQuantity(cart, line.id, line.qty + qty) : [...cart, toCartLine(product, qty)]
}

export function withQuantity(cart: ShopCartLine[], id: number, qty: number): ShopCartLine[] {
  return cart.map(line => (line.id === id ? { ...line, qty } : line)).filter(line => line.qty > 0)
}

/** Of a product in both, the account's line takes the place of the device's. */
export function mergeCarts(ofDevice: ShopCartLine[], ofAccount: ShopCartLine[]): ShopCartLine[] {
  return [...new Map([...ofDevice, ...ofAccount].map(line => [line.id, line])).values()]
}
