/*
 * Takes a brand-new shop through its first screen and its first product, once on a till and once
 * on a phone, and ends with a restart that has no network to lean on. The steps build on one
 * another: the saved product is what makes the invitation to add one go away, and the last check
 * relies on what the device kept.
 */
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, test } from './support/test'

for (const kind of ['till', 'phone'] as const) {
  test(`a new shop opens on a ${kind} and is there again, with and without a network`, async ({
    newDevice,
  }) => {
    const device = await newDevice(kind, { isNew: true })
    const shop = await openShop(device)
    // A phone's header has room for the branch alone.
    const home = () => device.page.getByText(kind === 'till' ? shop.business : shop.branch)
    await device.page.reload()
    await expect(home()).toBeVisible()

    const firstProduct = device.page.getByRole('button', { name: 'Add your first product' })
    await looksRight(device.page, `home-new-${kind}`)
    await firstProduct.click()
    await typeInto(device.page.getByRole('combobox', { name: 'Item Name' }), 'Rice')
    await typeInto(device.page.getByLabel('Stock quantity'), '5')
    await typeInto(device.page.getByLabel('Sale Price', { exact: true }), '250')
    await expect(device.page.getByText('To save, enter a category.')).toBeVisible()
    // With the category still empty, Enter does not save but moves the focus there, so the next
    // step can type without naming a field.
    await device.page.keyboard.press('Enter')
    await expect(device.page.getByRole('combobox', { name: 'CATEGORY' })).toBeFocused()
    await device.page.keyboard.type('Food')
    await device.page.getByRole('button', { name: 'Save', exact: true }).click()
    await expect(device.page.getByText('Product added')).toBeVisible()
    await device.page.getByRole('button', { name: 'Back to products' }).click()
    await expect(device.page.getByRole('button', { name: 'Open Products' })).toBeVisible()
    await expect(firstProduct).toBeHidden()

    await device.goOffline()
    await device.restart()
    await expect(home()).toBeVisible()
  })
}
