export const VOUCHER_CODE_PATTERN = /GV(?:-[A-Z0-9]{4}){3}/i

export const normalizeVoucherCode = (text: unknown) =>
  String(text ?? '')
    .replace(/\s+/g, '')
    .toUpperCase()

/** What is the same in all spellings of one code. */
export const compactVoucherCode = (text: unknown) => normalizeVoucherCode(text).replaceAll('-', '')

export const voucherCodesEqual = (a: unknown, b: unknown) => compactVoucherCode(a) === compactVoucherCode(b)

export const looksLikeGiftVoucherCode = (text: string) => /^GV-/i.test(text.trim())
