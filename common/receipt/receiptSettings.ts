import { readNumber } from '../text/numbers'
import { readStoredJson } from '../text/storedJson'
import { type PaperWidth, toPaperWidth } from './paper'

/** A logo for thermal printing: one bit a dot, rows from the top, the highest bit of a byte at its left. */
export interface LogoBitmap {
  width: number
  height: number
  bytesPerRow: number
  data: Uint8Array
}

const SWITCHES = [
  'show_business_name',
  'show_business_address',
  'show_business_phone',
  'show_business_email',
  'show_business_tax',
  'show_branch_name',
  'show_sale_number',
  'show_date',
  'show_cashier',
  'show_items',
  'show_item_code',
  'show_subtotal',
  'show_discount',
  'show_tax',
  'show_total',
  'show_paid_amount',
  'show_change',
  'show_payment_method',
  'show_barcode',
  'show_footer_message',
] as const

/** Off in a template that doesn't say, as its form shows it: no owner's address goes to customers unasked. */
const ONLY_IF_ASKED: readonly string[] = ['show_business_email', 'show_business_tax', 'show_item_code']

/** A receipt template as it is stored and sent. Records of any age may lack fields or hold numbers as text. */
export type StoredReceiptSettings = Record<string, unknown>

/** A receipt template, read. */
export interface ReceiptSettings extends Record<(typeof SWITCHES)[number], boolean> {
  business_name: string
  business_address: string
  business_phone: string
  business_email: string
  business_tax_number: string
  branch_name: string
  footer_message: string
  show_logo: boolean
  /** As it is stored; `readLogoBitmap` checks it. */
  logo_data: unknown
  /** Data URL for printing on pages. */
  logo_preview: string
  logo_print_width: number
  /** 2 to 10. */
  qr_size: number
  /** Null where the template leaves it to the printer. */
  paper_width: PaperWidth | null
  use_a4_receipt: boolean
}

/** Under the receipts of a shop that has written nothing there. */
export const USUAL_FOOTER = 'Thank You! Please come again.'

/** What a shop can take over in one press. */
export const defaultReceiptFooter = (shopName: string) =>
  `Exchange within 3 days with receipt.\nNo cash refunds.\nThank you for shopping at ${shopName}`

const isOn = (value: unknown) => value === true || value === 1 || ['true', '1', 't'].includes(value as string)
const isGiven = (value: unknown) => value !== undefined && value !== null

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

const within = (value: unknown, lowest: number, highest: number, fallback: number) =>
  Math.min(highest, Math.max(lowest, Math.round(readNumber(value) ?? fallback)))

export function normalizeReceiptSettings(stored: StoredReceiptSettings | null | undefined): ReceiptSettings {
  const given = stored ?? {}
  const switches = SWITCHES.map(name => [
    name,
    isGiven(given[name]) ? isOn(given[name]) : !ONLY_IF_ASKED.includes(name),
  ])
  const showsLogo = isOn(given.show_logo)
  return {
    ...(Object.fromEntries(switches) as Record<(typeof SWITCHES)[number], boolean>), // one entry for each switch
    business_name: textOf(given.business_name),
    business_address: textOf(given.business_address),
    business_phone: textOf(given.business_phone),
    business_email: textOf(given.business_email),
    business_tax_number: textOf(given.business_tax_number),
    branch_name: textOf(given.branch_name),
    footer_message: textOf(given.footer_message) || textOf(given.footer),
    show_logo: showsLogo,
    logo_data: showsLogo ? given.logo_data : null,
    logo_preview: showsLogo ? textOf(given.logo_preview) || textOf(given.logo_original_dataurl) : '',
    logo_print_width: within(given.logo_print_width, 100, 576, 240),
    qr_size: within(given.qr_size, 2, 10, 6),
    paper_width: isGiven(given.paper_width) ? toPaperWidth(given.paper_width) : null,
    use_a4_receipt: given.use_a4_receipt === true || given.use_a4_receipt === 'true',
  }
}

/** A template with at least one field; an empty answer is no template. */
export function readTemplate(value: unknown): StoredReceiptSettings | null {
  const template = readStoredJson(value)
  const isRecord = typeof template === 'object' && template !== null && !Array.isArray(template)
  return isRecord && Object.keys(template as object).length > 0 ? (template as StoredReceiptSettings) : null
}
