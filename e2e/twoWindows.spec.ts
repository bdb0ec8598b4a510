/*
 * Checks what two windows of one browser keep apart and what they share. The text of an unfinished
 * product form belongs to its window and outlives a new load of the page, while a price belongs to
 * the device and has to appear in both. Prices come first from another device and then, without a
 * network, from each window in turn.
 */
import type { Page } from '@playwright/test'
import { OtherDevice } from './support/otherDevice'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { openTill, registerOf, setPrice, stockProduct } from './support/till'

/** Gives what stands there as the name. */
async function openProductForm(page: Page): Promise<string> {
  // Loads the whole page anew, so text found in the field afterwards was kept outside the page's
  // memory.
  await page.goto('/app/')
  await page.getByRole('button', { name: 'Open Products' }).click()
  await page.getByRole('button', { name: 'Add Product' }).first().click()
  const name = page.getByRole('combobox', { name: 'Item Name' })
  await name.click()
  return name.inputValue()
}

test('two windows of a till each keep the product typed there, and both show a new price at once', async ({
  newDevice,
}) => {
  test.setTimeout(180_000)
  const till = await newDevice()
  const office = await OtherDevice.signIn(await openShop(till))
  const soap = await stockProduct(till.page, 'Soap', 10)
  await registerOf(till.page).open(1000)
  const other = await till.page.context().newPage()
  const windows = [till.page, other]
  const bothShow = async (price: number) => {
    await Promise.all(
      windows.map(page =>
        expect(page.getByRole('button', { name: /Soap/ }).first()).toContainText(`${price}`),
      ),
    )
  }
  for (const page of windows) {
    expect(await openProductForm(page)).toBe('')
    await page.keyboard.type(page === other ? 'Tea' : 'Rice')
  }
  // Both forms are opened again, the second window's first, to show that neither has overwritten
  // the other.
  expect([await openProductForm(other), await openProductForm(till.page)]).toEqual(['Tea', 'Rice'])
  // A duplicated tab begins with a copy of what the first one keeps.
  const [copy] = await Promise.all([
    other.waitForEvent('popup'),
    other.evaluate(() => void window.open('/app/')),
  ])
  expect(await openProductForm(copy)).toBe('')
  await copy.close()
  // The second window's goes with it.
  const question = other.waitForEvent('dialog')
  // Closing this way lets the page object. The wait for its question began earlier, and dismissing
  // it keeps the window, which is needed below.
  await other.close({ runBeforeUnload: true })
  await (await question).dismiss()

  for (const page of windows) {
    await openTill(page)
    await page.keyboard.type('Soap', { delay: 60 })
  }
  await bothShow(100)

  // Comes from a different device, so it reaches the windows by way of the server.
  await office.push([{ entity: 'product', action: 'update', entity_id: soap, data: { selling_price: 135 } }])
  await bothShow(135)

  await till.goOffline()
  // With no network, the first window can learn this price only within the browser; the next
  // change goes the opposite way.
  await setPrice(other, soap, 165)
  await bothShow(165)
  await setPrice(till.page, soap, 185)
  await bothShow(185)
})
