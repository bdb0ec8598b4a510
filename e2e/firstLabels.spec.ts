/*
 * Follows barcode labels from a template to the bytes that reach a USB printer. A second device
 * pushes products that wait for stickers, the office prints them through the pages, and the fake
 * printer in the window keeps each job for the tests to read. The first test makes a template and
 * uses it on both printing screens; the second changes the page size and the printer's settings.
 * The shop must be open before the other device signs in, since it does so with what openShop
 * returns.
 */
import type { Page } from '@playwright/test'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { plugInPrinter } from './support/printer'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { useService } from './support/till'

const STICKERS = { file: 'e2e/inPage/stickers.ts', name: 'stickerServices' }
const use = (page: Page, service: string, ...given: unknown[]) =>
  useService(page, STICKERS, service, ...given)
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * Joins the bytes of all jobs so far into one text; nothing is cleared between calls, so later
 * checks also see earlier jobs.
 */
const sentTo = async (page: Page) =>
  Buffer.from(await page.evaluate(() => window.usbPrinter.jobs.flat())).toString()
const TEA = 'Ceylon tea, broken orange pekoe from the high estates, 500 g'

/**
 * Two products with two stickers each, so four labels wait in all. The long name and the price of
 * 1,250,000 put the layout to the test.
 */
async function addWaitingProducts(other: OtherDevice) {
  const waiting = { barcode_sticker_status: 'pending', barcode_sticker_count: 2, selling_price: 1250000 }
  await other.push(
    ['Soap', TEA].map((product_name, index) => ({
      entity: 'product',
      action: 'create',
      local_id: `product-${index}`,
      data: { product_name, expiry_date: '2030-01-31', ...waiting },
    })),
  )
}

test('a first-generation template is made, and both of its screens print with it', async ({ newDevice }) => {
  test.slow()
  const office = await newDevice('till')
  const { page } = office
  await plugInPrinter(page)
  const other = await OtherDevice.signIn(await openShop(office))
  await addWaitingProducts(other)
  // Has no selling price, so it can be chosen for printing but has to be skipped until one
  // arrives.
  const unpriced = { product_name: 'Rice', barcode_sticker_status: 'pending', barcode_sticker_count: 1 }
  const ids = await other.push([{ entity: 'product', action: 'create', local_id: 'Rice', data: unpriced }])
  await use(page, 'chooseLabelPrinter')
  await button(page, 'Open Barcode Printing').click()
  await button(page, 'Open barcode label designer').click()
  await button(page, 'Fixed layouts').click()
  await button(page, '+ New Template').click()
  // Saved without a name first, to see that the editor refuses it and stays open.
  await button(page, 'Save').click()
  await expect(page.getByText('Template name is required')).toBeVisible()
  await page.getByLabel('Template Name').fill('Shelf')
  await looksRight(page, 'first-editor')
  await page.getByLabel('Prefix').fill('LKR')
  await button(page, 'Save').click()
  await expect(page.getByRole('heading', { name: 'Templates (1)' })).toBeVisible()
  await looksRight(page, 'first-templates')
  await button(page, 'Back to previous page').click()

  await button(page, 'Print over USB').click()
  await page.getByRole('checkbox', { name: TEA }).uncheck()
  await page.getByLabel('QTY of Soap').fill('4')
  // 4 of Soap and 1 of Rice; the tea is unticked and does not count.
  await expect(button(page, 'Print (5)')).toBeEnabled()
  await looksRight(page, 'first-printing')
  await button(page, 'Print (5)').click()
  await expect(page.getByText('Skipped 1 item(s). Item code and sale price are required.')).toBeVisible()
  await expect(page.getByText(/^Printed 4 stickers/)).toBeVisible()
  // Four labels with the template's prefix: Rice, which has no price, must not have reached the
  // printer.
  expect((await sentTo(page)).match(/\^FDLKR1,250,000\.00/g)).toHaveLength(4)
  await expect(page.getByLabel('QTY of Soap')).toBeHidden()
  // The price comes from the other device while the printing page is open, and has to appear there
  // without a reload.
  await other.push([
    { entity: 'product', action: 'update', entity_id: ids.Rice, data: { selling_price: 240 } },
  ])
  await expect(page.getByText('Rs. 240')).toBeVisible()
  await button(page, 'Back to previous page').click()

  await button(page, 'Print several').click()
  await button(page, 'Shelf').click()
  await expect(page.getByRole('menuitemcheckbox', { name: 'Shelf' })).toBeChecked()
  await page.keyboard.press('Escape')
  await looksRight(page, 'first-several')
  // The tea and Rice are left, since Soap has been printed: 2 + 1 = 3 stickers, after which
  // nothing waits.
  await button(page, 'Print Selected (2)').click()
  await expect(page.getByText('Printed 3 stickers using 1 template(s): Shelf')).toBeVisible()
  await expect(page.getByText('No products with pending barcode stickers found')).toBeVisible()
})

