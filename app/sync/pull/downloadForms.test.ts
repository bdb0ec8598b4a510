/*
 * Checks that the forms of a download become one set of tables, in which branches name their
 * business and missing businesses are made from what is known.
 */
import { expect, test } from 'vitest'
import { tablesOf } from './downloadForms'

test('an older server may bring products alone, or its businesses beside the tables', () => {
  expect(tablesOf({})).toBeUndefined()
  expect(tablesOf({ products: [{ id: 7 }] })).toEqual({ products: [{ id: 7 }] })

  const businesses = { 1: { branches: [{ id: 10 }] }, 2: { name: 'Perera Stores', timezone: 'Asia/Dubai' } }
  expect(tablesOf({ tables: { branches: [{ id: 10 }] }, businesses })).toMatchObject({
    branches: [{ id: 10, business_id: 1 }],
    businesses: [
      { id: 1, business_name: 'Business 1', timezone: 'Asia/Colombo' },
      { id: 2, business_name: 'Perera Stores', timezone: 'Asia/Dubai' },
    ],
  })
  // Businesses that the tables bring themselves win, so none is made from the others.
  expect(tablesOf({ tables: { businesses: [{ id: 3 }] }, businesses })?.businesses).toEqual([{ id: 3 }])
})
