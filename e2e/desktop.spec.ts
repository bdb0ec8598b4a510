import type { Page } from '@playwright/test'
import type { DesktopCapability } from '../app/foundation/shells/contract'
import { installWindowsShell } from '../outside/shells/windowsShell'
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { addProduct, localStock, stockProduct } from './support/till'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

test('a browser on Windows runs one window, and the next takes over when it closes', async ({
  newDevice,
}) => {
  const { page: first } = await newDevice()
  // Set on the context and before the first goto, so the app sees the Windows user agent from its
  // first script on, and the second page inherits it.
  await first.context().addInitScript(() => {
    Object.defineProperty(navigator, 'userAgent', { value: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64)' })
  })
  await first.goto('/app/')
  await expect(button(first, 'Sign in')).toBeVisible()

  const second = await first.context().newPage()
  await second.goto('/app/')
  await expect(second.getByRole('heading', { name: 'Tavro is already open' })).toBeVisible()
  await looksRight(second, 'window-blocked')
  // A page can't observe a real focus call, so the replacement leaves text in the first page that
  // the test can look for.
  await first.evaluate(() => {
    window.focus = () => document.body.append('brought forward')
  })
  await button(second, 'Focus open app').click()
  await expect(first.getByText('brought forward')).toBeAttached()

  await first.close()
  await expect(button(second, 'Sign in')).toBeVisible({ timeout: 30_000 })
})

test("the Windows app's frame and settings reach the shell", async ({ newDevice }) => {
  const till = await newDevice()
  const { page } = till
  const capabilities: DesktopCapability[] = [
    'windowControls',
    'fullscreen',
    'siteSelection',
    'windowsStartup',
  ]
  // Init scripts run only in documents loaded afterwards, so this has to come before openShop.
  await page.addInitScript(installWindowsShell, { capabilities })
  // Polls because the app may call the shell a moment after the click. Only one equal entry is
  // needed, so order, repeats and other calls don't matter.
  const expectCall = (name: string, args = {}) =>
    expect.poll(() => page.evaluate('window.shellCalls')).toContainEqual({ name, args })
  await openShop(till)
  await looksRight(page, 'window-frame')

  await page.mouse.click(600, 15)
  await expectCall('windowDrag')
  await page.mouse.click(1, 400)
  await expectCall('windowResize', { edge: 'left' })
  await button(page, 'Maximize window').click()
  await expect(button(page, 'Restore window')).toBeVisible()
  // A maximized window can't be resized, so its edges must be gone from the page, not merely
  // hidden.
  await expect(page.locator('[data-window-edge]')).toHaveCount(0)
  await page.keyboard.press('F11')
  await expect(button(page, 'Exit fullscreen')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(button(page, 'Enter fullscreen')).toBeVisible()

  await page
    .getByRole('button', { name: /^(Open )?Settings$/ })
    .first()
    .click()
  await page.getByRole('button', { name: /^App Settings/ }).click()
  const panel = page.getByRole('dialog', { name: 'App Settings' })
  await expect(button(page, 'Save website')).toBeDisabled()
  await panel.getByRole('combobox').click()
  await page.getByRole('option', { name: 'test.example.lk' }).click()
  await button(page, 'Save website').click()
  await expect(panel).toContainText('Website saved.')
  await expectCall('setAppSite', { id: 'site-2' })
  await panel.getByLabel('Start Tavro when I sign in to Windows').click()
  await expect(panel.getByLabel('Start Tavro when I sign in to Windows')).toBeChecked()
  await expectCall('setWindowsStartup', { enabled: true })
  await panel.getByLabel('Receive remote print jobs').click()
  await expect.poll(() => page.evaluate(() => localStorage['tavro_app:windows_remote_printing'])).toBe('off')

  const tea = await stockProduct(page, 'Tea', 5)
  // The product added after the cut stays unsent, and that is what makes the app refuse the reset
  // below.
  till.network.cut()
  await addProduct(page, 'Soap', 3)
  await button(page, 'Clear offline data').click()
  await button(page, 'Confirm clear').click()
  await expect(panel).toContainText('Pending changes must finish syncing before offline data can be reset.')
  await looksRight(page, 'app-settings')

  // The browser's word that it is back spares the wait for the next attempt.
  await till.goOffline()
  await till.goOnline()
  await expect(async () => {
    await button(page, 'Confirm clear')
      .click({ timeout: 1_000 })
      .catch(() => {}) // Gone once it has worked.
    await expect(panel).toContainText('Offline data cleared.', { timeout: 2_000 })
  }).toPass()
  // Reading may fail while the local data is being rebuilt. That counts as null, and the poll goes
  // on until the tea is back at 5.
  await expect.poll(() => localStock(page, tea).catch(() => null), { timeout: 30_000 }).toBe(5)
})
