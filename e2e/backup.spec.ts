/*
 * Carries a sale made offline from one till to the server by way of a backup file. The first till
 * sells, writes the file and stays offline to the end; a spare one signs in to the same shop and
 * restores it. The spare holds an unsent product and a second window, to show what a restore
 * discards and that both windows load again.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { everythingStored } from './support/everythingStored'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { addProduct, localStock, registerOf, sell, serverRecords, stockProduct } from './support/till'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

async function openBackups(page: Page): Promise<void> {
  await button(page, 'Settings').first().click()
  await page.getByRole('button', { name: 'Local backup & restore' }).click()
}

async function choose(page: Page, buffer: Buffer): Promise<void> {
  // The wait for the chooser starts together with the click, because the event could pass
  // unnoticed if it were awaited afterwards.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    button(page, 'Restore from backup file').click(),
  ])
  await chooser.setFiles({ name: 'backup.json', mimeType: 'application/json', buffer })
}

test('the bill of a till that never comes online again reaches the server through its backup', async ({
  newDevice,
}) => {
  test.setTimeout(240_000)
  const [till, spare] = [await newDevice(), await newDevice()]
  const shop = await openShop(till)
  const soap = await stockProduct(till.page, 'Soap', 50)
  await registerOf(till.page).open(1000)
  await openBackups(till.page)
  await till.goOffline()
  await sell(till.page, soap, 3)
  const [download] = await Promise.all([
    till.page.waitForEvent('download'),
    button(till.page, 'Create backup file').click(),
  ])
  expect(download.suggestedFilename()).toMatch(/^pos-local-backup-[\dT-]+Z\.json$/)
  await expect(till.page.getByText(/^Backup created\. Outbox included/)).toBeVisible()
  const file = await readFile(await download.path())

  const { page } = spare
  await signIn(spare, shop)
  await openBackups(page)
  // The spare must show the full 50 first; the 47 at the end then comes from the three sold
  // offline.
  await expect.poll(() => localStock(page, soap), { timeout: 30_000 }).toBe(50)
  // Without its last 100 bytes the file is no longer complete JSON, and the restore has to stop
  // there.
  await choose(page, file.subarray(0, -100))
  await expect(page.getByText('Restore failed: Backup file is not valid JSON')).toBeVisible()
  await looksRight(page, 'backup')

  const otherWindow = await page.context().newPage()
  await otherWindow.goto('/app/')
  await expect(otherWindow.getByRole('banner').getByRole('button', { name: shop.branch })).toBeVisible()
  await page.bringToFront()
  // Blocks sending for both windows, so that Tea is still unsent when the restore lists what would
  // be lost. It is lifted after the reloads, or the restored sale could not go out either.
  await page.context().route('**/sync/push', route => route.abort())
  await addProduct(page, 'Tea', 5)
  await choose(page, file)
  await expect(page.getByRole('alertdialog').getByText('New product: Tea')).toBeVisible()
  await looksRight(page, 'restore')
  // Both waits are set up before the click that causes the reloads.
  const reloads = [page, otherWindow].map(window => window.waitForEvent('load', { timeout: 60_000 }))
  await button(page, 'Restore').click()
  await Promise.all(reloads)
  await page.context().unroute('**/sync/push')

  await expect.poll(() => serverRecords(page, 'sales').catch(() => []), { timeout: 60_000 }).toHaveLength(1)
  await expect.poll(() => localStock(page, soap), { timeout: 30_000 }).toBe(47)
  expect(await everythingStored(page)).not.toContain('"Tea"')
})
