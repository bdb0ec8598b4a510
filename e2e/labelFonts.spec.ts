/*
 * Prints stickers for a Sinhala and a Tamil product name from a till that was restarted without a
 * network, and checks that the fonts were loaded and that the barcodes can be scanned. Another
 * device creates the products, and the till receives them while it is still online. After the
 * restart it has only what it kept. The printer in the page collects the jobs, which are then
 * turned back into a picture and codes.
 */
import type { Page } from '@playwright/test'
import { scanLabels } from '../outside/printer/labelPrinter'
import { OtherDevice } from './support/otherDevice'
import { plugInPrinter } from './support/printer'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { useService } from './support/till'

const STICKERS = { file: 'e2e/inPage/stickers.ts', name: 'stickerServices' }
const NAMES = ['මිරිස් කුඩු', 'மிளகாய்த் தூள்']
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

test('after a start without a network the first stickers have their Sinhala and Tamil letters, and scan', async ({
  newDevice,
}, info) => {
  test.slow()
  const office = await newDevice('till')
  await plugInPrinter(office.page)
  const other = await OtherDevice.signIn(await openShop(office))
  const waiting = { selling_price: 150, barcode_sticker_status: 'pending', barcode_sticker_count: 1 }
  await other.push(
    NAMES.map((product_name, index) => ({
      entity: 'product',
      action: 'create',
      local_id: `spice-${index}`,
      data: { product_name, ...waiting },
    })),
  )
  await useService(office.page, STICKERS, 'chooseLabelPrinter')
  await useService(office.page, STICKERS, 'saveDesign', { template_name: 'Shelf' })
  await button(office.page, 'Open Barcode Printing').click()
  // Both products have to be here before the network goes, since nothing can arrive later.
  await expect(office.page.getByRole('checkbox', { name: /^Select .* for barcode/ })).toHaveCount(2)
  // Without an active service worker the page could not open offline.
  await office.page.evaluate(() => navigator.serviceWorker.ready)

  await office.goOffline()
  await office.restart()
  const { page } = office
  await plugInPrinter(page)
  await page.goto('/app/')
  await button(page, 'Open Barcode Printing').click()
  await button(page, 'Print (2)').click()
  await expect(page.getByText(/^Printed 2 stickers/)).toBeVisible()

  // A browser may report a family name with its quotes, so they are taken off before comparing.
  const loaded = await page.evaluate(() =>
    [...document.fonts].filter(face => face.status === 'loaded').map(face => face.family.replaceAll('"', '')),
  )
  expect(loaded).toEqual(expect.arrayContaining(['Noto Sans Sinhala', 'Noto Sans Tamil', 'Tavro Arial']))
  const [paper] = await scanLabels(
    Buffer.from(await page.evaluate(() => window.usbPrinter.jobs.flat())).toString(),
  )
  expect(paper?.codes).toEqual(['1', '2'])
  await info.attach('labels', { body: Buffer.from(paper?.png ?? '', 'base64'), contentType: 'image/png' })
})
