import type { Page } from '@playwright/test'
import { Device } from './support/device'
import { looksRight } from './support/look'
import { startOwnServers } from './support/ownServers'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { useService } from './support/till'

const TRADE = { file: 'e2e/inPage/trade.ts', name: 'tradeServices' }
const PATIENT = { timeout: 60_000 }

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()

async function openViewer(page: Page): Promise<void> {
  await press(page, 'Open menu')
  await press(page, 'Offline DB')
}

async function scan(page: Page, outcome: string | RegExp): Promise<void> {
  await press(page, 'Scan device vs server')
  await expect(page.getByText(outcome)).toBeVisible(PATIENT)
}

async function recoverAll(page: Page): Promise<void> {
  await press(page, /^Review & recover/)
  await press(page, /^Confirm recover/)
  await expect(page.getByText(/Push applied: \d+; errors: 0\./)).toBeVisible(PATIENT)
}

test('a till gives back what a restored server has lost, once, and names its unsent bills before a clear', async () => {
  test.setTimeout(480_000)
  const servers = await startOwnServers('own')
  const till = await Device.start('till', { port: servers.ports[0] })
  const { page } = till
  const trade = async (step: string, ...given: unknown[]) => {
    await useService(page, TRADE, step, ...given)
    for (const waiting of ['unsent', 'strays'])
      await expect.poll(() => useService(page, TRADE, waiting), PATIENT).toEqual([])
  }
  const books = async () => ({
    bills: await servers.query(`select local_id, data->'total_amount' as total from sales order by 1`),
    lines: await servers.query(
      `select local_id, data->>'is_refund' = 'true' is true as refunded from sale_items where deleted_at is null order by 1`,
    ),
    stock: await servers.query(`select local_id, data->'stock' as stock from products order by 1`),
  })
  try {
    await openShop(till)
    await trade('addProduct', 'soap', 20)
    await trade('sell', 'first', { soap: 1 })
    const putBack = await servers.backUp()

    await page.reload()
    await expect(page.getByRole('button', { name: 'Open menu' })).toBeVisible(PATIENT)
    await trade('addProduct', 'tea', 5)
    await trade('sell', 'second', { soap: 3, tea: 2 })
    await trade('sell', 'third', { soap: 1 })
    await trade('editBill', 'edit', 'third', { soap: 2 })
    await trade('editBill', 'edit of an old bill', 'first', { soap: 2, tea: 1 })
    await trade('moveStock', 'delivery', 'soap', 10)
    await trade('takeBack', 'refund', 'refund', 'second', 'tea', 2)
    const before = await books()
    expect(before.stock).toMatchObject([{ stock: 23 }, { stock: 4 }])

    await putBack()
    expect((await books()).stock).toMatchObject([{ stock: 19 }])
    await page.reload()
    await openViewer(page)
    await press(page, 'Update')
    await expect(page.getByText('Sync finished.')).toBeVisible(PATIENT)
    await press(page, 'Verify')
    await expect(page.getByText('OK', { exact: true })).toBeVisible()
    await page.getByRole('combobox', { name: /^Select table/ }).click()
    await page.getByRole('option', { name: /^sale_items/ }).click()
    await expect(page.getByRole('cell', { name: 'first-item-0' })).toBeAttached()
    await looksRight(page, 'offline-database')

    // Somebody at a second window has found the same rows, and sends them a second time.
    const other = await page.context().newPage()
    await other.goto('/app/')
    await openViewer(other)
    for (const window of [other, page]) {
      await press(window, 'Recover')
      await scan(window, /^Found \d+ row/)
    }
    await looksRight(page, 'recover')
    await page
      .getByRole('button', { name: /^Sales · / })
      .first()
      .click()
    await looksRight(page, 'recover-details')
    await press(page, 'Cancel')
    await recoverAll(page)
    await expect.poll(books, PATIENT).toEqual(before)
    await recoverAll(other)
    await other.close()
    const onServer = async () =>
      (
        await servers.query<{ line: string }>(
          'select fingerprint as line from records where fingerprint is not null',
        )
      )
        .map(({ line }) => line)
        .sort()
    const onTill = async () =>
      Object.values(await useService<object>(page, TRADE, 'lines'))
        .flat()
        .sort()
    await expect(async () => expect(await onTill()).toEqual(await onServer())).toPass(PATIENT)
    await scan(page, 'No missing rows found for this filter.')
    await expect(page.getByRole('cell', { name: 'Match', exact: true })).toHaveCount(8)
    expect(await books()).toEqual(before)

    await till.goOffline()
    await useService(page, TRADE, 'sell', 'unsent', { soap: 1 })
    await press(page, 'Clear')
    await page.getByRole('alertdialog').getByRole('button', { name: 'Clear' }).click()
    await expect(page.getByRole('alertdialog')).toContainText(/1 unsent bill\(s\).*Bills: \S+/)
    await press(page, 'Cancel')
    await till.goOnline()
    await expect.poll(async () => (await books()).bills, PATIENT).toHaveLength(before.bills.length + 1)
  } finally {
    await till.end()
    await servers.stop()
  }
})
