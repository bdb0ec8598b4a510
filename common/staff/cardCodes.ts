/** Without the letters and digits that look alike. */
const EMPLOYEE_QR_ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789abcdefghijkmnpqrstuvwxyz'

/** The "&" tells a card from a product's barcode at its first key. */
export const isEmployeeQrCode = (text: string) => /^&[A-Za-z0-9]{19}$/.test(text)

/** What his ID card says; null while he has no code that a scanner would take for one. */
export function cardCodeOf({ qr_code }: Readonly<Record<string, unknown>>): string | null {
  const code = String(qr_code ?? '').trim()
  return isEmployeeQrCode(code) ? code : null
}

/** The "&" and three letters tell cards apart. */
const SEARCHABLE_LENGTH = 4

/**
 * Whether a search means his card: by its first letters, or by all of it. Never by more of it, or whoever may search
 * would find an admin's code letter by letter, and approve in his name.
 */
export function isCardMeant(employee: Readonly<Record<string, unknown>>, typed: string): boolean {
  const code = cardCodeOf(employee)
  if (!code) return false
  return code === typed || code.slice(0, SEARCHABLE_LENGTH).toLowerCase().startsWith(typed.toLowerCase())
}

/** 110 random bits: no two are ever alike, so no list of the known ones is needed. */
export function generateEmployeeQrCode(): string {
  const picks = crypto.getRandomValues(new Uint32Array(19))
  return `&${Array.from(picks, pick => EMPLOYEE_QR_ALPHABET[pick % EMPLOYEE_QR_ALPHABET.length]).join('')}`
}
