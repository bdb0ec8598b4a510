/*
 * Checks how the names that devices use lead to a kind, and id fields to their local counterparts.
 */
import { expect, test } from 'vitest'
import { kindNamed, localIdField } from './kinds'

// 'constructor' must find nothing, though plain objects inherit a property of that name.
test.each([
  ['sale', 'sales'],
  ['Sales', 'sales'],
  ['category', 'categories'],
  ['sale_item', 'sale_items'],
  ['held_bill', 'held_bills'],
  ['constructor', undefined],
])('a device that says "%s" means %s', (name, kind) => {
  expect(kindNamed(name)).toBe(kind)
})

// The first two follow the `_id` ending; the others are listed exceptions.
test.each([
  ['customer_id', 'customer_local_id'],
  ['from_account_id', 'from_account_local_id'],
  ['sale_id', 'local_sale_id'],
  ['sale_item_id', 'local_sale_item_id'],
  ['bill_id', 'supplier_bill_local_id'],
])('the local id beside %s is %s', (field, local) => {
  expect(localIdField(field)).toBe(local)
})
