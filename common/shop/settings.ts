export interface DeliveryOption {
  id: string
  name: string
  charge: number
  description: string
}

export interface PaymentOption {
  id: string
  name: string
  icon?: string
  description: string
  instructions?: string
}

/** What the checkout offers and charges. */
export interface ShopTerms {
  packing_charge: number
  /** 0: delivery is never free. */
  free_delivery_above: number
  delivery_options: DeliveryOption[]
  payment_options: PaymentOption[]
}

/** What the owner saves, any part of it at a time. An empty `custom_domain` removes the domain. */
export interface ShopChoices extends ShopTerms {
  shopfront_enabled: boolean
  shopfront_slug: string | null
  custom_domain: string | null
  shop_name: string
  shop_address: string
  shop_phone: string
  /** For customers; never the one that the owner signs in with, unless it is entered here. */
  shop_email: string
  shop_whatsapp: string
}

export interface ShopSettings extends ShopChoices {
  business_id: number
  business_name: string
  currency: string
  /** The address to hand to customers; null until the shop has one. */
  store_url: string | null
  platform_store_url: string | null
  published_products: number
  /** Shops are at `<slug>.<this>`; empty where the server has no such domain, and they are at `store/<slug>`. */
  platform_domain: string
  /** For `messagingAppLink`. */
  chat_url: string
}

export const DEFAULT_CURRENCY = 'LKR'

export const isShopSlug = (text: string) => /^[a-z0-9][a-z0-9-]{1,48}[a-z0-9]$/.test(text)

/** As it is stored and compared, whatever was pasted. */
export function bareDomain(typed: string): string {
  return typed
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\//, '')
    .replace(/\/.*/s, '')
    .replace(/^(www\.)+|\.$/g, '')
}

/** The record by which the owner of a domain names the business that may use it. The domain itself may be a CNAME. */
export const domainProof = (domain: string, businessId: number) => ({
  name: `_tavro.${domain}`,
  value: `tavro-shop=${businessId}`,
})
