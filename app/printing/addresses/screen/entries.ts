/*
 * Defines the entry that all four address sources share, the texts of each source, and the rules
 * by which a list is filtered, searched and sorted. A list passes the address, city, balance and
 * search filters in turn and is then sorted, with printable entries ahead of those that lack an
 * address. Apart from the toast helper, the functions change nothing outside themselves.
 */
import { plainText } from '../../../../common/text/cleanText'
import { showToast } from '../../../foundation/events'
import { capitals, type Recipient } from '../book/printAddress'
import { standingOf } from '../sheets/cells'

export type Source = 'saved' | 'customers' | 'suppliers' | 'manual'

export interface AddressListEntry extends Recipient {
  /** Unique among the entries of all sources. */
  id: string
  source: Source
  balance?: number | null
}

export const SOURCES = {
  saved: {
    label: 'Saved',
    icon: 'bills',
    badge: 'Saved',
    help: 'Addresses you saved here. Choose who to print, then press Print.',
    empty: 'No addresses found.',
  },
  customers: {
    label: 'Customers',
    icon: 'profile',
    badge: 'Customer',
    help: 'Customers in this branch. Add a missing address before it can be printed.',
    empty: 'No customers found.',
  },
  suppliers: {
    label: 'Suppliers',
    icon: 'suppliers',
    badge: 'Supplier',
    help: 'Suppliers in this branch. Add a missing address before it can be printed.',
    empty: 'No suppliers found.',
  },
  manual: {
    label: 'Manual',
    icon: 'expenses',
    badge: 'Manual',
    help: 'Type one label now. Add it to the selection, or print it straight away.',
    empty: 'No manual labels yet — create one above.',
  },
} as const

export const isContact = (source: Source) => source === 'customers' || source === 'suppliers'

/** What was typed on this screen is printed as it is; a contact needs a street or a city first. */
export const hasAddress = ({ source, street, city }: AddressListEntry) =>
  !isContact(source) || Boolean(street || city)

export const showAddressStatus = (text: string, isOk = true) =>
  showToast(text, { type: isOk ? 'success' : 'error', duration: 3200 })

export interface Filters {
  search: string
  /**
   * Compared with the entry's city after capitals(), so it has to be in that form already: 'GALLE'
   * finds Galle, 'Galle' would not. Empty lets every city through.
   */
  city: string
  balance: 'all' | 'due' | 'credit' | 'zero'
  address: 'all' | 'with' | 'none'
  sort: 'name' | 'balance' | 'city' | 'selected'
}

export const NO_FILTERS: Filters = { search: '', city: '', balance: 'all', address: 'all', sort: 'name' }

/**
 * The search text is left out of the count, while an order other than by name is included: a city,
 * the order 'city' and a search give 2.
 */
export const countFilters = (filters: Filters) =>
  (['city', 'balance', 'address', 'sort'] as const).filter(name => filters[name] !== NO_FILTERS[name]).length

/**
 * Can be taken off its collator because the standard defines it as a bound function. One collator
 * serves all comparisons.
 */
const { compare } = new Intl.Collator()

export function filterAddressEntries(
  entries: readonly AddressListEntry[],
  { search, city, balance, address, sort }: Filters,
  selection: readonly string[] = [],
): AddressListEntry[] {
  const selected = new Set(selection)
  const orders: Record<Filters['sort'], (a: AddressListEntry, b: AddressListEntry) => number> = {
    // No order of its own, as the sort below ends with the name in any case.
    name: () => 0,
    // Highest first. A missing balance counts as 0 and so stands ahead of a negative one.
    balance: (a, b) => (b.balance ?? 0) - (a.balance ?? 0),
    city: (a, b) => compare(a.city, b.city),
    selected: (a, b) => Number(selected.has(b.id)) - Number(selected.has(a.id)),
  }
  // The sort works in place, but on the new array that filter returns, so the caller's entries
  // keep their order. Each comparison that gives 0 falls through to the next: address, chosen
  // order, name.
  return entries
    .filter(entry => address === 'all' || hasAddress(entry) === (address === 'with'))
    .filter(entry => !city || capitals(entry.city) === city)
    .filter(entry => balance === 'all' || standingOf(entry.balance) === balance)
    .filter(entry => matchesSearch(entry, search))
    .sort(
      (a, b) =>
        Number(hasAddress(b)) - Number(hasAddress(a)) ||
        orders[sort](a, b) ||
        compare(a.shopName, b.shopName),
    )
}

/**
 * Each field is tried by itself, so "fort galle" does not find the street Fort in the city Galle.
 */
export const matchesSearch = ({ shopName, street, city, phone }: Recipient, search: string) =>
  [shopName, street, city, phone].some(text => plainText(text).includes(plainText(search)))

/** Without a city of its own, the last of several parts is taken for it. */
export function splitAddressText(address?: string | null, ownCity?: string | null) {
  const parts = (address ?? '')
    .split(/[\r\n,]/)
    .map(part => part.trim())
    .filter(Boolean)
  // pop() also takes the city out of the parts, so this has to come before they are joined. It
  // runs only if no city was given and a street would remain: "Fort" alone stays a street.
  const city = ownCity?.trim() || (parts.length > 1 && parts.pop()) || ''
  return { street: parts.join(', '), city }
}
