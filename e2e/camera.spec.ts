/*
 * Tests the camera and product photos where the network is missing. In the first test a phone
 * scans two kinds of code into a bill after an offline restart, and must release the camera on
 * leaving the till. In the second a photo added offline is uploaded later through one server and
 * then shown by a till that uses another.
 */
import { Device } from './support/device'
import { looksRight } from './support/look'
import { startOwnServers } from './support/ownServers'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { addProduct, registerOf, serverRecords, stockProduct } from './support/till'

const TILL = { name: /^(Point of Sale|POS)$/ }

test('a phone without a network scans a bar code and a QR code into the bill', async ({ newDevice }) => {
  test.setTimeout(120_000)
  const phone = await newDevice('phone', {
    camera: [
      { code: 'ean13', text: '4792024001236' },
      { code: 'qrcode', text: 'TEA400' },
    ],
  })
  await openShop(phone)
  await stockProduct(phone.page, 'Soap', 500, { barcode: '4792024001236' })
  await stockProduct(phone.page, 'Ceylon tea', 500, { barcode: 'TEA400' })
  await registerOf(phone.page).open(1000)
  // Offline the app can start again only with the help of the service worker, so it must be active
  // before the network goes.
  await phone.page.evaluate(() => navigator.serviceWorker.ready)
  await phone.goOffline()
  await phone.restart()

  // The page is read from the phone after the restart, not before it.
  const { page } = phone
  await page.getByRole('button', TILL).first().click()
  await page.getByRole('button', { name: 'Barcode scan' }).click()
  const bill = page.getByRole('region', { name: 'Bill', exact: true })
  await expect(bill.getByText('Soap')).toBeVisible({ timeout: 40_000 })
  await expect(bill.getByText('Ceylon tea')).toBeVisible({ timeout: 40_000 })
  await looksRight(page, 'till-scanner')

  // The till stays loaded behind the home page, but not its camera.
  const camera = await page
    .locator('video')
    .evaluateHandle((video: HTMLVideoElement) => video.srcObject as MediaStream)
  // The handle to the stream was taken while the video was showing, so the stream can still be
  // asked after the dialog is gone. It turns inactive once all its tracks have ended.
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await expect(page.getByRole('dialog', { name: 'Barcode camera' })).toBeHidden()
  await expect.poll(() => camera.evaluate(stream => stream.active)).toBe(false)
})

test('a photo taken without a network goes up later, and a till at another server shows it', async () => {
  test.setTimeout(120_000)
  const servers = await startOwnServers('shared')
  const office = await Device.start('till', { port: servers.ports[0] })
  const till = await Device.start('till', { port: servers.ports[1] })
  try {
    const shop = await openShop(office)
    await office.goOffline()
    // The photo goes in as a data URL, which needs no server. After the upload the record must
    // hold a path under /pos/upload/products/ in its place.
    const photo = `data:image/jpeg;base64,${(await office.page.screenshot({ type: 'jpeg' })).toString('base64')}`
    await addProduct(office.page, 'Soap', 5, { product_images: [photo] })
    await office.goOnline()
    await expect
      .poll(() => serverRecords(office.page, 'products'), { timeout: 40_000 })
      .toMatchObject([{ product_images: [expect.stringMatching(/^\/pos\/upload\/products\//)] }])

    await signIn(till, shop)
    await expect(till.page.getByRole('button', TILL).first()).toBeVisible()
    await registerOf(till.page).open(1000)
    await till.page.getByRole('button', TILL).first().click()
    await expect(till.page.getByRole('button', { name: /^Cash/ })).toBeVisible()
    await till.page.keyboard.type('Soap', { delay: 60 })
    // An image that fails to load has a natural width of 0, so 1366 proves that the second server
    // delivered the picture and not merely its path.
    await expect(till.page.getByRole('img', { name: 'Soap' })).toHaveJSProperty('naturalWidth', 1366)
  } finally {
    // Runs after a failure too, and closes both devices before the servers they talk to.
    await Promise.all([office.end(), till.end()])
    await servers.stop()
  }
})
