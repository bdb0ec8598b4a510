import type { PaymentMethod } from '../../data/registers/methodRules'

const trimmed = (text: unknown) => String(text ?? '').trim()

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
  for (const method of methods) {
    const [shortcut, methodCode] = [trimmed(method.shortcut), trimmed(method.method_code)]
    if (!shortcut || !methodCode || !typed.endsWith(shortcut)) continue
    const tenderOverride = readTender(typed.slice(0, -shortcut.length))
    if (tenderOverride !== null) return { method, methodCode, tenderOverride }
  }
  return null
}

/**
 * The amount as it is typed at the till, with a point for its decimals; null when the text is no amount. A comma
 * before exactly three digits groups thousands: 1,000 is a thousand and not one. Eight digits in a row are a barcode or
 * a phone number.
 */
export function readTender(text: string): string | null {
  const typed = text.trim()
  if (typed === '') return ''
  if (/^\d{8}/.test(typed)) return null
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
export function customerPaymentTypeFor(method: Partial<PaymentMethod>): string | null {
  const code = String(method.method_code ?? '').toLowerCase()
  const name = String(method.method_name ?? '').toLowerCase()
  if (code === 'credit_sale') return null
  const known =
    ACCOUNT_PAYMENTS.find(([, codes]) => codes.includes(code)) ??
    ACCOUNT_PAYMENTS.find(([, , words]) => words.some(word => name.includes(word)))
  return known?.[0] ?? 'Other'
}
