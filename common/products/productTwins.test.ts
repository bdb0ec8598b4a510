/*
 * Runs lists of server and local products through dedupeInSteps and checks which records stay.
 * Each table row names the surviving indexes; the tests after it cover an unchanged list and the
 * limit of the time rule.
 */
import { expect, test } from 'vitest'
import { dedupeInSteps, type ProductIdentity } from './productTwins'

/**
 * Drives the generator to its end without pausing; the yields carry nothing, and only the finished
 * step holds the list.
 */
function dedupe(products: ProductIdentity[]) {
  const steps = dedupeInSteps(products)
  for (let step = steps.next(); ; step = steps.next()) if (step.done) return step.value
}

const synced = (id: number, fields: object = {}): ProductIdentity => ({
  pk: `product:${id}`,
  server_id: id,
  id,
  branch_id: 2,
  ...fields,
})
const local = (local_id: string, fields: object = {}): ProductIdentity => ({
  pk: `product:local:${local_id}`,
  local_id,
  branch_id: 2,
  ...fields,
})
const soap = { product_name: 'Soap', barcode: '479' }

// Two different local ids rule out a match by name, so rows that test names mostly leave the
// synced side without one.
test.each<[string, ProductIdentity[], number[]]>([
  ['the server knows it by its local id', [local('a', soap), synced(1, { local_id: 'a' })], [1]],
  ['same name and barcode', [synced(1, soap), local('a', { ...soap, product_name: ' soap ' })], [0]],
  ['same name, another barcode', [synced(1, soap), local('a', { ...soap, barcode: '480' })], [0, 1]],
  [
    'same name and barcode in another branch',
    [synced(1, soap), local('a', { ...soap, branch_id: 3 })],
    [0, 1],
  ],
  [
    'an item code is given once',
    [
      synced(1, { product_name: 'Soap', item_code: 'P1' }),
      local('a', { product_name: 'Tea', item_code: 'p1' }),
    ],
    [0],
  ],
  ['two of one name and barcode, made offline', [local('a', soap), local('b', soap)], [0, 1]],
  [
    'one of the same name and barcode, made elsewhere',
    [synced(1, { ...soap, local_id: 'b' }), local('a', soap)],
    [0, 1],
  ],
  [
    'without variant, barcode and time nothing tells them apart',
    [
      synced(1, { product_name: 'Soap', selling_price: 5 }),
      local('a', { product_name: 'Soap', selling_price: 6 }),
    ],
    [0],
  ],
  ['two records of one server id', [synced(1), synced(1, { item_code: 'P1' })], [1]],
])('%s', (_name, products, kept) => {
  expect(dedupe(products)).toEqual(kept.map(index => products[index]))
})

test('a list without repeats comes back as the same object', () => {
  const products = [synced(1, soap), synced(2, soap)]
  // toEqual would accept a copy as well; toBe holds only if the input array itself is returned.
  expect(dedupe(products)).toBe(products)
})

test('of one name, what was made here and there within a quarter of an hour is one product', () => {
  const at = (minute: string) => ({ product_name: 'Soap', created_at: `2026-01-01T10:${minute}:00Z` })
  // With a barcode on one side only, neither the barcode comparison nor the final rule for two
  // missing barcodes can match. That leaves the time: 15 minutes is just inside, 16 is outside.
  const known = synced(1, { ...at('00'), barcode: '479' })
  expect(dedupe([known, local('a', at('15'))])).toEqual([known])
  expect(dedupe([known, local('a', at('16'))])).toHaveLength(2)
})
