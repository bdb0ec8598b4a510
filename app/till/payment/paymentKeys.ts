import { CREDIT_SALE } from '../../../common/customers/credit'
import { tenDigitMobile } from '../../../common/customers/mobile'
import { GIFT_VOUCHER } from '../../../common/sale/payments'
import { readTypedAmount, withDecimalPoint } from '../../../common/text/typedAmount'
import { isTakenAtTill, type PaymentMethod } from '../../data/registers/methodRules'

const trimmed = (text: unknown) => String(text ?? '').trim()

interface ShortcutMatch {
  method: PaymentMethod
  /** The amount typed before the shortcut; empty for the rest of the bill. For credit also the customer's number. */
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
    if (!shortcut || !methodCode || !typed.endsWith(shortcut) || isTakenAtTill(shortcut)) continue
    const given = typed.slice(0, -shortcut.length)
    // The key was pressed once before the goods were there.
    const before = given === shortcut ? '' : given
    // A letter may begin the name of what the customer wants next: it pays only after an amount.
    if (!before.trim() && /^\p{L}/u.test(shortcut)) continue
    const tenderOverride = (methodCode === CREDIT_SALE && tenDigitMobile(before)) || readTender(before)
    if (tenderOverride !== null) return { method, tenderOverride }
  }
  return null
}

/** Eight digits in a row are a barcode or a phone number, also with the marks that people write into those. */
export const isCode = (text: string) => /^\d{8}/.test(text.replace(/[\s+-]/g, ''))

/** The amount as it is typed at the till, with a point for its decimals; null when the text is no amount. */
export function readTender(text: string): string | null {
  const typed = text.trim()
  if (typed === '') return ''
  const isAmount = !isCode(typed) && (readTypedAmount(typed) ?? 0) >= 0.01
  return isAmount ? withDecimalPoint(typed).replace(/\.$/, '') : null
}

/** Figures that were meant as money and are none, such as "5.0.0". To take them for the whole bill would be a guess. */
export function isMistypedTender(text: string): boolean {
  return /^[\d\s.,+%-]+$/.test(text) && /[1-9]/.test(text) && !isCode(text) && readTender(text) === null
}

/** Not where no money changes hands. */
export const opensDrawer = ({ method_code }: { method_code: string }) =>
  ![CREDIT_SALE, GIFT_VOUCHER].includes(method_code)

const MOST_CHARACTERS = 6

/** For the key cap on a payment button: none for one that was stored earlier and pays nothing. */
export function shortcutKeyLabel(shortcut: string | null | undefined): string {
  const text = trimmed(shortcut)
  if (isTakenAtTill(text)) return ''
  return text.length > MOST_CHARACTERS ? `${text.slice(0, MOST_CHARACTERS - 1)}…` : text
}
