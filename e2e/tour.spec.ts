import type { Page } from '@playwright/test'
import { looksRight } from './support/look'
import { shareBranch } from './support/sharing'
import { expect, test } from './support/test'
import { registerOf, useService } from './support/till'

const FULL_SHOP = { file: 'e2e/inPage/fullShop.ts', name: 'fullShopServices' }

/** Opens all that the home page offers. With `PICTURES=<folder>` the whole product lies side by side there. */
async function visitAll(page: Page, who: string): Promise<string[]> {
  const goHome = () =>
    page.evaluate(() => dispatchEvent(new CustomEvent('navigateToPage', { detail: { page: 'dashboard' } })))
  await goHome()
  await looksRight(page, `home-${who}`)
  const tiles = page.locator('main').getByRole('button', { name: /^Open / })
  const names = await tiles.evaluateAll(all => all.map(tile => tile.getAttribute('aria-label') ?? ''))
  // It opens the camera over the home page.
  for (const name of names.filter(name => name !== 'Open Scan ID')) {
    await page.getByRole('button', { name, exact: true }).click()
    await expect(tiles).toHaveCount(0)
    await expect(page.locator('.ui-spinner')).toHaveCount(0)
    // Some pages explain themselves at the first visit.
    await page.keyboard.press('Escape')
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await looksRight(page, `${name.slice('Open '.length)}-${who}`)
    await goHome()
  }
  return names
}

test('every page can be read, by the owner of a full shop and by his cashier', async ({ newDevice }) => {
  test.setTimeout(400_000)
  const [office, till] = await Promise.all([newDevice(), newDevice()])
  await shareBranch(office, till)
  await useService(office.page, FULL_SHOP, 'fill')
  await registerOf(till.page).open(1000)
  const [ofOwner, ofCashier] = await Promise.all([
    visitAll(office.page, 'owner'),
    visitAll(till.page, 'cashier'),
  ])
  expect(ofOwner).toEqual(expect.arrayContaining(ofCashier))
  expect(ofCashier).not.toContain('Open Reports')
})
