/*
 * Checks how the names of changes and tables lead to each other, in any case of letters; a name
 * that no kind has simply gets an s.
 */
import { expect, test } from 'vitest'
import { isBusinessWideTable, resolveChangeTable, singularEntityName } from './tableNames'

test.each([
  ['Sale', 'sales'],
  ['stock_movement', 'stock_movements'],
  ['category', 'categories'],
  ['business_user', 'business_users'],
  ['something_new', 'something_news'],
])('a change of "%s" is one of the table %s', (entity, tableName) => {
  expect(resolveChangeTable({ entity })).toEqual({ entity: entity.toLowerCase(), tableName })
})

test.each([
  ['categories', 'category'],
  ['sales', 'sale'],
  ['business_users', 'business_user'],
  ['branches', 'branch'],
])('%s holds rows of a %s', (table, entity) => {
  expect(singularEntityName(table)).toBe(entity)
})

test('customers and categories belong to every branch, sales to one', () => {
  // Each name is also tried with s, es and ies, so branch finds branches and category finds
  // categories.
  const wide = ['category', 'Customer', 'branch', 'suppliers', 'sale', 'sales']
  expect(wide.map(isBusinessWideTable)).toEqual([true, true, true, true, false, false])
})
