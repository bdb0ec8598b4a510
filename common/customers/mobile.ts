import { firstText } from '../text/cleanText'

export const digitsOnly = (text: unknown) => String(text ?? '').replace(/\D/g, '')

/** A mobile number begins the same with the country's code and without, also while it is typed. */
export const localDigits = (phone: unknown) => digitsOnly(phone).replace(/^(00)?947/, '07')

export const isPhoneLike = (text: string) => /^[\d\s()+-]+$/.test(text) && /\d/.test(text)

/** A whole number as it is dialled within the country, also behind the till's "@"; null for any other text. */
export function tenDigitMobile(text: string | null | undefined): string | null {
  const typed = (text ?? '').trim().replace(/^@+/, '')
  const digits = digitsOnly(typed)
  return isPhoneLike(typed) && /^0\d{9}$/.test(digits) ? digits : null
}

/** The same for a number with the country's code and without; empty when it is too short to tell anybody by. */
export function phoneKey(text: unknown): string {
  const digits = digitsOnly(text)
  return digits.length < 9 ? '' : digits.slice(-9)
}

/** Whoever was entered by his number alone has it for a name, too. */
export const hasNoName = ({ customer_name, phone }: { customer_name?: unknown; phone?: unknown }) =>
  [firstText(phone), ''].includes(firstText(customer_name))
