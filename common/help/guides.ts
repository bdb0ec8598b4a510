/** The keys of the guide videos. A topic may change its words, but never its id. */
// biome-ignore format: a line for what belongs together
export const HELP_TOPIC_IDS = [
  'overview',
  'pos.selling', 'pos.hold', 'pos.refund', 'pos.exchange', 'pos.cashier', 'pos.display',
  'products.add-edit', 'products.ai-photo', 'products.stock', 'products.images', 'products.search', 'products.low-stock',
  'customers', 'suppliers', 'accounts', 'reports', 'cash-registry', 'expenses', 'bills', 'barcode', 'cheque',
  'address.layouts', 'address.recipients', 'address.boxes', 'address.ink', 'address.sender',
  'gift.lifecycle', 'gift.generate', 'gift.printing', 'gift.management',
  'shopfront', 'settings', 'printers', 'display', 'staff', 'offline', 'troubleshooting',
] as const

export type HelpTopicId = (typeof HELP_TOPIC_IDS)[number]

export interface HelpGuide {
  topic_id: string
  title: string
  /** A path on our own server. */
  url: string
}

export const HELP_GUIDES_PATH = '/api/v1/help-guides'
export const MOST_VIDEO_BYTES = 100 * 1024 * 1024
export const VIDEO_TOO_LARGE = 'This video is larger than 100 MB. Please choose a shorter one.'
