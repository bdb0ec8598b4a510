/*
 * Checks the rules of the customer directory and of the cheque photos without drawing anything.
 * Four made-up customers, each with a different initial, are enough to cover owing, in advance and
 * settled, so an expected order can be written as a short string of initials.
 */
import { expect, test } from 'vitest'
import { balanceOf } from '../../../common/customers/balance'
import { normalizeCustomerTypes } from '../../../common/customers/customerTypes'
import type { Customer } from '../../data/customers/findCustomers'
import { chequePhotosFault } from './account/chequePhotos'
import { arrange, type Filters, NO_FILTERS, totalsOf, typeChoices } from './directory/directory'

/**
 * Amounts are given in rupees; only the pending part is turned into cents, as balanceOf takes it.
 */
const listed = (customer_name: string, due: number, pending: number, fields: Partial<Customer> = {}) => ({
  // The rules read no more of him.
  customer: { customer_name, ...fields } as Customer,
  balance: balanceOf(due, [{ isBill: false, dueCents: 0, pendingCents: pending * 100 }]),
})

const ALL = [
  listed('Anura', 0, 0, { customer_type: 'vip' }),
  listed('Dilu', -100, 0, { phone: '077 123 4567' }),
  listed('Kumari', 500, 300, { customer_type: 'hotel', email: 'k@shop.lk' }),
  listed('Rohan Silva', 500, 600),
]

// The first row shows the usual order, by what is owed now: Kumari and Rohan at 500, Anura at 0,
// Dilu at -100. 'an ' keeps its space and so finds 'Rohan Silva' but not 'Anura'. A customer
// without a type counts as regular.
test.each<[string, Partial<Filters>, string]>([
  ['  ', {}, 'KRAD'],
  ['', { order: 'name' }, 'ADKR'],
  ['AN', {}, 'RA'],
  ['an ', {}, 'R'],
  ['123 4', {}, 'D'],
  ['+94771234567', {}, 'D'],
  ['@shop', {}, 'K'],
  ['', { balance: 'due' }, 'KR'],
  ['', { balance: 'credit' }, 'D'],
  ['', { balance: 'zero' }, 'A'],
  ['', { type: 'regular' }, 'RD'],
])('"%s" with %o lists %s', (search, filters, initials) => {
  const found = arrange(ALL, search, { ...NO_FILTERS, ...filters })
  expect(found.map(({ customer }) => customer.customer_name[0]).join('')).toBe(initials)
})

// Dilu's -100 is left out, so due is 500 + 500. If completed, Kumari would owe 500 - 300 = 200,
// and Rohan's 500 - 600 = -100 is not set against it.
test('advances lower no total', () => {
  expect(totalsOf(ALL)).toEqual({ withDue: 2, due: 1000, pending: 900, ifCompleted: 200 })
})

// 'wholesale' is deleted and nobody has it, so it is missing, whereas Kumari's 'hotel' is offered
// though the catalogue does not know it.
test('a deleted or unknown type is offered while somebody has it', () => {
  const types = normalizeCustomerTypes(['vip', 'wholesale'].map(key => ({ key, name: key, deleted: true })))
  expect(typeChoices(types, ALL).map(({ label }) => label)).toEqual([
    'All types',
    'Regular',
    'vip (deleted)',
    'hotel',
  ])
})

// The first row sits on both limits, six photos of 20 MB, and must give an empty text.
test.each([
  [6, 'image/jpeg', 20, /^$/],
  [7, 'image/jpeg', 1, /up to 6/],
  [1, 'image/gif', 1, /JPEG, PNG, or WebP/],
  [1, 'image/png', 21, /under 20 MB/],
])('%i cheque photos, %s of %i MB', (length, type, megabytes, fault) => {
  expect(chequePhotosFault(Array.from({ length }, () => ({ type, size: megabytes * 2 ** 20 })))).toMatch(
    fault,
  )
})
