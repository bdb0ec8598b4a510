/*
 * Sells at real tills in the browser and compares the sales on the server with the stock that is
 * left. The first test kills and restarts one device at several moments after the payment key, the
 * second sells from two tabs of one browser, and the third takes a phone through a failed search
 * and a payment in two parts. In each, the goods are stocked and the register is opened before the
 * till is used, and `ringUp` then puts a piece on the bill.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { localStock, openTill, registerOf, serverRecords, stockProduct } from './support/till'

/** From the press of the key to after the sale is booked. */
const MOMENTS_IN_MS = [30, 55, 70, 85, 110, 160]

/** The keys stand before the till has looked for the bill that was left. */
async function isCartEmpty(page: Page): Promise<boolean> {
  // `isVisible` answers at once without waiting, so the line before it waits until either the
  // empty text or the Soap row is there. Asked too early, a cart that is still being restored
  // would pass for empty.
  const empty = page.getByText('Cart is empty')
  await expect(empty.or(page.getByRole('row', { name: 'Soap' }))).toBeVisible()
  return empty.isVisible()
}

test('a till whose power fails while a customer pays has the sale once, or the cart', async ({
  newDevice,
}) => {
  test.setTimeout(180_000)
  const till = await newDevice()
  await openShop(till)
  const soap = await stockProduct(till.page, 'Soap', 50)
  await registerOf(till.page).open(1000)
  await openTill(till.page)

  for (const moment of MOMENTS_IN_MS) {
    // A cart that came back after the restart is paid as it is. Ringing up again would make a bill
    // of two pieces, and the count at the end takes one piece per bill.
    if (await isCartEmpty(till.page)) {
      await ringUp(till.page, 'Soap')
      // The draft follows within half a second.
      await sleep(700)
    }
    // Only the pause stands between this key and the kill, so the power fails wherever the sale
    // has got to by then.
    await till.page.keyboard.press('.')
    await sleep(moment)
    await till.kill()
    await till.restart()
    await openTill(till.page)
  }
  // The last sale is not interrupted, so the till must still be able to sell after all the kills.
  if (await isCartEmpty(till.page)) await ringUp(till.page, 'Soap')
  await till.page.getByRole('button', { name: /^Cash/ }).click()
  await expect(till.page.getByText(/Bill #/).first()).toBeVisible()

  // Each bill had one piece: no piece left the shelf without its sale, and no sale was booked twice.
  const sold = async () => (await serverRecords(till.page, 'sales')).length
  // If 4 pieces were sold, 46 are left of the 50 that were stocked, and 4 are missing.
  const missing = async () => 50 - (await localStock(till.page, soap))
  // The sales are counted on the server and the stock on the device, so the two may differ for a
  // while.
  await expect.poll(async () => (await sold()) - (await missing()), { timeout: 40_000 }).toBe(0)
  // With nothing sold at all the difference would be 0 too.
  expect(await missing()).toBeGreaterThan(0)
})

async function ringUp(page: Page, name: string): Promise<void> {
  await page.keyboard.type(name, { delay: 60 })
  await page.getByRole('button', { name }).first().click()
  await expect(page.getByRole('row', { name })).toBeVisible()
}

test('with the till open in two tabs, each sells its own bill', async ({ newDevice }) => {
  test.setTimeout(120_000)
  const till = await newDevice()
  await openShop(till)
  const first = till.page
  const soap = await stockProduct(first, 'Soap', 50)
  await registerOf(first).open(1000)
  await openTill(till.page)
  await expect(first.getByText('Cart is empty')).toBeVisible()
  // A page of the same context shares its storage with the first tab, so both tills work on the
  // same data.
  const second = await first.context().newPage()
  await openTill(second)
  await expect(second.getByText('Cart is empty')).toBeVisible()

  // Both tabs had an empty cart before either sold, so the second sells with what it loaded before
  // the sale of the first.
  for (const page of [first, second]) {
    await page.bringToFront()
    await ringUp(page, 'Soap')
    await page.getByRole('button', { name: /^Cash/ }).click()
    await expect(page.getByText(/Bill #/)).toBeVisible()
  }
  await expect.poll(() => serverRecords(first, 'sales'), { timeout: 40_000 }).toHaveLength(2)
  expect(await localStock(first, soap)).toBe(48)
  // This shop has no printer, and is not asked for one after every sale.
  await expect(first.getByText('Please select a POS printer')).toHaveCount(0)
})

test('on a phone, a code that is not found and a payment in parts; on a tablet, the next customer at once', async ({
  newDevice,
}) => {
  test.setTimeout(120_000)
  const phone = await newDevice('phone')
  await openShop(phone)
  const { page } = phone
  await stockProduct(page, 'Soap', 50)
  await stockProduct(page, 'Lamp', 50, { barcode: '47' })
  await registerOf(page).open(1000)
  await openTill(phone.page)
  await ringUp(page, 'Soap')

  const notFound = page.getByRole('status').filter({ hasText: 'Item not found' })
  await page.getByLabel('Search', { exact: true }).fill('4790000000001')
  await page.keyboard.press('Enter')
  const notice = await notFound.boundingBox()
  const lines = await page.getByRole('region', { name: 'Lines of the bill' }).boundingBox()
  // The notice has to end above the first line of the bill. A box that is missing gives NaN, which
  // fails the comparison.
  expect(Number(notice?.y) + Number(notice?.height)).toBeLessThan(Number(lines?.y))
  await looksRight(page, 'till-not-found')

  // The search field takes the amount as well. 40 does not cover the bill, so the rest stands on a
  // button, and the next Cash pays it.
  await page.getByLabel('Search', { exact: true }).fill('40')
  await page.getByRole('button', { name: /^Cash/ }).click()
  await expect(page.getByRole('button', { name: /^Rem Rs\./ })).toBeVisible()
  await looksRight(page, 'till-split')

  await page.getByRole('button', { name: /^Cash/ }).tap()
  await expect(page.getByRole('dialog', { name: /Payment Complete/ })).toBeVisible()
  await looksRight(page, 'till-paid')
  // The screen grows while the payment is still shown as complete. The keys must start the next
  // bill all the same, and 47 is the barcode of the Lamp.
  await page.setViewportSize({ width: 820, height: 1180 })
  for (const key of ['4', '7', 'Enter']) await page.getByRole('button', { name: key, exact: true }).tap()
  await expect(page.getByRole('region', { name: 'Lines of the bill' })).toContainText('Lamp')
})
