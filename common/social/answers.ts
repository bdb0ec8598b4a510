/*
 * Gives server and screens one set of types for linking a shop, filling its catalog, posting
 * products and reading orders and chats. The channel constants are the only part that exists at
 * run time, and the types of channels and posting results are derived from them. Many fields are
 * optional or null, because an account may be linked in part or fail to answer in part.
 */
import type { AnyProduct } from '../records/fields/products'
import type { OrderStatus } from '../shop/orders'

// What the routes of the social channels answer. No token of the outside service is among it.

export const META_PATH = '/api/v1/meta'
export const NOT_SWITCHED_ON = 'Shop linking is not switched on for this server yet.'
export const NO_CATALOG_PHOTO = 'Add a product photo before sending it to the WhatsApp catalog.'

/**
 * The types grow with this list: one more entry widens PostTarget, Channel and MetaPublishResult,
 * and then needs its own name and mark below.
 */
export const POST_TARGETS = ['facebook', 'instagram'] as const
export type PostTarget = (typeof POST_TARGETS)[number]
export type Channel = 'whatsapp' | PostTarget

export const CHANNEL_NAMES = { whatsapp: 'WhatsApp', facebook: 'Facebook', instagram: 'Instagram' }

/** The field of a product that says that it went to this channel. */
export const CHANNEL_MARKS = {
  whatsapp: 'meta_catalog_published',
  facebook: 'meta_facebook_posted',
  instagram: 'meta_instagram_posted',
} as const

/**
 * Compares strictly, so only these three forms count. A mark of 't' means yes, while 'true', '1'
 * or a missing field means no.
 */
export const isOnChannel = (product: AnyProduct, channel: Channel) =>
  [true, 't', 1].some(mark => mark === product[CHANNEL_MARKS[channel]])

export interface LinkedAssets {
  page_id: string
  page_name: string
  instagram_business_account_id: string | null
  catalog_id: string | null
  waba_id: string | null
  phone_number_id: string | null
  display_phone: string | null
}

/**
 * Every asset may be absent here, and some may also be null. The type does not tie them to
 * `connected`, so each needs its own check.
 */
export interface MetaStatus extends Partial<LinkedAssets> {
  connected: boolean
  connected_at?: string
  platform_configured: boolean
  catalog_published_products: number
  app_id?: string
  /** Where the outside reaches this server, and with it the uploaded photos. */
  public_origin: string
}

/**
 * What an account offers to choose from. Phones are nested in their waba, so a phone is picked
 * together with its waba_id.
 */
export interface MetaOAuthAssets {
  accounts: {
    page_id: string
    page_name?: string
    instagram_business_account_id?: string
    instagram_username?: string
  }[]
  catalogs: { id: string; name?: string }[]
  wabas: { waba_id: string; waba_name?: string; phones: { id: string; display_phone_number?: string }[] }[]
}

/**
 * The same offer with `accounts` under the name `pages`, plus what is linked now. As in
 * LinkedAssets, only the page cannot be null.
 */
export interface MetaChoices extends Omit<MetaOAuthAssets, 'accounts'> {
  pages: MetaOAuthAssets['accounts']
  current_page_id: string
  current_catalog_id: string | null
  current_waba_id: string | null
}

export interface CatalogItem {
  id: string
  name?: string
  retailer_id?: string
  price?: string
  availability?: string
}

export interface MetaCatalogItems {
  items: CatalogItem[]
  /** "linked", "already", "smb", "app_catalog", "missing_waba_or_catalog", or why it could not be attached. */
  whatsapp_catalog: string
}

/**
 * `errors` is present even when empty, whereas `error` may be missing.
 */
export interface CatalogOutcome {
  ok: boolean
  synced: number
  error?: string
  errors: string[]
}

/**
 * The catalog's link to WhatsApp is reported apart from the sync, so products can be synced while
 * whatsapp_catalog still tells why attaching failed.
 */
export type MetaCatalogSyncResult = CatalogOutcome & Pick<MetaCatalogItems, 'whatsapp_catalog'>

/**
 * Each target has its own outcome, so one post can succeed while the other fails. A missing key
 * means that there is no outcome for that target.
 */
export type MetaPublishResult = Partial<Record<PostTarget, { ok: boolean; id?: string; error?: string }>>

export interface MessageTemplate {
  name: string
  language: string
  status: string
  category: string
}

export interface MetaHubOrder {
  id: number
  order_number: number
  status: OrderStatus
  currency: string
  total: number
  customer_name: string
  customer_phone: string
  notes: string
  /**
   * unit_price is a number to reckon with, unlike the price of a CatalogItem, which is text.
   */
  items: { id: number; name: string; item_code: string | null; quantity: number; unit_price: number }[]
  fulfilled_sale_id: number | null
  /** By which staff find that bill. */
  sale_number: string
}

export interface MetaHub {
  sri_lanka?: string
  whatsapp: {
    connected: boolean
    display_phone?: string | null
    verified_name?: string
    quality_rating?: string
    catalog_visible?: boolean
    cart_enabled?: boolean
  }
  facebook: { connected: boolean }
  instagram: { connected: boolean }
  phases: { id: string; done: boolean; title: string; text: string }[]
  orders: MetaHubOrder[]
  templates: MessageTemplate[]
  catalog: {
    items: CatalogItem[]
    pos_products: { id: number; name: string; item_code: string | null; catalog_status: string }[]
  }
}

/** It holds its details, or only the reason why they could not be read. */
type Section<Details> = Partial<Details> & { error?: string }

/**
 * Each section carries its own error, so one that cannot be read leaves the other three usable.
 */
export interface MetaAccountInfo {
  page: Section<
    Record<'name' | 'category' | 'link' | 'about' | '_permission_note', string> &
      Record<'fan_count' | 'followers_count', number>
  >
  instagram: Section<
    Record<'username' | 'name' | 'biography', string> & Record<'followers_count' | 'media_count', number>
  >
  waba: Section<Record<'name' | 'status' | 'country' | 'currency', string>>
  catalog: Section<{ name: string; product_count: number }>
}

export interface WhatsAppConversation {
  wa_id: string
  name: string
  last_body: string
  last_at: string
  unread: number
}

/**
 * It does not name its conversation; whoever holds a list of these must remember the wa_id.
 */
export interface WhatsAppMessage {
  id: number
  direction: 'in' | 'out'
  body: string
  created_at: string
}
