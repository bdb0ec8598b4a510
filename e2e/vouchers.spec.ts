/*
 * Follows one voucher through its life at a till: made in a batch of six, sold by a scan, used by
 * the next scan and corrected by hand. Selling and paying happen offline, with a reload in
 * between, and the server's records are compared once the network is back. The same scanned code
 * does different things depending on the cart, so the order of the scans matters. The amounts
 * build on each other from step to step.
 */
import type { Page } from '@playwright/test'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, serverRecords, stockProduct } from './support/till'

const patience = { timeout: 40_000 }

/**
 * `exact` has no effect on a regular expression, so /^Cash/ also finds a button whose name goes on
 * after that word.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/**
 * Hands the code to the page as the event of a barcode scanner, without any key presses.
 */
async function scan(page: Page, code: string): Promise<void> {
  await page.evaluate(detail => window.dispatchEvent(new CustomEvent('tavro-pos-barcode', { detail })), code)
}

test('one scan sells a voucher and the next pays with it, without a network and across a reload', async ({
  newDevice,
}) => {
  test.slow()
  const device = await newDevice()
  // This covers actions such as clicks. Assertions have a timeout of their own, which is why they
  // are still given `patience`.
  device.page.setDefaultTimeout(patience.timeout)
  const { page } = device
  await openShop(device)
  await stockProduct(page, 'Kettle', 10, { barcode: '4791234567890', selling_price: 2000 })
  await registerOf(page).open(1000)

  await button(page, 'Open Gift Vouchers').click()
  await expect(button(page, 'Got it!')).toBeVisible(patience)
  await looksRight(page, 'guide')
  await button(page, 'Got it!').click()
  await page.getByText('Bulk generate').click()
  // Pressed with an empty form first: the value is demanded before anything is made.
  await button(page, 'Generate vouchers').click()
  await expect(page.getByText('Enter a voucher value greater than zero')).toBeVisible()
  await typeInto(page.getByLabel('Value (Rs.)'), '5000')
  await typeInto(page.getByLabel('Quantity (max 5000)'), '6')
  await typeInto(page.getByLabel('Discount % on use (optional)'), '10')
  await typeInto(page.getByLabel('Expiry date (optional)'), '31.12.2090')
  await button(page, 'Generate vouchers').click()
  await expect(page.getByText('6 vouchers created · total Rs. 30,000.00')).toBeVisible(patience)
  // The form has been emptied and is ready for the next batch, so a further press meets the same
  // demand for a value.
  await expect(page.getByLabel('Value (Rs.)')).toBeFocused()
  // One more press makes none.
  await button(page, 'Generate vouchers').click()
  await expect(page.getByText('Enter a voucher value greater than zero')).toBeVisible()
  await looksRight(page, 'generated')
  const code = await page.locator('li code').first().innerText()

  await button(page, 'Back to dashboard').click()
  await button(page, 'Open Point of Sale').click()
  await expect(page.getByText('Cart is empty')).toBeVisible(patience)
  // Offline, a reload can be answered by the service worker alone, so it must be active before the
  // network goes.
  await page.evaluate(() => navigator.serviceWorker.ready)
  await device.goOffline()

  await scan(page, code)
  await expect(page.getByRole('radio', { name: 'As printed (31.12.2090)' })).toBeFocused(patience)
  // The key picks another validity than the printed date; the cart line then says '3 Months'.
  await page.keyboard.press('5')
  await looksRight(page, 'validity')
  await page.keyboard.press('Enter')
  const line = page.getByText(`Gift Voucher ${code} (Valid: 3 Months, 10% off)`)
  await expect(line).toBeVisible()
  // The line must come back from what the device itself has stored.
  await page.reload()
  await button(page, 'Open Point of Sale').click()
  await expect(line).toBeVisible(patience)
  await looksRight(page, 'cart')
  await button(page, /^Cash/).click()
  await expect(page.getByText(/Bill #\w{6}/)).toBeVisible(patience)

  await scan(page, '4791234567890')
  await expect(page.getByRole('row', { name: 'Kettle' })).toBeVisible(patience)
  await expect(page.getByText(/Bill #\w{6}/)).toBeHidden()
  // With goods in the cart the scan pays: the kettle's 2,000 less 10% makes 1,800, which leaves
  // 3,200 of the 5,000.
  await scan(page, code)
  await expect(page.getByLabel('Amount to use')).toHaveValue('1,800.00', patience)
  await looksRight(page, 'tender')
  await page.getByLabel('Amount to use').press('Enter')
  await expect(page.getByText(/Bill #\w{6}/)).toBeVisible(patience)
  // The cart is empty again and the voucher already sold, so this scan merely tells the balance.
  await scan(page, code)
  await expect(page.getByText(`${code} has Rs. 3,200.00. Add items to the cart to use it.`)).toBeVisible(
    patience,
  )
  // 1,000 at opening plus 5,000 cash for the voucher. The kettle was paid with the voucher and
  // adds no cash.
  expect(await registerOf(page).expected()).toBe(6000)

  await device.goOnline()
  // Both sales were made offline and must arrive once each, not twice.
  await expect.poll(async () => (await serverRecords(page, 'sales')).length, patience).toBe(2)
  await page.goto('/app/')
  await button(page, 'Open Gift Vouchers').click()
  await page.getByRole('tab', { name: 'Vouchers', exact: true }).click()
  const card = page.getByRole('article', { name: code })
  await expect(card).toContainText('Rs. 3,200.00', patience)
  await button(page, `Actions of ${code}`).click()
  await button(page, 'Adjust').click()
  await typeInto(page.getByLabel('Amount', { exact: true }), '-500')
  await button(page, 'Save').click()
  await expect(card).toContainText('Rs. 2,700.00', patience)
  await looksRight(page, 'vouchers')
  await button(page, 'History').click()
  // Newest first: the correction, the kettle, the sale. They add up to the 2,700 on the card.
  await expect(page.getByRole('dialog')).toContainText(
    /-Rs\. 500\.00.*-Rs\. 1,800\.00.*\+Rs\. 5,000\.00/,
    patience,
  )
  await looksRight(page, 'history')
})