test('another page size asks for calibration, and the darkness saved for a printer holds for its labels', async ({
  newDevice,
}) => {
  test.slow()
  const office = await newDevice('till')
  const { page } = office
  await plugInPrinter(page)
  await addWaitingProducts(await OtherDevice.signIn(await openShop(office)))
  await use(page, 'chooseLabelPrinter')
  await use(page, 'saveDesign', { template_name: 'Shelf', is_default: true })
  // Only the height differs from Shelf, 25 mm against 17, which is enough to call for calibration.
  // The speed of 8 is above what the printer chosen later can do.
  await use(page, 'saveDesign', { template_name: 'Tall', page_height: 25, speed: 8 })
  await button(page, 'Open Barcode Printing').click()
  await button(page, /Shelf.*Selected$/).click()
  await button(page, /Tall.*Select$/).click()
  await expect(page.getByText('99 × 17 mm → 99 × 25 mm')).toBeVisible()
  await looksRight(page, 'calibration')
  await button(page, 'Calibrate').click()
  await button(page, 'Done').click()
  // The whole output is compared, so choosing templates must have sent nothing; ~JC is ZPL's
  // command to calibrate the media sensor.
  expect(await sentTo(page)).toBe('~JC')

  await button(page, /^Labels · USB detected/).click()
  await button(page, 'Printer commands').click()
  // The model caps the speed at 5 and the darkness is set to 21; both have to win over the
  // design's own 30 and 8.
  for (const [name, option] of Object.entries({ 'Printer model': 'max 5 IPS', 'Darkness (0–30)': '21' })) {
    await page.getByRole('combobox', { name }).click()
    await page.getByRole('option', { name: option }).click()
  }
  await button(page, 'Use speed & darkness for all ZPL designs').click()
  await expect(page.getByText('Saved on this device: 5 IPS · darkness 21')).toBeVisible()
  await expect(page.getByText('30 / 8 IPS (limited to 5 IPS for this printer)')).toBeVisible()
  // A deliberately short answer to ~HI, ZPL's question for the printer's identity. It is reported
  // as partial, yet still counts as a response on the printing page.
  await page.evaluate(() => Object.assign(window.usbPrinter.replies, { '~HI': 'LP-300' }))
  await button(page, 'Read printer settings').click()
  await expect(page.getByText('Only part of the printer response was received.')).toBeVisible()
  await looksRight(page, 'printer-commands')
  await button(page, 'Close').click()
  await expect(button(page, /^Labels · Responded/)).toBeVisible()
  await button(page, 'Print (2)').click()
  await expect(page.getByText(/^Printed 4 stickers/)).toBeVisible()
  // The design's speed of 8 is cut to 5. The size is in dots, 8 to the millimetre: 99 × 8 = 792
  // wide and 25 × 8 = 200 high.
  expect(await sentTo(page)).toContain('~SD21\n^PR5\n^PW792\n^LL200')
})
