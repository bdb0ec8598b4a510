/*
 * Makes the first sale of a new shop twice, by keys on a till and by taps on a phone, as far as
 * the change due. Both tests open the register first, add goods that the shop does not have yet by
 * name and price, and then change the bill and pay it. The sums checked follow from all entries
 * before them, so a changed step changes the later numbers.
 */
import type { Device } from './support/device'
import { openShop } from './support/shop'
import { expect, test } from './support/test'

const dialog = ({ page }: Device, name: string) => page.getByRole('dialog', { name })
const row = ({ page }: Device, name: string) => page.getByRole('row', { name })

test('a first sale with the keyboard alone', async ({ newDevice }) => {
  const till = await newDevice()
  const { keyboard } = till.page
  // As a hand types; faster keys come from a scanner.
  const type = (text: string) => keyboard.type(text, { delay: 80 })
  await openShop(till)
  await till.page.getByRole('button', { name: 'Open Point of Sale' }).press('Enter')

  const register = dialog(till, 'Open Cash Register')
  await expect(register).toBeVisible()
  await type('2')
  // Enter leads from field to field. Going on until the button has the focus keeps the test free
  // of the number of fields, and the next Enter then presses it.
  while (!(await register.getByRole('button', { name: 'Open Register' }).evaluate(isFocused)))
    await keyboard.press('Enter')
  await keyboard.press('Enter')
  await expect(register).toBeHidden()

  for (const [name, price] of [
    ['Soap', '120'],
    ['Tea', '450.50'],
  ] as const) {
    await type(name)
    await expect(till.page.getByRole('button', { name: 'Add New Item' })).toBeVisible()
    await keyboard.press('ArrowDown')
    await keyboard.press('Enter')
    await expect(dialog(till, 'Add New Item')).toBeVisible()
    await type(price)
    await keyboard.press('Enter')
    await expect(dialog(till, 'Add New Item')).toBeHidden()
  }
  // Acts on the line added last: two of Tea make 2 * 450.50 = 901.
  await type('+')
  await expect(row(till, 'Tea')).toContainText('901')
  await keyboard.press('ArrowDown')
  // The arrow has moved to Soap, so 120 less 10% gives 108 and Tea keeps its price.
  await type('10%')
  await expect(row(till, 'Soap')).toContainText('108')
  // The point ends the amount and pays. The bill is 901 + 108 = 1,009, and 2,000 leaves 991.
  await type('2000.')
  await expect(dialog(till, 'Payment Complete')).toContainText('Rs. 991')
  await keyboard.press('Escape')
  await expect(till.page.getByText('LAST BILL: Rs. 1,009 | Change: Rs. 991')).toBeVisible()
})

/**
 * Runs inside the page, where "document" exists.
 */
const isFocused = (element: Element) => element === document.activeElement

test('a first sale with a finger alone', async ({ newDevice }) => {
  const phone = await newDevice('phone')
  const { page } = phone
  const tap = async (...names: (string | RegExp)[]) => {
    for (const name of names) await page.getByRole('button', { name, exact: true }).tap()
  }
  await openShop(phone)
  await tap('Open Point of Sale')
  await page.getByLabel('Rs. 5,000').fill('1')
  await tap('Open Register')
  await expect(dialog(phone, 'Open Cash Register')).toBeHidden()

  await page.getByLabel('Search', { exact: true }).tap()
  // What a keyboard on the screen does.
  await page.keyboard.insertText('Soap')
  await page.getByRole('button', { name: 'Add New Item' }).tap()
  await expect(dialog(phone, 'Add New Item')).toBeVisible()
  await tap('1', '2', '0', 'Enter')
  await expect(row(phone, 'Soap')).toContainText('120')
  // Two of Soap make 240, and 10% off leaves 216. The pattern finds the key by the beginning of
  // its name.
  await tap('+', '1', '0', /^%/)
  await expect(row(phone, 'Soap')).toContainText('216')
  // 500 - 216 = 284 to give back.
  await tap('5', '0', '0', 'Cash')
  await expect(dialog(phone, 'Payment Complete')).toContainText('Rs. 284')
})
