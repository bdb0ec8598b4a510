/*
 * Types into real fields of the product form as a scanner would, key by key with set times, and
 * checks what the form's store holds after the Enter. The fields stand in a wrapper that carries
 * the scan guard and share one store through the context. No time is waited for: the speed of a
 * scan lies in the time stamps of the key events alone.
 */
import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { signIn } from '../../../auth/testing'
import { productRow, storeProducts } from '../../../data/products/testing'
import { withoutOfflineDB } from '../../../storage/testing'
import { press, show } from '../../../ui/testing'
import { BarcodeField } from '../fields/BarcodeField'
import { CategoryField, ItemNameField, VarietyField } from '../fields/NameFields'
import { readKnownProducts } from '../suggestions/knownProducts'
import { setFormRoot } from './enterOrder'
import { createScanGuard } from './scanGuard'
import { createProductFormStore, ProductFormContext, type ProductFormStore } from './store'

const CODE = '4791234567890'

/**
 * The guard listens in the capture phase of an element around the fields, so it can stop an Enter
 * before the field in focus hears it.
 */
const showGuarded = (form: ProductFormStore, fields: ReactNode) =>
  show(
    <ProductFormContext value={form}>
      <div ref={root => setFormRoot(form, root)} onKeyDownCapture={createScanGuard(form)}>
        {fields}
      </div>
    </ProductFormContext>,
  )

// A code alone in the item name moves to the barcode at 1 ms and at 90 ms a key. If a stored
// product has it, that product's names are filled in; otherwise the name is left empty. The
// variety only gives up its code, so "Tea" stays. Slow digits behind a word remain part of the
// name.
test.each([
  ['Item Name', 'productName', CODE, 1, { productName: 'Soap', variantName: 'Red', barcode: CODE }],
  ['Item Name', 'productName', CODE, 90, { productName: 'Soap', variantName: 'Red', barcode: CODE }],
  ['Item Name', 'productName', '4790000000000', 1, { productName: '', barcode: '4790000000000' }],
  ['Variety Name', 'variantName', CODE, 1, { productName: 'Tea', variantName: '', barcode: CODE }],
  ['Variety Name', 'variantName', 'AB12CD34', 1, { variantName: '', barcode: 'AB12CD34' }],
  ['Item Name', 'productName', 'Milk powder', 1, { productName: 'Milk powder', enableBarcode: false }],
  ['Item Name', 'productName', 'Filter 90915100', 90, { productName: 'Filter 90915100', barcode: '' }],
] as const)('into %s (%s), %s with a key every %d ms gives %j', async (label, name, keys, gap, values) => {
  await withoutOfflineDB()
  signIn()
  await storeProducts({ ...productRow(1), product_name: 'Soap', variant_name: 'Red', barcode: CODE })
  // Reads the products after the row above is stored; otherwise the code would belong to no known
  // product.
  const form = createProductFormStore({ productName: 'Tea', known: await readKnownProducts() })
  showGuarded(
    form,
    <>
      <ItemNameField />
      <VarietyField />
      <BarcodeField />
    </>,
  )
  const field = page.getByRole('combobox', { name: label })
  await field.click()
  for (const [place, key] of [...keys, 'Enter'].entries()) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    // An event's own time stamp can't be set, so a property of the same name covers it. At 90 ms
    // the Enter after 13 digits comes at 2170.
    Object.defineProperty(event, 'timeStamp', { value: 1000 + gap * place })
    field.element().dispatchEvent(event)
    // Dispatched key events insert no text, so the store is given what would stand there by now.
    if (key !== 'Enter') form.setState({ [name]: keys.slice(0, place + 1) })
  }
  expect(form.getState()).toMatchObject(values)
})

// The guard acts on Enter alone, so in the run without it the field itself must replace the old
// code.
test.each([['Enter'], []])(
  'each scan takes the place of the barcode before, also without Enter',
  async (...end) => {
    const form = createProductFormStore({ enableBarcode: true, barcode: '4793333333333' })
    showGuarded(form, <BarcodeField />)
    const field = page.getByRole('combobox', { name: 'Barcode' })
    await field.click()
    // The first code takes 60 ms and the second starts at 1000, so the pause tells them apart.
    for (const [round, code] of ['4795555555555', '4796666666666'].entries()) {
      for (const [place, key] of [...code, ...end].entries())
        press(field.element() as HTMLInputElement, key, 1000 * round + 5 * place)
      expect(form.getState().barcode).toBe(code)
    }
  },
)

test('a code whose scanner was held up after its first letter is whole', async () => {
  const form = createProductFormStore({ enableBarcode: true, barcode: '4793333333333' })
  showGuarded(form, <BarcodeField />)
  const field = page.getByRole('combobox', { name: 'Barcode' })
  await field.click()
  // "A" comes at 1000, "B" only at 1095, then a key every 5 ms up to Enter at 1130.
  for (const [place, key] of [...'ABC12345', 'Enter'].entries())
    press(field.element() as HTMLInputElement, key, 1000 + 5 * place + (place > 0 ? 90 : 0))
  expect(form.getState().barcode).toBe('ABC12345')
})

test('a scan makes no new category', async () => {
  const form = createProductFormStore({ categoryQuery: 'Snacks' })
  showGuarded(form, <CategoryField />)
  const field = page.getByRole('combobox', { name: 'Category' })
  await field.click()
  // With the caret behind "Snacks" the digits would lengthen that name.
  await userEvent.keyboard('{End}')
  for (const [place, key] of [...CODE, 'Enter'].entries())
    press(field.element() as HTMLInputElement, key, 1000 + 5 * place)
  expect(form.getState()).toMatchObject({ categoryQuery: 'Snacks', barcode: '' })
})
