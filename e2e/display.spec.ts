/*
 * Follows a customer display from pairing to disconnecting, and checks after each step that it
 * shows what the till shows. In the first test the till and the tablet use different server
 * processes, so each change has to cross from one to the other. The line is then broken by a
 * reload, a cut network and a crash of both servers. The second test covers a display that the
 * till opens itself on a second screen. Both need a shop, stock and an open register before the
 * first sale.
 */
import type { Page } from '@playwright/test'
import { looksRight } from './support/look'
import { startOwnServers } from './support/ownServers'
import { openShop } from './support/shop'
import { test, expect as usual } from './support/test'
import { openTill, registerOf, stockProduct } from './support/till'

/** For a window that starts, and for both ends of a broken line, which come back each in its own time. */
const expect = usual.configure({ timeout: 90_000 })

/**
 * The click accepts only one match, so the name must narrow the search to a single product.
 */
async function ringUp(page: Page, name: string): Promise<void> {
  await page.getByPlaceholder(/Search products/).fill(name)
  await page.getByText(/Stock: \d+/).click()
  await expect(page.getByRole('table', { name: 'Bill' }).getByRole('row', { name })).toBeVisible()
}

/**
 * The amount goes into the same field as a product search, and the Cash button then takes it as
 * the money given. The bill counts as paid once its Soap row is gone, so the helper suits only
 * bills with soap on them.
 */
async function payCash(page: Page, amount: string): Promise<void> {
  await page.getByPlaceholder(/Search products/).fill(amount)
  await page.getByRole('button', { name: /^Cash/ }).click()
  await expect(page.getByRole('table', { name: 'Bill' }).getByRole('row', { name: /Soap/ })).toBeHidden()
  await expect(page.getByText(/Bill #/).first()).toBeVisible()
}

test('a tablet follows the till of another server process through a reload, a cut network and a restart', async ({
  newDevice,
}) => {
  // Single expectations here may wait 90 seconds, so the test as a whole needs far more than the
  // usual time.
  test.setTimeout(600_000)
  const servers = await startOwnServers('shared')
  try {
    const till = await newDevice('till', { port: servers.ports[0] })
    const tablet = await newDevice('till', { port: servers.ports[1] })
    const [{ page }, display] = [till, tablet.page]
    const paid = display.getByRole('dialog')
    await openShop(till)
    await stockProduct(page, 'Soap', 50)
    await stockProduct(page, 'Tea', 50, { selling_price: 262.5 })
    await registerOf(page).open(1000)
    await openTill(page)
    await ringUp(page, 'Soap')

    await page.getByRole('button', { name: 'Settings', exact: true }).click()
    await page.getByRole('tab', { name: 'Display' }).click()
    await display.goto('/app/')
    await display.getByRole('button', { name: /Customer display/ }).click()
    // Looked for before the till makes itself discoverable, which proves that the tablet finds
    // nothing until then.
    await expect(display.getByText(/^No Tavro found/)).toBeVisible()
    await page.getByRole('button', { name: /^Make discoverable/ }).click()
    await display.getByRole('button', { name: /Available/ }).click()
    await expect(page.getByText('Customer display: Connected')).toBeVisible()
    // A stranger may have been quicker, so both tell the same code.
    await display.getByRole('table').click()
    // The code is read from the tablet and then searched for on the till, so the two must match
    // whatever the digits are.
    const code = String(await display.getByText(/^Code \d{4}$/).textContent())
    await expect(page.getByText(code)).toBeVisible()
    await looksRight(page, 'display-connected')
    await page.keyboard.press('Escape')
    await expect(page.getByRole('tab', { name: 'Display' })).toBeHidden()
    await expect(display.getByRole('row', { name: /Soap/ })).toBeVisible()

    await ringUp(page, 'Tea')
    // Soap at 100 and tea at 262.50 make 362.50.
    await expect(display.getByRole('region', { name: 'Totals' })).toContainText('Rs. 362.50')
    await looksRight(display, 'display-cart')
    await payCash(page, '500')
    // Total, money given and change: 500 - 362.50 = 137.50. The list must match in number and
    // order.
    const sums = ['Rs. 362.50', 'Rs. 500', 'Rs. 137.50']
    await expect(paid.getByRole('definition')).toHaveText(sums)
    await display.reload()
    await expect(paid.getByRole('definition')).toHaveText(sums)

    // The whole sale happens while the tablet is cut off. Once back, it must show this payment,
    // 1,000 - 100 = 900, and not the one it showed before.
    tablet.network.cut()
    await ringUp(page, 'Soap')
    await payCash(page, '1000')
    tablet.network.restore()
    await expect(paid.getByRole('definition')).toHaveText(['Rs. 100', 'Rs. 1,000', 'Rs. 900'])

    // The tea is rung up while both servers go down, so the new bill has to survive the crash and
    // replace the paid one on the display.
    await Promise.all([servers.crash(0, 0), servers.crash(1, 0), ringUp(page, 'Tea')])
    await expect(display.getByRole('row', { name: /Tea/ })).toBeVisible()
    await expect(paid).toBeHidden()

    await page.getByRole('button', { name: 'Settings', exact: true }).click()
    await page.getByRole('tab', { name: 'Display' }).click()
    await page.getByRole('button', { name: 'Disconnect all displays' }).click()
    await expect(page.getByText('Customer display: Not connected')).toBeVisible()
  } finally {
    // Runs after a failure too, so no server process outlives the test.
    await servers.stop()
  }
})

test('with two screens the display opens on the second, and the keys stay with the till', async ({
  newDevice,
}) => {
  test.slow()
  const till = await newDevice('till', { hasSecondScreen: true })
  const { page } = till
  await openShop(till)
  await stockProduct(page, 'Soap', 50)
  await registerOf(page).open(1000)
  await openTill(page)
  const others = () =>
    page
      .context()
      .pages()
      .filter(other => other !== page)
  await expect.poll(() => others().length).toBe(1)
  // The poll above has already seen exactly one other page. The default only satisfies the type.
  const [second = page] = others()
  const display = second.frameLocator('iframe')

  await expect(display.getByText('Waiting for items…')).toBeVisible()
  // Compares the middle of the window with 1600, where the second screen begins, so a frame that
  // reaches slightly over the border doesn't matter.
  await expect.poll(() => second.evaluate(() => screenX + outerWidth / 2)).toBeGreaterThan(1600)
  expect(await page.evaluate(() => [screenX < 1600, document.hasFocus()])).toEqual([true, true])
  await ringUp(page, 'Soap')
  await expect(display.getByRole('row', { name: /Soap/ })).toBeVisible()

  // Leaving the app in the till's page must close the display window with it.
  await page.goto('/api/v1/health')
  await expect.poll(() => second.isClosed()).toBe(true)
})
