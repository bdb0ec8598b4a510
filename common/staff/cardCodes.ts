import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'

type Fields = Readonly<Record<string, unknown>>

/** Without the letters and digits that look alike. */
const EMPLOYEE_QR_ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789abcdefghijkmnpqrstuvwxyz'

/** The "&" tells a card from a product's barcode at its first key. */
export const isEmployeeQrCode = (text: string) => /^&[A-Za-z0-9]{19}$/.test(text)

/** What an ID card says; null without one, and once only the server knows it. */
export function cardCodeOf({ qr_code }: Fields): string | null {
  const code = String(qr_code ?? '').trim()
  return isEmployeeQrCode(code) ? code : null
}

/** The "&" and three letters tell cards apart. */
const SEARCHABLE_LENGTH = 4

const digestOf = (code: string) => bytesToHex(sha256(utf8ToBytes(code)))

/** All that devices keep of a card once the server knows it: its code approves as a PIN does. */
export const sealCard = (code: string) => ({
  qr_code: code.slice(0, SEARCHABLE_LENGTH),
  qr_code_hash: digestOf(code),
})

export const hasCard = (employee: Fields) => Boolean(employee.qr_code_hash || cardCodeOf(employee))

export function isCardOf(employee: Fields, scanned: string): boolean {
  const code = scanned.trim()
  return isEmployeeQrCode(code) && (cardCodeOf(employee) === code || employee.qr_code_hash === digestOf(code))
}

/**
 * Whether a search means his card: by its first letters, or by all of it. Never by more of it, or whoever may search
 * would find an admin's code letter by letter, and approve in his name.
 */
export function isCardMeant(employee: Fields, typed: string): boolean {
  if (!hasCard(employee)) return false
  const start = String(employee.qr_code).trim().slice(0, SEARCHABLE_LENGTH)
  return start.toLowerCase().startsWith(typed.toLowerCase()) || isCardOf(employee, typed)
}

/** 110 random bits: no two are ever alike, so no list of the known ones is needed. */
export function generateEmployeeQrCode(): string {
  const picks = crypto.getRandomValues(new Uint32Array(19))
  return `&${Array.from(picks, pick => EMPLOYEE_QR_ALPHABET[pick % EMPLOYEE_QR_ALPHABET.length]).join('')}`
}
