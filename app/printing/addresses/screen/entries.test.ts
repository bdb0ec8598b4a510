/*
 * Checks the list's filters and order, the splitting of an address text and the search for
 * duplicates, each as a table of cases. The first and the last table share the three customers
 * below.
 */
import { expect, test } from 'vitest'
import { isPossibleDuplicate, NO_RECIPIENT } from '../book/printAddress'
import {
  type AddressListEntry,
  type Filters,
  filterAddressEntries,
  NO_FILTERS,
  splitAddressText,
} from './entries'

const customer = (id: string, fields: object): AddressListEntry => ({
  ...NO_RECIPIENT,
  id,
  shopName: id,
  source: 'customers',
  ...fields,
})
/**
 * A has the highest balance but no address, so it shows that addresses come first: by balance the
 * order is C with 50, B without a balance, then A with 900.
 */
const entries = [
  customer('A', { balance: 900 }),
  customer('C', { city: 'Galle', street: 'Fort', balance: 50 }),
  customer('B', { city: 'Kandy', phone: '077' }),
]

test.each<[Partial<Filters>, string]>([
  [{}, 'BCA'],
  [{ sort: 'balance' }, 'CBA'],
  [{ sort: 'selected' }, 'CBA'],
  [{ balance: 'zero' }, 'B'],
  [{ address: 'none' }, 'A'],
  [{ city: 'GALLE' }, 'C'],
  [{ search: ' kAND ' }, 'B'],
])('with %j the list is %s', (filters, ids) => {
  expect(
    filterAddressEntries(entries, { ...NO_FILTERS, ...filters }, ['C'])
      .map(({ id }) => id)
      .join(''),
  ).toBe(ids)
})

test.each([
  ['1 Main St,\nFort, Galle', '', '1 Main St, Fort', 'Galle'],
  ['1 Main St, Fort', ' Galle ', '1 Main St, Fort', 'Galle'],
  ['Fort', null, 'Fort', ''],
])('%j with the city %j', (address, given, street, city) => {
  expect(splitAddressText(address, given)).toEqual({ street, city })
})

// A name matches regardless of case and outer spaces. A street counts only together with its city,
// and a blank form matches nothing.
test.each([
  [{ shopName: ' b' }, true],
  [{ street: 'fort' }, false],
  [{ street: 'fort', city: 'galle' }, true],
  [{}, false],
])('%j may be a duplicate: %s', (typed, isOne) => {
  expect(isPossibleDuplicate({ ...NO_RECIPIENT, ...typed }, entries)).toBe(isOne)
})
