/*
 * Takes a till through two updates while a sale is at risk: first a new version of the program,
 * then a release that wants the offline data fetched afresh. The releases object plays the server,
 * and the test sets when a download ends and whether changes are accepted. One window sells while
 * another asks for the update, which must be refused until the sale is stored, and in the second
 * case until it is sent. Stock and sales are counted at the end.
 */
import type { Page } from '@playwright/test'
import { looksRight } from './support/look'
import { startReleases } from './support/releases'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { localStock, openTill, registerOf, scan, serverRecords, stockProduct } from './support/till'

const NEXT = '9.0.0'
const patience = { timeout: 60_000 }
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const version = (page: Page) => page.locator('meta[name="build-version"]')

/** As if the disk were slow: what this device stores waits until the returned function is called. */
async function holdStorage(page: Page): Promise<() => Promise<void>> {
  await page.evaluate(
    () =>
      new Promise<void>(isHeld => {
        const opening = indexedDB.open('TavroAppOfflineDB')
        opening.onsuccess = () => {
          const database = opening.result
          const names = [...database.objectStoreNames]
          // A writing transaction over all stores makes every later one on them wait its turn.
          const store = database.transaction(names, 'readwrite').objectStore(String(names[0]))
          let isWanted = true
          // IndexedDB ends a transaction that has no request left. So each answer asks for the
          // next count, until nobody wants the hold any more; then the chain stops and the waiting
          // work goes on.
          const goOn = () => {
            if (isWanted) store.count().onsuccess = goOn
            else database.close()
            // Called again on each round, but a promise settles once, so the repeats do nothing.
            isHeld()
          }
          goOn()
          Object.assign(window, { releaseStorage: () => (isWanted = false) })
        }
      }),
  )
  return () => page.evaluate(() => Reflect.get(window, 'releaseStorage')())
}

test('a new version waits for the customer, and no kind of update loses his sale', async ({ newDevice }) => {
  test.slow()
  const releases = await startReleases(NEXT)
  try {
    const device = await newDevice('till', { port: releases.port })
    await openShop(device)
    const soap = await stockProduct(device.page, 'Soap', 10, { barcode: '4790000000011' })
    await registerOf(device.page).open(1000)
    await device.page.waitForFunction(() => navigator.serviceWorker.controller)

    let endDownload = () => {}
    // The last file of the new version waits for this promise, which keeps the download unfinished
    // until endDownload is called.
    releases.lastFile = new Promise(resolve => {
      endDownload = resolve
    })
    // From here on the sale stays on the device, which the second update depends on.
    releases.takesChanges = false
    await releases.publish()
    await device.page.goto('/app/')
    await expect(device.page.getByText(`Version ${NEXT} is available.`)).toBeVisible(patience)

    // With half of the new version and no network, the old one starts.
    await device.goOffline()
    await device.restart()
    const { page: till } = device
    await openTill(till)
    await expect(version(till)).not.toHaveAttribute('content', NEXT)
    // Begins the sale that the other window must respect.
    await scan(till, '4790000000011')

    await device.goOnline()
    const office = await till.context().newPage()
    await office.goto('/app/')
    await button(office, 'Update Now').click(patience)
    await expect(office.getByText('Finish the current sale before updating.')).toBeVisible()
    await looksRight(office, 'update-banner')

    // The bill is off the screen, and its payment is still being stored.
    const release = await holdStorage(office)
    await till.keyboard.press('.')
    await expect(till.getByRole('dialog')).toBeVisible()
    await till.keyboard.press('Escape')
    await expect(till.getByRole('dialog')).toBeHidden()
    await button(office, 'Update Now').click()
    await expect(office.getByText('Finish the current sale before updating.')).toBeVisible()
    await release()
    // One of ten is sold, so 9 shows that the sale has been stored.
    await expect.poll(() => localStock(office, soap), patience).toBe(9)
    // The stock may change before the lock is given back, so the update is not tried until the
    // lock is gone.
    await expect
      .poll(() => office.evaluate(async () => JSON.stringify(await navigator.locks.query())))
      .not.toContain('sale-in-progress')

    await button(office, 'Update Now').click()
    // One or two digits, never 100: the file held back must keep the download short of its end.
    await expect(button(office, /^Updating… \d\d?%$/)).toBeVisible(patience)
    endDownload()
    // One window asked for the update, but both have to arrive at the new version.
    for (const window of [office, till])
      await expect(version(window)).toHaveAttribute('content', NEXT, patience)
    await till.close()

    // The release turns out to need fresh data, which has to wait for the sale.
    releases.manifest = { clearOfflineOnUpdate: true }
    await office.goto('/app/')
    const popup = office.getByRole('alertdialog', { name: 'Refresh Offline Data' })
    await popup.getByRole('button', { name: 'Update Now' }).click(patience)
    await expect(popup.getByText(/Pending changes must finish syncing.*Waiting: \d/)).toBeVisible(patience)
    await looksRight(office, 'update-popup')
    // Nothing has been sent yet, so clearing the device now would lose the sale.
    expect(await serverRecords(office, 'sales')).toEqual([])

    releases.takesChanges = true
    // A mark that does not survive a new load of the page. Its absence below proves that the reset
    // has taken place.
    await office.evaluate(() => Object.assign(window, { isBeforeReset: true }))
    // A change whose sending has failed goes out again after a pause.
    await expect(async () => {
      // A press may find the button gone because the page is already loading; that is no failure,
      // as the mark decides.
      await popup
        .getByRole('button', { name: 'Update Now' })
        .click({ timeout: 1_000 })
        .catch(() => {})
      expect(await office.evaluate(() => 'isBeforeReset' in window)).toBe(false)
    }).toPass({ timeout: 120_000 })
    // While the data is being fetched afresh a reading may fail. It counts as null and is tried
    // again.
    await expect.poll(() => localStock(office, soap).catch(() => null), patience).toBe(9)
    // Exactly one: the sale was neither lost nor sent twice.
    expect(await serverRecords(office, 'sales')).toHaveLength(1)
  } finally {
    // Ends the server of the releases even when a step above has failed.
    await releases.end()
  }
})
