/** How a customer can pay, as the shop set it up. */
export interface PaymentMethod {
  method_code?: string | null
  method_name?: string | null
  method_icon?: string | null
  display_order?: number | string | null
  is_active?: boolean | number | string | null
  /** Typed after an amount, or alone for the rest of the bill. */
  shortcut?: string | null
  [field: string]: unknown
}

/** Offered until the shop has methods of its own. */
export const DEFAULT_PAYMENT_METHODS: readonly PaymentMethod[] = [
  { method_code: 'cash', method_name: 'Cash', method_icon: '💵', display_order: 0, shortcut: '.' },
  { method_code: 'card', method_name: 'Card', method_icon: '💳', display_order: 1, shortcut: '/' },
  { method_code: 'credit_sale', method_name: 'Credit Sale', method_icon: '📝', display_order: 2 },
  { method_code: 'bank_transfer', method_name: 'Bank', method_icon: '🏦', display_order: 3 },
]

const trimmed = (text: unknown) => String(text ?? '').trim()
const isInUse = ({ is_active }: PaymentMethod) => ![false, 0, '0'].includes(is_active as never)

export interface ShortcutMatch {
  method: PaymentMethod
  methodCode: string
  /** The amount typed before the shortcut; empty for the rest of the bill. */
  tenderOverride: string
}

/**
 * The payment that a key completes, with what stands in the search bar before it. `canPay`: there is a bill or an
 * account to pay, and no dialog is open.
 */
export function matchPaymentShortcut(
  buffer: string,
  key: string,
  methods: readonly PaymentMethod[],
  canPay: boolean,
): ShortcutMatch | null {
  if (!canPay) return null
  const typed = buffer + key
  const inOrder = [...methods].sort((a, b) => (Number(a.display_order) || 0) - (Number(b.display_order) || 0))
  for (const method of inOrder) {
    const [shortcut, methodCode] = [trimmed(method.shortcut), trimmed(method.method_code)]
    if (!isInUse(method) || !shortcut || !methodCode || !typed.endsWith(shortcut)) continue
    const tenderOverride = readTender(typed.slice(0, -shortcut.length))
    if (tenderOverride !== null) return { method, methodCode, tenderOverride }
  }
  return null
}

/**
 * The amount as it is typed at the till, with a point for its decimals; null when the text is no amount. A comma
 * before exactly three digits groups thousands: 1,000 is a thousand and not one.
 */
export function readTender(text: string): string | null {
  const typed = text.trim()
  if (typed === '') return ''
  const isGrouped = /^\d{1,3}(,\d{3})+(\.\d+)?$/.test(typed)
  const amount = isGrouped ? typed.replaceAll(',', '') : typed.replace(',', '.')
  return /^\d+(\.\d+)?$/.test(amount) && Number(amount) > 0 ? amount : null
}

const MOST_CHARACTERS = 6

/** For the key cap on a payment button. */
export function shortcutKeyLabel(shortcut: string | null | undefined): string {
  const text = trimmed(shortcut)
  return text.length > MOST_CHARACTERS ? `${text.slice(0, MOST_CHARACTERS - 1)}…` : text
}

const ACCOUNT_PAYMENTS: [type: string, codes: string[], words: string[]][] = [
  ['Cash', ['cash'], ['cash']],
  ['Credit Card', ['card', 'credit_card'], ['card']],
  ['Mobile Payment', ['mobile', 'mobile_payment'], ['mobile']],
  ['Bank Transfer', ['bank_transfer', 'bank'], ['bank']],
  ['Check', ['check', 'cheque'], ['check', 'cheque']],
]

/** How a payment on a customer's account is recorded; null for a credit sale, which pays nothing. */
export function customerPaymentTypeFor(method: PaymentMethod): string | null {
  const code = String(method.method_code ?? '').toLowerCase()
  const name = String(method.method_name ?? '').toLowerCase()
  if (code === 'credit_sale') return null
  const known =
    ACCOUNT_PAYMENTS.find(([, codes]) => codes.includes(code)) ??
    ACCOUNT_PAYMENTS.find(([, , words]) => words.some(word => name.includes(word)))
  return known?.[0] ?? 'Other'
}
