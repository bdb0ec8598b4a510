/** What can be read from the photos of a package. */
export const EXTRACTED_FIELDS = [
  'brand',
  'product_name',
  'variant_name',
  'selling_price',
  'barcode',
  'manufacture_date',
  'expiry_date',
  'description',
  'category',
] as const

export type ExtractedField = (typeof EXTRACTED_FIELDS)[number]

/** How many of the shop's categories a reading may choose from. */
export const MOST_CATEGORIES = 300

/** What could not be read is left out. Days are `YYYY-MM-DD`. */
export interface ExtractedProduct extends Partial<Record<Exclude<ExtractedField, 'selling_price'>, string>> {
  selling_price?: number
  /** Why nothing could be read. */
  _note?: string
  _raw_response_preview?: string
}

export interface AiTokenUsage {
  prompt_tokens: number
  completion_tokens: number
  total_tokens: number
  /** Of a picture, where the price of the model is known. */
  estimated_cost_usd?: number
  estimated_cost_lkr?: number
  pricing_note?: string
  pricing_model?: string
}

/** How long the server waits for a provider. */
export const AI_ANSWER_WITHIN_MS = 110_000
