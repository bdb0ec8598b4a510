/*
 * Plays a platform owner at one device while a shop's till stands at another, both against the
 * same server. SQL run directly on the database plants the trouble: a constraint that no row can
 * meet, so the supplier added at the till is refused and turns up both in the logs and in the
 * till's queue of failed changes. The owner finds it there, retries it once the constraint is
 * gone, and then corrects the name in the table itself. Each step uses what the one before it left
 * behind, so their order is fixed.
 */
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { PLATFORM_OWNER, test } from './support/platform'
import { openShop, signIn } from './support/shop'
import { expect } from './support/test'
import { useService } from './support/till'

const RECORDS = { file: 'e2e/inPage/records.ts', name: 'recordServices' }

test('the platform owner finds an error, retries a refused change from afar and corrects a row', async ({
  servers,
  newDevice,
}) => {
  test.slow()
  const [port] = servers.ports
  const [till, office] = await Promise.all([newDevice('till', { port }), newDevice('till', { port })])
  const { page } = office
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const open = (name: string) =>
    page
      .getByRole('navigation', { name: 'Admin sections' })
      .getByRole('button', { name: new RegExp(`^${name}`) })
      .click()

  const shop = await openShop(till)
  const other = await OtherDevice.signIn(shop, String(port))
  // The 8231 comes back in the overview as Rs. 1,234,650, which is 150 for each one.
  await other.push([other.sale((await other.addProducts(1))[0], 8231)])
  // Postgres checks rows that exist when a constraint is added, so this must run before there is
  // any supplier.
  await servers.query(`alter table suppliers add constraint broken check (false)`)
  await useService(till.page, RECORDS, 'addSupplier', 'Lanka Tarders')
  // A select without columns gives one empty object per row, enough to tell some from none. The
  // reload must wait for this, or the till could report before its change was refused.
  await expect.poll(() => servers.query(`select from logs where logger_name = 'server'`)).not.toEqual([])
  // A device reports when it connects, and then only twice a minute.
  await till.page.reload()
  await till.page.getByRole('button', { name: 'Suppliers' }).click()

  await signIn(office, PLATFORM_OWNER)
  await page.getByLabel('Business Name *', { exact: true }).fill('Platform')
  await page.getByLabel('Phone *', { exact: true }).fill('0771234567')
  await button('Continue to Branch Setup').click()
  await page.getByLabel('Branch Name *', { exact: true }).fill('Office')
  await button('Finish Setup').click()
  await expect(page.getByRole('region', { name: 'New registrations' })).toContainText(shop.business)
  await looksRight(page, 'console-registrations')
  await button(`Mark ${shop.username} as read`).click()
  await expect(page.getByRole('region', { name: 'New registrations' })).toBeHidden()

  await button('Open menu').click()
  await button('Admin Panel').click()
  await expect(page.getByRole('table', { name: "Today's sales by branch" })).toContainText('Rs. 1,234,650')
  await expect(page.getByRole('region', { name: 'Online users' })).toContainText(shop.business)
  await expect(page.getByRole('region', { name: 'Infrastructure health' })).toContainText('Postgres OK')
  await looksRight(page, 'console-overview')

  await open('Logs & health')
  await page.getByLabel('Search logs').fill('violates')
  await page
    .getByRole('button', { name: /ERROR.*violates check constraint "broken"/ })
    .first()
    .click()
  await expect(page.getByText('Stack trace')).toBeVisible()
  await looksRight(page, 'console-logs')

  await open('Sync queues')
  // Refresh and check are repeated together, since the failure shows up only after the till has
  // reported it. The short inner wait lets the next click come soon.
  await expect(async () => {
    await button('Refresh').click()
    await expect(page.getByText('Failed (1)')).toBeVisible({ timeout: 2000 })
  }).toPass()
  await looksRight(page, 'console-queues')
  // Opened and declined, so that the failed change is still there to be retried.
  await button('Cancel remotely').click()
  await expect(page.getByRole('alertdialog')).toContainText(shop.username)
  await button('Keep it').click()
  // Has to go before the retry, which would otherwise be refused again.
  await servers.query('alter table suppliers drop constraint broken')
  await button('Retry remotely').click()
  await expect(page.getByText('Retry sent to the device.')).toBeVisible()
  await expect.poll(() => servers.query('select from suppliers')).toHaveLength(1)

  await open('Database')
  await page.getByLabel('Filter tables').fill('suppl')
  await button('suppliers').click()
  await page.getByRole('cell', { name: 'Lanka Tarders' }).click()
  await page.getByLabel('supplier_name').fill('Lanka Traders')
  await looksRight(page, 'console-database')
  await button('Save').click()
  await expect(page.getByRole('cell', { name: 'Lanka Traders' })).toBeVisible()
  // The till has stayed on its list of suppliers since the reload, so the corrected name must
  // reach it without any action there.
  await expect(till.page.getByText('Lanka Traders')).toBeVisible()
})
