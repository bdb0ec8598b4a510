import { plainText } from '../../../common/text/cleanText'
import { normalizeSmsPhone } from '../../../common/text/phone'
import type { RecordOf } from '../records/listRecords'

export type Customer = RecordOf<'customers'>

/** One number, whether it was written with the country's code or without. */
export function hasMobile(customer: Customer, mobile: string): boolean {
  const wanted = normalizeSmsPhone(mobile)
  return wanted !== '' && normalizeSmsPhone(customer.phone) === wanted
}

const localDigits = (phone: string) => phone.replace(/\D/g, '').replace(/^(00)?947/, '07')

/** Those whose number begins with the typed digits, or a word of whose name with the typed letters; by name. */
export function searchCustomers(customers: readonly Customer[], typed: string): Customer[] {
  const isPhone = /^[\d\s()+-]+$/.test(typed)
  const wanted = isPhone ? localDigits(typed) : plainText(typed)
  if (!wanted) return []
  const isFound = ({ customer_name, phone }: Customer) =>
    isPhone
      ? localDigits(phone ?? '').startsWith(wanted)
      : ` ${plainText(customer_name)}`.includes(` ${wanted}`)
  return customers
    .filter(isFound)
    .sort((a, b) => (plainText(a.customer_name) < plainText(b.customer_name) ? -1 : 1))
}
