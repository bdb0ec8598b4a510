import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import type { Device } from './support/device'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { localStock, registerOf, serverRecords, stockProduct } from './support/till'

/** From the press of the key to after the sale is booked. */
const MOMENTS_IN_MS = [30, 55, 70, 85, 110, 160]

async function openTill({ page }: Device): Promise<void> {
  await page.goto('/app/')
  await page
    .getByRole('button', { name: /^(Point of Sale|POS)$/ })
    .first()
    .click()
  await expect(page.getByRole('button', { name: 'Cash' })).toBeVisible()
}

const isCartEmpty = (page: Page) => page.getByText('Cart is empty').isVisible()

test('a till whose power fails while a customer pays has the sale once, or the cart', async ({
  newDevice,
}) => {
  test.setTimeout(180_000)
  const till = await newDevice()
  await openShop(till)
  const soap = await stockProduct(till.page, 'Soap', 50)
  await registerOf(till.page).open(1000)
  await openTill(till)

  for (const moment of MOMENTS_IN_MS) {
    if (await isCartEmpty(till.page)) {
      await till.page.keyboard.type('Soap', { delay: 60 })
      await till.page.getByRole('button', { name: /Soap/ }).first().click()
      // The draft follows within half a second.
      await sleep(700)
    }
    await till.page.keyboard.press('.')
    await sleep(moment)
    await till.kill()
    await till.restart()
    await openTill(till)
  }
  if (!(await isCartEmpty(till.page))) await till.page.getByRole('button', { name: 'Cash' }).click()

  // Each bill had one piece: no piece left the shelf without its sale, and no sale was booked twice.
  const sold = async () => (await serverRecords(till.page, 'sales')).length
  const missing = async () => 50 - (await localStock(till.page, soap))
  await expect.poll(async () => (await sold()) - (await missing()), { timeout: 40_000 }).toBe(0)
  expect(await missing()).toBeGreaterThan(0)
})
