import type { ShopTerms } from './settings'

/** All that a stranger learns of a shop. */
export interface PublicShop extends ShopTerms {
  business_name: string
  shop_name: string
  currency: string
  timezone: string
  theme_color: string | null
  /** The published design. */
  homepage_config: unknown
  logo_url: string | null
  whatsapp: string
  phone: string
  address: string
  city: string
  email: string
  chat_url: string
}

/** All that a stranger learns of a product. */
export interface ShopProduct {
  id: number
  name: string
  brand: string | null
  variant: string | null
  item_code: string | null
  price: number
  /** The list price. */
  display_price: number | null
  stock: number
  /** Also true without stock, for what may be sold beyond it. */
  in_stock: boolean
  thumbnail: string | null
  images: string[]
  category_id: number | null
  category_name: string | null
  description: string | null
  tags: string[]
}

export interface ShopProductsPage {
  products: ShopProduct[]
  total: number
}

export interface ShopCategory {
  id: number
  name: string
  product_count: number
  image_url: string | null
}

export type ShopCollections = Record<'category' | 'brand' | 'tag', { id: string; name: string }[]>
