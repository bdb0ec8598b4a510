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
