import { expect, test } from 'vitest'
import { areProductTwins, dedupeProductTwins, type ProductIdentity, productRowKey } from './productTwins'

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
  [
    'two made offline: the fuller one stays',
    [local('a', { product_name: 'Soap' }), local('b', { product_name: 'Soap', item_code: 'P1' })],
    [1],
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
  expect(dedupeProductTwins(products)).toEqual(kept.map(index => products[index]))
})

test('a list without repeats comes back as the same object', () => {
  const products = [synced(1, soap), synced(2, soap)]
  expect(dedupeProductTwins(products)).toBe(products)
})

test('products of one name made within a quarter of an hour are one, later ones are not', () => {
  const made = (id: number, minute: string) =>
    synced(id, {
      product_name: 'Soap',
      barcode: id === 1 ? '479' : '',
      created_at: `2026-01-01T10:${minute}:00Z`,
    })
  expect(areProductTwins(made(1, '00'), made(2, '15'))).toBe(true)
  expect(areProductTwins(made(1, '00'), made(2, '16'))).toBe(false)
})

test.each([
  [synced(7, { local_id: 'a' }), 's:7'],
  [local('a'), 'l:a'],
  [{ pk: 'product:x' }, 'p:product:x'],
  [{ item_code: ' P1 ', selling_price: 5 }, 'c:p1::5'],
  [null, 'row'],
])('%o is listed under %s', (product, key) => expect(productRowKey(product, 'row')).toBe(key))
