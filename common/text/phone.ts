const digitsOf = (typed: string) => typed.replace(/\D/g, '')

/** With the country's code and nothing but digits: 077 123 4567 gives +94771234567. */
export function internationalPhone(typed: string): string {
  const digits = digitsOf(typed)
  return digits.startsWith('0') ? `+94${digits.slice(1)}` : `+${digits}`
}

/** Sri Lankan mobile numbers, the only ones that verification codes are sent to. */
export function isMobileNumber(typed: string): boolean {
  return /^(07|947)\d{8}$/.test(digitsOf(typed))
}

/** The digits with the country's code, however the number was written; empty when no message could go to it. */
export function normalizeSmsPhone(typed: string | null | undefined): string {
  const text = typed?.trim() ?? ''
  const digits = digitsOf(text)
  const isOtherLocal = /^0[1-9]/.test(digits) && !/^07\d{8}$/.test(digits)
  if (!/^\+?[\d ().-]+$/.test(text) || isOtherLocal) return ''
  const international = digits.replace(/^0+/, '').replace(/^7\d{8}$/, '94$&')
  return /^(94\d{9}|(?!94)\d{8,15})$/.test(international) ? international : ''
}
