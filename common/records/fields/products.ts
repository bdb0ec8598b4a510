import type { AnyRecord } from './stored'

/** Numbers, which older devices have stored as text. */
type Figure = number | string | null
type Mark = boolean | number | string | null

/**
 * Products are no part of `KindFields`: they lie in a store of their own and are written by operations of their own,
 * which keep stock and costs right.
 */
export interface ProductFields {
  product_name?: string | null
  variant_name?: string | null
  item_code?: string | null
  barcode?: string | null
  brand?: string | null
  unit?: string | null
  category_id?: Figure
  category_local_id?: string | null
  supplier_id?: Figure
  supplier_local_id?: string | null
  /** Written by a batch edit. The ids are right where a name differs. */
  category_name?: string | null
  supplier_name?: string | null
  description?: string | null
  notes?: string | null
  /** A list, as its JSON, or with commas between them. */
  tags?: readonly string[] | string | null
  /** A list or its JSON, the main photo first. Older products have only `image_url`. */
  product_images?: readonly string[] | string | null
  image_url?: string | null
  warranty?: string | null
  manufacture_date?: string | null
  expiry_date?: string | null

  stock?: Figure
  /** Of a new product: the goods that it came with. */
  initial_stock?: Figure
  average_cost?: Figure
  /** What was paid for the first goods. It stands in where there is no average. */
  cost_price?: Figure
  selling_price?: Figure
  /** The price before the discount that a label or a bill shows. */
  display_price?: Figure
  purchased_quantity?: Figure
  need_to_purchase?: 'need' | 'purchased' | null

  is_active?: Mark
  is_favorite?: Mark
  allow_sale_out_of_stock?: Mark
  shopfront_published?: Mark
  meta_catalog_published?: Mark
  meta_facebook_posted?: Mark
  meta_instagram_posted?: Mark

  /** "pending", "printed", "cancelled", and others on older devices. Read it with `hasPendingStickers`. */
  barcode_sticker_status?: Mark
  barcode_sticker_count?: Figure
  barcode_sticker_batch?: string | null
  barcode_last_print_count?: Figure

  /** Read where a record has them. Nothing here writes them. */
  name?: string | null
  status?: string | null
  unit_price?: Figure
  barcode_number?: string | null
  supplier_server_id?: number | string | null
  manufacturer?: string | null
  display_profit_percent?: Figure
  min_stock_level?: Figure

  /** When the stock last changed, by whatever. */
  _stock_updated_at?: string | null
  _last_stock_movement_at?: string | null
  /** When the stock was taken from the server. */
  _stock_snapshot_at?: string | null
}

/** What device and server tell alike of a product, or of changes to one. */
export type AnyProduct = Readonly<AnyRecord<ProductFields>>
