/*
 * Checks which names, varieties and brands are suggested, in what order and with which hint, on
 * small indexes built in memory.
 */
import { expect, test } from 'vitest'
import type { Product } from '../../../data/products/product'
import { SuggestionIndex } from './suggestionIndex'
import { suggestNames, suggestVarieties } from './textSuggestions'

/**
 * Adds from the back, as the real build does, so the first product given counts as the newest.
 */
function indexOf(products: Product[]): SuggestionIndex {
  const index = new SuggestionIndex()
  for (const product of products.toReversed()) index.add(product)
  return index
}

const drinks = indexOf([
  { product_name: 'Chocolate', category_id: 1, variant_name: 'Dark' },
  { product_name: 'Hot cola', category_id: 2 },
  { product_name: 'Cold coffee', category_local_id: 'a' },
  { product_name: 'Cola', category_id: 2, variant_name: '1 l' },
  { product_name: 'COLA ', category_id: 2, variant_name: '2 l' },
])

// For "col" a text that begins with it comes first, the shorter before the longer, then a word's
// beginning, then the middle of "Chocolate". "Cola" and "COLA " are one suggestion, spelled as the
// newer one.
test.each([
  ['col', [], ['Cola', 'Cold coffee', 'Hot cola', 'Chocolate'], 'Matching all categories'],
  ['co', [], [], 'Type 1 more letter to search all items'],
  ['c', [], [], 'Type 2 more letters to search all items'],
  ['', [], [], undefined],
  ['', [2, 'a'], ['Cold coffee', 'Hot cola', 'Cola'], 'From selected category'],
  ['', [9], [], 'No items in this category yet — type 3+ letters to search all'],
])('the name "%s" in the category %j suggests %j', (typed, category, texts, hint) => {
  expect(suggestNames(drinks, typed, category)).toEqual({ texts, hint })
})

test.each([
  ['', 'cola', ['1 l', '2 l']],
  ['dar', 'cola', ['Dark']],
  ['dar', ' ', []],
])('the variety "%s" of "%s" suggests %j', (typed, name, texts) => {
  expect(suggestVarieties(drinks, typed, name).texts).toEqual(texts)
})

// Equal ranks go by length: "Milk 1" to "Milk 9" come first, then 31 names from "Milk 10" to "Milk
// 40".
test('of many names the best forty are kept', () => {
  const many = indexOf(Array.from({ length: 500 }, (_, n) => ({ product_name: `Milk ${500 - n}` })))
  const { texts } = suggestNames(many, 'milk', [])
  expect([texts.length, texts[0], texts.at(-1)]).toEqual([40, 'Milk 1', 'Milk 40'])
})

// "Other" was counted twice whatever its case, so one removal leaves it, while "Old" falls to
// zero.
test('the newest brand stands first, and one that no product has any more is gone', () => {
  const [old, other] = [{ brand: 'Old' }, { brand: 'Other' }]
  const index = indexOf([old, other, { brand: 'other' }])
  index.add({ brand: 'New' })
  index.remove(old)
  index.remove(other)
  expect(index.brands.list().map(({ text }) => text)).toEqual(['New', 'Other'])
})
