/*
 * Checks how the application behaves around its edges: browser history, the Escape key, signing
 * out with several windows open, and starting without a network after the cache was cleared. Each
 * test opens a shop on a fresh device and shares nothing with the others but the small helpers for
 * the menu and the page title. Within a test the order counts, since history entries, open windows
 * and cached files are left over from the steps before.
 */
import type { Device } from './support/device'
import { typeInto } from './support/keys'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { serverRecords } from './support/till'

const menu = (device: Device) => device.page.getByRole('navigation', { name: 'Main navigation' })
const title = (device: Device, name: string) => device.page.getByRole('heading', { level: 1, name })

async function openProfile(device: Device) {
  await device.page.getByRole('button', { name: 'Open menu' }).click()
  await menu(device).getByRole('button', { name: 'Profile' }).click()
  await expect(title(device, 'Profile')).toBeVisible()
}

// Makes two tests, one for each kind of device, with the same steps.
for (const kind of ['till', 'phone'] as const) {
  test(`Back, Forward and Escape on a ${kind} close what is on top and never leave the application`, async ({
    newDevice,
  }) => {
    const device = await newDevice(kind)
    const { page } = device
    const shop = await openShop(device)
    const home = page.getByRole('button', { name: 'Open menu' })

    await openProfile(device)
    await page.goBack()
    await expect(home).toBeVisible()
    await page.goForward()
    await expect(title(device, 'Profile')).toBeVisible()

    await page.getByRole('button', { name: 'Back to dashboard' }).click()
    // Going back more often than pages were opened must still end on the dashboard, and not on an
    // earlier page or outside the application.
    for (let times = 0; times < 4; times++) {
      await page.goBack()
      await expect(home).toBeVisible()
    }
    await openProfile(device)
    await page.reload()
    await expect(page.getByText(shop.branch)).toBeVisible()

    await home.click()
    await menu(device).getByRole('button', { name: 'Refresh & Clear' }).click()
    await menu(device).getByRole('button', { name: 'Clear Cache' }).click()
    const question = page.getByRole('alertdialog', { name: 'Clear cache storage?' })
    await expect(question).toBeVisible()
    // Back answers the question with no: it closes, and the dashboard stays.
    await page.goBack()
    await expect(question).toBeHidden()
    await expect(home).toBeVisible()

    await home.click()
    await page.keyboard.press('Escape')
    // The focus returns to the button that opened the menu, so somebody at the keyboard does not
    // lose their place.
    await expect(home).toBeFocused()
    await expect(home).toHaveAttribute('aria-expanded', 'false')
  })
}

test('Back closes the drawer of a phone before it leaves the page', async ({ newDevice }) => {
  const phone = await newDevice('phone')
  await openShop(phone)
  await phone.page.getByRole('button', { name: 'Open menu' }).click()
  // The drawer must be seen first; otherwise the check that it is hidden could pass without it
  // ever having opened.
  await expect(menu(phone)).toBeVisible()
  await phone.page.goBack()
  await expect(menu(phone)).toBeHidden()
})

test('whoever signs out finds the sign-in screen in every window, but for one in which something is typed', async ({
  newDevice,
}) => {
  const till = await newDevice()
  const { password } = await openShop(till)
  // The new page belongs to the same browser context, so it shares the sign-in of the first
  // window.
  const openWindow = async () => {
    const page = await till.page.context().newPage()
    await page.goto('/app/')
    return page
  }
  // `other` stays untouched, `typing` signs in again, `waiting` does nothing but wait, and
  // `leaving` gives up its entry.
  const [other, typing] = [await openWindow(), await openWindow()]
  const [waiting, leaving] = [await openWindow(), await openWindow()]
  for (const page of [typing, leaving, waiting]) {
    await page.getByRole('button', { name: 'Open Suppliers' }).click()
    await page.getByRole('button', { name: 'Add Supplier' }).click()
    await typeInto(page.getByLabel('Supplier Name'), 'Ceylon Spices')
  }
  // Waits until this window is signed in and loaded; otherwise its sign-in screen could come from
  // a late start rather than from the logout.
  await expect(other.getByRole('button', { name: 'Open menu' })).toBeVisible()

  await till.page.getByRole('button', { name: 'Open menu' }).click()
  await menu(till).getByRole('button', { name: 'Logout' }).click()
  // The half-typed supplier holds the sign-in screen back until somebody agrees to lose it.
  await leaving.getByRole('button', { name: 'Leave without saving' }).click()
  for (const page of [till.page, other, leaving])
    await expect(page.getByLabel('Username or Email')).toBeVisible()

  // Who has no password signs in on the ordinary page.
  const signInPage = waiting.waitForEvent('popup')
  await waiting.getByRole('link', { name: 'Open the sign-in page' }).click()
  await expect((await signInPage).getByLabel('Username or Email')).toBeVisible()

  await typing.getByRole('alertdialog', { name: 'You are signed out' }).getByLabel('Password of').click()
  await typing.keyboard.type(password)
  await typing.keyboard.press('Enter')
  // Signing in at `typing` must release this window too, without a password typed here.
  await expect(waiting.getByRole('alertdialog')).toBeHidden()
  await typing.getByRole('button', { name: 'Save Supplier' }).click()
  // The supplier typed before the logout has survived it and is saved once.
  await expect.poll(() => serverRecords(typing, 'suppliers')).toHaveLength(1)
  await expect(typing.getByText('Ceylon Spices')).toBeVisible()
})

test('after clearing the cache the shop still opens without a network', async ({ newDevice }) => {
  const till = await newDevice()
  const shop = await openShop(till)
  // Adds up the entries of all caches: two caches with 3 and 4 files give 7.
  const countFiles = () =>
    till.page.evaluate(async () => {
      const copies = await Promise.all((await caches.keys()).map(name => caches.open(name)))
      return (await Promise.all(copies.map(copy => copy.keys()))).flat().length
    })
  await expect.poll(countFiles).toBeGreaterThan(0)
  // Measured before clearing, as the least that must be there again afterwards.
  const files = await countFiles()

  await till.page.getByRole('button', { name: 'Open menu' }).click()
  await menu(till).getByRole('button', { name: 'Refresh & Clear' }).click()
  await menu(till).getByRole('button', { name: 'Clear Cache' }).click()
  await till.page.getByRole('button', { name: 'Clear', exact: true }).click()
  await till.page.getByRole('button', { name: 'OK' }).click()
  await expect.poll(countFiles).toBeGreaterThanOrEqual(files)
  // The network goes before the restart, so the shop can open from the device's own copies alone.
  await till.goOffline()
  await till.restart()
  await expect(till.page.getByText(shop.branch)).toBeVisible()
})
