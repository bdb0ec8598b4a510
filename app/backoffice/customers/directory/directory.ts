import type { Balance } from '../../../../common/customers/balance'
import { type CustomerType, DEFAULT_CUSTOMER_TYPE } from '../../../../common/customers/customerTypes'
import { isPhoneLike, localDigits } from '../../../../common/customers/mobile'
import { readCents, sumOf, toRupees } from '../../../../common/money'
import type { Customer } from '../../../data/customers/findCustomers'

export interface ListedCustomer {
  customer: Customer
  balance: Balance
}

const BALANCE_TESTS = {
  all: () => true,
  due: (rupees: number) => rupees > 0,
  credit: (rupees: number) => rupees < 0,
  zero: (rupees: number) => rupees === 0,
}

export interface Filters {
  /** The key of a type; empty for all, since a business may call one of its types "All". */
  type: string
  balance: keyof typeof BALANCE_TESTS
  order: 'due' | 'name'
}

export const NO_FILTERS: Filters = { type: '', balance: 'all', order: 'due' }

const typeOf = (customer: Customer) => customer.customer_type || DEFAULT_CUSTOMER_TYPE

/** Blanks around the search text count: "an " finds Rohan Silva and not Anura. Equal dues keep their order. */
export function arrange(listed: readonly ListedCustomer[], search: string, filters: Filters) {
  const wanted = search.trim() && search.toLowerCase()
  const digits = isPhoneLike(search) && localDigits(search)
  const has = (text: unknown) => typeof text === 'string' && text.toLowerCase().includes(wanted)
  const isFound = ({ customer_name, customer_code, email, phone }: Customer) =>
    !wanted ||
    has(customer_name) ||
    has(customer_code) ||
    has(email) ||
    has(phone) ||
    (digits && localDigits(phone).includes(digits))
  const found = listed.filter(
    ({ customer, balance }) =>
      BALANCE_TESTS[filters.balance](balance.currentBalance) &&
      (!filters.type || typeOf(customer) === filters.type) &&
      isFound(customer),
  )
  if (filters.order === 'name') return found
  return found.sort((a, b) => b.balance.currentBalance - a.balance.currentBalance)
}

/** What one customer has paid in advance pays no debt of another. */
export function totalsOf(listed: readonly ListedCustomer[]) {
  const above0 = (figure: keyof Balance) =>
    toRupees(sumOf(listed, ({ balance }) => (balance[figure] > 0 ? readCents(balance[figure]) : 0)))
  return {
    withDue: sumOf(listed, ({ balance }) => Number(balance.currentBalance > 0)),
    due: above0('currentBalance'),
    pending: above0('pendingPayments'),
    ifCompleted: above0('balanceIfCompleted'),
  }
}

/** The business's types, and those that customers still have. */
export function typeChoices(types: readonly CustomerType[], listed: readonly ListedCustomer[]) {
  const used = new Set(listed.map(({ customer }) => typeOf(customer)))
  const unknown = [...used].filter(key => !types.some(type => type.key === key))
  return [
    { value: NO_FILTERS.type, label: 'All types' },
    ...types
      .filter(({ key, deleted }) => !deleted || used.has(key))
      .map(({ key, name, deleted }) => ({ value: key, label: deleted ? `${name} (deleted)` : name })),
    ...unknown.map(key => ({ value: key, label: key })),
  ]
}
