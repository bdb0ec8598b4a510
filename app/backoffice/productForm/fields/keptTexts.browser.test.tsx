/*
 * Checks in a real browser that texts left over from the last product do not have to be deleted by
 * hand. It fills four fields, starts the next entry, and fills them again with other texts through
 * the same clicks and keys.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { signIn } from '../../../auth/testing'
import { withoutOfflineDB } from '../../../storage/testing'
import { show } from '../../../ui/testing'
import { beginNextEntry, createProductFormStore, ProductFormContext } from '../state/store'
import { SupplierRow } from '../supplier/SupplierRow'
import { BrandField, CategoryField, ItemNameField } from './NameFields'

test('what the product before left in the form is typed over', async () => {
  await withoutOfflineDB()
  signIn()
  const form = createProductFormStore({})
  show(
    <ProductFormContext value={form}>
      <SupplierRow />
      <BrandField />
      <CategoryField />
      <ItemNameField />
    </ProductFormContext>,
  )
  async function enter(texts: Record<string, string>) {
    for (const [name, text] of Object.entries(texts)) {
      // Names match by part, which lets "Item Name" be found with its asterisk. Supplier alone is
      // matched exactly.
      const field = page.getByRole('combobox', { name, exact: name === 'Supplier' })
      await field.click()
      await userEvent.keyboard(text)
      await expect.element(field).toHaveValue(text)
    }
  }
  await enter({ Supplier: 'Lanka Traders', BRAND: 'Sun', CATEGORY: 'Snacks', 'Item Name': 'Chips' })
  beginNextEntry(form)
  // Were the old text not marked by the click, typing could end in something like "SunMoon", and
  // the check in enter would fail.
  await enter({ Supplier: 'Perera', BRAND: 'Moon', CATEGORY: 'Drinks', 'Item Name': 'Juice' })
})
