/*
 * Measures the suggestions of the product form with a large catalogue. It fills the storage, times
 * the building of the index, and then types into a real name field and waits for the list. A last
 * comparison saves new products and reads the known ones again, to show what keeping the
 * suggestions current adds to a save.
 */
import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { test, vi } from 'vitest'
import { authService } from '../app/auth/authService'
import { person } from '../app/auth/testing'
import { ItemNameField } from '../app/backoffice/productForm/fields/NameFields'
import { createProductFormStore, ProductFormContext } from '../app/backoffice/productForm/state/store'
import { readKnownProducts } from '../app/backoffice/productForm/suggestions/knownProducts'
import { createLocalProduct } from '../app/data/products/catalogue'
import { getCachedProducts } from '../app/data/products/productCache'
import { bulkUpsert } from '../app/storage/database/bulk'
import { makePk } from '../app/storage/database/schema'
import { compare } from './compare'

const COUNT = 50_000
const shop = { business_id: 1, branch_id: 3 }

test('the product form with 50,000 products', async () => {
  vi.spyOn(authService, 'getUser').mockResolvedValue(person(shop))
  const rows = Array.from({ length: COUNT }, (_, index) => {
    const id = 1_000_000 + index
    const names = {
      product_name: `Milk powder ${index}`,
      variant_name: `${index % 900} g`,
      brand: `Brand ${index % 700}`,
    }
    return {
      pk: makePk('product', id),
      table: 'products',
      server_id: id,
      id,
      ...shop,
      ...names,
      category_id: index % 40,
      selling_price: 100,
    }
  })
  await bulkUpsert('products', rows, { initialImport: true })
  // Awaited before the clock starts, so that filling this cache is not counted as indexing.
  await getCachedProducts()
  const begun = performance.now()
  const known = await readKnownProducts()
  console.log(`The suggestions are indexed, in slices, after ${(performance.now() - begun).toFixed(0)} ms`)

  const form = createProductFormStore({ known })
  const place = document.body.appendChild(document.createElement('div'))
  createRoot(place).render(createElement(ProductFormContext, { value: form }, createElement(ItemNameField)))
  // React renders after this call returns, so the field is awaited.
  const input = await vi.waitUntil(() => place.querySelector('input'))
  // Every name contains these letters.
  const typed = (round: number) => 'milk powder 1'.slice(0, 3 + (round % 11))
  await compare(
    'A letter in the item name with its suggestions laid out, against a plain scan of the names',
    {
      async ours(round) {
        // React remembers what is set through the value property and would ignore an event without
        // a difference. This way of writing passes that by, so the event counts as typing.
        input.setRangeText(typed(round), 0, input.value.length)
        input.dispatchEvent(new Event('input', { bubbles: true }))
        // React carries out the update for an input event in a microtask, so the list is there
        // after this.
        await Promise.resolve()
        // Asking for the rectangle forces the layout, which makes it part of the time. A run
        // without suggestions fails rather than looking fast.
        if (!place.querySelector('[role="option"]')?.getBoundingClientRect())
          throw new Error('Nothing is suggested')
      },
      bare: async round =>
        known.products.filter(({ product_name }) => product_name?.toLowerCase().includes(typed(round))),
    },
    44,
  )

  const add = (round: number) =>
    createLocalProduct({ product_name: `Tea ${round}`, selling_price: 100, initial_stock: 5 })
  // Our side does all of the bare work too, so what lies above 1 × is the price of reading the
  // products again.
  await compare(
    'A product saved and among the suggestions, against saving it',
    { ours: round => add(round).then(readKnownProducts), bare: add },
    20,
  )
})
