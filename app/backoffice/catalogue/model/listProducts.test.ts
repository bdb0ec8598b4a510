/*
 * Runs five made-up products through listProducts and compares the groups that come out, written
 * as short strings of ids. The filters go through cleanFilters first, so a case gives just the
 * fields it is about. Products, names, dates and bills are shared by the cases, and the expected
 * strings rest on all of them together. Two smaller tests compare the chips told for stored
 * filters and the tags read from stored text.
 */
import { expect, test } from 'vitest'
import type { Product } from '../../../data/products/product'
import { parseProductTags } from '../productMarks'
import { describeFilters } from './filterChips'
import { cleanFilters, NO_BILL_FILTER_ID } from './filters'
import { listProducts } from './listProducts'

/**
 * The id is also the day of creation, so a higher id is a newer product. It has to stay one digit,
 * or the date written here is no longer valid.
 */
const product = (id: number, product_name: string, fields: Product): Product => ({
  id,
  server_id: id,
  product_name,
  created_at: `2026-03-0${id}T12:00:00.000Z`,
  ...fields,
})

/**
 * 777 is the barcode of both Teas, the item code of Soap and a part of the name of Rice, so one
 * search for it meets three ranks of match and gives "12 4 3".
 */
const products = [
  product(1, 'Tea', {
    item_code: '0012',
    barcode: '777',
    stock: 3,
    selling_price: 200,
    category_id: 5,
    category_name: 'The one before',
  }),
  product(2, 'Tea', { item_code: '13', barcode: '777', variant_name: 'Green', stock: 4, selling_price: 200 }),
  product(3, 'Rice 777', {
    item_code: 'A12',
    stock: 0,
    selling_price: 0,
    display_price: 150,
    brand: ' Araliya ',
  }),
  product(4, 'Soap', {
    item_code: '777',
    stock: -1,
    selling_price: 300,
    need_to_purchase: 'need',
    category_id: 6,
  }),
  product(5, 'Oil', { item_code: '9', stock: 8, selling_price: 100, is_favorite: 't', category_id: 5 }),
]
/**
 * Kitchen must win over the category name that product 1 carries itself. The category called 2024
 * would jump to the front if groups were kept in a plain object, where keys that look like whole
 * numbers come first.
 */
const names = {
  categoryById: new Map([
    ['5', 'Kitchen'],
    ['6', '2024'],
  ]),
  supplierById: new Map([
    ['1', 'Lanka'],
    ['2', 'Perera'],
  ]),
}
// Rice came in after all of them were entered.
const dates = { 3: Date.parse('2026-04-01') }
/**
 * Products 4 and 5 are on no bill and 1 is on the chosen one, hence "5 4 1". Product 2 is on a
 * bill that was not chosen and stays out, though its twin is in.
 */
const bills = { onChosen: new Set(['1']), onAny: new Set(['1', '2', '3']) }

/** The ids of the list, those of one group written together. */
async function list(filters: object, query = ''): Promise<string> {
  const { groups } = await listProducts({
    products,
    names,
    dates,
    bills,
    filters: cleanFilters(filters),
    query,
  })
  // Nothing stands between the ids of a group, which can be read back only while ids have one
  // digit.
  return [...groups].map(([, rows]) => rows.map(row => row.id).join('')).join(' ')
}

// Favourite 5 leads wherever the filters let it through. In the low stock case the Teas have 3 and
// 4, each below 5 but 7 together, so they are left out, while 3 and 4 stay although zero stock is
// hidden.
test.each([
  ['favourites, then the newest stock-in', {}, '', '5 3 4 12'],
  ['the oldest first', { sortDirection: 'desc' }, '', '5 12 4 3'],
  ['by name, whatever the direction', { sortBy: 'none', sortDirection: 'desc' }, '', '5 3 4 12'],
  ['by price', { sortByPrice: true, sortDirection: 'desc' }, '', '5 4 12 3'],
  ['exact barcode, exact item code, the rest', {}, '777', '12 4 3'],
  ['a row found brings its twins', {}, 'green', '12'],
  ['but not past a filter', { stockRange: { min: 4 } }, 'green', '2'],
  ['no zero stock', { showZeroStock: false }, '', '5 12'],
  [
    'twins are low together or not at all',
    { sortLowStock: true, lowStockThreshold: 5, showZeroStock: false },
    '',
    '3 4',
  ],
  ['a display price stands in for none', { priceRange: { min: 120, max: 160 } }, '', '3'],
  ['item codes that are numbers', { itemCodeRange: { min: 10, max: 12 } }, '', '1'],
  ['ids as numbers or text', { selectedCategories: [5] }, '', '5 1'],
  ['brands without their blanks', { selectedBrands: ['Araliya'] }, '', '3'],
  ['a bill, or none', { selectedBills: ['7', NO_BILL_FILTER_ID] }, '', '5 4 1'],
  ['made since', { createdRange: { from: '2026-03-04T00:00' }, filterNeedToPurchase: true }, '', '4'],
  ['without price', { filterWithoutPrice: true }, '', '3'],
  ['categories by their newest, favourites apart', { groupBy: 'category' }, '', '5 32 4 1'],
  ['categories by name, also one that is a number', { groupBy: 'category', sortBy: 'none' }, '', '5 4 1 32'],
])('the list: %s', async (_, filters, query, ids) => {
  expect(await list(filters, query)).toBe(ids)
})

// One chosen category is told by its name, several by their number, also when no name is known for
// them, as for 8 and 9.
test.each([
  [{}, []],
  ['no record', []],
  [{ sortLowStock: true, lowStockThreshold: '' }, ['Low Stock ≤ 0']],
  [{ selectedCategories: [5], selectedSuppliers: [1, 2] }, ['Category: Kitchen', 'Suppliers: 2']],
  [{ selectedCategories: [8, 9], itemCodeRange: { min: 100 } }, ['Categories: 2', 'Item code: 100–Any']],
  [{ sortByPrice: true, groupBy: 'name' }, ['Sort: Newest ↑', 'Group: Item Name']],
  [{ sortBy: 'none', sortByPrice: true, sortByCost: true }, ['Sort by price', 'Sort by cost']],
])('stored filters %j are told as %j', (stored, chips) => {
  expect(describeFilters(cleanFilters(stored), names)).toEqual(chips)
})

test('tags take whatever is stored', () => {
  // The first text is no JSON and is split at its commas; the second is a JSON list whose object
  // is dropped; the third is valid JSON but a number, so it holds no tags.
  expect(['new, Sale ,sale,,NEW', '["a",{"x":1},"A"]', '123'].map(parseProductTags)).toEqual([
    ['new', 'Sale'],
    ['a'],
    [],
  ])
})
