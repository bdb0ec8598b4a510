/*
 * Walks through the app as a newcomer without an account and then through a working day at a till,
 * and hands each screen to `looksRight` under a name of its own. The first test stays on sign-in
 * and registration. The second opens a shop, visits the pages behind the dashboard, and then sells
 * offline. On the way `fontsOf` shows that fonts are fetched only when some text needs them.
 */
import type { Page } from '@playwright/test'
import { looksRight } from './support/look'
import { openShop } from './support/shop'
import { expect, newPhone, test } from './support/test'
import { registerOf, sell, stockProduct } from './support/till'

/**
 * Presses the buttons in the order given. Where several match, the last in the document is taken,
 * which is how a button in a dialog wins over one on the page beneath it.
 */
async function press(page: Page, ...names: (string | RegExp)[]): Promise<void> {
  for (const name of names) await page.getByRole('button', { name }).last().click()
}

/** The fonts that this window has fetched. */
const fontsOf = (page: Page) =>
  page.evaluate(async () => {
    // A font that is still loading would be missing from the list. A family can have several
    // faces, hence the set.
    await document.fonts.ready
    return [...new Set([...document.fonts].filter(font => font.status === 'loaded').map(font => font.family))]
  })

test('a new shopkeeper can read and reach everything before he has an account', async ({ newDevice }) => {
  const { page } = await newDevice()
  await page.goto('/app/')
  await expect(page.getByLabel('Username or Email')).toBeVisible()
  expect(await fontsOf(page)).toEqual(['Inter Variable'])
  await looksRight(page, 'sign-in')

  await press(page, /create.*account|register/i)
  const phone = newPhone()
  const typed = {
    Username: `new${phone}`,
    Email: `${phone}@example.lk`,
    Password: 'secret-1',
    'Confirm Password': 'secret-1',
  }
  for (const [label, text] of Object.entries(typed)) await page.getByLabel(label, { exact: true }).fill(text)
  await page.getByLabel('Mobile number').fill(`0${phone}`)
  await looksRight(page, 'registration')
  await press(page, 'Send verification code')
  await expect(page.getByLabel('SMS verification code')).toBeVisible()
  await page.evaluate(() => scrollTo(0, 0))
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeInViewport({ ratio: 1 })
  await looksRight(page, 'registration-code')
})

test('the screens of a working day can be read, in every script and without a network', async ({
  newDevice,
}) => {
  test.setTimeout(180_000)
  const till = await newDevice()
  const { page } = till
  await openShop(till)
  await expect(page.getByRole('heading', { level: 1 })).toBeAttached()
  await looksRight(page, 'home')
  // The first entry of each row is the heading to expect, the others are the buttons that lead
  // there.
  for (const [title, ...way] of [
    ['Business & Branch', 'Open Business & Branch'],
    ['Printer Settings', 'Open Printer Settings'],
    ['Profile', 'Open menu', 'Profile'],
  ]) {
    await press(page, ...way)
    await expect(page.getByRole('heading', { level: 1, name: title })).toBeVisible()
    await looksRight(page, String(title))
    await press(page, 'Back to dashboard')
  }

  // Three scripts in one name, so showing this product needs all three fonts.
  const soap = await stockProduct(page, 'Soap සබන් ශ්‍රී சோப்பு', 10)
  await registerOf(page).open(1000)
  // The reload below is answered by the service worker, so it has to be active before the network
  // goes.
  await page.evaluate(() => navigator.serviceWorker.ready)
  await till.goOffline()
  await page.reload()
  await sell(page, soap, 2)
  await press(page, /Outbox: /)
  await expect(page.getByText(/^Bill \S+$/)).toBeVisible()
  await looksRight(page, 'waiting-changes')
  await press(page, 'Close', 'Open Point of Sale')

  await page.getByLabel('Search', { exact: true }).fill('Soap')
  await expect(page.getByText(/Stock: /)).toBeVisible()
  // Polled, because the two other fonts are fetched only once the name is on the screen.
  await expect.poll(() => fontsOf(page)).toEqual(['Inter Variable', 'Noto Sans Sinhala', 'Noto Sans Tamil'])
  await looksRight(page, 'till-search')
  await page.getByText(/Stock: /).click()
  await looksRight(page, 'till')
  // Nothing called Tea is in stock, so the search offers to add it.
  await page.getByLabel('Search', { exact: true }).fill('Tea')
  await press(page, /^Add New Item/)
  await expect(page.getByRole('dialog', { name: 'Add New Item' })).toBeVisible()
  await looksRight(page, 'till-new-item')
  await press(page, 'Cancel', /^Cash/)
  await expect(page.getByRole('dialog', { name: 'Payment Complete' })).toBeVisible()
  await looksRight(page, 'till-paid')
})
