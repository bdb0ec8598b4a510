import type { Page } from '@playwright/test'
import { FIELD_FORMS } from '../common/records/fieldForms'
import { looksRight } from './support/look'
import { shareBranch } from './support/sharing'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, useService } from './support/till'

const FULL_SHOP = { file: 'e2e/inPage/fullShop.ts', name: 'fullShopServices' }

/** Offered by the menu alone. */
const OF_THE_MENU = ['staff', 'onlinePresence', 'profile', 'customerDisplay', 'offlineDb']

/**
 * Opens all that the home page offers, and the menu's own pages. With `PICTURES=<folder>` the whole product lies side by
 * side there.
 */
async function visitAll(page: Page, who: string): Promise<string[]> {
  const go = (name: string) =>
    page.evaluate(page => dispatchEvent(new CustomEvent('navigateToPage', { detail: { page } })), name)
  const goHome = () => go('dashboard')
  await goHome()
  await looksRight(page, `home-${who}`)
  const tiles = page.locator('main').getByRole('button', { name: /^Open / })
  const names = await tiles.evaluateAll(all => all.map(tile => tile.getAttribute('aria-label') ?? ''))
  const home = page.getByRole('button', { name: names[0], exact: true })
  const look = async (name: string) => {
    // Other pages have buttons that open something, too.
    await expect(home).toHaveCount(0)
    await expect(page.locator('.ui-spinner')).toHaveCount(0)
    // Some pages explain themselves at the first visit.
    await page.keyboard.press('Escape')
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await looksRight(page, `${name}-${who}`)
    await goHome()
  }
  // It opens the camera over the home page.
  for (const name of names.filter(name => name !== 'Open Scan ID')) {
    await page.getByRole('button', { name, exact: true }).click()
    await look(name.slice('Open '.length))
  }
  for (const name of who === 'cashier' ? [] : OF_THE_MENU) {
    await go(name)
    await look(`menu ${name}`)
  }
  return names
}

/** A record of each kind with an object in every field, as no device of ours would send it. */
async function sendOddRecords(page: Page): Promise<void> {
  const { carried, ...kinds } = FIELD_FORMS
  const changes = Object.entries(kinds).map(([entity, fields]) => ({
    entity,
    action: 'create',
    local_id: `odd-${entity}`,
    data: Object.fromEntries(fields.split(' ').map(field => [field.split(':')[0], { odd: 1 }])),
  }))
  const answer = await page.evaluate(async changes => {
    const token = localStorage.getItem('tavro_app_token') ?? localStorage.getItem('tavro_test_token')
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
    const body = JSON.stringify({ changes })
    return (await fetch('/api/v1/sync/push', { method: 'POST', headers, body })).json()
  }, changes)
  expect(answer.applied_count).toBeGreaterThan(15)
}

test('every page can be read, by the owner of a full shop and by his cashier', async ({ newDevice }) => {
  test.setTimeout(400_000)
  const [office, till] = await Promise.all([newDevice(), newDevice()])
  await shareBranch(office, till)
  await useService(office.page, FULL_SHOP, 'fill')
  await registerOf(till.page).open(1000)
  await sendOddRecords(till.page)
  const [ofOwner, ofCashier] = await Promise.all([
    visitAll(office.page, 'owner'),
    visitAll(till.page, 'cashier'),
  ])
  expect(ofOwner).toEqual(expect.arrayContaining(ofCashier))
  expect(ofCashier).not.toContain('Open Reports')
})

test('a new shop without a network can look at every page', async ({ newDevice }) => {
  test.setTimeout(300_000)
  const device = await newDevice()
  await openShop(device)
  await registerOf(device.page).open(1000)
  await device.goOffline()
  await visitAll(device.page, 'beginner')
})
