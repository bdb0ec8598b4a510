import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'

export const normalizeVoucherCode = (text: unknown) =>
  String(text ?? '')
    .replace(/\s+/g, '')
    .toUpperCase()

/** What is the same in all spellings of one code. */
export const compactVoucherCode = (text: unknown) => normalizeVoucherCode(text).replaceAll('-', '')

/** As it is printed. */
export const formatVoucherCode = (text: unknown) =>
  compactVoucherCode(text).replace(/^(GV)(.{4})(.{4})(.{4})$/, '$1-$2-$3-$4')

export const voucherCodesEqual = (a: unknown, b: unknown) => compactVoucherCode(a) === compactVoucherCode(b)

/**
 * What stands for the code of an unsold voucher on devices, where everybody can read it. With the id in it, each has to
 * be guessed by itself.
 */
export const voucherDigest = (id: number, code: unknown) =>
  bytesToHex(sha256(utf8ToBytes(`${id} ${compactVoucherCode(code)}`))).toUpperCase()

/** Shown for a voucher of which the device has only the digest. */
export const UNKNOWN_VOUCHER_CODE = 'GV-••••-••••-••••'

export const looksLikeGiftVoucherCode = (text: string) => /^GV-/i.test(text.trim())
